/*
 * Lists how far purchase orders have been carried out, using the shared execution report.
 */
import { executionReport } from '@/features/execution/executionReport'
import { purchaseOrders } from '@/features/execution/sides'
import { reportList } from '@/features/report/reportList'

export default reportList(executionReport(purchaseOrders))
