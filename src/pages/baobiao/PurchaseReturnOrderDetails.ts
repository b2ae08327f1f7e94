import { billDetail } from '@/features/documents/billDetail'
import { purchaseHead } from '@/features/documents/heads'

export default billDetail({
  type: 3,
  table: '采购退货记录',
  columns: purchaseHead('sortable'),
})
