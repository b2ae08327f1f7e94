/*
 * Exports the list page for partners, built from their shared definition.
 */
import { recordList } from '@/features/record/pages'
import { partners } from '@/features/record/partners'

export default recordList(partners)
