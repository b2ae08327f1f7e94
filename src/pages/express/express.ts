import { recordList } from '@/common/record/pages'
import { carriers } from '@/common/record/carriers'

export default recordList(carriers)
