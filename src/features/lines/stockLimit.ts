import { nameInList } from '@/features/goods/names'
import { sysConfig } from '@/common/utils/session'
import { showTextTimeout } from '@/common/utils/toast'
import { withLoading } from '@/platform/dialogs'
import type { BillLine } from '@rules/bill/types'
import { accMul, accSubMoreParam } from '@rules/exact'
import type { ComputedRef, Ref } from 'vue'
import type { GoodsBill, LineList } from './definition'
import { exceedsStock, reduceToStock } from './billLine'
import { stockIn } from './stock'

const piecesOf = ({ number, unitScale }: BillLine) => accMul(number, unitScale)

interface ListState {
  lines: ComputedRef<BillLine[]>
  storehouseIdOf(line: BillLine): string
  hasDerivedQuantity(line: BillLine): boolean
}

/** Keeps the quantities of a list within the usable stock, if the list is limited to it. */
export function useStockLimit<B extends GoodsBill>(
  bill: Ref<B>,
  list: LineList<B>,
  { lines, storehouseIdOf, hasDerivedQuantity }: ListState,
) {
  const limited = () => list.limitedToStock && !sysConfig().allow_negative_inventory

  /**
   * Whether these pieces of a line exceed the usable stock. Lines keep the stock with which their goods were read, but
   * others may have received more since, and a saved bill can also take what it has reserved itself and no longer needs.
   */
  async function isShort(line: BillLine, pieces = piecesOf(line)): Promise<boolean> {
    // On pickings, the user can enter the usable stock.
    if (!exceedsStock(line, pieces) || 'inventoryNumber' in line) return exceedsStock(line, pieces)
    const { goodsId } = line
    const place = storehouseIdOf(line)
    const reply = await withLoading(stockIn(goodsId, place, bill.value.id)).catch(() => undefined)
    const others = lines.value.filter((one) => one !== line && one.goodsId === goodsId && storehouseIdOf(one) === place)
    const usable = reply?.result?.useNumber
    // Without a reply, the server decides when the bill is saved. Else goods that are there would be left out.
    line.useNumber = usable === undefined ? undefined : accSubMoreParam([usable, ...others.map(piecesOf)])
    return exceedsStock(line, pieces)
  }

  /**
   * Reduces lines to the usable stock. If several were added together, the message names those that were reduced, and where
   * less than one of the unit is left, it tells how much there is.
   */
  function keepWithinStock(...added: BillLine[]) {
    if (!limited()) return
    const reduced = added.filter((line) => !hasDerivedQuantity(line) && reduceToStock(line))
    if (!reduced.length) return
    const message =
      typeof list.limitedToStock === 'string' ? list.limitedToStock : '数量已超出库存数量，已重置为最大库存数量'
    const restOf = ({ number, useNumber = 0, baseUnit_dictText = '' }: BillLine) =>
      !number && useNumber > 0 ? `只剩${useNumber}${baseUnit_dictText}` : ''
    const named = reduced.filter((line) => added.length > 1 || restOf(line))
    const names = named.map((line) => nameInList(line) + restOf(line)).join('、')
    showTextTimeout(names ? `${message}：${names}` : message)
  }

  /** The same, but a saved bill first reads what it can use of its own reservation. */
  async function keepWithinUsable(...added: BillLine[]) {
    if (limited()) await Promise.all(added.map((line) => isShort(line)))
    keepWithinStock(...added)
  }

  return { limited, isShort, keepWithinStock, keepWithinUsable }
}
