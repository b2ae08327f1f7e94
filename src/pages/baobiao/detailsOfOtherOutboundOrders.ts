import { billDetail } from '@/common/report/billDetail'
import { otherHead } from '@/common/report/heads'

export default billDetail({
  type: 26,
  table: '单据查询',
  columns: otherHead(),
  choosable: { status: 'billStatus' },
})
