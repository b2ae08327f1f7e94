/*
 * Describes the sales order and builds its page with `tradeBill`. Money received on an order is a
 * deposit, so the checks ask for goods and a valid deposit, and no costs are checked.
 */
import { hasGoods } from '@/features/lines/checks'
import { depositChecks } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { orderedGoods } from '@/features/trade/lists'
import { deliveries, purchaseOrders, receipts } from '@/features/trade/sources'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.salesOrder]

export const definition: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '出货仓库' }],
  lists: [orderedGoods(kind)],
  dueDate: '发货日期',
  money: { accounts: '收款账户', paid: '预收定金', due: '单据金额', owed: '本次欠款' },
  checks: [hasGoods, ...depositChecks(kind)],
  callIn: {
    from: [purchaseOrders, receipts, deliveries],
    // Only a line with side 'none' hands on its `executed` value; for other lines an empty object
    // leaves the fields unchanged.
    changedFields: ({ side, executed }) => (side === 'none' ? { executed } : {}),
    whileLocked: true,
  },
  executionView: '/pages/baobiao/ReportClassification/SalesOrderExecution/ViewSalesOrderExecution',
}

export default tradeBill(definition)
