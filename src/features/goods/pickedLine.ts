import { getUpdateSpecialColorSize } from '@rules/goods/goodsLine'
import { accAdd, accMul, delcommafy, formatPrice, typedNumber, unitPricePlaces } from '@/common/utils/numbers'
import { getTracingPrice, type Tracked } from '@/common/utils/priceTracking'
import { newBaseUnit, priceOfUnit, roundDerivedPrice, roundUnitPrice } from '@rules/goods/units'
import type { Figure, Goods, GoodsLine, GoodsUnit, SerialNumber, UnitPrice } from '@rules/goods/types'

/** The prices, quantities and units of a goods line. Each function returns the changed fields. */

type Terms = Pick<GoodsLine, 'salePrice' | 'discountRate' | 'taxRate'>
type Prices = Terms & Pick<GoodsLine, 'discountUnitPrice' | 'taxUnitPrice' | 'taxPrice' | 'allPrice'>
export type PriceField = keyof Terms | 'discountUnitPrice' | 'taxUnitPrice'

export const asUnitPrice = (value: unknown) => roundUnitPrice(delcommafy(value) || 0, unitPricePlaces())
export const asPrice = (value: unknown) => delcommafy(formatPrice(value))

const percentOf = (value: unknown, rate: unknown) => accMul(accMul(value, rate), 0.01)
/** The whole of which `part` is `rate` percent. */
const wholeFrom = (part: number, rate: number) => accMul(part, 100) / rate

/** Computes the prices and the amount from unit price, discount and tax. Unit prices in `typed` are not recomputed. */
export function priceLine(
  { salePrice, discountRate, taxRate }: Terms,
  quantity: Figure,
  typed: Partial<Prices> = {},
): Prices {
  const rounded = (price: number) => roundDerivedPrice(price, salePrice, unitPricePlaces())
  const discountUnitPrice = typed.discountUnitPrice ?? rounded(percentOf(salePrice, discountRate))
  const taxUnitPrice = typed.taxUnitPrice ?? rounded(percentOf(discountUnitPrice, accAdd(100, taxRate)))
  return {
    salePrice,
    discountRate,
    taxRate,
    discountUnitPrice,
    taxUnitPrice,
    taxPrice: asPrice(percentOf(accMul(discountUnitPrice, taxRate), quantity)),
    allPrice: asPrice(accMul(taxUnitPrice, quantity)),
  }
}

/**
 * Computes all prices after the user has typed one of them. From a later price, the unit price follows backwards. An emptied
 * price is 0, but not typed.
 */
export function enterPrice(
  line: Terms,
  quantity: Figure,
  field: PriceField,
  value: unknown,
): Partial<Prices & Pick<GoodsLine, 'isPriceTyped'>> {
  const isEmptied = !String(value).trim()
  // Who empties the discount rate wants no discount.
  const figure = field === 'discountRate' && isEmptied ? 100 : typedNumber(value)
  if (field === 'discountRate' || field === 'taxRate') return priceLine({ ...line, [field]: figure }, quantity)
  const price = asUnitPrice(figure)
  if (field === 'salePrice') return { ...priceLine({ ...line, salePrice: price }, quantity), isPriceTyped: !isEmptied }
  if (!price) return {}
  // With a discount rate of 0 the price before discount cannot be computed, so the typed price ends the discount.
  const discountRate = line.discountRate || 100
  const beforeTax = field === 'taxUnitPrice' ? asUnitPrice(wholeFrom(price, accAdd(100, line.taxRate))) : price
  const salePrice = asUnitPrice(wholeFrom(beforeTax, discountRate))
  return { ...priceLine({ ...line, salePrice, discountRate }, quantity, { [field]: price }), isPriceTyped: true }
}

/** Changes the quantity. The unit prices stay: one that was typed could differ by a cent if it were computed again. */
export const countLine = (line: Prices, selectNumber: number) => ({
  selectNumber,
  ...priceLine(line, selectNumber, line),
})

/** Applies the answer of the dialog for colours and sizes. */
export const countColorSizes = (
  line: Prices,
  answer: Parameters<typeof getUpdateSpecialColorSize>[0] & { totalNumber: number },
) => ({
  ...countLine(line, answer.totalNumber),
  attributeOrderInfoRequest: getUpdateSpecialColorSize(answer),
})

