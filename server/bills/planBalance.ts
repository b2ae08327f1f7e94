import { billTypes } from '@rules/bill/numbers'
import { execution } from '@rules/bill/types'
import { fixed } from '@rules/exact'
import { callsOf, linksTo } from '../ledger/links'
import { bookedMoves } from '../ledger/postings'
import { fromUnits, sumUnits } from '../ledger/units'
import { isService, mostWaste, takenBy } from './pickedMaterials'
import type { ProductionBill, ProductionLine } from './productionLines'
import { bills, lineRowsOf, lineRowWithId, type StoredBill } from './store'

/**
 * Compares what was picked for a plan with what its products cost. Each receipt takes what was known at its audit, so this finds
 * every difference that would stay in production, whatever the reason.
 */

const { plan, picking, materialReturn, finishedGoods } = billTypes

/** The plans for which a bill has moved materials or products. */
function plansOf({ kind, lines }: Pick<StoredBill, 'kind' | 'lines'>): string[] {
  const sources = (lines as ProductionLine[]).flatMap(({ callDocumentId }) => lineRowWithId(callDocumentId) ?? [])
  if (kind === materialReturn)
    return [...new Set(sources.flatMap(({ bill }) => plansOf({ kind: picking, lines: bills.get(bill)!.lines })))]
  return [...new Set(sources.flatMap((source) => (source.kind === plan ? source.bill : [])))]
}

interface Balance {
  /** What was picked, less what came back. */
  picked: number
  receipts: { bill: string; line: string; value: number }[]
}

/**
 * The balance of a plan if it is known: its pickings are for no others, nobody has entered a cost of its products or materials,
 * and all products that came in were picked for. `receiving` tells how many more pieces of a line come in now.
 */
function balanceOf(planId: string, receiving: (planLine: string) => number = () => 0): Balance | undefined {
  const lines = lineRowsOf(planId)
    .filter(({ goods }) => !isService(goods))
    .map(({ id, number }) => ({
      number,
      pickings: callsOf(planId, id, picking),
      receipts: callsOf(planId, id, finishedGoods),
      received: sumUnits(callsOf(planId, id, finishedGoods), (call) => call.number) + receiving(id),
    }))
  const isDone = bills.head(planId)!.execution === execution.completed
  const isPickedFor = lines.every(({ pickings, received }) => sumUnits(pickings, ({ number }) => number) >= received)
  if (!isPickedFor || lines.some(({ number, received }) => !isDone && received < number)) return undefined
  const pickings = [...new Set(lines.flatMap((line) => line.pickings.map(({ bill }) => bill)))]
  const receipts = lines.flatMap((line) => line.receipts)
  const isForOthers = (id: string) => {
    const { lines } = bills.get<ProductionBill>(id)!
    return lines.some((line) => line.side === 'none' && lineRowWithId(line.callDocumentId)?.bill !== planId)
  }
  if (!pickings.length || pickings.some(isForOthers)) return undefined
  const products = receipts.map(({ bill, line }) => bills.line<ProductionLine>(bill, line)!)
  if (products.some(({ unpriced, costOfUnknown }) => !unpriced || costOfUnknown)) return undefined
  const moved = sumUnits(pickings.flatMap(bookedMoves), ({ value }) => value)
  const back = sumUnits(
    pickings.flatMap((id) => linksTo(id, materialReturn)),
    ({ value }) => value,
  )
  return { picked: -moved - back, receipts }
}

/**
 * The plans of a bill, which has just been audited, whose products are all in, but have cost more or less than what was picked
 * for them. Returns a question, and the receipts that can be computed anew.
 */
export function unbalancedPlans(bill: StoredBill, isShown: boolean): { doubt?: string; receipts: string[] } {
  if (![picking, materialReturn, finishedGoods].includes(bill.kind)) return { receipts: [] }
  const found = plansOf(bill).flatMap((id) => {
    const balance = balanceOf(id)
    if (!balance) return []
    const { picked, receipts } = balance
    const rest = picked - sumUnits(receipts, ({ value }) => value)
    const owing = receipts.flatMap((one) => takenBy(one.bill, one.line) ?? []).filter(({ owedPieces }) => owedPieces)
    // The template of products that came in before their picking tells what is still to be picked.
    const areWaiting = receipts.some(
      (one) => one.bill !== bill.id && bills.head<ProductionBill>(one.bill)!.hasOldMaterials,
    )
    const isExpected =
      rest < 0 && owing.some(({ owed }) => bill.kind !== finishedGoods || owed.some(([goods]) => goods))
    if (areWaiting || isExpected || Math.abs(rest) <= (mostWaste - 1) * Math.max(picked, picked - rest)) return []
    const amount = isShown ? `，相差${fixed(fromUnits(Math.abs(rest)), 2)}` : ''
    const numbers = [...new Set(receipts.map((one) => bills.head(one.bill)!.orderNumber))].join('、')
    const doubt = `生产计划单${bills.head(id)!.orderNumber}的成品已全部入库，但其成本${rest > 0 ? '低于' : '高于'}领用的材料${amount}。请核对领料数量；审核后，将成品入库单${numbers}反审核后重新审核，即重新计算成本。`
    return { doubt, receipts: receipts.map((one) => one.bill) }
  })
  return {
    doubt: found.map(({ doubt }) => doubt).join('\n') || undefined,
    receipts: [...new Set(found.flatMap(({ receipts }) => receipts))],
  }
}

/**
 * What the products of a receipt cost if it is the last one of its plan that is computed anew: all that the others have left.
 * Undefined if that is not known.
 */
export function restForReceipt({ id, lines }: ProductionBill): number | undefined {
  const [planId, ...others] = plansOf({ kind: finishedGoods, lines })
  if (!planId || others.length || !lines.every(({ callDocumentId }) => callDocumentId)) return undefined
  const receiving = (planLine: string) =>
    sumUnits(
      lines.filter(({ callDocumentId }) => callDocumentId === planLine),
      (line) => lineRowWithId(line.id)!.number,
    )
  const { picked, receipts } = balanceOf(planId, receiving) ?? {}
  const isLast = receipts?.every(({ bill }) => bill !== id && !bills.head<ProductionBill>(bill)!.hasOldMaterials)
  return isLast ? Math.max(0, picked! - sumUnits(receipts!, ({ value }) => value)) : undefined
}
