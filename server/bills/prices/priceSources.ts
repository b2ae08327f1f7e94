import { billTypes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import type { GoodsUnit, UnitPrice } from '@rules/goods/types'
import { priceInUnit, priceOfUnit, roundUnitPrice } from '@rules/goods/units'
import { stockOf, type Places } from '../../ledger/stock'
import type { StoredGoods } from '../../records/goods'
import { findLastLine } from './lastLine'
import { bookedValues } from '../lines/bookedValues'
import { bills } from '../bill/store'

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

/** The price of the unit in the list by which goods are bought from or sold to the partner; 0 if the unit is not listed. */
function ownListPrice(kind: number, query: PriceQuery): number {
  const { unit, partner } = query
  const ofPartner = presetPrices[partner?.setPrice ?? ''] ?? 'retailPrice'
  const lists: UnitPrice[] = kind === receipt ? ['presetBidPrice'] : [ofPartner, 'retailPrice']
  return lists.some((list) => Number(unit?.[list])) ? listPrice(query, lists[0]).valAuxiliary : 0
}

/**
 * The last price in the unit of the line, else the list price of this unit, else the last price in another unit, converted.
 * A line that has no unit yet takes over the last one. What goes back has the price that was paid, not that of a list.
 */
const lastPrice = (kind: number, whose: 'own' | 'any') => (query: PriceQuery) => {
  const last = lastPricedLine(query, kind, whose)
  if (!last) return undefined
  const unit = unitOf({
    ...query,
    unit: query.unit ?? query.goods.goodsManyNorms.find(({ id }) => id === last.unit_id),
  })
  const priceOf = (line: BillLine) => (query.afterDiscount && line.discountUnitPrice) || line.salePrice
  const inUnit = last.unit_id === unit.id ? last : lastPricedLine(query, kind, whose, unit.id)
  // The unit may have held another number of pieces then.
  const isSameUnit = inUnit?.unitScale === Number(unit.scale)
  const price = isSameUnit ? priceOf(inUnit!) : query.isReturned ? 0 : ownListPrice(kind, { ...query, unit })
  const converted = perBasicUnit(round(priceOf(last) / last.unitScale, 8), unit)
  return { ...converted, ...(price && { valAuxiliary: price }) }
}

/** What a product has last cost in the books. */
function lastCost(query: PriceQuery) {
  const last = findLastLine({ goods: query.goods.id, kind: finishedGoods })
  if (!last) return undefined
  const line = bills.line<BillLine>(last.bill, last.id)!
  const cost = (bookedValues(last.bill)({ ...line, side: 'in' }) ?? 0) / line.number
  return { val: priceInUnit(cost, line.unitScale, Number(unitOf(query).scale)) }
}

/** The last discount in the unit of the line, like the price that it belongs to. Only without one, that of any unit. */
const lastDiscount = (kind: number, whose: 'own' | 'any') => (query: PriceQuery) => {
  const line = lastPricedLine(query, kind, whose, unitOf(query).id) ?? lastPricedLine(query, kind, whose)
  return line && { val: line.discountRate }
}

/**
 * A price from the goods record. A unit that has none takes that of another unit, converted. But no customer with a price
 * list of his own pays more than the retail price of a unit because of that.
 */
function listPrice(query: PriceQuery, price: UnitPrice) {
  const { goodsManyNorms } = query.goods
  const unit = unitOf(query)
  const listed = priceOfUnit(goodsManyNorms, unit, price)
  const retail = price === 'presetBidPrice' || Number(unit[price]) ? 0 : Number(unit.retailPrice)
  return {
    val: priceOfUnit(goodsManyNorms, goodsManyNorms[0], price),
    unitAuxiliary: unit.unit,
    valAuxiliary: retail ? Math.min(listed || retail, retail) : listed,
  }
}

const presetPrices: Record<string, UnitPrice> = { 1: 'retailPrice', 2: 'presetPriceOne', 3: 'presetPriceTwo' }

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
    sources: [{ name: '最近入库价', propose: lastCost }, ...[cost, presetBid].map(perLineUnit)],
  },
}
