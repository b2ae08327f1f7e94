import { hasColorSize } from '@rules/goods/record'
import { countLine, newLine } from '@/features/goods/line'
import { takeTrackedTerms, type GoodsPickerParams } from '@/features/goods/picking'
import { accAddMoreParam, typedNumber } from '@/common/utils/numbers'
import { inOwnUnit } from './orderedUnit'
import type { Goods, GoodsLine } from '@rules/goods/types'
import { priceInUnit } from '@rules/goods/units'
import type { RecognisedRow } from '@rules/order'

/** From the rows of an order over their matches among the goods to the lines of a bill. */

/** What the bill said of itself when it opened the entry: `dr` is its discount rate. */
export type EntryContext = Partial<Record<'from' | 'sid' | 'cid' | 'dr' | 'pricesHidden', string>> & {
  bid?: GoodsPickerParams['bid']
}

export type CorrectedRow = RecognisedRow & { goodsRemark: string }
type Candidate = Goods & { selectNumber?: RecognisedRow['quantity'] }

export interface Match {
  goodsName: string
  list?: Goods[] | null
}

export interface MatchEntry extends Pick<CorrectedRow, 'goodsName' | 'quantity' | 'unit' | 'price' | 'goodsRemark'> {
  list: Candidate[]
  selectNumber: RecognisedRow['quantity']
  activeIdx: number
  /** Nothing matched: whatever the list holds comes from the goods picker. */
  manualSelection?: boolean
}

export interface ChangeRequest extends Pick<MatchEntry, 'activeIdx' | 'list'> {
  name: string
  index: number
}

/** Goods that cannot be counted as the order does are left out: a wrong quantity is noticed late. */
export function entryOf(match: Match, row: CorrectedRow): MatchEntry {
  const { goodsRemark } = row
  const [{ quantity, unit, price } = row] = (match.list ?? []).flatMap((goods) => inOwnUnit(goods, row) ?? [])
  const ordered = { selectNumber: quantity, ...(price && { retailPrice: price }) }
  const countable = (match.list ?? []).filter((goods) => inOwnUnit(goods, row)?.unit === unit)
  const list = countable.map((goods) => ({ ...goods, ...ordered }))
  return {
    ...match,
    list,
    quantity,
    selectNumber: quantity,
    unit,
    price,
    goodsRemark,
    activeIdx: 0,
    ...(!list.length && { manualSelection: true }),
  }
}

/** The goods that an entry stands for, counted in the unit and priced as the order says where the goods allows it. */
export function lineOf(entry: MatchEntry, { sid: hmxStorehouseId = '', dr }: EntryContext = {}): GoodsLine | undefined {
  const goods = entry.list.at(entry.activeIdx)
  if (!goods) return undefined
  const goodsRemark = entry.goodsRemark
  const selectNumber = typedNumber(goods.selectNumber) || typedNumber(entry.quantity)
  if (entry.manualSelection) return { ...(goods as GoodsLine), selectNumber, goodsRemark }

  const unit = goods.goodsManyNorms?.find((row) => row.unit === String(entry.unit ?? '').trim())
  const specialColorSize = hasColorSize(goods)
  const line = newLine(goods, { selectNumber, hmxStorehouseId, specialColorSize }, unit)
  const usualPrice = () => line.salePrice || priceInUnit(typedNumber(goods.retailPrice), 1, Number(line.unitScale) || 1)
  const salePrice = entry.price ? typedNumber(entry.price) : usualPrice()
  const discountRate = typedNumber(dr) || 100
  return { ...line, ...countLine({ ...line, salePrice, discountRate }, selectNumber), goodsRemark }
}

/** The line as the bill takes it: what the order does not price costs what its partner got it for before. */
export async function trackedLine(entry: MatchEntry, context: EntryContext): Promise<GoodsLine | undefined> {
  const line = lineOf(entry, context)
  if (!line || entry.manualSelection) return line
  const { salePrice, selectNumber } = line
  await takeTrackedTerms(line, context, true)
  return entry.price ? { ...line, ...countLine({ ...line, salePrice }, selectNumber) } : line
}

export const totalQuantity = (entries: MatchEntry[]) =>
  accAddMoreParam(entries.filter(({ list }) => list.length).map(({ quantity }) => typedNumber(quantity)))
