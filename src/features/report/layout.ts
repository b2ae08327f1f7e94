import type { Column, ColumnGroup } from '@/common/columns/column'
import { applyGoodsTitles } from '@/common/utils/setColumn'

/**
 * The columns of a page in their order, with the titles and the visibility that the user has set. They can be grouped.
 */
export type Layout = (Column | ColumnGroup)[]

/** All columns of a layout, without their groups. */
export const flat = (layout: Layout): Column[] => layout.flatMap((entry) => ('subset' in entry ? entry.subset : entry))

/** Whether a stored layout is still valid. It is not if the page has got or lost columns or groups since. */
export const fits = (layout: Layout, defaults: Layout): boolean => layout.length === defaults.length

/** Puts edited columns back into their groups. They must still be in the order of the groups. */
export function regrouped(columns: Column[], layout: Layout): Layout {
  const remaining = [...columns]
  return layout.map((entry) => {
    if (!('subset' in entry)) return remaining.shift()!
    const subset = remaining.splice(0, entry.subset.length)
    return { ...entry, show: subset.some(({ zidingyiState }) => zidingyiState), subset }
  })
}

/** Gives the columns for extension fields of goods the titles that the user has chosen for these fields. */
export async function titledByGoods(layout: Layout): Promise<Layout> {
  const columns = flat(layout).filter(({ props }) => props.startsWith('goodsExtendField'))
  const fields = columns.map((column) => ({
    ...column,
    props: column.props.replace('goodsExtendField', 'extendField'),
  }))
  await applyGoodsTitles(fields)
  columns.forEach((column, index) => (column.zidingyiName = fields[index].zidingyiName))
  return layout
}
