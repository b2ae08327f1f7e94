/*
 * Builds the sales order execution list from the sales side settings.
 */
import { executionReport } from '@/features/execution/executionReport'
import { salesOrders } from '@/features/execution/orderSides'
import { reportList } from '@/features/report/reportList'

export default reportList(executionReport(salesOrders))
