import { billDetail } from '@/features/documents/billDetail'
import { purchaseHead } from '@/features/documents/heads'

export default billDetail({
  type: 2,
  table: '采购入库记录',
  columns: purchaseHead(''),
  choosable: { status: 'buyOrderStatus' },
})
