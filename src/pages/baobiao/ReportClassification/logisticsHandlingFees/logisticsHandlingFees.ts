/*
 * Builds the handling fee list from the shared logistics charge list.
 */
import { chargeList } from '@/features/report/families/logistics'

export default chargeList(
  '手续费金额',
  'getExpressServiceExpense',
  'logisticsHandlingFees/logisticsHandlingFeesDetails',
)
