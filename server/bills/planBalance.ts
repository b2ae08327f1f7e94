import { billTypes } from '@rules/bill/numbers'
import { execution } from '@rules/bill/types'
import { fixed } from '@rules/exact'
import { callsOf, linksTo } from '../ledger/links'
import { bookedMoves } from '../ledger/postings'
import { fromUnits, sumUnits, toUnits } from '../ledger/units'
import { isService, mostThrift, mostWaste, templateNeeds } from './pickedMaterials'
import type { ProductionBill, ProductionLine } from './productionLines'
import { bills, lineRowsOf, lineRowWithId, type StoredBill } from './store'
import { templateFor } from './workInProduction'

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

/** A line of a receipt. */
const productIn =
  ({ id, lines }: StoredBill) =>
  ({ bill, line }: { bill: string; line: string }): ProductionLine =>
    (bill === id ? (lines as ProductionLine[]).find((one) => one.id === line) : undefined) ?? bills.line(bill, line)!

/** Products of a plan that share pickings, and all that these have brought. */
interface Balance {
  /** The lines of the plan. */
  planned: string[]
  /** What was picked, less what came back. */
  picked: number
  /** Whether no other picking is to come. */
  isWhole: boolean
  receipts: { bill: string; line: string; number: number; value: number }[]
}

interface Line {
  id: string
  goods: string
  number: number
  received: number
  pickings: { bill: string; line: string; number: number }[]
  receipts: Balance['receipts']
}

/**
 * The lines of a plan, those of the same goods or with a common picking together. What came in before its picking can share any,
 * since the page proposes only the products that are still open.
 */
function linesTogether(lines: Line[]): Line[][] {
  const isRelated = (one: Line, other: Line) =>
    one.goods === other.goods ||
    [one, other].some(({ pickings, received }) => !pickings.length && received) ||
    one.pickings.some(({ bill }) => other.pickings.some((call) => call.bill === bill))
  const groups: Line[][] = []
  for (const line of lines) {
    const related = groups.filter((group) => group.some((one) => isRelated(one, line)))
    groups.push([...related.flat(), line])
    for (const group of related) groups.splice(groups.indexOf(group), 1)
  }
  return groups
}

/**
 * Whether pickings have brought the materials of all products that came in, whatever number they name: some of each, and all of
 * one. Less of the others is thrift, not a picking that is still to be entered. Nor is it if all pieces were picked for, and about
 * the same part of each material is missing.
 */
function haveMaterials(made: ProductionLine[], moves: ReturnType<typeof bookedMoves>, arePickedFor: boolean): boolean {
  const needs = made.map((line) =>
    templateNeeds({ ...line, templateId: templateFor(line.goodsId)?.id as string | undefined }),
  )
  const partOf = (material: string) =>
    -sumUnits(moves, ({ goods, number }) => (goods === material ? number : 0)) /
    sumUnits(needs, (one) => one.get(material) ?? 0)
  return needs.every((one) => {
    const parts = [...one.keys()].filter((id) => !isService(id)).map(partOf)
    const [least, most] = [Math.min(...parts), Math.max(0, ...parts)]
    return least > 0 && (most > 2 - mostWaste || (arePickedFor && least > mostThrift * most))
  })
}

/**
 * The balances of a plan as far as they are known: for products that are all in and were picked for, if their pickings name no
 * other plan, and nobody has entered a cost of them or their materials. `current` is the bill that is being audited, whose lines
 * are not stored yet. `receiving` tells how many more pieces of a line come in now.
 */
