import { billStatus, execution, type BillLine, type Progress } from '@rules/bill/types'
import { accSubMoreParam, round } from '@rules/exact'
import { Refusal } from '../core/api'
import { fromUnits } from '../ledger/figures'
import { calledOf, type Link } from '../ledger/links'
import { familyOf } from './family'
import { basicUnits } from './moves'
import { bills, lineRowsOf, lineRowWithId, setExecuted, type Facts, type Head } from './store'

/** Lines that call the lines of other bills, and how far orders and plans have come by that. */

type CallingLine = Pick<BillLine, 'id' | 'number' | 'unitScale' | 'callDocumentId' | 'callDocumentType'>

/** Only calls of the one kind count; any other has merely copied a line. */
export const linksOf = (lines: CallingLine[], sourceKind?: number): Link[] =>
  lines.flatMap((line) => {
    if (!line.callDocumentId) return []
    const source = lineRowWithId(line.callDocumentId)
    if ((source?.kind ?? Number(line.callDocumentType)) !== sourceKind) return []
    return { line: line.id, sourceBill: source?.bill ?? '', sourceLine: source?.id ?? '', number: basicUnits(line) }
  })

export function checkCalls(links: Link[], { lines }: Facts, { endedOrders = [] }: Head): void {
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

/** An order is completed when all of it is carried out, and open again when that ends, unless the user has ended it. */
export function followExecution(id: string, day: string): void {
  const order = bills.head(id)!
  const executor = familyOf(order.kind).executedBy?.(order.kind)
  if (!executor) return
  const lines = lineRowsOf(id).map((line) => ({ ...line, executed: calledOf(id, line.id, executor) }))
  lines.forEach((line) => setExecuted(line.id, line.executed))
  if (order.execution === execution.terminated || order.completedByHand) return
  const done = lines.every(({ number, executed }) => executed >= number)
  if (done !== (order.execution === execution.completed))
    bills.change(id, { execution: done ? execution.completed : execution.open, finished: done ? day : '' })
}

/** Tells of each line of an order how far it has come, in its own unit. */
export function progressIn(order: Pick<Head, 'id' | 'execution'>) {
  const executedOf = new Map(lineRowsOf(order.id).map(({ id, executed }) => [id, fromUnits(executed)]))
  return ({ id, number, unitScale }: Pick<BillLine, 'id' | 'number' | 'unitScale'>): Required<Progress> => {
    const executed = round(executedOf.get(id)! / unitScale, 6)
    const left = Math.max(0, accSubMoreParam([number, executed]))
    return { executed, terminated: order.execution === execution.terminated ? left : 0 }
  }
}
