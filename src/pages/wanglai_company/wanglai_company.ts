import { recordList } from '@/common/record/pages'
import { partners } from '@/common/record/partners'

export default recordList(partners)
