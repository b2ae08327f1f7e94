import type { BillLine } from '@rules/bill/types'
import { priceOfUnit, roundUnitPrice } from '@rules/goods/units'
import { isOn } from '../../access/books'
import type { Call } from '../../core/api'
import { collection } from '../../core/collection'
import { keepThroughReset } from '../../core/reset'
import { goods, type StoredGoods } from '../../records/goods'
import type { Version } from '../../records/masters'
import { partners } from '../../records/partners'
import { visibleWarehouses } from '../../records/warehouses'
import { decimalPlaces } from '../lines/pricedLines'
import { cost, priceSources, unitOf, type PriceQuery } from './priceSources'

/** The order in which the sources of prices and discounts are tried (价格优先级), as the user has set it. */

export const [on, off] = ['0', '1']
const purchasePrices = 2
export const costsOfProducts = 5

/**
 * The settings of the sources. Only changed ones are stored. All sources of a type have the same revision, since they are
 * saved together.
 */
export const priorities = collection<{ source: string; status: string; idx: number } & Version>('price_priority', [
  'source',
])
keepThroughReset('price_priority')

export const configTypes = Object.keys(priceSources).map(Number)
const idOf = (configType: number, index: number) => `${configType}0${index + 1}`
export const sourceIds = configTypes.flatMap((type) => priceSources[type].sources.map((_, index) => idOf(type, index)))

export function sourcesInOrder(configType: number) {
  const entries = priceSources[configType].sources.map((source, index) => {
    const id = idOf(configType, index)
    const { status = source.off ? off : on, idx = index } = priorities.first({ source: id }) ?? {}
    return { id, status, idx, source }
  })
  return entries.sort((one, other) => one.idx - other.idx)
}

export function firstProposal(configType: number, query: PriceQuery) {
  for (const { status, source } of sourcesInOrder(configType)) {
    const proposal = status === on ? source.propose(query) : undefined
    if (proposal?.val) return proposal
  }
}

const rounded = (price = 0) => roundUnitPrice(price, decimalPlaces('unit_price'))

/** The known cost, as it is proposed for goods that have no purchase price. */
export const proposedCost = (query: PriceQuery): number => rounded(cost.propose(query)?.valAuxiliary)

/**
 * The price that is proposed for a new purchase line, and its unit. It is 0 if no purchase price and no cost is known,
 * since nobody buys at his own selling price.
 */
export function purchaseProposal(query: PriceQuery): { unit: string; price: number } {
  const { goodsManyNorms } = query.goods
  const tracked = isOn('enable_price_tracking') ? firstProposal(purchasePrices, query) : undefined
  const unit = query.unit ?? goodsManyNorms.find((row) => row.unit === tracked?.unitAuxiliary) ?? unitOf(query)
  const preset = priceOfUnit(goodsManyNorms, unit, 'presetBidPrice')
  const price =
    rounded(tracked?.valAuxiliary) ||
    (Number(unit.presetBidPrice) ? rounded(preset) : preset) ||
    proposedCost({ ...query, unit })
  return { unit: unit.unit, price }
}

/** The price that was proposed for a purchase line to users who may see it, per unit of the line. */
export function proposedPurchasePrice(
  line: BillLine,
  storehouse: string,
  supplier: string,
  call: Call,
  terms: Pick<PriceQuery, 'afterDiscount' | 'isReturned'>,
): number {
  const record = goods.get(line.goodsId) as StoredGoods
  const unit = record.goodsManyNorms.find(({ id }) => id === line.unit_id)!
  const partner = partners.get(supplier)
  return purchaseProposal({ goods: record, partner, unit, ...placesFor(call, storehouse), ...terms }).price
}

/** The warehouses whose costs may be proposed to the user on a bill for this one. */
export const placesFor = (call: Pick<Call, 'member'>, storehouse: string) => ({
  places: visibleWarehouses(call, storehouse),
  allPlaces: visibleWarehouses(call),
})
