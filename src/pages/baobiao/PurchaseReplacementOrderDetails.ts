import { billDetail } from '@/common/report/billDetail'
import { purchaseHead } from '@/common/report/heads'

export default billDetail({
  type: 4,
  table: '采购换货记录',
  columns: purchaseHead('sortable'),
})
