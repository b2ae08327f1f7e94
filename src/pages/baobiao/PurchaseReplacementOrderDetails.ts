import { billDetail } from '@/features/report/billDetail'
import { purchaseHead } from '@/features/report/heads'

export default billDetail({
  type: 4,
  table: '采购换货记录',
  columns: purchaseHead('sortable'),
})
