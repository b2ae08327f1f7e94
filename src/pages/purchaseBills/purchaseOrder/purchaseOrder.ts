/*
 * Describes the purchase order and passes it to `tradeBill` together with `ReplenishedBill`. The
 * money paid on an order is a deposit, so the deposit checks stand here in place of the money
 * checks of a purchase return.
 */
import { hasGoods } from '@/features/lines/checks'
import { depositChecks, hasPaymentAccount } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { orderedGoods } from '@/features/trade/lists'
import ReplenishedBill from '@/features/trade/ReplenishedBill.vue'
import { deliveries, receipts, salesOrders } from '@/features/trade/sources'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, refusalCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.purchaseOrder]

/**
 * No `costChecked` is set for an order. Refusals for cost or short stock are listed as not
 * overridable.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '入货仓库' }],
  lists: [orderedGoods(kind)],
  dueDate: '到货日期',
  money: { accounts: '付款账户', paid: '预付定金', due: '单据金额', owed: '本次欠款' },
  checks: [hasGoods, hasPaymentAccount, ...depositChecks(kind)],
  notOverridable: [refusalCodes.belowCost, refusalCodes.shortStock],
  callIn: { from: [receipts, salesOrders, deliveries] },
  executionView: '/pages/purchaseBills/purchaseOrder/ViewPurchchaseOrder',
}

export default tradeBill(definition, ReplenishedBill)