function balancesOf(planId: string, current: StoredBill, receiving: (planLine: string) => number = () => 0): Balance[] {
  const lines = lineRowsOf(planId).flatMap(({ id, goods, number }): Line[] => {
    const [pickings, receipts] = [picking, finishedGoods].map((kind) => callsOf(planId, id, kind))
    // Goods that are only resold take no materials, and come in with their purchase.
    const isResold =
      pickings.length && pickings.every((call) => !bills.line<ProductionLine>(call.bill, call.line)!.needs)
    if (isService(goods) || (isResold && !receipts.length)) return []
    return [
      { id, goods, number, received: sumUnits(receipts, (one) => one.number) + receiving(id), pickings, receipts },
    ]
  })
  const isDone = bills.head(planId)!.execution === execution.completed
  const isForOthers = (id: string) =>
    bills
      .get<ProductionBill>(id)!
      .lines.some(({ side, callDocumentId }) => side === 'none' && lineRowWithId(callDocumentId)?.bill !== planId)
  return linesTogether(lines).flatMap((group) => {
    const isIn = group.every(({ number, received }) => isDone || received >= number)
    const isPickedFor = group.every((line) => sumUnits(line.pickings, ({ number }) => number) >= line.received)
    const pickings = [...new Set(group.flatMap((line) => line.pickings.map(({ bill }) => bill)))]
    if (!isIn || !pickings.length || pickings.some(isForOthers)) return []
    const receipts = group.flatMap((line) => line.receipts)
    const products = receipts.map(productIn(current))
    if (products.some(({ unpriced, costOfUnknown }) => !unpriced || costOfUnknown)) return []
    const moves = pickings.flatMap(bookedMoves)
    const [moved, back] = [moves, pickings.flatMap((id) => linksTo(id, materialReturn))].map((all) =>
      sumUnits(all, ({ value }: { value: number }) => value),
    )
    const made = group.map(({ id, received }) => {
      const line = bills.line<ProductionLine>(planId, id)!
      return { ...line, number: fromUnits(received), unitScale: 1 }
    })
    const hasNoTemplate = products.every(
      ({ taken }) => taken && taken.owed.every(([goods]) => !goods) && !taken.materials.length,
    )
    // If most of it has come back, others were picked without the plan.
    const isWhole = -moved > 2 * back && haveMaterials(made, moves, isPickedFor)
    // Nothing else tells what is still to be picked for products without a template, and the plan is complete. Who audits a receipt
    // again that a question has named has said so.
    if (!isPickedFor && !isWhole && !hasNoTemplate && !current.hasOldMaterials) return []
    return { planned: group.map(({ id }) => id), picked: -moved - back, isWhole, receipts }
  })
}

/**
 * The plans of a bill, which has just been audited, whose products are all in, but have cost more or less than what was picked
 * for them. Returns a question, and the receipts that can be computed anew.
 */
export function unbalancedPlans(bill: StoredBill, isShown: boolean): { doubt?: string; receipts: string[] } {
  if (![picking, materialReturn, finishedGoods].includes(bill.kind)) return { receipts: [] }
  const balances = plansOf(bill).flatMap((id) => balancesOf(id, bill).map((balance) => ({ id, ...balance })))
  const found = balances.flatMap(({ id, picked, isWhole, receipts }) => {
    const rest = picked - sumUnits(receipts, ({ value }) => value)
    const owing = receipts.flatMap((one) => productIn(bill)(one).taken ?? []).filter(({ owedPieces }) => owedPieces)
    // The template of products that came in before their picking tells what is still to be picked.
    const areWaiting = receipts.some(
      (one) => one.bill !== bill.id && bills.head<ProductionBill>(one.bill)!.hasOldMaterials,
    )
    const isExpected = !isWhole && rest < 0 && owing.some(({ owed }) => owed.some(([goods]) => goods))
    const isTrifle = Math.abs(rest) <= Math.max(toUnits(1), (mostWaste - 1) * Math.max(picked, picked - rest))
    if (areWaiting || isExpected || isTrifle) return []
    const amount = isShown ? `，相差${fixed(fromUnits(Math.abs(rest)), 2)}` : ''
    const numbers = [...new Set(receipts.map((one) => bills.head(one.bill)!.orderNumber))].join('、')
    const doubt = `生产计划单${bills.head(id)!.orderNumber}已领料的成品已全部入库，但其成本${rest > 0 ? '低于' : '高于'}领用的材料${amount}。请核对领料单的成品和材料数量；审核后，将成品入库单${numbers}反审核后重新审核，即重新计算成本。`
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
export function restForReceipt(receipt: StoredBill<ProductionBill>): number | undefined {
  const { id, lines } = receipt
  const [planId, ...others] = plansOf({ kind: finishedGoods, lines })
  if (!planId || others.length || !lines.every(({ callDocumentId }) => callDocumentId)) return undefined
  const receiving = (planLine: string) =>
    sumUnits(
      lines.filter(({ callDocumentId }) => callDocumentId === planLine),
      (line) => lineRowWithId(line.id)!.number,
    )
  const balance = balancesOf(planId, receipt, receiving).find(({ planned }) =>
    lines.every(({ callDocumentId }) => planned.includes(callDocumentId)),
  )
  const isOld = ({ bill }: Balance['receipts'][0]) =>
    bill === id || Boolean(bills.head<ProductionBill>(bill)!.hasOldMaterials)
  if (!balance || balance.receipts.some(isOld)) return undefined
  return Math.max(0, balance.picked - sumUnits(balance.receipts, ({ value }) => value))
}
