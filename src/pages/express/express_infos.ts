/*
 * Builds the view page for carriers from the shared record pages.
 */
import { recordView } from '@/features/record/pages'
import { carriers } from '@/features/record/carriers'

export default recordView(carriers)
