import { recordView } from '@/common/record/pages'
import { carriers } from '@/common/record/carriers'

export default recordView(carriers)
