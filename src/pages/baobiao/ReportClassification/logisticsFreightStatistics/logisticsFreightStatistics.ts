import { chargeList } from '@/features/report/logistics'

export default chargeList(
  '运费金额',
  'getExpressTransportExpense',
  'logisticsFreightStatistics/logisticsFreightStatisticsDetails',
)
