import { settlementRecord } from '@/features/documents/fixedRecords'

export default settlementRecord(14, '收')
