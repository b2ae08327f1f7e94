import { stockedNatures } from '@rules/goods/choices'
import { goods, type StoredGoods } from '../records/goods'
import { round } from '@rules/exact'
import { both, type ReportQuery } from './query'
import { byGoods, type Grouping } from './groupings'
import { select, sinceBeginning, type Summed } from './selection'
import { movements, stock } from './sources'
import { summed } from './formats'

/** What lies in the warehouses, now and at the ends of a time. */

/** Services lie nowhere. */
export const stockedGoods = (match = {}) => goods.ids({ match: { goodsNatureId: stockedNatures, ...match } })

export const byStockedGoods: Grouping = { ...byGoods, all: () => stockedGoods() }

export const stockSums = summed('number', 'value')

/** Stock has no kinds of bills and no partners, whatever else a report is narrowed by. */
const placed = (
  { goods, storehouse, workplace, pageNo, pageSize, from, to }: ReportQuery,
  only?: string[],
): ReportQuery => ({
  goods: both(only, goods),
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

/** What lies there now, of each of the asked goods or only of the named ones. */
export const currentStock = (asked: ReportQuery, only?: string[]) =>
  select(stock, placed(asked, only)).groups('goods', stockSums)

/**
 * What has moved since the time began, also after its end, which sums may ask for as `:end`. With what lies there now
 * it tells what lay there at any time since, without reading the years before. What the books began with never moved.
 */
export const movedSince = <Name extends string>(
  asked: ReportQuery,
  key: string | string[],
  sums: Summed<Name>,
  only?: string[],
) =>
  select(
    movements,
    { ...placed(asked, only), to: '9999' },
    { where: [sinceBeginning], values: { end: asked.to } },
  ).groups(key, sums)

/** So many of the largest unit, then of the next: "2箱6个". */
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
