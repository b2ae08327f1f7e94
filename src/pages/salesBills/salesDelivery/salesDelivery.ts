/*
 * Describes the delivery of sold goods and passes it to `tradeBill` together with `DeliveryBill`.
 * Goods leave one storehouse, money is collected by the seller or by a carrier, and the checks
 * cover goods, payment and carrier money.
 */
import { carrierChecks, goodsChecks, moneyChecks } from '@/features/trade/checks'
import DeliveryBill from '@/features/trade/DeliveryBill.vue'
import type { TradeDefinition } from '@/features/trade/definition'
import { deliveredGoods } from '@/features/trade/lists'
import { receipts, salesOrders, transfers, openQuantityOnly } from '@/features/trade/sources'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.delivery]

/**
 * Costs are checked on the out list at audit only. Lines come from orders, receipts or transfers,
 * with their quantity set through `openQuantityOnly`.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '出货仓库' }],
  lists: [deliveredGoods(kind)],
  money: { accounts: '收款账户', paid: '本次收款', due: '应收金额', owed: '本次欠款', carried: '物流代收' },
  checks: [
    ...goodsChecks,
    ...moneyChecks(kind, '本次收款金额', '应付金额'),
    ...carrierChecks(kind, {
      withoutCarrier: '代收金额',
      carried: '物流代收金额',
      paid: '本次收款金额',
      due: '应收金额',
    }),
  ],
  costChecked: { [commandCodes.audit]: 'out' },
  callIn: { from: [salesOrders, receipts, transfers], changedFields: openQuantityOnly('notDeliverNumber') },
  asksToPay: true,
  paymentCode: true,
  ownGoodsFields: true,
}

export default tradeBill(definition, DeliveryBill)
