import { nameInList } from '@/features/goods/names'
import { getAppPriorityValue } from '@/common/utils/priceTracking'
import { getAccountBookId, sysConfig } from '@/common/utils/session'
import { showTextTimeout } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { withLoading } from '@/platform/dialogs'
import { billKinds, areOppositeTrades } from '@rules/bill/kinds'
import type { Bill, BillLine, WithPartner } from '@rules/bill/types'
import { accMul, accSubMoreParam } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import type { GoodsLine, GoodsUnit } from '@rules/goods/types'
import { computed } from 'vue'
import { tracksPrices } from './checks'
import type { GoodsBill, LineList } from './definition'
import { defaultPricesInUnit, exceedsStock, reduceToStock } from './billLine'
import { stockIn } from './stock'

const piecesOf = ({ number, unitScale }: BillLine) => accMul(number, unitScale)

/** The lines of one list, with the rules for their warehouse, quantity and price. */
export function useLineState<B extends GoodsBill>(
  { bill, definition, locked, whenSaved }: BillEditor<B>,
  list: LineList<B>,
) {
  const lines = computed(() => bill.value.lines.filter(({ side }) => side === list.side) as B['lines'])
  const storehouseId = () => bill.value[list.storehouse]
  const storehouseIdOf = (line: BillLine) => (list.inOneStorehouse ? storehouseId() : line.hmxStorehouseId)
  /** Whether goods that are already in the list get no second line. */
  const isOnce = () => Boolean(list.oneLinePerGoods) && !sysConfig().allow_multi_line_entry_goods_info
  const limited = () => list.limitedToStock && !sysConfig().allow_negative_inventory
  const countsSerials = (line: BillLine) => Boolean(list.serials) && hasSerialNumbers(line)
  /** Whether the quantity is the sum of serial numbers or colours and sizes, so that it cannot be typed. */
  const hasDerivedQuantity = (line: BillLine) => countsSerials(line) || hasColorSize(line)

  /** Returns a function that waits for a running save and tells whether the same bill is still shown and editable. */
  function watchEditable() {
    const { draft } = bill.value
    return async () => {
      await whenSaved()
      return bill.value.draft === draft && !locked.value
    }
  }

  /** Whether the price was agreed on the bill from which the line was called in. */
  const isAgreed = ({ callDocumentId, callDocumentType }: BillLine) =>
    Boolean(callDocumentId) && !areOppositeTrades(billKinds[Number(callDocumentType)], definition.kind)
  const pricesFor = (line: BillLine, unit: GoodsUnit) =>
    list.inUnit?.(line, unit, bill.value) ?? defaultPricesInUnit(line, unit, isAgreed(line))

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

  /** The tracked price and discount. A purchase also has a price without tracking. Undefined if they could not be read. */
  async function trackedTerms(
    hmxGoodsId: string,
    line: Pick<GoodsLine, 'unit' | 'unitScale' | 'salePrice'>,
  ): Promise<Partial<Pick<GoodsLine, 'salePrice' | 'discountRate' | 'isPriceTyped'>> | undefined> {
    if (!list.tracked || (!tracksPrices() && list.tracked !== 'purchase')) return {}
    const { hmxCompanyId } = bill.value as Bill & Partial<WithPartner>
    const tracked = await getAppPriorityValue({
      hmxAccountBookId: getAccountBookId(),
      hmxCompanyId,
      hmxGoodsId,
      hmxStorehouseId: storehouseId(),
      unit: line.unit,
      unitScale: line.unitScale,
      isReturned: list.isReturned,
      afterDiscount: list.withoutTrackedDiscount,
      bid: list.tracked,
    })
    return (
      tracked && {
        ...(tracked.salePrice || tracked.isFinal
          ? { salePrice: tracked.salePrice, isPriceTyped: Boolean(tracked.isTyped) }
          : { salePrice: line.salePrice }),
        ...(tracksPrices() && !list.withoutTrackedDiscount && { discountRate: Number(tracked.discountRate) }),
      }
    )
  }

  return {
    lines,
    storehouseId,
    storehouseIdOf,
    isOnce,
    limited,
    isShort,
    countsSerials,
    hasDerivedQuantity,
    isAgreed,
    watchEditable,
    pricesFor,
    keepWithinStock,
    keepWithinUsable,
    trackedTerms,
  }
}

export type LineState<B extends GoodsBill> = ReturnType<typeof useLineState<B>>
