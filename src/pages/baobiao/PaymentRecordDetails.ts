/*
 * Builds the detail page for payment settlements, tied to their bill page.
 */
import { settlementRecord } from '@/features/documents/fixedRecords'

export default settlementRecord('付', '/pages/fuKuanJieSuanDan/fuKuanJieSuanDan')
