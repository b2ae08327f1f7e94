import { billGroups, carriedOutBy } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { Refusal } from '../core/api'
import { sql } from '../core/database'
import { fromUnits } from '../ledger/figures'
import { calledInQuantity, linksTo, cellsCalledIn, type Link } from '../ledger/links'
import { basicUnits } from './moves'
import { bills, lineRowsOf, lineRowWithId, setExecuted, type BillColumns, type Head, type StoredBill } from './store'

/** Lines that were called in from other bills (调单), and the progress of orders and plans that follows from them. */

type CallingLine = Pick<BillLine, 'id' | 'number' | 'unitScale' | 'callDocumentId' | 'callDocumentType'>

/** The links of called-in lines. Only calls from `sourceKind` are linked; from any other kind a line is a mere copy. */
export const linksOf = (lines: CallingLine[], sourceKind?: number): Link[] =>
  lines.flatMap((line) => {
    if (!line.callDocumentId) return []
    const source = lineRowWithId(line.callDocumentId)
    if ((source?.kind ?? Number(line.callDocumentType)) !== sourceKind) return []
    return { line: line.id, sourceBill: source?.bill ?? '', sourceLine: source?.id ?? '', number: basicUnits(line) }
  })

export function checkLinks(links: Link[], { lines }: BillColumns, { endedOrders = [] }: Head): void {
  const goodsOf = new Map(lines.map(({ id, goods }) => [id, goods]))
  for (const { line, sourceBill, sourceLine } of links) {
    const source = bills.head(sourceBill)
    if (!source) throw new Refusal('调用的单据已没有这一行商品，请删除该行后重新调单')
    const refuse = (fault: string) => new Refusal(`调用的单据${source.orderNumber}${fault}`)
    if (source.status !== billStatus.audited) throw refuse('不是已审核状态')
    if (source.execution === execution.terminated && !endedOrders.includes(sourceBill)) throw refuse('已终止')
    if (lineRowWithId(sourceLine)!.goods !== goodsOf.get(line)) throw refuse('中的商品与本单不一致')
  }
}

/** Completes an order when all lines are executed, and reopens it when that ends, unless the user ended it. */
export function updateExecution(id: string, day: string): void {
  const order = bills.head(id)!
  if (!billGroups.executed.includes(order.kind)) return
  const lines = lineRowsOf(id).map((line) => ({
    ...line,
    executed: calledInQuantity(id, line.id, carriedOutBy[order.kind]),
  }))
  lines.forEach((line) => setExecuted(line.id, line.executed))
  if (order.execution === execution.terminated || order.completedByHand) return
  const done = lines.every(({ number, executed }) => executed >= number)
  if (done !== (order.execution === execution.completed))
    bills.change(id, { execution: done ? execution.completed : execution.open, finished: done ? day : '' })
}

const quantityOf = (units: number, { unitScale }: Pick<BillLine, 'unitScale'>) => round(fromUnits(units) / unitScale, 6)

/** Converts an executed quantity (in ledger units) into the unit of a line, with the quantity that is left open. */
export const calledInAndOpen = (line: Pick<BillLine, 'number' | 'unitScale'>, called: number) => ({
  called: quantityOf(called, line),
  left: quantityOf(Math.max(0, basicUnits(line) - called), line),
})

/**
 * Returns a function that tells how much of a line other bills have executed, and how much is open, also by colour and
 * size, in the unit of the line. For a delivery, it tells what has been returned.
 */
export function progressIn(bill: Pick<Head, 'id' | 'kind' | 'execution'>) {
  const caller = carriedOutBy[bill.kind]
  const called = new Map<string, number>()
  for (const { sourceLine, number } of linksTo(bill.id, caller))
    called.set(sourceLine, (called.get(sourceLine) ?? 0) + number)
  const moved = new Map<string, number>()
  for (const { sourceLine, color, size, number } of called.size ? cellsCalledIn(bill.id, caller) : [])
    moved.set(`${sourceLine}/${color}/${size}`, number)
  const isTerminated = bill.execution === execution.terminated

  return (line: BillLine) => {
    const { called: executed, left } = calledInAndOpen(line, called.get(line.id) ?? 0)
    const open = isTerminated ? 0 : left
    let rest = open
    const cells = line.attributeOrderInfoRequest.map((cell) => {
      const executedInCell = moved.get(`${line.id}/${cell.colorId}/${cell.sizeId}`) ?? 0
      const missing = accSubMoreParam([cell.number, quantityOf(executedInCell, line)])
      const openNumber = Math.min(rest, Math.max(0, missing))
      rest = accSubMoreParam([rest, openNumber])
      return { ...cell, openNumber }
    })
    return { executed, terminated: isTerminated ? left : 0, open, cells }
  }
}

/**
 * For each line of an order, the number of a saved bill that will execute it once it is audited. Another bill for the
 * same line would deliver the goods twice.
 */
export function waitingBills({ kind, status, lines }: StoredBill): Map<string, string> {
  if (status !== billStatus.audited) return new Map()
  const rows = sql(
    `SELECT CAST(source AS TEXT) AS source, bill.number
     FROM line INDEXED BY line_source JOIN bill ON bill.id = line.bill
     WHERE bill.kind = ? AND bill.status = ? AND source > 0 AND source IN (SELECT value FROM json_each(?))`,
  ).all(carriedOutBy[kind], billStatus.saved, JSON.stringify(lines.map(({ id }) => Number(id))))
  return new Map((rows as { source: string; number: string }[]).map(({ source, number }) => [source, number]))
}
