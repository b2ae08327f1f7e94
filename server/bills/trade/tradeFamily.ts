import { billAmounts, sumOfShares } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { refusalCodes } from '@rules/bill/numbers'
import type { BillLine, Logistics } from '@rules/bill/types'
import { accAdd } from '@rules/exact'
import { seesCosts, isOn } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { largestFigure } from '../../core/input'
import { toUnits } from '../../ledger/units'
import { partnerName } from '../../records/partners'
import { checkCredit, goodsNames } from '../bill/checks'
import type { Family, CommandContext } from '../bill/family'
import { checkGoodsLines, summaryOf } from '../lines/goodsLines'
import { nestedRecord } from '../bill/head'
import { proposedPurchasePrice } from '../prices/pricePriorities'
import { knownCost, pricedLineColumns, pricedLines, withFormulaResults } from '../lines/pricedLines'
import { rebateOf } from './rebates'
import { suggestedPrice } from './replenishment'
import { bills, lineRowWithId, type BillColumns, type StoredBill } from '../bill/store'
import { debtAccount, debtSign } from './tradePosting'
import { hidesPrices, readTrade, tradeToReply, tradeHeadToReply, type Trade, type TradeNames } from './tradeWire'

/** Shared by all bills with a partner, priced goods and a payment: orders, plans, purchase bills and sales bills. */

const { belowCost } = refusalCodes

/**
 * The rebate and payments of a bill whose user may not see prices. He cannot enter any, since the refusal of too high a
 * payment would reveal the amount due. Amounts that another user has entered stay.
 */
function storedMoney({ rebate, paid, logistics }: Trade, stored?: Trade): Partial<Trade> {
  if (rebate || paid || logistics?.expressPayPrice) throw new Refusal('没有查看成本价的权限，不能填写优惠和收付金额')
  return {
    rebate: stored?.rebate ?? 0,
    paid: stored?.paid ?? 0,
    accounts: stored?.accounts ?? [],
    logistics: logistics && { ...logistics, expressPayPrice: stored?.logistics?.expressPayPrice ?? 0 },
  }
}

/** The price that the page would propose for a line of a purchase. */
function proposedPrice(line: BillLine, bill: Trade, call: Call) {
  const storehouse = (line.side === 'out' && bill.hmxOutStorehouseId) || bill.hmxStorehouseId
  const terms = { isReturned: line.side === 'out' }
  return suggestedPrice(line, call.user.id) || proposedPurchasePrice(line, storehouse, bill.hmxCompanyId, call, terms)
}

/**
 * The rebate of the bill that was copied. Pages that show the rebate keep it, too. Where it exceeds the amount of the copy,
 * they ask for another one. Who may not see it cannot answer, so then there is none, or the goods would cost nothing.
 */
function copiedRebate(bill: Trade & { kind: number }, sent: BillLine[]): number {
  const copied = lineRowWithId(sent.find(({ copiedId }) => copiedId)?.copiedId ?? '')
  const rebate = (copied && bills.head<Trade>(copied.bill)?.rebate) || 0
  return rebate <= billAmounts({ ...bill, rebate: 0 }, billKinds[bill.kind]).due ? rebate : 0
}

function compute(bill: Trade & { kind: number }, { call, stored }: { call: Call; stored?: Trade }): Trade {
  const { isGenerated } = bill
  const hidden = !isGenerated && billKinds[bill.kind].trade === 'buys' && !seesCosts(call.member)
  const lines = pricedLines(bill.lines, stored, hidden, (line) => proposedPrice(line, bill, call))
  const computed = {
    ...bill,
    isGenerated: undefined,
    ...(hidden && storedMoney(bill, stored)),
    hmxCompanyName: partnerName(bill.hmxCompanyId),
    lines: isGenerated ? lines.map((line) => withFormulaResults(line)) : lines,
  }
  const copied = hidden && !stored && copiedRebate(computed, bill.lines)
  if (copied) return { ...computed, rebate: copied }
  return { ...computed, ...rebateOf(computed, isGenerated || hidden ? undefined : computed.rebate, stored) }
}

function columns(bill: Trade & { kind: number }): BillColumns {
  const { total, due, owed } = billAmounts(bill, billKinds[bill.kind])
  return {
    total,
    due,
    owed,
    rebate: bill.rebate,
    paid: bill.paid,
    dueDate: bill.dueDate,
    partner: bill.hmxCompanyId,
    carrier: bill.logistics?.hmxExpressId,
    storehouse: bill.hmxStorehouseId,
    outStorehouse: bill.hmxOutStorehouseId,
    summary: summaryOf(bill.lines),
    lines: bill.lines.map(pricedLineColumns),
  }
}

