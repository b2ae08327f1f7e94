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

/**
 * The price of the last line with this goods. A new line that has no unit yet also takes over its unit. In any other
 * unit, the goods cost what they last cost in that unit, as a box may be cheaper than its pieces. If they never had a
 * price in it, they have the list price of the unit, or as much more or less as they were traded at. If the list only
 * multiplies the price of the piece, so does the proposal.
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
  if (!former || Number(former.scale) !== line.unitScale) return proposal
  const [inList, formerInList] = [unit, former].map((one) => listedPrice(kind, { ...query, unit: one }))
  const ratio = Number(unit.scale) / line.unitScale
  if (!inList || !formerInList || round(inList, 2) === round(formerInList * ratio, 2)) return proposal
  // The list may have changed since: who has paid the former list price has no price of his own.
  const price = roundUnitPrice((inList * priceOf(line)) / (line.listedPrice ?? formerInList), 4)
  // A box is never dearer than its pieces.
  return { ...proposal, valAuxiliary: ratio > 1 ? Math.min(price, proposal.valAuxiliary!) : price }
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
function listPrice(query: PriceQuery, price: UnitPrice): Proposal {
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

/**
 * The price of a unit in the list by which goods are bought or sold: that of the customer or, if it has none for the goods,
 * the retail price. Products have no list.
 */
export function listedPrice(kind: number, query: PriceQuery): number | undefined {
  const ofCustomer = presetPrices[query.partner?.setPrice ?? ''] ?? 'retailPrice'
  const lists: UnitPrice[] =
    { [receipt]: ['presetBidPrice' as const], [delivery]: [ofCustomer, 'retailPrice' as const] }[kind] ?? []
  return lists.map((list) => listPrice(query, list).valAuxiliary).find(Boolean)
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
