/*
 * Exports the category tree page for the categories of partners.
 */
import { categoryTree } from '@/features/record/pages'
import { partnerCategories } from '@/features/record/partners'

export default categoryTree(partnerCategories)
