/*
 * Describes the receipt of purchased goods into a storehouse and passes it to `tradeBill` together
 * with `ReplenishedBill`. Lines can be called in from orders, other receipts and deliveries, and
 * the checks cover goods, deposit, carrier money and purchase prices.
 */
import { purchasePricesAccepted } from '@/features/lines/checks'
import { carrierChecks, depositChecks, goodsChecks } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { incomingGoods } from '@/features/trade/lists'
import ReplenishedBill from '@/features/trade/ReplenishedBill.vue'
import { deliveries, purchaseOrders, receipts, openOrFullQuantity } from '@/features/trade/sources'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.receipt]

/**
 * Costs are checked on the in list at unaudit and reverse, and not at audit. A called-in line
 * whose side is not 'none' changes no fields, so `notArrivalNumber` is applied to order lines
 * alone.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '入货仓库' }],
  lists: [incomingGoods(kind, { btype: 'cgrkd' })],
  money: { accounts: '付款账户', paid: '本次付款', due: '单据金额', owed: '本次欠款', carried: '物流代付' },
  checks: [
    ...goodsChecks,
    ...depositChecks(kind),
    ...carrierChecks(kind, {
      withoutCarrier: '代收金额',
      carried: '物流代付金额',
      paid: '本次付款金额',
      due: '应付金额',
    }),
    purchasePricesAccepted,
  ],
  costChecked: { [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
  notOverridable: [refusalCodes.belowCost],
  callIn: {
    from: [purchaseOrders, receipts, deliveries],
    // Only orders have an open quantity here. That of a receipt is what has not been returned.
    changedFields: (line) => (line.side === 'none' ? openOrFullQuantity('notArrivalNumber')(line) : {}),
  },
}

export default tradeBill(definition, ReplenishedBill)
