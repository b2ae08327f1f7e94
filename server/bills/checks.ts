import { billKinds } from '@rules/bill/kinds'
import { billTypes, refusalCodes } from '@rules/bill/numbers'
import { nature } from '@rules/goods/choices'
import { nameWithCodes } from '@rules/goods/record'
import { billStatus, execution, type BillLine, type Consent } from '@rules/bill/types'
import { isOn, seesCosts, staff } from '../access/books'
import { Refusal, text, type Call } from '../core/api'
import { sql } from '../core/database'
import { field } from '../core/input'
import { daysAfter, today } from '../core/time'
import { balance, type Account, type Entry } from '../ledger/entries'
import type { CellMove } from '../ledger/cells'
import { toUnits } from '../ledger/units'
import type { ReversalOptions } from '../ledger/takingBack'
import { knownCostOf, type Move } from '../ledger/movements'
import { valuesAtAudit } from '../ledger/postings'
import { costOf, quantityInStock } from '../ledger/stock'
import { attributeName } from '../records/attributes'
import { carriers } from '../records/carriers'
import { goods, type StoredGoods } from '../records/goods'
import { moneyAccounts } from '../records/moneyAccounts'
import { partners } from '../records/partners'
import { isOwnWarehouse, warehouseName, warehouses, warehouseRestriction } from '../records/warehouses'
import type { BillColumns, Head, LineColumns, StoredBill } from './store'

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
/** How many bills or goods a question names. */
export const mostNamed = 5
/** The first of many names, with the number of all: 等8张 for bills. */
export const firstOf = (names: string[], counted = '张') =>
  names.slice(0, mostNamed).join('、') + (names.length > mostNamed ? `等${names.length}${counted}` : '')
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

export function reversalOptionsOf({ negativeInventory }: Consent): ReversalOptions {
  const allowed = negativeInventory ? 'accepted' : 'asks'
  return { nameOf: nameWithCells, negative: isOn('allow_negative_inventory') ? allowed : 'forbidden' }
}

/** Refuses goods of which there is not enough stock, unless negative stock is allowed and the user accepts it. */
export function refuseShort(short: string[], consent: Consent, namesOf = goodsNames): void {
  if (short.length && reversalOptionsOf(consent).negative !== 'accepted')
    throw new Refusal(namesOf(short), refusalCodes.shortStock)
}

/** Goods have a cost, unlike services. */
const hasCost = (id: string) => goods.get(id)?.goodsNatureId === nature.goods

/** Refuses to book incoming goods at a cost of 0 for a user who cannot see costs. */
export function refuseUnseenZeroCost({ lines }: { lines: BillLine[] }, { call }: { call: Call }): void {
  if (seesCosts(call.member) || isOn('allow_zero_cost')) return
  const unpriced = lines.filter(({ side, isGive, salePrice }) => side === 'in' && !isGive && !salePrice)
  const names = goodsNames(unpriced.map(({ goodsId }) => goodsId).filter(hasCost))
  if (names) throw new Refusal(`${names}还没有成本价，请由有查看成本价权限的人填写单价后审核`)
}

/**
 * Asks about all doubts of a command in one question, since there is one answer. `aboutCosts` asks whether to compute products
 * anew. A refusal undoes what was done already.
 */
export function refuseDoubts(doubts: (string | undefined)[], consent: Consent, aboutCosts?: string): void {
  const asksAboutCosts = aboutCosts && !consent.recomputesCosts && !consent.keepsCosts
  const open = [...(consent.compulsory ? [] : doubts), asksAboutCosts && aboutCosts]
  const question = open.filter(Boolean).join('\n')
  if (question) throw new Refusal(question, asksAboutCosts ? refusalCodes.outdatedCosts : refusalCodes.doubt)
}

/** Materials that come back after the last products no longer lower the cost of these. */
export const doubtAboutSpare = (materials: string[]): string | undefined =>
  materials.length
    ? `${goodsNames(materials)}的领用数量远超所需，将全部计入成品成本。如果有剩余，请先退料；如果其他成品也用了，请反审核领料单，按各成品的实际用量分别领料。`
    : undefined

/** Nothing has come in for a plan that ends. */
export const doubtAboutLeft = (materials: string[]): string | undefined =>
  materials.length
    ? `${goodsNames(materials)}已领用，但没有成品入库，其成本将留在生产中。如果没有用掉，请退料。`
    : undefined

/** Either the picking or the template is wrong if there is enough of the other materials. */
export const doubtAboutScarce = (materials: string[]): string | undefined =>
  materials.length
    ? `${goodsNames(materials)}的领用数量远低于生产模板，不足的部分将按模板计入成品成本。请核对领料数量；如果模板有误，请更正后重新录入领料单。`
    : undefined

