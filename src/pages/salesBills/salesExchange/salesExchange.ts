/*
 * Describes the bill that exchanges sold goods and builds its page with `tradeBill`. Both lists
 * come from one `exchangedGoods` pair, with the goods taken back placed before those handed out.
 */
import { differenceChecks, exchangeChecks } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { exchangedGoods } from '@/features/trade/lists'
import { tradeBill } from '@/features/trade/billPage'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'

const kind = billKinds[billTypes.salesExchange]
const goods = exchangedGoods(kind, '！')

/**
 * Both lists require a price for tracked goods. Audit checks costs on the out list, unaudit and
 * reverse on the in list.
 */
export const definition: TradeDefinition = {
  kind,
  storehouses: [
    { field: 'hmxStorehouseId', title: '换入仓库' },
    { field: 'hmxOutStorehouseId', title: '换出仓库' },
  ],
  lists: [
    { ...goods.in, requiresTrackedPrice: true, longRemarks: true },
    { ...goods.out, requiresTrackedPrice: true },
  ],
  money: { accounts: '收款账户', paid: '本次收款', due: '应收金额', owed: '本次欠款' },
  checks: [...differenceChecks(kind, '本次收款', '应收金额'), ...exchangeChecks('！')],
  costChecked: { [commandCodes.audit]: 'out', [commandCodes.unaudit]: 'in', [commandCodes.reverse]: 'in' },
  asksToPay: true,
}

export default tradeBill(definition)
