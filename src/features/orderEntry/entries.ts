import { hasColorSize } from '@rules/goods/record'
import { newLine, priceLine } from '@/features/goods/pickedLine'
import { takeTrackedTerms, type GoodsPickerParams } from '@/features/goods/picking'
import { accAddMoreParam, typedNumber } from '@/common/utils/numbers'
import { inGoodsUnit, namesPrice } from './orderedUnit'
import type { ColorSizeRow } from '@rules/goods/goodsLine'
import type { Goods, GoodsLine } from '@rules/goods/types'
import type { RecognisedRow } from '@rules/recognisedOrder'

/** Turns the recognised rows of an order into lines of a bill, once the server has found matching goods for them. */

/** Page parameters from the bill: its warehouse (`sid`), partner (`cid`), discount rate (`dr`) and kind (`bid`). */
export type EntryContext = Partial<Record<'from' | 'sid' | 'cid' | 'dr' | 'pricesHidden', string>> & {
  bid?: GoodsPickerParams['bid']
  isReturned?: boolean
}

export type CorrectedRow = RecognisedRow & { goodsRemark: string }
type Candidate = Goods & { selectNumber?: RecognisedRow['quantity'] }

export interface Match {
  goodsName: string
  list?: Goods[] | null
  /** The colour and the size that the name surely contains, with the goods to which they belong. */
  colorSize?: ColorSizeRow
}

/** A row of the order with the goods that match it. `activeIdx` is the selected one. */
export interface MatchEntry
  extends Pick<CorrectedRow, 'goodsName' | 'quantity' | 'unit' | 'price' | 'goodsRemark'>, Pick<Match, 'colorSize'> {
  list: Candidate[]
  selectNumber: RecognisedRow['quantity']
  activeIdx: number
  /** The place of the row in the order, which stays when other rows are removed. */
  key?: number
  /** No goods matched, so the list stays empty until the user selects goods by hand. */
  manualSelection?: boolean
}

export interface ChangeRequest extends Pick<MatchEntry, 'activeIdx' | 'list'> {
  name: string
  index: number
}

/**
 * Converts the row to the unit of its best match. If that is impossible, the user has to select the goods by hand. Of
 * the other goods, only those that are counted in the same unit are offered.
 */
export function entryOf(match: Match, row: CorrectedRow): MatchEntry {
  const { goodsRemark } = row
  const candidates = (match.list ?? []).map((goods) => ({ goods, ordered: inGoodsUnit(goods, row) }))
  const best = candidates.at(0)?.ordered
  const { quantity, unit, price } = best ?? row
  const list = candidates.flatMap(({ goods, ordered }) =>
    best && ordered?.unit === unit && ordered.quantity === quantity
      ? { ...goods, selectNumber: quantity, ...(namesPrice(ordered) && { retailPrice: ordered.price }) }
      : [],
  )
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

/** Whether an order calls its goods a gift, as in 工具套装1套赠品. But 送1盒 tells what comes free with them. */
const isGift = ({ goodsRemark }: MatchEntry) => /^(?:赠品?|赠送|免费)$/.test(goodsRemark.trim())

/** The bill line for the selected goods, with the unit and the price of the order where possible. */
export function lineOf(
  entry: MatchEntry,
  { sid: hmxStorehouseId = '', dr, bid }: EntryContext = {},
): GoodsLine | undefined {
  const goods = entry.list.at(entry.activeIdx)
  if (!goods) return undefined
  const goodsRemark = entry.goodsRemark
  const selectNumber = typedNumber(goods.selectNumber) || typedNumber(entry.quantity)
  if (entry.manualSelection) return { ...(goods as GoodsLine), selectNumber, goodsRemark }

  const unit = goods.goodsManyNorms?.find((row) => row.unit === String(entry.unit ?? '').trim())
  const specialColorSize = hasColorSize(goods)
  const line = newLine(goods, { selectNumber, hmxStorehouseId, specialColorSize }, unit, bid)
  const salePrice = namesPrice(entry) ? typedNumber(goods.retailPrice) : line.salePrice
  const discountRate = typedNumber(dr) || 100
  const colorSize = entry.colorSize?.goodsId === goods.id && { ...entry.colorSize, number: selectNumber }
  return {
    ...line,
    ...(colorSize && { attributeOrderInfoRequest: [colorSize] }),
    ...priceLine({ ...line, salePrice, discountRate }, selectNumber),
    goodsRemark,
    isPriceTyped: namesPrice(entry),
    // Other bills than purchases and sales have no gifts.
    isGive: Boolean(bid) && isGift(entry),
  }
}

/** The same line with price tracking: without a price in the order, the partner's last price and discount apply. */
export async function trackedLine(entry: MatchEntry, context: EntryContext): Promise<GoodsLine | undefined> {
  const line = lineOf(entry, context)
  if (line && !namesPrice(entry) && !entry.manualSelection) await takeTrackedTerms(line, context, true)
  return line
}

export const totalQuantity = (entries: MatchEntry[]) =>
  accAddMoreParam(entries.filter(({ list }) => list.length).map(({ quantity }) => typedNumber(quantity)))
