/*
 * Describes the return of sold goods and builds its page with `tradeBill`. Goods come in and money
 * is refunded, so an incoming list is combined with refund labels, and a carrier may pay part of
 * the sum.
 */
import { carrierChecks, goodsChecks, moneyChecks } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { incomingGoods } from '@/features/trade/lists'
import { deliveries, openOrFullQuantity } from '@/features/trade/sources'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.salesReturn]

/**
 * Lines are called in from deliveries alone. Costs are checked on the in list at unaudit and
 * reverse, not at audit.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '退货仓库' }],
  lists: [{ ...incomingGoods(kind), requiresTrackedPrice: true }],
  money: { accounts: '退款账户', paid: '本次退款', due: '应退金额', owed: '本次欠款', carried: '物流代付' },
  checks: [
    ...goodsChecks,
    ...moneyChecks(kind, '本次退款金额', '应退金额'),
    ...carrierChecks(kind, {
      withoutCarrier: '代付金额',
      carried: '物流代付金额',
      paid: '本次退款金额',
      due: '应退金额',
    }),
  ],
  costChecked: { [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
  callIn: { from: [deliveries], changedFields: openOrFullQuantity('notDeliverNumber'), whileLocked: true },
}

export default tradeBill(definition)
