import { seesCosts } from '@/common/utils/permissions'
import type { Check } from '@/features/bill/definition'
import { hasGoods, hasSerials, linesHaveQuantity } from '@/features/lines/checks'
import { billAmounts, type BillAmounts } from '@rules/bill/amounts'
import type { BillKind } from '@rules/bill/kinds'
import type { TradeBill } from '@rules/bill/types'

/** The checks before a purchase or sales bill is saved. */

type TradeCheck = Check<TradeBill>

/** Whether prices are hidden from the user. Purchase prices are, if he may not see costs. */
export const hidesPrices = ({ trade }: BillKind) => trade === 'buys' && !seesCosts()

/** A check that compares amounts. It is left to the server if prices are hidden from the user. */
const withAmounts =
  (kind: BillKind, check: (bill: TradeBill, amounts: BillAmounts) => string | false): TradeCheck =>
  (bill) =>
    !hidesPrices(kind) && check(bill, billAmounts(bill, kind))

export const hasAccount =
  (refusal: string): TradeCheck =>
  ({ paid, accounts }) =>
    paid !== 0 && !accounts.length && refusal

const rebateTooLarge = '整单优惠金额不能大于合计金额'

/** Checks of rebate and payment. `paid` and `due` are the names of these amounts in the messages. */
export const moneyChecks = (kind: BillKind, paid: string, due: string): TradeCheck[] => [
  withAmounts(kind, ({ rebate }, { total }) => rebate > total && rebateTooLarge),
  withAmounts(kind, (bill, amounts) => bill.paid > amounts.due && `${paid}不能大于${due}`),
  hasAccount(`${paid}不为0时账户信息不能为空`),
]

export const depositChecks = (kind: BillKind) => moneyChecks(kind, '预付定金', '应付金额')
export const hasPaymentAccount = hasAccount('请选择付款账户！')

export const goodsChecks = [hasGoods, hasSerials, linesHaveQuantity()]

/**
 * Checks of the freight and of the amount that the carrier collects or pays. `words` names the amounts in the messages:
 * `withoutCarrier` is the name of the carrier's amount if no carrier is chosen, and `carried` in the other messages.
 */
export function carrierChecks(
  kind: BillKind,
  words: { withoutCarrier: string; carried: string; paid: string; due: string },
): TradeCheck[] {
  const { withoutCarrier, carried, paid, due } = words
  const needsCarrier =
    (amount: 'expressPrice' | 'expressPayPrice', name: string): TradeCheck =>
    ({ logistics }) =>
      Boolean(logistics?.[amount]) && !logistics?.hmxExpressId && `${name}不为0，请选择物流公司！`
  return [
    needsCarrier('expressPrice', '物流运费'),
    needsCarrier('expressPayPrice', withoutCarrier),
    withAmounts(
      kind,
      (bill, amounts) => (bill.logistics?.expressPayPrice ?? 0) > amounts.due && `${carried}不能大于${due}`,
    ),
    withAmounts(kind, (_bill, amounts) => amounts.settled > amounts.due && `${carried}和${paid}不能大于${due}`),
  ]
}

/** Checks for an exchange. Either side may owe the difference, and the payment must not exceed it. */
export const differenceChecks = (kind: BillKind, paid: string, due: string): TradeCheck[] => [
  withAmounts(kind, ({ rebate }, amounts) => rebate > 0 && amounts.due < 0 && rebateTooLarge),
  withAmounts(kind, ({ rebate }, amounts) => rebate < 0 && amounts.due > 0 && '整单优惠金额不能小于合计金额'),
  withAmounts(
    kind,
    (bill, amounts) => amounts.due !== 0 && bill.paid > Math.max(amounts.due, 0) && `${paid}不能大于${due}`,
  ),
  withAmounts(kind, (bill, amounts) => amounts.due < 0 && bill.paid < amounts.due && `${paid}不能小于${due}`),
  hasAccount(`${paid}金额不为0时账户信息不能为空`),
]

/** Both lists of an exchange need goods, and each line a quantity. `ending` is the end of the message. */
export const exchangeChecks = (ending: string): TradeCheck[] => [
  ({ lines }) => new Set(lines.map(({ side }) => side)).size < 2 && '请选择换入、换出商品',
  hasSerials,
  linesHaveQuantity((place) => `第${place}个换入商品数量不能为0${ending}`, 'in'),
  linesHaveQuantity((place) => `第${place}个换出商品数量不能为0${ending}`, 'out'),
]
