/*
 * Builds the record page for price adjustments, bill type 13, through `queryById`.
 */
import { goodsRecord } from '@/features/documents/fixedRecords'

export default goodsRecord(13, '调价', 'queryById')
