import { recordView } from '@/common/record/pages'
import { partners } from '@/common/record/partners'

export default recordView(partners)
