import { categoryTree } from '@/common/record/pages'
import { partnerCategories } from '@/common/record/partners'

export default categoryTree(partnerCategories)
