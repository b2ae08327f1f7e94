import type { Column, ColumnGroup } from '@/common/columns/column'
import { takeGoodsTitles } from '@/common/utils/setColumn'

/** How a user has arranged the columns of a page, some of them in groups. */
export type Layout = (Column | ColumnGroup)[]

export const flat = (layout: Layout): Column[] => layout.flatMap((entry) => ('subset' in entry ? entry.subset : entry))

/** False for a layout from before the page got or lost columns; a group counts as one. */
export const fits = (layout: Layout, defaults: Layout): boolean => layout.length === defaults.length

/** Puts edited columns back into the groups of the layout; none has left its own. */
export function regrouped(columns: Column[], layout: Layout): Layout {
  const left = [...columns]
  return layout.map((entry) => {
    if (!('subset' in entry)) return left.shift()!
    const subset = left.splice(0, entry.subset.length)
    return { ...entry, show: subset.some(({ zidingyiState }) => zidingyiState), subset }
  })
}

/** Columns for the goods' own fields bear the titles that the user has given those fields. */
export async function titledByGoods(layout: Layout): Promise<Layout> {
  const own = flat(layout).filter(({ props }) => props.startsWith('goodsExtendField'))
  const fields = own.map((column) => ({ ...column, props: column.props.replace('goodsExtendField', 'extendField') }))
  await takeGoodsTitles(fields)
  own.forEach((column, index) => (column.zidingyiName = fields[index].zidingyiName))
  return layout
}
