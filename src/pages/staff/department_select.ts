import { categoryTree } from '@/common/record/pages'
import { departments } from '@/common/record/staff'

export default categoryTree(departments)
