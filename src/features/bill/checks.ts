import { getSupplementTime } from '@/common/utils/session'
import { billAmounts } from '@rules/bill/amounts'
import type { BillDefinition, Check } from './definition'
import type { TradeBill } from '@rules/bill/types'

const noCarrier = (amount = 0, logistics: TradeBill['logistics']) => amount > 0 && !logistics?.hmxExpressId

/**
 * What keeps a bill that buys or sells from being saved, in the order in which the user is told.
 * Amounts that are hidden from him are the server's to check.
 */
export function tradeChecks({ partner, storehouse, money }: BillDefinition, amountsKnown = () => true): Check[] {
  const { paid, paidName, dueName, carried } = money
  const known =
    (check: Check): Check =>
    (bill) =>
      amountsKnown() && check(bill)
  return [
    ({ isSupplement, date }) => isSupplement && getSupplementTime(date),
    ({ hmxCompanyId }) => !hmxCompanyId && `${partner}不能为空，请选择！`,
    ({ hmxStorehouseId }) => !hmxStorehouseId && `${storehouse}不能为空，请选择！`,
    ({ lines }) => !lines.length && '商品不能为空，请选择商品！',
    ({ lines }) => {
      const empty = lines.findIndex(({ number }) => !(number > 0))
      return empty >= 0 && `第${empty + 1}个商品数量不能为0！`
    },
    known((bill) => bill.rebate > billAmounts(bill).total && '整单优惠金额不能大于合计金额'),
    known((bill) => bill.paid > billAmounts(bill).due && `${paidName}不能大于应付金额`),
    (bill) => bill.paid !== 0 && !bill.accounts.length && `${paidName}不为0时账户信息不能为空`,
    ({ logistics }) => noCarrier(logistics?.expressPrice, logistics) && '物流运费不为0，请选择物流公司！',
    ({ logistics }) => noCarrier(logistics?.expressPayPrice, logistics) && '代收金额不为0，请选择物流公司！',
    known(
      (bill) => (bill.logistics?.expressPayPrice ?? 0) > billAmounts(bill).due && `${carried}金额不能大于${dueName}`,
    ),
    known((bill) => {
      const { settled, due } = billAmounts(bill)
      return settled > due && `${carried}金额和${paid}金额不能大于${dueName}`
    }),
  ]
}

export const firstRefusal = (checks: Check[], ...given: Parameters<Check>): string =>
  checks.reduce((found, check) => found || check(...given) || '', '')
