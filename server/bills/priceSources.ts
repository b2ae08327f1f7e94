import { billTypes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import type { GoodsUnit, UnitPrice } from '@rules/goods/types'
import { priceOfUnit, roundUnitPrice } from '@rules/goods/units'
import { stockOf, type Places } from '../ledger/stock'
import type { StoredGoods } from '../records/goods'
import { findLastLine } from './lastLine'
import { bills } from './store'

/** The sources that propose prices and discounts for new lines. */

export interface PriceQuery {
  goods: StoredGoods
  partner?: { id: string; setPrice?: string; setDiscountPrice?: string }
  /** The warehouses whose cost may be proposed. */
  places?: Places
  /** Those whose average is proposed if the goods never were in the former; by default all. */
  allPlaces?: Places
  /** The unit of the line, if it has one already. */
  unit?: GoodsUnit
  /** The goods go back to the partner, or come back from him. */
  isReturned?: boolean
  /** The line has no discount of its own, so one that was given on the last price is deducted from it. */
  afterDiscount?: boolean
}

/**
 * A proposed discount, or a proposed price. `val` is the discount in per cent or the price per basic unit. A price also
 * has the unit of the line, and the price per that unit.
 */
interface Proposal {
  val: number
  unitAuxiliary?: string
  valAuxiliary?: number
}

export interface Source {
  name: string
  /** Switched off by default. */
  off?: boolean
  /** If the proposal is 0, the next source is tried. */
  propose(query: PriceQuery): Proposal | undefined
}

const { receipt, delivery, finishedGoods } = billTypes

export const unitOf = ({ unit, goods: { goodsManyNorms, defaultUnit } }: PriceQuery) =>
  unit ?? goodsManyNorms.find((row) => row.unit === defaultUnit) ?? goodsManyNorms[0]

const perBasicUnit = (val: number, { unit, scale }: GoodsUnit): Proposal => ({
  val,
  unitAuxiliary: unit,
  valAuxiliary: roundUnitPrice(accMul(val, scale), 4),
})

/** The last line with this goods and a price, in one unit or in any: with the partner of the query, or with anybody. */
function lastPricedLine({ goods, partner }: PriceQuery, kind: number, whose: 'own' | 'any', unit?: string) {
  if (whose === 'own' && !partner) return undefined
  const last = findLastLine({ goods: goods.id, kind, priced: true, unit, partner: whose === 'own' ? partner!.id : '' })
  return last && bills.line<BillLine>(last.bill, last.id)
}

/** Beyond this factor, a price that was paid shows that the price list is outdated. */
const mostBesideList = 1.5

/**
 * The price of the last line with this goods. A new line that has no unit yet also takes over its unit. In any other
 * unit, the goods cost what they last cost in that unit, as a box may be cheaper than its pieces. If they never had a
 * price in it, they have the list price of the unit, or the converted one if the list has none. So do pieces that come
 * back out of a box, since the partner has paid no other price for them.
 */
const lastPrice = (kind: number, whose: 'own' | 'any') => (query: PriceQuery) => {
  const line = lastPricedLine(query, kind, whose)
  if (!line) return undefined
  const priceOf = (last: BillLine) => (query.afterDiscount && last.discountUnitPrice) || last.salePrice
  const former = query.goods.goodsManyNorms.find(({ id }) => id === line.unit_id)
  const unit = unitOf({ ...query, unit: query.unit ?? former })
  const proposal = perBasicUnit(round(priceOf(line) / line.unitScale, 8), unit)
  const inSameUnit = line.unit_id === unit.id ? line : lastPricedLine(query, kind, whose, unit.id)
  if (inSameUnit?.unitScale === Number(unit.scale)) return { ...proposal, valAuxiliary: priceOf(inSameUnit) }
  const listed = query.isReturned ? undefined : ownListPrice(kind, { ...query, unit }, former)
  if (!listed) return proposal
  const paid = line.salePrice / (listPriceOf(kind, { ...query, unit: former }) || line.salePrice)
  const isOutdated = paid > mostBesideList || paid < 1 / mostBesideList
  const price = (listed * priceOf(line) * (isOutdated ? paid : 1)) / line.salePrice
  return { ...proposal, valAuxiliary: roundUnitPrice(price, 4) }
}

/** The last discount in the unit of the line, like the price that it belongs to. Only without one, that of any unit. */
const lastDiscount = (kind: number, whose: 'own' | 'any') => (query: PriceQuery) => {
  const line = lastPricedLine(query, kind, whose, unitOf(query).id) ?? lastPricedLine(query, kind, whose)
  return line && { val: line.discountRate }
}

/**
 * A price from the goods record. Each unit can have its own. A customer whose price list has none for it pays no more than
 * everybody: his price of a piece may make a box dearer than its retail price.
 */
function listPrice(query: PriceQuery, price: UnitPrice) {
  const { goodsManyNorms } = query.goods
  const unit = unitOf(query)
  const listed = priceOfUnit(goodsManyNorms, unit, price)
  const isConverted = price !== 'presetBidPrice' && !Number(unit[price])
  const retail = (isConverted && Number(unit.retailPrice)) || listed
  return {
    val: priceOfUnit(goodsManyNorms, goodsManyNorms[0], price),
    unitAuxiliary: unit.unit,
    valAuxiliary: Math.min(listed, retail),
  }
}

const presetPrices: Record<string, UnitPrice> = { 1: 'retailPrice', 2: 'presetPriceOne', 3: 'presetPriceTwo' }

/** The lists by which goods are bought or sold: that of the customer, and the retail prices. Products have none. */
function listsOf(kind: number, { partner }: PriceQuery): UnitPrice[] {
  if (kind === delivery) return [presetPrices[partner?.setPrice ?? ''] ?? 'retailPrice', 'retailPrice']
  return kind === receipt ? ['presetBidPrice'] : []
}

/** The price of a unit in the first list that has one for the goods. */
const listPriceOf = (kind: number, query: PriceQuery): number | undefined =>
  listsOf(kind, query)
    .map((list) => listPrice(query, list).valAuxiliary)
    .find(Boolean)

/** The same, unless the list has no price for the unit itself, or only multiplies that of the `former` unit. */
function ownListPrice(kind: number, query: PriceQuery, former?: GoodsUnit): number | undefined {
  const [unit, price] = [unitOf(query), listPriceOf(kind, query)]
  const isOwn = listsOf(kind, query).some((list) => Number(unit[list]))
  const multiplied =
    former && ((listPriceOf(kind, { ...query, unit: former }) ?? 0) * Number(unit.scale)) / Number(former.scale)
  return price && isOwn && round(price, 2) !== round(multiplied ?? 0, 2) ? price : undefined
}

function partnerPrice(query: PriceQuery) {
  const price = presetPrices[query.partner?.setPrice ?? '']
  return price && listPrice(query, price)
}

/** The discount in the partner's record, which is either a figure or refers to one of two discounts of the goods. */
function partnerDiscount(query: PriceQuery) {
  const preset = query.partner?.setDiscountPrice
  const ofGoods = preset === 'discountRatioOne' || preset === 'discountRatioTwo'
  return { val: Number(ofGoods ? unitOf(query)[preset] : preset) || 0 }
}

const presetBid: Source = { name: '预设进价', propose: (query) => listPrice(query, 'presetBidPrice') }

/** The cost in the warehouse or, if the goods never were there, the average of the others. */
export const cost: Source = {
  name: '当前成本价',
  propose(query) {
    const costIn = (places?: Places) => stockOf(query.goods.id, places).costPrice
    return perBasicUnit(round(costIn(query.places) || costIn(query.allPlaces), 8), unitOf(query))
  },
}

/** Makes a source propose the price per unit of the line, because finished goods receipts do not convert prices. */
const perLineUnit = ({ name, propose }: Source): Source => ({
  name,
  propose: (query) => ({ val: propose({ ...query, unit: unitOf(query) })?.valAuxiliary ?? 0 }),
})

/** The sources for each type of proposal, in their default order. */
export const priceSources: Record<number, { isCost?: boolean; sources: Source[] }> = {
  // Selling prices
  1: {
    sources: [
      { name: '客户最近售价', propose: lastPrice(delivery, 'own') },
      { name: '客户预设售价', propose: partnerPrice },
      { name: '商品最近售价', propose: lastPrice(delivery, 'any'), off: true },
      { name: '零售价', propose: (query) => listPrice(query, 'retailPrice') },
    ],
  },
  // Purchase prices
  2: {
    isCost: true,
    sources: [
      { name: '供应商最近进价', propose: lastPrice(receipt, 'own') },
      { name: '商品最近进价', propose: lastPrice(receipt, 'any') },
      presetBid,
      cost,
    ],
  },
  // Sales discounts
  3: {
    sources: [
      { name: '客户最近折扣', propose: lastDiscount(delivery, 'own') },
      { name: '客户预设折扣', propose: partnerDiscount },
      { name: '商品最近折扣', propose: lastDiscount(delivery, 'any'), off: true },
    ],
  },
  // Purchase discounts
  4: {
    sources: [
      { name: '供应商最近折扣', propose: lastDiscount(receipt, 'own') },
      { name: '商品最近折扣', propose: lastDiscount(receipt, 'any'), off: true },
    ],
  },
  // Costs of finished goods
  5: {
    isCost: true,
    sources: [{ name: '最近入库价', propose: lastPrice(finishedGoods, 'any') }, cost, presetBid].map(perLineUnit),
  },
}
