/*
 * Describes the bill that exchanges purchased goods and turns the description into a page with
 * `tradeBill`. Goods leave one storehouse and enter another, so there are two storehouse fields
 * and two lists, both taken from one `exchangedGoods` pair.
 */
import { purchasePricesAccepted } from '@/features/lines/checks'
import { differenceChecks, exchangeChecks } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { exchangedGoods } from '@/features/trade/lists'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.purchaseExchange]
const goods = exchangedGoods(kind, '')

/**
 * Costs are checked on the out list at audit, but on the in list at unaudit and reverse. Both
 * lists take tracked goods only.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [
    { field: 'hmxOutStorehouseId', title: '换出仓库' },
    { field: 'hmxStorehouseId', title: '换入仓库' },
  ],
  lists: [
    { ...goods.out, onlyTracked: true, longRemarks: true },
    { ...goods.in, onlyTracked: true, lockedMessage: '审核已通过，不能再选择！' },
  ],
  money: { accounts: '付款账户', paid: '本次付款', due: '换货差额', owed: '本次欠款' },
  checks: [...exchangeChecks('，请修改！'), ...differenceChecks(kind, '本次付款', '应付金额'), purchasePricesAccepted],
  costChecked: { [commandCodes.audit]: 'out', [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
  notOverridable: [refusalCodes.belowCost],
  asksToPay: true,
}

export default tradeBill(definition)
