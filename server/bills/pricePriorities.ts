import type { BillLine } from '@rules/bill/types'
import { isOn } from '../access/books'
import { collection } from '../core/collection'
import { keepThroughReset } from '../core/reset'
import { goods, type StoredGoods } from '../records/goods'
import { partners } from '../records/partners'
import { presetBid, priceSources, type Question } from './priceSources'

/** The order in which the sources of prices and discounts are tried (价格优先级), and the first answer. */

export const [on, off] = ['0', '1']
const purchasePrices = 2

/** Only changed settings are stored. */
export const priorities = collection<{ source: string; status: string; idx: number }>('price_priority', ['source'])
keepThroughReset('price_priority')

export const configTypes = Object.keys(priceSources).map(Number)
const idOf = (configType: number, place: number) => `${configType}0${place + 1}`
export const sourceIds = configTypes.flatMap((type) => priceSources[type].sources.map((_, place) => idOf(type, place)))

export function sourcesInOrder(configType: number) {
  const entries = priceSources[configType].sources.map((source, place) => {
    const id = idOf(configType, place)
    const { status = source.off ? off : on, idx = place } = priorities.first({ source: id }) ?? {}
    return { id, status, idx, source }
  })
  return entries.sort((one, other) => one.idx - other.idx)
}

export function firstResult(configType: number, question: Question) {
  for (const { status, source } of sourcesInOrder(configType)) {
    const answer = status === on ? source.answer(question) : undefined
    if (answer?.val) return answer
  }
  return null
}

/** The proposed price of a new purchase line, per unit of the line; 0 if none is known. */
export function proposedPurchasePrice(
  { goodsId, unit_id, hmxStorehouseId: storehouse }: BillLine,
  supplier: string,
): number {
  const record = goods.get(goodsId) as StoredGoods
  const unit = record.goodsManyNorms.find(({ id }) => id === unit_id)
  const question = { goods: record, partner: partners.get(supplier), storehouse, unit }
  const answer = isOn('enable_price_tracking') ? firstResult(purchasePrices, question) : presetBid.answer(question)
  return answer?.valAuxiliary ?? 0
}
