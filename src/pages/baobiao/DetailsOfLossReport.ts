/*
 * Builds the goods record page for bills that write off losses.
 */
import { goodsRecord } from '@/features/documents/fixedRecords'
import { billTypes } from '@rules/bill/numbers'

export default goodsRecord(billTypes.loss, '报损')
