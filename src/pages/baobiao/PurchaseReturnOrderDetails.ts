import { billDetail } from '@/features/report/billDetail'
import { purchaseHead } from '@/features/report/heads'

export default billDetail({
  type: 3,
  table: '采购退货记录',
  columns: purchaseHead('sortable'),
})
