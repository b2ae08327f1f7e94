import { settlementRecord } from '@/features/documents/fixedRecords'

export default settlementRecord(15, '付')
