/*
 * Builds the editor page for carriers from the shared record pages.
 */
import { recordEditor } from '@/features/record/pages'
import { carriers } from '@/features/record/carriers'

export default recordEditor(carriers)
