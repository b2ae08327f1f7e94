/*
 * Describes the return of purchased goods to a supplier and builds its page with `tradeBill`.
 * Goods go out and money comes back, so the list is an outgoing one and the money labels speak of
 * a refund. A carrier may collect part of the money, which `carrierChecks` covers.
 */
import { carrierChecks, goodsChecks, moneyChecks } from '@/features/trade/checks'
import { outgoingGoods } from '@/features/trade/lists'
import { purchaseOrders, receipts, openOrFullQuantity } from '@/features/trade/sources'
import type { TradeDefinition } from '@/features/trade/definition'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.purchaseReturn]

/**
 * Lines called in from orders or receipts get their quantity through `openOrFullQuantity`, based
 * on `notArrivalNumber`.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '退货仓库' }],
  lists: [outgoingGoods(kind)],
  money: { accounts: '退款账户', paid: '本次退款', due: '应退金额', owed: '本次欠款', carried: '物流代收' },
  checks: [
    ...goodsChecks,
    ...moneyChecks(kind, '本次退款金额', '应退金额'),
    ...carrierChecks(kind, {
      withoutCarrier: '代收金额',
      carried: '物流代收金额',
      paid: '本次退款金额',
      due: '应退金额',
    }),
  ],
  costChecked: { [commandCodes.audit]: 'out' },
  notOverridable: [refusalCodes.belowCost, refusalCodes.overCredit],
  callIn: { from: [purchaseOrders, receipts], changedFields: openOrFullQuantity('notArrivalNumber') },
  asksToPay: true,
  paymentCode: true,
}

export default tradeBill(definition)
