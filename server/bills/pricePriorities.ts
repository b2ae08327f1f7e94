import type { BillLine } from '@rules/bill/types'
import { round } from '@rules/exact'
import { priceOfUnit } from '@rules/goods/units'
import { isOn } from '../access/books'
import { collection } from '../core/collection'
import { keepThroughReset } from '../core/reset'
import { goods, type StoredGoods } from '../records/goods'
import { partners } from '../records/partners'
import { decimalPlaces } from './prices'
import { cost, priceSources, type PriceQuery } from './priceSources'

/** The order in which the sources of prices and discounts are tried (价格优先级), as the user has set it. */

export const [on, off] = ['0', '1']
const purchasePrices = 2

/** The settings of the sources. Only changed ones are stored. */
export const priorities = collection<{ source: string; status: string; idx: number }>('price_priority', ['source'])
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
  return null
}

/**
 * The price that the page proposes for a new purchase line to users who may see it, per unit of the line; 0 if none is
 * known. `storehouse` is the warehouse of the bill.
 */
export function proposedPurchasePrice({ goodsId, unit_id }: BillLine, storehouse: string, supplier?: string): number {
  const record = goods.get(goodsId) as StoredGoods
  const { goodsManyNorms } = record
  const unit = goodsManyNorms.find(({ id }) => id === unit_id)!
  const query = { goods: record, partner: partners.get(supplier), places: storehouse, unit }
  const rounded = (price = 0) => round(price, decimalPlaces('unit_price'))
  const tracked = isOn('enable_price_tracking') ? firstProposal(purchasePrices, query) : undefined
  const preset = priceOfUnit(goodsManyNorms, unit, 'presetBidPrice')
  return (
    rounded(tracked?.valAuxiliary) ||
    (Number(unit.presetBidPrice) ? rounded(preset) : preset) ||
    rounded(cost.propose(query)?.valAuxiliary)
  )
}
