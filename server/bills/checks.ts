import { billKinds } from '@rules/bill/kinds'
import type { AccountShare, Consent } from '@rules/bill/types'
import { accAddMoreParam, round } from '@rules/exact'
import { Refusal, type Call } from '../core/api'
import { isOn, members } from '../access/books'
import { fromUnits, toUnits } from '../ledger/figures'
import { balance } from '../ledger/entries'
import { shortInStock, shortOfUsable } from '../ledger/shortage'
import { costOf } from '../ledger/stock'
import { inBook } from '../records/masters'
import { goods } from '../records/goods'
import { carriers } from '../records/carriers'
import { moneyAccounts } from '../records/moneyAccounts'
import { partners } from '../records/partners'
import { warehousesOpenTo, workplaceOf } from '../records/warehouses'
import { most } from './lines'
import { tradePosting } from './tradePosting'
import { warehousesOf, type StoredBill } from './store'

/** What keeps a bill from being saved or audited. Some of it the user may accept. */

const codes = { belowCost: 303, overCredit: 101, shortStock: 48, noCost: 50 }

const names = (ids: string[]) => [...new Set(ids)].map((id) => goods.get(id)?.goodsName ?? id).join('、')

const isDay = (date: string) =>
  /^\d{4}-\d\d-\d\d$/.test(date) && new Date(`${date}T00:00:00Z`).toJSON()?.slice(0, 10) === date

/** Phones may be a day ahead of the server. */
const tomorrow = () => new Date(Date.now() + 24 * 3600_000).toLocaleDateString('sv')

export function checkDate({ date, isSupplement }: StoredBill, { book }: Call): void {
  if (!isDay(date)) throw new Refusal('请选择单据日期')
  if (date > tomorrow()) throw new Refusal('单据日期不能晚于今天')
  if (book.enableDate && date < book.enableDate)
    throw new Refusal(`${isSupplement ? '补单' : '单据'}日期不能早于账套启用时间${book.enableDate}`)
}

/** Who is kept to some warehouses does nothing with the bills of others. */
export function refuseOtherWarehouses(bill: StoredBill, call: Call): void {
  const { storehouseIds } = workplaceOf(call)
  if (storehouseIds && warehousesOf(bill).some((id) => id && !storehouseIds.includes(id)))
    throw new Refusal('没有使用此仓库的权限')
}

/** A bill names only what its account book has and what the user may use. */
export function checkParties(bill: StoredBill, call: Call): void {
  const { hmxCompanyId, hmxStorehouseId, sysUserId, lines, logistics } = bill
  if (inBook(partners, call, hmxCompanyId).status !== '0') throw new Refusal('往来单位已停用')
  if (!hmxStorehouseId || lines.some((line) => !line.hmxStorehouseId)) throw new Refusal('请选择仓库！')
  const open = warehousesOpenTo(call)
  if (warehousesOf(bill).some((id) => id && !open.has(id))) throw new Refusal('仓库已停用，或没有使用它的权限')
  if (sysUserId && !members.first({ hmxAccountBookId: call.book.id, userId: sysUserId }))
    throw new Refusal('经手人不在账套中')
  for (const { bankId } of [...bill.accounts, ...(logistics?.accounts ?? [])]) inBook(moneyAccounts, call, bankId)
  if (logistics?.hmxExpressId) inBook(carriers, call, logistics.hmxExpressId)
}

const sumOf = (accounts: AccountShare[]) => accAddMoreParam(accounts.map(({ price }) => price))

export function checkMoney({ accounts, paid, rebate, total, due, logistics }: StoredBill): void {
  const { expressPrice = 0, expressPayPrice = 0, expressPayStatus, hmxExpressId } = logistics ?? {}
  const amounts = [paid, rebate, expressPrice, expressPayPrice, ...accounts.map(({ price }) => price)]
  if (!(total <= most) || !amounts.every((amount) => amount >= 0 && amount <= most)) throw new Refusal('金额不正确')
  if (sumOf(accounts) !== paid) throw new Refusal('账户金额与本次收付金额不一致')
  if (rebate > total) throw new Refusal('整单优惠金额不能大于合计金额')
  if (round(paid + expressPayPrice, 2) > due) throw new Refusal('收付金额不能大于单据金额')
  if (!hmxExpressId && (expressPrice || expressPayPrice)) throw new Refusal('请选择物流公司！')
  if (expressPayStatus && sumOf(logistics!.accounts) !== expressPrice) throw new Refusal('运费账户金额与物流运费不一致')
}

/** What was taken off the whole bill lowers every price in it. */
export function checkPrices(bill: StoredBill, consent: Consent): void {
  if (consent.compulsory || !isOn('prompt_sales_lower_cost')) return
  const kept = bill.total ? bill.due / bill.total : 1
  const below = bill.lines.filter(
    ({ side, isGive, discountUnitPrice, goodsId, hmxStorehouseId, unitScale }) =>
      side === 'out' &&
      !isGive &&
      toUnits(discountUnitPrice * kept) < toUnits(costOf(goodsId, hmxStorehouseId) * unitScale),
  )
  if (below.length) throw new Refusal(names(below.map((line) => line.goodsId)), codes.belowCost)
}

export function checkCredit(bill: StoredBill, consent: Consent): void {
  const { hmxCompanyId, owed, kind } = bill
  if (consent.compulsoryCredit || owed <= 0 || billKinds[kind].trade !== 'sells' || !isOn('prompt_credit_limit')) return
  const partner = partners.get(hmxCompanyId)
  const limit = Number(partner?.receivableQuota)
  if (limit && fromUnits(balance('receivable', hmxCompanyId)) + owed > limit)
    throw new Refusal(`${partner!.companyName}的欠款将超出信用额度${limit}`, codes.overCredit)
}

const mayRunShort = (consent: Consent) => Boolean(consent.negativeInventory) && isOn('allow_negative_inventory')

/** A saved bill is held against what other saved bills have been promised. */
export function checkUsable(bill: StoredBill, consent: Consent): void {
  const short = shortOfUsable(bill.id, tradePosting(bill, []))
  if (short.length && !mayRunShort(consent)) throw new Refusal(names(short), codes.shortStock)
}

export function checkStock(bill: StoredBill, consent: Consent): void {
  const short = shortInStock(tradePosting(bill, []))
  if (!short.length || mayRunShort(consent)) return
  throw new Refusal(names(short), codes.shortStock)
}

export function checkCosts(bill: StoredBill, consent: Consent): void {
  if (consent.allowZeroCost || isOn('allow_zero_cost')) return
  const free = bill.lines.find(
    ({ side, goodsNatureId, goodsId, hmxStorehouseId }) =>
      side === 'out' && goodsNatureId === '1' && toUnits(costOf(goodsId, hmxStorehouseId)) <= 0,
  )
  if (free) throw new Refusal(`${free.goodsName}的成本价为0，${free.goodsId}`, codes.noCost)
}
