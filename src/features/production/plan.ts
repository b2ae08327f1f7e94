import { hasGoods } from '@/features/lines/checks'
import { hasAccount, moneyChecks } from '@/features/trade/checks'
import type { TradeDefinition } from '@/features/trade/definition'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

/** The production plan. It uses the editor of sales orders, because it also has a customer, prices and a deposit. */

const kind = billKinds[billTypes.plan]

export const plan: TradeDefinition = {
  kind,
  storehouses: [{ field: 'hmxStorehouseId', title: '入库仓库' }],
  lists: [
    {
      side: 'none',
      title: '单据明细',
      layout: kind.layouts[0],
      storehouse: 'hmxStorehouseId',
      picker: ({ discountRate: dr, hmxStorehouseId: sid, hmxCompanyId: cid }) => ({
        dr,
        sid,
        cid,
        sertialType: 'noserial',
      }),
    },
  ],
  money: { accounts: '收款账户', paid: '本次收款', due: '单据金额', owed: '本次欠款' },
  checks: [hasGoods, hasAccount('请选择收款账户！'), ...moneyChecks(kind, '本次收款', '应付金额')],
}