/** The page also proposes the bought goods that a customer has ordered with his products. */
export const doubtAboutResold = (products: string[]): string | undefined =>
  products.length
    ? `${goodsNames(products)}是采购的商品，没有为它领料，入库后库存会重复增加。如果不是自己生产的，请先从明细中删除。`
    : undefined

/** All products of a plan are in, and materials were picked for the others. */
export const doubtAboutUnpicked = (products: string[]): string | undefined =>
  products.length
    ? `${goodsNames(products)}没有领料或只领了一部分，按以往的成本入库。计划完成后不能再领料，请先核对入库数量和各领料单。`
    : undefined

/** All products of a plan are in, so nobody can pick for it any more. */
export const doubtAboutForgotten = (materials: string[]): string | undefined =>
  materials.length
    ? `${goodsNames(materials)}没有领料，不会计入成品成本。计划完成后不能再领料，如果漏领，请先补录领料单；如果用了其他材料，或其他成品多领的材料，请更正原领料单，并为使用它们的成品另开领料单。`
    : undefined

/** Who may not see costs cannot type them either. */
const typedBy = (seesCosts: boolean) => (seesCosts ? '请先' : '请由可查看成本的人员')

/** What is left over from other products has a cost, too, but these keep all of their materials. */
export const doubtAboutByProducts = (products: string[], seesCosts: boolean): string | undefined =>
  products.length
    ? `${goodsNames(products)}没有生产计划和生产模板，其成本不会从其他成品的成本中扣除。如果是副产品或余料，${typedBy(seesCosts)}将单价填为0。`
    : undefined

/** Shelf boards that are cut from the rests of cabinets are worth what their own template says, but the cabinets keep all of their boards. */
export const doubtAboutMadeOfRests = (products: string[]): string | undefined =>
  products.length
    ? `${goodsNames(products)}没有调用生产计划，也没有领料，将按模板计算成本，不会从其他成品的成本中扣除。如果是用其他成品的余料生产的，请先将余料退料，再为${goodsNames(products)}领料。`
    : undefined

/** What goods are taken apart into is worth what has left, unless costs are typed. */
export const doubtAboutWorthless = (parts: string[], seesCosts: boolean): string | undefined =>
  parts.length
    ? `已填写单价的拆后商品，金额合计不低于拆前商品的成本，因此${goodsNames(parts)}的成本将为0。如果不对，${typedBy(seesCosts)}更正单价。`
    : undefined

/** Without templates nobody knows which product, or whose order, needs what, so a wardrobe costs as much as a shelf. */
export const doubtAboutEqualCosts = (products: string[], each: '每种成品' | '每张计划'): string | undefined =>
  products.length
    ? `${goodsNames(products)}没有生产模板，本单的材料将按数量平均分摊，每件成本相同。如果相差较大，请为${each}分别领料。`
    : undefined

/** The template of the others tells what they need of a material, but a rest of it can also be waste, or go back to stock. */
export function doubtAboutRests(products: string[]): string | undefined {
  if (!products.length) return undefined
  const names = goodsNames(products)
  const isOne = new Set(products).size === 1
  const share = isOne ? '' : '，按数量平均分摊，每件成本相同'
  const advice = isOne ? `将${names}和其他成品分开领料` : '为各成品分别领料'
  return `${names}没有生产模板：其他成品按模板用料，本单剩下的材料（包括其他成品的损耗和代用材料）都将计入${names}的成本${share}。如果不准确，请作废本单，${advice}。`
}

/** The page proposes a product again until it has come in, also to somebody who has just picked for it by itself, as he was asked to. */
export function doubtAboutPickedAlone(products: string[]): string | undefined {
  const names = goodsNames(products)
  return products.length
    ? `${names}已单独领料，但本单剩下的材料（包括其他成品的损耗和代用材料）也会计入其成本。请先从明细中删除${names}；如果${names}也用了本单的材料，请另外为其领料。`
    : undefined
}

/** The materials of a special order also count for the other products of its plan that a picking names. */
export const doubtAboutOthersNamed = (products: string[]): string | undefined =>
  products.length
    ? `本单的材料不足以按生产模板生产${goodsNames(products)}，但仍会计入其成本。如果材料只用于其他成品，请先从明细中删除${goodsNames(products)}。`
    : undefined

/** The page proposes the open products of all plans that are called in. */
export const doubtAboutSeveralPlans = (products: string[]): string | undefined =>
  products.length
    ? `本单的材料不足以生产各计划的全部${goodsNames(products)}，将按数量分摊到各计划。请先将各计划的成品数量改为本次实际生产的数量，并删除本次不生产的成品；如果其中一张计划使用代用材料，请作废本单，为各计划分别领料。`
    : undefined

