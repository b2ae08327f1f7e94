import { goodsRecord } from '@/features/documents/fixedRecords'

export default goodsRecord(10, '报损')
