import { billGroups, executedBy } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { round } from '@rules/exact'
import { Refusal } from '../../core/api'
import { sql } from '../../core/database'
import { memoize } from '../../core/memo'
import { fromUnits, basicUnits } from '../../ledger/units'
import { calledInQuantity, lastCallOf, type Link } from '../../ledger/links'
import { bills, lineRowsOf, lineRowWithId, setExecuted, wasEndedByHand } from './store'
import type { BillColumns, Head, StoredBill } from './store'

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
 * when they no longer are, unless the user has completed or terminated it himself. It was finished on the day of the last
 * bill that executes it.
 */
export function updateExecution(id: string): void {
  const order = bills.head(id)!
  if (!billGroups.executed.includes(order.kind)) return
  const executing = executedBy[order.kind]
  const lines = lineRowsOf(id).map((line) => ({ ...line, executed: calledInQuantity(id, line.id, executing) }))
  lines.forEach((line) => setExecuted(line.id, line.executed))
  if (wasEndedByHand(order)) return
  const done = lines.every(({ number, executed }) => executed >= number)
  const [state, finished] = done ? [execution.completed, lastCallOf(id, executing)] : [execution.open, '']
  if (state !== order.execution || finished !== order.finished) bills.change(id, { execution: state, finished })
}

/** With enough decimals to get back exactly the same basic units, also from yards to metres. */
const quantityInUnit = (units: number, { unitScale }: Pick<BillLine, 'unitScale'>) =>
  round(fromUnits(units) / unitScale, 9)

/**
 * Converts the called-in quantity of a line from ledger units into the unit of the line, and adds the open quantity.
 */
export const calledInAndOpen = (line: Pick<BillLine, 'number' | 'unitScale'>, calledIn: number) => ({
  calledIn: quantityInUnit(calledIn, line),
  open: quantityInUnit(Math.max(0, basicUnits(line) - calledIn), line),
})

/** A line of a saved or audited bill that executes or returns the line of another. */
interface ExecutingLine {
  sourceLine: string
  bill: string
  orderNumber: string
  status: number
  execution: number
  /** In ledger units. */
  number: number
}

type ExecutedBill = Pick<StoredBill, 'kind'> & { lines: { id: string }[] }

const idsOf = (lines: { id: string }[]) => JSON.stringify(lines.map(({ id }) => Number(id)))

/** The lines of saved and audited bills that execute or return the lines of this one. `by` is the kind of these bills. */
export const executingLines = ({ kind, lines }: ExecutedBill, by = executedBy[kind]) =>
  sql(
    `SELECT CAST(source AS TEXT) AS sourceLine, CAST(bill.id AS TEXT) AS bill, bill.number AS orderNumber, bill.status,
       bill.execution, line.number
     FROM line INDEXED BY line_source JOIN bill ON bill.id = line.bill
     WHERE bill.kind = ? AND bill.status IN (${billStatus.saved}, ${billStatus.audited})
       AND source > 0 AND source IN (SELECT value FROM json_each(?))`,
  ).all(by, idsOf(lines)) as ExecutingLine[]

/** The quantities by source line, colour and size of audited bills. */
const calledInCells = (billIds: string[]) =>
  sql(
    `SELECT source || '/' || color || '/' || size AS cell, sum(abs(cell.number)) AS number
     FROM posting CROSS JOIN cell ON cell.posting = posting.id CROSS JOIN line ON line.id = cell.line
     WHERE live AND posting.bill IN (SELECT value FROM json_each(?)) AND source > 0 GROUP BY 1`,
  ).all(JSON.stringify(billIds.map(Number))) as { cell: string; number: number }[]

/** The sums of the quantities by source line, in ledger units. */
export function quantitiesBySource(lines: Pick<ExecutingLine, 'sourceLine' | 'number'>[]): Map<string, number> {
  const quantities = new Map<string, number>()
  for (const { sourceLine, number } of lines) quantities.set(sourceLine, (quantities.get(sourceLine) ?? 0) + number)
  return quantities
}

/**
 * Returns a function for the progress of a line: how much of it other bills have executed, and how much is open, in the
 * unit of the line and by colour and size. The progress of a delivery or receipt is how much has been returned.
 */
export function progressIn(bill: ExecutedBill & Pick<Head, 'execution'>) {
  const audited = executingLines(bill).filter(({ status }) => status === billStatus.audited)
  const executedByLine = quantitiesBySource(audited)
  const executingBills = [...new Set(audited.map((line) => line.bill))]
  const executedByCell = new Map(calledInCells(executingBills).map(({ cell, number }) => [cell, number]))
  const isTerminated = bill.execution === execution.terminated

  return (line: BillLine) => {
    const { calledIn: executed, open: notExecuted } = calledInAndOpen(line, executedByLine.get(line.id) ?? 0)
    const open = isTerminated ? 0 : notExecuted
    // In ledger units, since rounded parts of a box would not add up to the open quantity.
    let rest = open ? basicUnits(line) - (executedByLine.get(line.id) ?? 0) : 0
    const cells = line.attributeOrderInfoRequest.map((cell) => {
      const executedInCell = executedByCell.get(`${line.id}/${cell.colorId}/${cell.sizeId}`) ?? 0
      const missing = basicUnits({ ...line, number: Number(cell.number) }) - executedInCell
      const openInCell = Math.min(rest, Math.max(0, missing))
      rest -= openInCell
      return { ...cell, openNumber: quantityInUnit(openInCell, line) }
    })
    const terminated = isTerminated ? notExecuted : 0
    return { executed, terminated, open, cells }
  }
}

/** The numbers of saved bills that will execute or return a bill once they are audited. */
export const waitingBills = (bill: ExecutedBill): string[] =>
  executingLines(bill)
    .filter(({ status }) => status === billStatus.saved)
    .map(({ orderNumber }) => orderNumber)
