import { accMul, round } from '../../src/common/exact'
import type { BillLine, Consent } from '../../src/common/bill/types'
import { Refusal, type Call } from '../api'
import { isOn, may, parameters } from '../books'
import { fromUnits, toUnits } from '../ledger/figures'
import { balance } from '../ledger/postings'
import { costOf, heldByOthers, inStock, missing } from '../ledger/stock'
import { inBook } from '../masters'
import { goods } from '../goods'
import { partners } from '../routes/partners'
import { checkSerialCount } from './serials'
import { movesOfLines } from './trade'
import type { StoredBill } from './store'

/** What keeps a bill from being saved or audited. Some of it the user may accept. */

const codes = { belowCost: 303, overCredit: 101, shortStock: 48, shortStockOnReversal: 49, noCost: 50 }

const names = (ids: string[]) => ids.map((id) => goods.get(id)?.goodsName ?? id).join('、')

/** The amount of a line is the server's own, in cents or, where the account book counts so, in whole units of money. */
export function priced(hmxAccountBookId: string): (line: BillLine) => BillLine {
  const places = parameters.first({ hmxAccountBookId, code: 'price' })?.value === '0' ? 0 : 2
  return (line) => ({ ...line, allPrice: line.isGive ? 0 : round(accMul(line.taxUnitPrice, line.number), places) })
}

export function checkContent(bill: StoredBill, call: Call): void {
  if (!/^\d{4}-\d\d-\d\d/.test(bill.date)) throw new Refusal('请选择单据日期')
  if (!bill.lines.length) throw new Refusal('商品不能为空，请选择商品！')
  bill.lines.forEach((line, index) => {
    const record = inBook(goods, call, line.goodsId)
    if (!(line.number > 0)) throw new Refusal(`第${index + 1}个商品数量不能为0！`)
    if (!line.hmxStorehouseId) throw new Refusal(`第${index + 1}个商品没有选择仓库！`)
    checkSerialCount(line, record)
  })
  inBook(partners, call, bill.hmxCompanyId)
  const paid = round(
    bill.accounts.reduce((sum, account) => sum + account.price, 0),
    2,
  )
  if (paid !== round(bill.paid, 2)) throw new Refusal('账户金额与本次收付金额不一致')
  const settled = round(bill.paid + (bill.logistics?.expressPayPrice ?? 0), 2)
  if (bill.rebate > bill.total) throw new Refusal('整单优惠金额不能大于合计金额')
  if (settled > bill.due) throw new Refusal('收付金额不能大于单据金额')
  if (bill.isSupplement && !may(call.member, '补录单据', 'view')) throw new Refusal('没有补录单据的权限！')
  if (bill.isSupplement && call.book.enableDate && bill.date < call.book.enableDate) {
    throw new Refusal(`补单日期不能早于账套启用时间${call.book.enableDate}`)
  }
}

export function checkPrices(bill: StoredBill, consent: Consent): void {
  if (consent.compulsory || !isOn(bill.hmxAccountBookId, 'prompt_sales_lower_cost')) return
  const below = bill.lines.filter(
    (line) =>
      line.side === 'out' &&
      !line.isGive &&
      line.discountUnitPrice < costOf(line.goodsId, line.hmxStorehouseId) * line.unitScale,
  )
  if (below.length) throw new Refusal(names(below.map((line) => line.goodsId)), codes.belowCost)
}

export function checkCredit(bill: StoredBill, consent: Consent): void {
  const book = bill.hmxAccountBookId
  if (consent.compulsoryCredit || bill.owed <= 0 || !isOn(book, 'prompt_credit_limit')) return
  const partner = partners.get(bill.hmxCompanyId)
  const limit = Number(partner?.receivableQuota)
  const owed = fromUnits(balance(book, 'receivable', bill.hmxCompanyId)) + bill.owed
  if (limit && owed > limit) throw new Refusal(`${partner!.companyName}的欠款将超出信用额度${limit}`, codes.overCredit)
}

const mayRunShort = (bill: StoredBill, consent: Consent) =>
  Boolean(consent.negativeInventory) && isOn(bill.hmxAccountBookId, 'allow_negative_inventory')

/** A saved bill is held against what other saved bills have been promised. */
export function checkUsable(bill: StoredBill, consent: Consent): void {
  const others = heldByOthers(bill.id)
  const short = missing(movesOfLines(bill.lines), (id, storehouse) => inStock(id, storehouse) - others(id, storehouse))
  if (short.length && !mayRunShort(bill, consent)) throw new Refusal(names(short), codes.shortStock)
}

export function checkStock(bill: StoredBill, consent: Consent, reversing = false): void {
  const moves = movesOfLines(bill.lines).map((move) => (reversing ? { ...move, number: -move.number } : move))
  const short = missing(moves)
  if (!short.length || mayRunShort(bill, consent)) return
  throw new Refusal(names(short), reversing ? codes.shortStockOnReversal : codes.shortStock)
}

export function checkCosts(bill: StoredBill, consent: Consent): void {
  if (consent.allowZeroCost || isOn(bill.hmxAccountBookId, 'allow_zero_cost')) return
  const free = bill.lines.find(
    ({ side, goodsNatureId, goodsId, hmxStorehouseId }) =>
      side === 'out' && goodsNatureId === '1' && toUnits(costOf(goodsId, hmxStorehouseId)) <= 0,
  )
  if (free) throw new Refusal(`${free.goodsName}的成本价为0，${free.goodsId}`, codes.noCost)
}
