import { sysConfig } from '@/common/utils/session'
import type { BillEditor } from '@/features/bill/editor'
import { billKinds, areOppositeTrades } from '@rules/bill/kinds'
import type { BillLine } from '@rules/bill/types'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import type { GoodsUnit } from '@rules/goods/types'
import { computed } from 'vue'
import type { GoodsBill, LineList } from './definition'
import { defaultPricesInUnit } from './billLine'
import { useStockLimit } from './stockLimit'
import { trackedTerms, type TermsLine } from './trackedTerms'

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

  return {
    lines,
    storehouseId,
    storehouseIdOf,
    isOnce,
    countsSerials,
    hasDerivedQuantity,
    isAgreed,
    watchEditable,
    pricesFor,
    ...useStockLimit(bill, list, { lines, storehouseIdOf, hasDerivedQuantity }),
    trackedTerms: (goodsId: string, line: TermsLine) => trackedTerms(bill.value, list, goodsId, line),
  }
}

export type LineState<B extends GoodsBill> = ReturnType<typeof useLineState<B>>
