import { shortList } from '@/common/record/pages'
import { positions } from '@/common/record/staff'

export default shortList(positions)
