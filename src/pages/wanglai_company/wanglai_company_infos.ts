/*
 * Exports the page that shows one partner, from the same definition.
 */
import { recordView } from '@/features/record/pages'
import { partners } from '@/features/record/partners'

export default recordView(partners)
