/*
 * Builds the detail page for receipt settlements, tied to their bill page.
 */
import { settlementRecord } from '@/features/documents/fixedRecords'

export default settlementRecord('收', '/pages/shouKuanJieSuanDan/shouKuanJieSuanDan')
