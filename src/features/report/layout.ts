import type { Column, ColumnGroup } from '@/common/columns/column'
import { takeGoodsTitles } from '@/common/utils/setColumn'

/** The column layout of a page. Columns can be in groups. */
export type Layout = (Column | ColumnGroup)[]

export const flat = (layout: Layout): Column[] => layout.flatMap((entry) => ('subset' in entry ? entry.subset : entry))

/** Whether a stored layout is still valid. It is not if the page has got or lost columns or groups since. */
export const fits = (layout: Layout, defaults: Layout): boolean => layout.length === defaults.length

/** Puts edited columns back into their groups. They must still be in the order of the groups. */
export function regrouped(columns: Column[], layout: Layout): Layout {
  const left = [...columns]
  return layout.map((entry) => {
    if (!('subset' in entry)) return left.shift()!
    const subset = left.splice(0, entry.subset.length)
    return { ...entry, show: subset.some(({ zidingyiState }) => zidingyiState), subset }
  })
}

/** Gives the columns for extension fields of goods the titles that the user has chosen for these fields. */
export async function titledByGoods(layout: Layout): Promise<Layout> {
  const own = flat(layout).filter(({ props }) => props.startsWith('goodsExtendField'))
  const fields = own.map((column) => ({ ...column, props: column.props.replace('goodsExtendField', 'extendField') }))
  await takeGoodsTitles(fields)
  own.forEach((column, index) => (column.zidingyiName = fields[index].zidingyiName))
  return layout
}
