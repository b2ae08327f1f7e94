import { billDetail } from '@/common/report/billDetail'
import { purchaseHead } from '@/common/report/heads'

export default billDetail({
  type: 3,
  table: '采购退货记录',
  columns: purchaseHead('sortable'),
})
