import { stockedNatures } from '@rules/goods/choices'
import { goods, type StoredGoods } from '../records/goods'
import { round } from '@rules/exact'
import { intersect, noFilters, type ReportQuery } from './query'
import { byGoods, type Grouping } from './groupings'
import { select, withoutOpenings, type SumExpressions } from './selection'
import { movements, stock } from './sources'
import { sumColumns } from './formats'

/** The present stock, and the movements from which the stock on earlier days is computed. */

/** The ids of all goods except services, which have no stock. */
export const stockedGoods = (match = {}) => goods.ids({ match: { goodsNatureId: stockedNatures, ...match } })

export const byStockedGoods: Grouping = { ...byGoods, all: () => stockedGoods() }

export const stockSums = sumColumns('number', 'value')

/** A request without the filters that do not apply to stock, such as those for kinds of bills and partners. */
const stockFilters = (
  { goods, storehouse, workplace, pageNo, pageSize, from, to }: ReportQuery,
  only?: string[],
): ReportQuery => ({
  ...noFilters,
  goods: intersect(only, goods),
  storehouse,
  workplace,
  pageNo,
  pageSize,
  from,
  to,
})

/** The present stock of each goods; `only` limits it to these goods. */
export const currentStock = (query: ReportQuery, only?: string[]) =>
  select(stock, stockFilters(query, only)).groups('goods', stockSums)

/**
 * Sums all movements from the first day of the period until now, without the opening stock. The present stock minus
 * these sums is the stock before the period; earlier years need not be read. In `sums`, `:end` is the last day of the
 * period.
 */
export const movementsSince = <Name extends string>(
  query: ReportQuery,
  key: string | string[],
  sums: SumExpressions<Name>,
  only?: string[],
) =>
  select(
    movements,
    { ...stockFilters(query, only), to: '9999' },
    { where: [withoutOpenings], values: { end: query.to } },
  ).groups(key, sums)

/** Splits a quantity into all units of the goods, the largest first, such as "2箱6个". */
export function inAllUnits(record: StoredGoods, number: number): string {
  const units = record.goodsManyNorms.map(({ unit, scale }) => ({ unit, scale: Number(scale) || 1 }))
  if (units.length < 2) return ''
  let rest = Math.abs(number)
  const parts = units
    .sort((one, other) => other.scale - one.scale)
    .flatMap(({ unit, scale }) => {
      const count = scale === 1 ? round(rest, 4) : Math.floor(round(rest / scale, 8))
      rest = round(rest - count * scale, 4)
      return count ? `${count}${unit}` : []
    })
  return (number < 0 ? '-' : '') + (parts.join('') || `0${units.at(-1)!.unit}`)
}
