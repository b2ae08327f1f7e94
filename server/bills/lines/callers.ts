import { basicUnits } from '../../ledger/units'
import { billTypes, executedBy } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { executingLines, quantitiesBySource } from '../bill/execution'

const { salesOrder, salesReturn, plan, purchaseOrder, picking, materialReturn, loss, otherIn, otherOut } = billTypes

/** The kinds of bills into which the full quantity of a line is called in each time, though its goods are needed only once. */
const wholeInto: Record<number, number[]> = {
  [salesOrder]: [plan, purchaseOrder],
  [salesReturn]: [loss],
  [picking]: [materialReturn],
  [otherOut]: [otherIn],
}

type CalledLine = Pick<BillLine, 'id' | 'number' | 'unitScale'>

/**
 * Returns a function that finds bills which already have a line, if it would come with more than is left of it. Their
 * numbers are by their kinds. The page asks before it calls such a line in again.
 */
export function callersIn(bill: { kind: number; lines: CalledLine[] }) {
  const whole = wholeInto[bill.kind] ?? []
  const kinds = new Set([executedBy[bill.kind] ?? [], bill.kind === plan ? picking : [], whole].flat())
  const callers = [...kinds].map((kind) => {
    const calling = executingLines(bill, kind).filter((line) => line.execution !== execution.terminated)
    const numbers = new Map(calling.map(({ sourceLine, orderNumber }) => [sourceLine, orderNumber]))
    const audited = calling.filter(({ status }) => status === billStatus.audited)
    return { kind, numbers, called: quantitiesBySource(calling), audited: quantitiesBySource(audited) }
  })
  const executed = callers.find(({ kind }) => kind === executedBy[bill.kind])?.audited
  return function (line: CalledLine): Record<string, string | undefined> {
    const pieces = basicUnits(line)
    const open = Math.max(0, pieces - (executed?.get(line.id) ?? 0))
    return Object.fromEntries(
      callers.map(({ kind, numbers, called }) => {
        // Into the others, only what has not been executed or returned is called in.
        const wanted = (!whole.includes(kind) && open) || pieces
        const isRepeated = wanted + (called.get(line.id) ?? 0) > pieces
        return [kind, isRepeated ? numbers.get(line.id) : undefined]
      }),
    )
  }
}