/** A return names only the picking, not the plan whose products were cancelled. */
export const doubtAboutCancelledProducts = (products: string[]): string | undefined =>
  products.length
    ? `本单将按比例减少同一领料单各计划的成品成本。如果是其中一张计划取消了${goodsNames(products)}，请不要退料，改为反审领料单，减少该计划的成品和材料数量后重新审核。`
    : undefined

/** Other products of the picking need the substitute, too. */
export const doubtAboutSubstitute = (spare: string, missing: string): string =>
  `${goodsName(spare)}的领用数量多于生产模板，${goodsName(missing)}不足。如果用${goodsName(spare)}代替${goodsName(missing)}，请作废本单，按计划和成品分别领取全部材料。`

/** The rests of whole bars have come back, so it shows that some of these took the place of others. */
export const doubtAboutSubstituteLeft = (spare: string, missing: string): string =>
  `退料后，${goodsName(spare)}仍多于生产模板，${goodsName(missing)}不足。如果用${goodsName(spare)}代替${goodsName(missing)}，请反审核领料单，按计划和成品分别领取全部材料。`

/** Nobody has said for which of the products these materials are, such as the insulation that one customer ordered. */
export const doubtAboutSharedMaterials = (materials: string[]): string | undefined =>
  materials.length
    ? `${goodsNames(materials)}不在生产模板中，成本将由本单的全部成品分摊（每件各用一两个的按数量，其他的按成品成本）。如果与实际用量不符，请作废本单，按计划和成品分别领取全部材料。`
    : undefined

/** Several goods that never had a cost share it by pieces, though a bag of 250 g costs more than one of 50 g. */
export const doubtAboutEqualParts = (parts: string[], seesCosts: boolean): string | undefined =>
  new Set(parts).size > 1
    ? `${goodsNames(parts)}还没有成本，将按数量平均分摊，每件成本相同。如果不对，${typedBy(seesCosts)}填写单价。`
    : undefined

/** They bear the cost of what was thrown away, if the bill does not name it. */
export const doubtAboutDearParts = (parts: string[]): string | undefined =>
  parts.length
    ? `${goodsNames(parts)}的成本将远高于现有成本。请核对数量。如果有商品已损坏，请也填入拆后商品，再报损。`
    : undefined

/** Goods that are taken out for the first time are worth what the known costs of the other parts leave. */
export const doubtAboutNewParts = (parts: string[], seesCosts: boolean): string | undefined =>
  parts.length
    ? `其他拆后商品按现有成本计算，合计已不低于拆前商品的成本，因此${goodsNames(parts)}的成本将为0。如果不对，${typedBy(seesCosts)}填写单价。`
    : undefined

/** The next receipt would share its value with goods that have come in at 0, so that no sale would ask for their cost. */
export function doubtAboutZeroCost(ids: string[], namesOf = goodsNames): string | undefined {
  const unpriced = isOn('allow_zero_cost') ? [] : ids.filter(hasCost)
  return unpriced.length
    ? `${namesOf(unpriced)}没有成本价，将以成本价0入库。如果不是免费所得，请先在商品资料中录入预设进价（需有查看成本价的权限）。`
    : undefined
}

/** Asks about goods that were bought without a price. Who may not see prices cannot audit them. */
export function doubtAboutUnpriced({ kind, lines }: StoredBill, moves: Move[]): string | undefined {
  const isBought = billKinds[kind].trade === 'buys' || kind === billTypes.otherIn
  if (!isBought || isOn('unit_price_zero_no_prompt') || isOn('allow_zero_cost')) return undefined
  // Other inbound bills note whether somebody has typed the 0.
  const isMeant = ({ isGive, unpriced }: BillLine & { unpriced?: boolean }) => isGive || unpriced === false
  const accepted = new Set((lines as BillLine[]).filter(isMeant).map(({ id }) => id))
  const isUnpriced = ({ goods: id, line, number, value, source }: Move) =>
    number > 0 && value === 0 && !source && !accepted.has(line) && hasCost(id)
  const names = goodsNames(moves.filter(isUnpriced).map((move) => move.goods))
  return names ? `${names}的采购单价为0，将以成本价0入库。如果不是免费所得，请先填写单价。` : undefined
}

/** Asks about goods that come in for the first time, if the bill names neither their cost nor where they come from. */
export function doubtAboutNewGoods({ count }: StoredBill & { count?: string }, moves: Move[]): string | undefined {
  // A stock count has asked about what it has found.
  if (count) return undefined
  const isUnpriced = (move: Move) => move.presetCost === 0 && !move.source && knownCostOf(move.goods) === undefined
  return doubtAboutZeroCost(moves.filter(isUnpriced).map((move) => move.goods))
}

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
