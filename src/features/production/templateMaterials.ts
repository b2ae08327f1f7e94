import type { BillEditor } from '@/features/bill/editor'
import type { GoodsBill } from '@/features/lines/definition'
import { watch } from 'vue'
import { followProducts, piecesOf } from './templateLines'

/** Lets the materials that templates have added to a bill follow the quantity of their products. */
export function useTemplateMaterials<B extends GoodsBill>({ bill, locked }: Pick<BillEditor<B>, 'bill' | 'locked'>) {
  const products = () =>
    new Map(bill.value.lines.flatMap((line) => (line.productKey ? [[line.productKey, piecesOf(line)]] : [])))
  watch([products, () => bill.value.draft], ([now, shown], [before, shownBefore]) => {
    // Another bill may name its products in the same way, as the copy of a bill does.
    if (locked.value || shown !== shownBefore) return
    const isChanged = ({ productKey }: { productKey: string }) =>
      before.has(productKey) && before.get(productKey) !== now.get(productKey)
    for (const line of bill.value.lines) if (line.neededFor?.some(isChanged)) followProducts(line, now)
  })
}
