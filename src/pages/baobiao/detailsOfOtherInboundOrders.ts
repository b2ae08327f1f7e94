import { billDetail } from '@/features/documents/billDetail'
import { otherHead } from '@/features/documents/heads'

export default billDetail({
  type: 25,
  idKey: 'billId',
  table: '单据查询',
  columns: otherHead(),
  choosable: { status: 'billStatus' },
})
