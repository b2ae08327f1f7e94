import { refusalCodes } from '@rules/bill/numbers'
import { nature } from '@rules/goods/choices'
import { nameWithCodes } from '@rules/goods/record'
import { billStatus, execution, type Consent } from '@rules/bill/types'
import { isOn, staff } from '../../access/books'
import { Refusal, text, type Call } from '../../core/api'
import { sql } from '../../core/database'
import { field } from '../../core/input'
import { daysAfter, today } from '../../core/time'
import { balance, type Account, type Entry } from '../../ledger/entries'
import type { CellMove } from '../../ledger/cells'
import { toUnits } from '../../ledger/units'
import type { Move } from '../../ledger/movements'
import { valuesAtAudit } from '../../ledger/postings'
import { costOf, quantityInStock } from '../../ledger/stock'
import { attributeName } from '../../records/attributes'
import { carriers } from '../../records/carriers'
import { goods, type StoredGoods } from '../../records/goods'
import { moneyAccounts } from '../../records/moneyAccounts'
import { partners } from '../../records/partners'
import { isOwnWarehouse, warehouseName, warehouses, warehouseRestriction } from '../../records/warehouses'
import type { BillColumns, Head, LineColumns } from './store'

/** The checks before any bill is saved or audited. The user can override some refusals by his consent. */

export function goodsName(id: string): string {
  const record = goods.get(id) as StoredGoods | undefined
  return record && isOn('allow_goods_name_repeat') ? nameWithCodes(record) : text(record?.goodsName)
}

/** The name of a goods, with those of its colours and sizes that are in `short`. */
export function nameWithCells(id: string, short: CellMove[] = []): string {
  const cells = short.filter(({ goods }) => goods === id)
  const names = cells.slice(0, 3).map(({ color, size }) => `${attributeName(color)} ${attributeName(size)}`)
  return cells.length ? `${goodsName(id)}（${names.join('、')}${cells.length > 3 ? '等' : ''}）` : goodsName(id)
}
/** How many goods a question names. */
const mostNamed = 5
/** The names of the first goods, and how many there are if there are more. */
export const firstGoodsNames = (ids: string[]) =>
  ids.slice(0, mostNamed).map(goodsName).join('、') + (ids.length > mostNamed ? `等${ids.length}种商品` : '')
export const goodsNames = (ids: string[]) => [...new Set(ids)].map(goodsName).join('、')

/** The latest allowed date of a bill: tomorrow, since the date on a phone may be a day ahead of the server's. */
const latestDate = () => daysAfter(today(), 1)

export function checkDate({ date, isSupplement }: Head, { book }: Call): void {
  if (!field.day('单据日期')(date)) throw new Refusal('请选择单据日期')
  if (date > latestDate()) throw new Refusal('单据日期不能晚于今天')
  if (book.enableDate && date < book.enableDate)
    throw new Refusal(`${isSupplement ? '补单' : '单据'}日期不能早于账套启用时间${book.enableDate}`)
}

/**
 * Refuses to open an account book later than the bills that were un-audited to correct its opening data. They could not be
 * audited any more, and would get another date as soon as they are saved.
 */
export function checkOpeningDate(enableDate: string): void {
  const early = sql(
    `SELECT number, date FROM former_posting JOIN bill ON bill.id = former_posting.bill
     WHERE status = ${billStatus.saved} AND execution = ${execution.open} AND date < ? ORDER BY date, bill.id LIMIT 1`,
  ).get(enableDate) as { number: string; date: string } | undefined
  if (early) throw new Refusal(`${early.number}反审后尚未重新审核，启用时间不能晚于${early.date}`)
}

/** The warehouses of a bill and its lines. */
type NamedWarehouses = Partial<Pick<BillColumns, 'storehouse' | 'outStorehouse'>> & {
  lines: Pick<LineColumns, 'storehouse'>[]
}

const warehousesOf = ({ storehouse, outStorehouse, lines }: NamedWarehouses) =>
  [storehouse, outStorehouse, ...lines.map((line) => line.storehouse)].flatMap((id) => id || [])

/** A user who is restricted to some warehouses may only change a bill if all its warehouses are allowed. */
export function requireAllWarehouses(named: NamedWarehouses, call: Call): void {
  const isAllowed = isOwnWarehouse(call)
  const forbidden = warehousesOf(named).find((id) => !isAllowed(id))
  if (forbidden) throw new Refusal(`没有使用仓库“${warehouseName(forbidden)}”的权限`)
}

/** A user who is restricted to some warehouses may view a bill if at least one of its warehouses is allowed. */
export function requireAnyWarehouse(named: NamedWarehouses, call: Call): void {
  const { storehouseIds } = warehouseRestriction(call)
  const ids = warehousesOf(named)
  if (storehouseIds && ids.length && !ids.some((id) => storehouseIds.includes(id)))
    throw new Refusal('没有使用此仓库的权限')
}

/** Refuses partners, carriers, handlers, accounts and warehouses that do not exist, and forbidden warehouses. */
export function checkParties({ sysUserId }: Head, columns: BillColumns, entries: Entry[], call: Call): void {
  field.id('往来单位', partners)(columns.partner)
  new Set(warehousesOf(columns)).forEach(field.found('仓库', warehouses))
  requireAllWarehouses(columns, call)
  field.id('经手人', staff)(sysUserId)
  field.id('物流公司', carriers)(columns.carrier)
  for (const { ledger, subject } of entries) if (ledger === 'account') field.found('账户', moneyAccounts)(subject)
}

/** Refuses to raise the debt of a partner by `rise` (in yuan) beyond his credit limit, unless the user accepts that. */
export function checkCredit({ ledger, subject }: Account, rise: number, accepted?: boolean): void {
  if (accepted || rise <= 0 || !isOn('prompt_credit_limit')) return
  const partner = partners.get(subject)
  const limit = Number(ledger === 'receivable' ? partner?.receivableQuota : partner?.payableQuota)
  if (!limit || balance(ledger, subject) + toUnits(rise) <= toUnits(limit)) return
  const debt = ledger === 'receivable' ? '欠款' : '应付款'
  throw new Refusal(`${partner!.companyName}的${debt}将超出信用额度${limit}`, refusalCodes.overCredit)
}

/** Refuses goods of which there is not enough stock, unless negative stock is allowed and the user accepts it. */
export function refuseShort(short: string[], { negativeInventory }: Consent, namesOf = goodsNames): void {
  if (short.length && !(negativeInventory && isOn('allow_negative_inventory')))
    throw new Refusal(namesOf(short), refusalCodes.shortStock)
}

/** Goods have a cost, unlike services. */
const hasCost = (id: string) => goods.get(id)?.goodsNatureId === nature.goods

/** Refuses to move goods without a known cost, unless the user or the account book allows it. */
export function refuseWithoutCost(id: string, consent: Consent): void {
  if (consent.allowZeroCost || isOn('allow_zero_cost') || !hasCost(id)) return
  throw new Refusal(`${goodsName(id).replaceAll('，', ',')}的成本价为0，${id}`, refusalCodes.noCost)
}

/**
 * Refuses to take goods without a known cost out of stock, unless that is allowed. Goods that leave a warehouse before
 * they have come there cost as much as in the others.
 */
export function checkCosts(billId: string, moves: Move[], consent: Consent): void {
  for (const move of moves) {
    const { goods: id, storehouse, number } = move
    if (number >= 0 || toUnits(costOf(id, storehouse)) > 0) continue
    if (quantityInStock(id, storehouse) > 0 || !valuesAtAudit(billId, [move])[0]) refuseWithoutCost(id, consent)
  }
}
