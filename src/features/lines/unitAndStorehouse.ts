import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { figure } from '@/features/bill/wire'
import { typingEnded } from '@/platform/typing'
import { unitFields } from '@rules/bill/lineQuantities'
import type { BillLine } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import type { GoodsBill } from './definition'
import { takeTrackedTerms, type LineState } from './lineState'
import { changeLine } from './billLine'
import { stockIn } from './stock'
import { toRaw } from 'vue'

const unitTerms = (line: BillLine) => {
  const { unit_id, salePrice, discountRate, discountUnitPrice, taxRate, taxUnitPrice } = line
  const { isPriceTyped, priceBefore, isPriceNamed, suggestionId, pricedUnitId, hasNewUnit } = line
  const prices = { salePrice, discountRate, discountUnitPrice, taxRate, taxUnitPrice }
  return { unit_id, ...prices, isPriceTyped, priceBefore, isPriceNamed, suggestionId, pricedUnitId, hasNewUnit }
}
type UnitTerms = ReturnType<typeof unitTerms>

/** The terms of a line before and after the user last chose a unit for it. */
const lastChoices = new WeakMap<object, { before: UnitTerms; after: UnitTerms }>()

/** The terms that a line had in a unit, if the user has chosen another one by mistake, and changed nothing since. */
function termsBack(line: BillLine, id: string): UnitTerms | undefined {
  const choice = lastChoices.get(toRaw(line))
  if (choice?.before.unit_id !== id) return undefined
  return JSON.stringify(choice.after) === JSON.stringify(unitTerms(line)) ? choice.before : undefined
}

/** Changes the unit or the warehouse of a line, together with its price or its stock. */
export function useLineChoices<B extends GoodsBill>(editor: BillEditor<B>, lineState: LineState<B>) {
  const { countsSerials, pricesFor, keepWithinStock } = lineState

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

  async function unitChange(line: BillLine, id: string) {
    const unit = line.goodsManyNorms.find((row) => row.id === id)
    if (!unit || id === line.unit_id) return
    const known = termsBack(line, id)
    if (known) return changeLine(line, { ...unitFields(unit), ...known })
    const prices = pricesFor(line, unit)
    // Some lines have more prices than these terms, such as the 调拨单价 of a transfer.
    const replaced = Object.fromEntries(Object.keys(prices).map((name) => [name, line[name as keyof BillLine]]))
    const before = { ...replaced, ...unitTerms(line) }
    changeLine(line, { ...unitFields(unit), ...prices, hasNewUnit: true })
    await takeTrackedTerms(lineState, line)
    // A new unit has only the discount that is tracked for it, so a line can lose its share of 整单折扣.
    if (before.discountRate !== 100 && line.discountRate === 100) showText('换单位后该商品不再打折，请核对')
    lastChoices.set(toRaw(line), { before, after: unitTerms(line) })
  }

  async function goodsStorehouseChange(line: BillLine, id: string) {
    if (id === line.hmxStorehouseId) return
    // If the stock is read late, or not at all, that of the former warehouse must not limit the quantity.
    const unknown = { useNumber: undefined, ...(countsSerials(line) && { number: 0, serialNumberList: [] }) }
    changeLine(line, { hmxStorehouseId: id, ...unknown })
    const { success, message, result } = await stockIn(line.goodsId, id, editor.bill.value.id)
    if (!success) return showText(message)
    // Too little stock can turn boxes into pieces, but what the user is typing in the line still counts boxes.
    await typingEnded()
    if (line.hmxStorehouseId !== id) return
    line.useNumber = figure(result?.useNumber ?? result?.number)
    await keepWithinStock(line)
  }

  return { readUnits, unitChange, goodsStorehouseChange }
}
