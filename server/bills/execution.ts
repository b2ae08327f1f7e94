import { billGroups, executedBy } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { Refusal } from '../core/api'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { fromUnits } from '../ledger/units'
import { calledInQuantity, linksTo, cellsCalledIn, type Link } from '../ledger/links'
import { basicUnits } from './moves'
import { bills, lineRowsOf, lineRowWithId, setExecuted, type BillColumns, type Head, type StoredBill } from './store'

/** Links lines to the bills from which they were called in (调单), and tracks how far orders and plans are executed. */

type CallingLine = Pick<BillLine, 'id' | 'number' | 'unitScale' | 'callDocumentId' | 'callDocumentType'>

/** The links of called-in lines. Only lines from bills of `sourceKind` are linked; all others are mere copies. */
export const linksOf = (lines: CallingLine[], sourceKind?: number): Link[] =>
  lines.flatMap((line) => {
    if (!line.callDocumentId) return []
    const source = lineRowWithId(line.callDocumentId)
    if ((source?.kind ?? Number(line.callDocumentType)) !== sourceKind) return []
    return { line: line.id, sourceBill: source?.bill ?? '', sourceLine: source?.id ?? '', number: basicUnits(line) }
  })

/** Refuses links to lines that have been deleted or changed, and to orders that cannot be executed any more. */
export function checkLinks(links: Link[], { lines }: BillColumns, { endedOrders = [] }: Head): void {
  const goodsOf = new Map(lines.map(({ id, goods }) => [id, goods]))
  const headOf = memoize((id) => bills.head(id))
  for (const { line, sourceBill, sourceLine } of links) {
    const source = headOf(sourceBill)
    if (!source) throw new Refusal('调用的单据已没有这一行商品，请删除该行后重新调单')
    const refuse = (fault: string) => new Refusal(`调用的单据${source.orderNumber}${fault}`)
    if (source.status !== billStatus.audited) throw refuse('不是已审核状态')
    if (source.execution === execution.terminated && !endedOrders.includes(sourceBill)) throw refuse('已终止')
    if (lineRowWithId(sourceLine)!.goods !== goodsOf.get(line)) throw refuse('中的商品与本单不一致')
  }
}

/**
 * Updates the executed quantities of an order or plan. It is completed once all its lines are executed, and reopened
 * when they no longer are, unless the user has completed or terminated it himself.
 */
export function updateExecution(id: string, day: string): void {
  const order = bills.head(id)!
  if (!billGroups.executed.includes(order.kind)) return
  const lines = lineRowsOf(id).map((line) => ({
    ...line,
    executed: calledInQuantity(id, line.id, executedBy[order.kind]),
  }))
  lines.forEach((line) => setExecuted(line.id, line.executed))
  if (order.execution === execution.terminated || order.completedByHand) return
  const done = lines.every(({ number, executed }) => executed >= number)
  if (done !== (order.execution === execution.completed))
    bills.change(id, { execution: done ? execution.completed : execution.open, finished: done ? day : '' })
}

const quantityInUnit = (units: number, { unitScale }: Pick<BillLine, 'unitScale'>) =>
  round(fromUnits(units) / unitScale, 6)

/**
 * Converts the called-in quantity of a line from ledger units into the unit of the line, and adds the open quantity.
 */
export const calledInAndOpen = (line: Pick<BillLine, 'number' | 'unitScale'>, calledIn: number) => ({
  calledIn: quantityInUnit(calledIn, line),
  open: quantityInUnit(Math.max(0, basicUnits(line) - calledIn), line),
})

/**
 * Returns a function for the progress of a line: how much of it other bills have executed, and how much is open, in the
 * unit of the line and by colour and size. The progress of a delivery is how much has been returned.
 */
export function progressIn(bill: Pick<Head, 'id' | 'kind' | 'execution'>) {
  const executingKind = executedBy[bill.kind]
  const executedByLine = new Map<string, number>()
  for (const { sourceLine, number } of linksTo(bill.id, executingKind))
    executedByLine.set(sourceLine, (executedByLine.get(sourceLine) ?? 0) + number)
  const executedByCell = new Map<string, number>()
  for (const { sourceLine, color, size, number } of executedByLine.size ? cellsCalledIn(bill.id, executingKind) : [])
    executedByCell.set(`${sourceLine}/${color}/${size}`, number)
  const isTerminated = bill.execution === execution.terminated

  return (line: BillLine) => {
    const { calledIn: executed, open: notExecuted } = calledInAndOpen(line, executedByLine.get(line.id) ?? 0)
    const open = isTerminated ? 0 : notExecuted
    let rest = open
    const cells = line.attributeOrderInfoRequest.map((cell) => {
      const executedInCell = executedByCell.get(`${line.id}/${cell.colorId}/${cell.sizeId}`) ?? 0
      const missing = accSubMoreParam([cell.number, quantityInUnit(executedInCell, line)])
      const openNumber = Math.min(rest, Math.max(0, missing))
      rest = accSubMoreParam([rest, openNumber])
      return { ...cell, openNumber }
    })
    return { executed, terminated: isTerminated ? notExecuted : 0, open, cells }
  }
}

/**
 * The numbers of saved bills that will execute an order once they are audited, by the id of the order line. If another
 * bill called in the same line, the goods would be delivered twice.
 */
export function waitingBills({ kind, status, lines }: StoredBill): Map<string, string> {
  if (status !== billStatus.audited) return new Map()
  const rows = sql(
    `SELECT CAST(source AS TEXT) AS source, bill.number
     FROM line INDEXED BY line_source JOIN bill ON bill.id = line.bill
     WHERE bill.kind = ? AND bill.status = ? AND source > 0 AND source IN (SELECT value FROM json_each(?))`,
  ).all(executedBy[kind], billStatus.saved, JSON.stringify(lines.map(({ id }) => Number(id))))
  return new Map((rows as { source: string; number: string }[]).map(({ source, number }) => [source, number]))
}
