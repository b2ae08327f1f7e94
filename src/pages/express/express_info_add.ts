import { recordEditor } from '@/common/record/pages'
import { carriers } from '@/common/record/carriers'

export default recordEditor(carriers)
