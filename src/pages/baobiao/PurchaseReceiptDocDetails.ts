import { billDetail } from '@/features/report/billDetail'
import { purchaseHead } from '@/features/report/heads'

export default billDetail({
  type: 2,
  table: '采购入库记录',
  columns: purchaseHead(''),
  choosable: { status: 'buyOrderStatus' },
})
