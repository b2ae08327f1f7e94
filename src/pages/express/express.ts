/*
 * Builds the list page for carriers from the shared record pages.
 */
import { recordList } from '@/features/record/pages'
import { carriers } from '@/features/record/carriers'

export default recordList(carriers)
