/*
 * Builds the goods record page for surplus bills, type 11.
 */
import { goodsRecord } from '@/features/documents/fixedRecords'

export default goodsRecord(11, '报溢')