function checkHead({ kind, hmxCompanyId, hmxStorehouseId, hmxOutStorehouseId, lines }: StoredBill<Trade>): void {
  const { returned } = billKinds[kind]
  if (!hmxCompanyId) throw new Refusal('请选择往来单位')
  if (!hmxStorehouseId || (returned && !hmxOutStorehouseId)) throw new Refusal('请选择仓库！')
  if (returned && new Set(lines.map(({ side }) => side)).size < 2) throw new Refusal('请选择换入、换出商品')
}

function checkLogistics({ hmxExpressId, expressPrice, expressPayPrice, expressPayStatus, accounts }: Logistics): void {
  if (expressPrice < 0 || expressPayPrice < 0) throw new Refusal('物流金额不正确')
  if (!hmxExpressId && (expressPrice || expressPayPrice)) throw new Refusal('请选择物流公司！')
  if (expressPayStatus && sumOfShares(accounts) !== expressPrice) throw new Refusal('运费账户金额与物流运费不一致')
}

/** Refuses a payment above the amount due. An exchange of goods of equal value has no limit. */
function checkMoney({ kind, accounts, paid, rebate, total, due, logistics }: StoredBill<Trade>, call: Call): void {
  const { returned } = billKinds[kind]
  if (Math.abs(total) > largestFigure || rebate < 0 || (paid < 0 && !returned)) throw new Refusal('金额不正确')
  if (sumOfShares(accounts) !== paid) throw new Refusal('账户金额与本次收付金额不一致')
  if (rebate && due < 0) throw new Refusal('整单优惠金额不能大于合计金额')
  if (logistics) checkLogistics(logistics)
  const settled = accAdd(paid, logistics?.expressPayPrice)
  if (returned && !due) return
  if (settled > Math.max(due, 0)) {
    // Who may not see the amounts can't lower the payment, either.
    const remedy = hidesPrices(call, kind) ? '，请由有查看成本价权限的人修改' : ''
    throw new Refusal(`收付金额不能大于单据金额${remedy}`)
  }
  if (settled < Math.min(due, 0)) throw new Refusal('退回的金额不能超过单据的差额')
}

/** Refuses selling prices below cost, unless the user accepts them. The rebate of the bill lowers each price. */
export function checkPrices(
  { kind, lines, rebate }: Pick<StoredBill<Trade>, 'kind' | 'lines' | 'rebate'>,
  { consent }: CommandContext,
): void {
  const isWarningOn = isOn('prompt_sales_lower_cost') || isOn('sell_below_cost_alarm')
  if (billKinds[kind].trade === 'buys' || consent.compulsory || !isWarningOn) return
  const sold = lines.filter(({ side, isGive }) => side !== 'in' && !isGive)
  const total = sold.reduce((sum, { allPrice }) => sum + allPrice, 0)
  const rebateFactor = total ? 1 - rebate / total : 1
  const below = sold.filter(
    (line) => toUnits(line.discountUnitPrice * rebateFactor) < toUnits(knownCost(line) * line.unitScale),
  )
  if (below.length) throw new Refusal(goodsNames(below.map((line) => line.goodsId)), belowCost)
}

/** Checks the credit limit, except for users who cannot see prices: the warning would reveal the total. */
export function checkTradeCredit(bill: StoredBill<Trade>, { call, consent }: CommandContext): void {
  const accepted = consent.compulsoryCredit || bill.creditAccepted || hidesPrices(call, bill.kind)
  checkCredit(debtAccount(bill), debtSign(bill) * bill.owed, accepted)
}

/** Refuses purchases at a price of 0 by a user who cannot see prices, except for gifts. */
export function checkUnseenPrices({ kind, lines }: StoredBill<Trade>, { call }: CommandContext): void {
  if (!hidesPrices(call, kind)) return
  const names = goodsNames(lines.filter(({ isGive, salePrice }) => !isGive && !salePrice).map(({ goodsId }) => goodsId))
  if (names) throw new Refusal(`${names}还没有进价，请由有查看成本价权限的人填写单价后审核`)
}

/** The parts of a family that these bills share. Each family adds its kinds, its actions and its posting. */
export const tradeFamily = (namesOf: (kind: number) => TradeNames) =>
  ({
    requestedType(data, kind) {
      const { head, type = '' } = namesOf(kind)
      return nestedRecord(data[head])[type]
    },
    read: (data, kind) => readTrade(data, kind, namesOf(kind)),
    compute,
    columns,
    checkSave(bill, context) {
      checkHead(bill)
      checkGoodsLines(bill.lines)
      checkMoney(bill, context.call)
      checkPrices(bill, context)
      checkTradeCredit(bill, context)
    },
    headToReply: (head, call) => tradeHeadToReply(head, call, namesOf(head.kind)),
    toReply: (bill, call) => tradeToReply(bill, call, namesOf(bill.kind)),
  }) satisfies Partial<Family<Trade>>
