import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { figure } from '@/features/bill/wire'
import { withLoading } from '@/platform/dialogs'
import { unitFields } from '@rules/bill/lineQuantities'
import type { BillLine } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import type { GoodsBill } from './definition'
import type { LineState } from './lineState'
import { changeLine } from './billLine'
import { stockIn } from './stock'

/** Changes the unit or the warehouse of a line, together with its price or its stock. */
export function useLineChoices<B extends GoodsBill>(
  editor: BillEditor<B>,
  { countsSerials, isAgreed, pricesFor, trackedTerms, keepWithinStock }: LineState<B>,
) {
  /** Reads the units of the goods, if the line was loaded without them. */
  async function readUnits(line: BillLine) {
    if (line.goodsManyNorms.length) return
    const path = '/hmxGoods/hmxGoods/getManyNormsById'
    const { code, result } = await getAction<GoodsUnit[] | null>(path, { goodsId: line.goodsId })
    if (code !== 200 || !result) return
    const currentUnit = result.find(({ id }) => id === line.unit_id) ?? result.find(({ unit }) => unit === line.unit)
    const unit_id = currentUnit?.id ?? line.unit_id
    editor.quietly(() => Object.assign(line, { goodsManyNorms: result, unit_id }))
  }

  /** Gives a line another unit, with its price. A price that was agreed on another bill is converted. */
  async function unitChange(line: BillLine, id: string) {
    const unit = line.goodsManyNorms.find((row) => row.id === id)
    if (!unit || id === line.unit_id) return
    changeLine(line, { ...unitFields(unit), ...pricesFor(line, unit) })
    if (isAgreed(line)) return
    // The loading mask keeps the user from saving the retail price before the tracked price has arrived.
    const terms = await withLoading(trackedTerms(line.goodsId, line))
    if (terms && line.unit_id === id) changeLine(line, terms)
  }

  async function goodsStorehouseChange(line: BillLine, id: string) {
    if (id === line.hmxStorehouseId) return
    // If the stock is read late, or not at all, that of the former warehouse must not limit the quantity.
    const unknown = { useNumber: undefined, ...(countsSerials(line) && { number: 0, serialNumberList: [] }) }
    changeLine(line, { hmxStorehouseId: id, ...unknown })
    const { success, message, result } = await stockIn(line.goodsId, id, editor.bill.value.id)
    if (!success) return showText(message)
    if (line.hmxStorehouseId !== id) return
    line.useNumber = figure(result?.useNumber ?? result?.number)
    keepWithinStock(line)
  }

  return { readUnits, unitChange, goodsStorehouseChange }
}
