import { billDetail } from '@/features/documents/billDetail'
import { purchaseHead } from '@/features/documents/heads'

export default billDetail({
  type: 4,
  table: '采购换货记录',
  columns: purchaseHead('sortable'),
})
