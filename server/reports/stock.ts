import { stockedNatures } from '@rules/goods/choices'
import { goods, type StoredGoods } from '../records/goods'
import { round } from '@rules/exact'
import { intersect, type ReportQuery } from './query'
import { byGoods, type Grouping } from './groupings'
import { select, withoutOpenings, type Summed } from './selection'
import { movements, stock } from './sources'
import { sumColumns } from './formats'

/** The stock now, and at the beginning and the end of a period. */

/** The ids of all goods but services, which have no stock. */
export const stockedGoods = (match = {}) => goods.ids({ match: { goodsNatureId: stockedNatures, ...match } })

export const byStockedGoods: Grouping = { ...byGoods, all: () => stockedGoods() }

export const stockSums = sumColumns('number', 'value')

/** Keeps only the filters that apply to stock, which has no kinds of bills and no partners. */
const stockFilters = (
  { goods, storehouse, workplace, pageNo, pageSize, from, to }: ReportQuery,
  only?: string[],
): ReportQuery => ({
  goods: intersect(only, goods),
  storehouse,
  workplace,
  pageNo,
  pageSize,
  from,
  to,
  dueFrom: '',
  dueTo: '',
  search: '',
  number: '',
  hideReversed: true,
  byCategory: false,
  showZero: false,
})

/** The current stock of each goods; `only` limits it to these goods. */
export const currentStock = (asked: ReportQuery, only?: string[]) =>
  select(stock, stockFilters(asked, only)).groups('goods', stockSums)

/**
 * Sums all movements from the beginning of the period until now. The current stock less these sums is the stock at the
 * beginning, found without reading earlier years. In `sums`, `:end` is the last day of the period. The opening stock is
 * no movement.
 */
export const movementsSince = <Name extends string>(
  asked: ReportQuery,
  key: string | string[],
  sums: Summed<Name>,
  only?: string[],
) =>
  select(
    movements,
    { ...stockFilters(asked, only), to: '9999' },
    { where: [withoutOpenings], values: { end: asked.to } },
  ).groups(key, sums)

/** Splits a quantity into all units of the goods, the largest first, such as "2箱6个". */
export function inAllUnits(record: StoredGoods, number: number): string {
  const sizes = record.goodsManyNorms.map(({ unit, scale }) => ({ unit, scale: Number(scale) || 1 }))
  if (sizes.length < 2) return ''
  let left = Math.abs(number)
  const parts = sizes
    .sort((one, other) => other.scale - one.scale)
    .flatMap(({ unit, scale }) => {
      const count = scale === 1 ? round(left, 4) : Math.floor(round(left / scale, 8))
      left = round(left - count * scale, 4)
      return count ? `${count}${unit}` : []
    })
  return (number < 0 ? '-' : '') + (parts.join('') || `0${sizes.at(-1)!.unit}`)
}
