/*
 * Offers the staff positions as a short list page.
 */
import { shortList } from '@/features/record/pages'
import { positions } from '@/features/record/staff'

export default shortList(positions)
