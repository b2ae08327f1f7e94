import { billDetail } from '@/common/report/billDetail'
import { otherHead } from '@/common/report/heads'

export default billDetail({
  type: 25,
  table: '单据查询',
  columns: otherHead(),
  choosable: { status: 'billStatus' },
})
