import { sumOfLines } from '@rules/bill/amounts'
import type { Bill, Side } from '@rules/bill/types'
import { accMul } from '@rules/exact'
import { roundUnitPrice } from '@rules/goods/units'
import { seesCosts } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { field, longestList } from '../../core/input'
import { costOf } from '../../ledger/stock'
import { goodsOfLine } from '../../records/goods'
import { warehouseName, warehouses } from '../../records/warehouses'
import { refuseOutdatedBill } from '../bill/access'
import { commandRequest, postscript, reverseByFlag, save } from '../bill/actions'
import { audit, voidBill } from '../bill/commands'
import {
  countDetails,
  formerLines,
  goodsLineColumns,
  goodsLineConverter,
  withGoodsData,
  linesField,
  readGoodsLine,
  refuseManyDetails,
  summaryOf,
  withListedSerials,
} from '../lines/goodsLines'
import type { GoodsLine } from '../lines/goodsLines'
import { withDictText, masking, readHead, commonHeadToReply, type HeadNames, type RequestRecord } from '../bill/head'
import { amountAt } from '../lines/pricedLines'
import { bills, type BillColumns, type Head } from '../bill/store'

/**
 * Shared by stock bills without a partner, such as losses and transfers. Their head is the request body itself, and
 * their lines are valued at cost.
 */

export interface CostedLine extends GoodsLine {
  /** The cost per unit of the line as the user saw it. The ledger computes its own. */
  salePrice: number
  allPrice: number
}

export interface StockBill<Line extends GoodsLine = CostedLine> extends Bill {
  hmxStorehouseId: string
  lines: Line[]
}

export const stockNames: HeadNames = { date: 'commitTime', status: 'billOrderStatus' }

export const stockActions = {
  'POST add': save,
  'PUT edit': save,
  'GET audit': commandRequest(audit),
  'GET cancel': commandRequest(voidBill),
  'GET reverse': reverseByFlag,
  'GET updatePostScript': postscript,
}

/** The field of a required warehouse. Its refusal contains the title. */
export const namedWarehouse = (title: string) =>
  field.required(field.id(title, warehouses), `${title}不能为空，请选择！`)

export const readStockHead = (body: RequestRecord, warehouse: string, names = stockNames) => ({
  ...readHead(body, body, names),
  hmxStorehouseId: namedWarehouse(warehouse)(body.hmxStorehouseId),
})

/** Refuses a bill that has grown, by several edits, beyond what a single request could add. */
function refuseLongBill(lines: { id: string }[]): void {
  if (lines.length > longestList) throw new Refusal(`商品不能超过${longestList}项`)
  refuseManyDetails(countDetails(lines))
}

/**
 * Reads the lines of a bill. A request has either all lines in one list or, for an edit, only the deleted, updated and
 * inserted lines, which are then applied to the stored ones.
 */
export function readLines<Line extends { id: string }>(
  body: RequestRecord,
  { kind, list }: { kind: number; list: string },
  readLine: (sent: RequestRecord) => Line,
): Line[] {
  const linesIn = (name: string) => linesField(readLine)(body[name])
  const stored = body[list] == null ? bills.get(field.text('单据')(body.id)) : undefined
  if (stored?.kind !== kind) return linesIn(list)
  // Without this check, a repeated request would add its new lines twice.
  refuseOutdatedBill(stored, field.figure('单据版本')(body.revision))
  const deleted = field.list('商品', field.record('商品', { id: field.text('商品行') }))(body.deleteList)
  const deletedIds = new Set(deleted.map(({ id }) => id))
  const updated = formerLines({ lines: linesIn('updateList') })
  const remaining = (stored.lines as Line[]).filter(({ id }) => !deletedIds.has(id))
  const inserted = linesIn('insertList')
  const lines = [...remaining.map((line) => updated(line) ?? line), ...inserted]
  if (inserted.length) refuseLongBill(lines)
  return lines
}

export const readCostedLine = (sent: RequestRecord, side: Side): CostedLine => ({
  ...readGoodsLine(withListedSerials(sent), side),
  salePrice: field.figure('成本价')(sent.costPrice),
  allPrice: 0,
})

/** Puts all lines into the warehouse of the bill, because the page shows none on the lines. */
export const allInWarehouse = <Line extends GoodsLine>(hmxStorehouseId: string, lines: Line[]) =>
  lines.map((line) => ({ ...line, hmxStorehouseId }))

export const unitCostOf = ({ goodsId, hmxStorehouseId, unitScale }: GoodsLine) =>
  roundUnitPrice(accMul(costOf(goodsId, hmxStorehouseId), unitScale), 2)

/**
 * Computes the amounts of the lines. If the user may not see costs, the cost of the warehouse replaces the sent one,
 * unless the server itself `knowsCosts`.
 */
export function costedLines<Line extends CostedLine>(
  lines: Line[],
  { call, stored }: { call: Call; stored?: { lines: Line[] } },
  knowsCosts = false,
): Line[] {
  const formerOf = formerLines(stored)
  const keepsCost = knowsCosts || seesCosts(call.member)
  return lines.map((sent) => {
    const line = withGoodsData(sent, formerOf(sent))
    const salePrice = keepsCost ? line.salePrice : unitCostOf(line)
    return { ...line, salePrice, allPrice: amountAt(salePrice, line) }
  })
}

/** A line that only names its goods, without quantity, colours, sizes and serial numbers. */
export const withoutQuantity = <Line extends GoodsLine>(line: Line): Line =>
  withGoodsData({ ...line, side: 'none', number: 0, attributeOrderInfoRequest: [] })

/** Gives a line the basic unit of its goods. */
export function inBasicUnit<Line extends GoodsLine>(line: Line): Line {
  const [{ id, unit }] = goodsOfLine(line).goodsManyNorms
  return { ...line, unit_id: id, unit, unitScale: 1 }
}

export const stockBillColumns = ({ hmxStorehouseId, lines }: StockBill): BillColumns => ({
  storehouse: hmxStorehouseId,
  total: sumOfLines(lines),
  summary: summaryOf(lines),
  lines: lines.map((line) => ({ ...goodsLineColumns(line), list: line.allPrice, amount: line.allPrice })),
})

export const costMask = ({ member }: Call) => masking(!seesCosts(member))

export const stockHeadToReply = (head: Head<StockBill<GoodsLine>>, call: Call, names = stockNames) => ({
  ...commonHeadToReply(head, names),
  ...withDictText('hmxStorehouseId', head.hmxStorehouseId, warehouseName(head.hmxStorehouseId)),
  hmxAccountBookId: call.book.id,
  allPrice: costMask(call)(head.total),
})

/** Returns a function that converts a line for a reply, with the field names of stock bills. */
export function stockLineConverter(bill: string, call: Call) {
  const goodsToReply = goodsLineConverter(bill, call)
  return (line: GoodsLine) => {
    const reply = goodsToReply(line)
    return {
      ...reply,
      unitId: line.unit_id,
      scale: line.unitScale,
      basicUnit: reply.goodsManyNorms[0].id,
      zsNumber: accMul(line.number, line.unitScale),
      hmxAccountBookId: call.book.id,
    }
  }
}

export function costedLineConverter(bill: string, call: Call) {
  const lineToReply = stockLineConverter(bill, call)
  const mask = costMask(call)
  return ({ salePrice, allPrice, ...line }: CostedLine) => ({
    ...lineToReply(line),
    costPrice: mask(salePrice),
    price: mask(allPrice),
  })
}
