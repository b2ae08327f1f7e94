/*
 * Offers the departments as a category tree page.
 */
import { categoryTree } from '@/features/record/pages'
import { departments } from '@/features/record/staff'

export default categoryTree(departments)
