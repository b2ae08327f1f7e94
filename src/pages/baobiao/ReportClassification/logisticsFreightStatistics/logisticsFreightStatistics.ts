/*
 * Builds the freight charge list from the shared logistics charge list.
 */
import { chargeList } from '@/features/report/families/logistics'

export default chargeList(
  '运费金额',
  'getExpressTransportExpense',
  'logisticsFreightStatistics/logisticsFreightStatisticsDetails',
)
