import { hasColorSize } from '@rules/goods/record'
import { countLine, newLine } from '@/features/goods/line'
import { accAddMoreParam, typedNumber } from '@/common/utils/numbers'
import type { Goods, GoodsLine } from '@rules/goods/types'
import type { RecognisedRow } from '@rules/order'

/** From the rows of an order over their matches among the goods to the lines of a bill. */

/** What the bill said of itself when it opened the entry. */
export type EntryContext = Partial<Record<'from' | 'bid' | 'sid' | 'cid', string>>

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

export function entryOf(match: Match, { quantity, unit, price, goodsRemark }: CorrectedRow): MatchEntry {
  const ordered = { selectNumber: quantity, ...(price && { retailPrice: price }) }
  const list = (match.list ?? []).map((goods) => ({ ...goods, ...ordered }))
  return {
    ...match,
    ...{ list, quantity, selectNumber: quantity, unit, price, goodsRemark, activeIdx: 0 },
    ...(!list.length && { manualSelection: true }),
  }
}

/** The goods that an entry stands for, counted in the unit and priced as the order says where the goods allows it. */
export function lineOf(entry: MatchEntry, hmxStorehouseId = ''): GoodsLine | undefined {
  const goods = entry.list.at(entry.activeIdx)
  if (!goods) return undefined
  const goodsRemark = entry.goodsRemark
  const selectNumber = typedNumber(goods.selectNumber) || typedNumber(entry.quantity)
  if (entry.manualSelection) return { ...(goods as GoodsLine), selectNumber, goodsRemark }

  const unit = goods.goodsManyNorms?.find((row) => row.unit === String(entry.unit ?? '').trim())
  const specialColorSize = hasColorSize(goods)
  const line = newLine(goods, { selectNumber, hmxStorehouseId, specialColorSize }, unit)
  const salePrice = entry.price ? typedNumber(entry.price) : line.salePrice || typedNumber(goods.retailPrice)
  return { ...line, ...countLine({ ...line, salePrice }, selectNumber), goodsRemark }
}

export const totalQuantity = (entries: MatchEntry[]) =>
  accAddMoreParam(entries.filter(({ list }) => list.length).map(({ quantity }) => typedNumber(quantity)))
