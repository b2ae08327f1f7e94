import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import type { GoodsBill } from '@/features/lines/definition'
import type { BillLine, Side } from '@rules/bill/types'
import { toRaw, watch } from 'vue'
import type { Template } from './template'
import { followProducts, type Product } from './templateLines'

interface Content {
  products: Product[]
  /** The materials of the products. Without any, nothing can follow. */
  materials: BillLine[]
  /** What the page calls the products on this side, and the list of their materials. */
  namesFor(side?: Side): [string, string]
}

/**
 * Lets the materials on a bill follow the quantity of their products, if they came from templates. `contentOf` finds both
 * on the bill. The page calls `note` with the templates that it has used.
 */
export function useTemplateMaterials<B extends GoodsBill>(
  { bill, locked }: Pick<BillEditor<B>, 'bill' | 'locked'>,
  contentOf: (lines: BillLine[], templates: Template[]) => Content,
) {
  /** The templates from which the materials of this bill came. */
  let used: { draft?: string; templates: Template[] } = { templates: [] }
  const templatesUsed = () => (used.draft === bill.value.draft ? used.templates : [])
  const content = () => contentOf(bill.value.lines, templatesUsed())
  // After its audit, a bill tells what was taken. Who corrects its products then has taken no other materials.
  watch(locked, (isLocked) => isLocked && (used = { templates: [] }))

  // Materials follow the quantity that the user types for a product. If the bill was read again, or its save has left
  // products out, it has other lines, and the materials that it should.
  let known = { lines: toRaw(bill.value.lines), products: content().products }
  watch(content, ({ products, materials, namesFor }) => {
    const { lines } = bill.value
    const before = known.lines === toRaw(lines) ? known.products : []
    const areSame =
      before.length === products.length && products.every(({ goodsId }, index) => goodsId === before[index].goodsId)
    // While a quantity is typed anew, its field is empty for a moment.
    const after = areSame ? products.map((one, index) => (one.pieces ? one : before[index])) : products
    known = { lines: toRaw(lines), products: after }
    const changed = areSame ? after.find(({ pieces }, index) => pieces !== before[index].pieces) : undefined
    const [product, list] = namesFor(changed?.side)
    if (locked.value || !materials.length) return
    if (products.length < before.length) showText(`${product}已删除，请核对${list}`)
    if (!changed) return
    const haveFollowed = followProducts(materials, templatesUsed(), before, after)
    showText(haveFollowed ? `${list}已随${product}更改` : `${product}数量已更改，请核对${list}`)
  })

  return {
    note(templates: Template[]) {
      const isOther = ({ id }: Template) => templates.every((one) => one.id !== id)
      used = { draft: bill.value.draft, templates: [...templatesUsed().filter(isOther), ...templates] }
    },
  }
}