export const countSerialNumbers = (line: Prices, serialNumberList: SerialNumber[]) => ({
  ...countLine(line, serialNumberList.length),
  serialNumberList,
})

const inUnit = ({ id, unit, scale, specs, barCode }: GoodsUnit) => ({
  unit_id: id,
  unit,
  unitScale: scale,
  norms: specs ?? '',
  specs: specs ?? '',
  goodsCode: barCode ?? '',
})

/** The list from which prices are proposed. In opening stock a price is a cost, so a selling price is none. */
const listFor = (bid?: string): UnitPrice => (bid === 'opening' ? 'presetBidPrice' : 'retailPrice')

/** Changes the unit of the line, with the list price of that unit. */
export const changeUnit = (line: GoodsLine, unit: GoodsUnit, bid?: string) => ({
  ...inUnit(unit),
  ...priceLine({ ...line, salePrice: listPrice(line.goodsManyNorms, unit, listFor(bid)) }, line.selectNumber),
  isPriceTyped: false,
})

/** The units of a goods. If the record has none, its basic unit. */
function unitsOf({ goodsManyNorms, baseUnit_dictText = '', retailPrice, specs, barCode }: Goods): GoodsUnit[] {
  return goodsManyNorms?.length
    ? goodsManyNorms
    : [{ ...newBaseUnit(), unit: baseUnit_dictText, retailPrice, specs, barCode }]
}

/**
 * A price of the goods record as a new line takes it. It is rounded, unless it was converted from another unit or is too
 * small for that.
 */
export function listPrice(units: GoodsUnit[], unit: GoodsUnit, price: UnitPrice = 'retailPrice'): number {
  const listed = priceOfUnit(units, unit, price)
  return delcommafy(unit[price]) ? asUnitPrice(listed) : listed
}

/** The price with which a new line starts: the list price or, on a purchase, the preset one if there is one. */
const firstPrice = (units: GoodsUnit[], unit: GoodsUnit, bid?: string) =>
  (bid === 'purchase' && listPrice(units, unit, 'presetBidPrice')) || listPrice(units, unit, listFor(bid))

/** Creates a line for a goods, in the default unit unless another is passed. */
export function newLine(
  goods: Goods,
  fields: Pick<GoodsLine, 'selectNumber' | 'hmxStorehouseId' | 'specialColorSize'>,
  unit = unitsOf(goods).find((row) => row.unit === goods.defaultUnit) ?? unitsOf(goods)[0],
  bid?: string,
): GoodsLine {
  const units = unitsOf(goods)
  const terms = { salePrice: firstPrice(units, unit, bid), discountRate: 100, taxRate: 0 }
  const [stock] = goods.goodsInventoryVos ?? []
  return {
    ...goods,
    ...(stock && { number: stock.number, useNumber: stock.useNumber, costPrice: stock.costPrice }),
    ...fields,
    goodsManyNorms: units,
    ...inUnit(unit),
    ...priceLine(terms, fields.selectNumber),
    isPriceTyped: false,
  }
}

/** Applies the tracked price and discount, and the unit of the tracked price unless the user has chosen one. */
export function takeTracked(line: GoodsLine, { price, discountRate }: Tracked, unitChosen: boolean) {
  const trackedUnit = unitChosen ? undefined : line.goodsManyNorms.find(({ unit }) => unit === price?.unitAuxiliary)
  const unit = trackedUnit ? inUnit(trackedUnit) : {}
  const { unit: name, unitScale } = { ...line, ...unit }
  const ownPrice = trackedUnit ? listPrice(line.goodsManyNorms, trackedUnit) : line.salePrice
  const terms = {
    // A price that is hidden from the user tells only the unit.
    salePrice: (price && getTracingPrice(name, unitScale, price)) || (price?.isFinal ? 0 : ownPrice),
    discountRate: discountRate === undefined ? line.discountRate : delcommafy(discountRate),
    taxRate: line.taxRate,
  }
  return { ...unit, ...priceLine(terms, line.selectNumber), isPriceTyped: false }
}
