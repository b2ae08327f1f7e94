import { sumOfLines } from '@rules/bill/amounts'
import { executedKind } from '@rules/bill/numbers'
import { billStatus, type BillLine, type TradeBill } from '@rules/bill/types'
import { sql } from '../core/database'
import type { Link } from '../ledger/links'
import { fromUnits, shareInCents, splitByWeight, sumUnits, toUnits } from '../ledger/units'
import { executingLines, linksOf, quantitiesBySource, type ExecutingLine } from './execution'
import { basicUnits } from './moves'
import { bills, lineRowWithId, type StoredBill } from './store'
import type { Trade } from './tradeWire'

/**
 * Divides the rebate (整单优惠) of an order among the bills that execute it, and that of a receipt among its returns.
 * Each takes, by amount, its share of what the others have left; the one that completes the order takes the rest.
 */

type Source = Pick<StoredBill<TradeBill>, 'id' | 'kind' | 'rebate' | 'lines'>

/**
 * How much of a bill's rebate belongs to each of its source bills. If it has several, its save has told that. Older
 * versions did not: there, they share by their own rebates on the goods that it has called in.
 */
function rebateBySource(bill: string, sourceKind: number): Map<string, number> {
  const stored = bills.head<Trade>(bill)?.rebateParts
  if (stored) return new Map(Object.entries(stored))
  const rows = sql(
    `SELECT CAST(origin.id AS TEXT) AS id, calling.rebate,
       CAST(sum(1.0 * source.amount * line.number / source.number) * origin.rebate / origin.total AS INTEGER) AS weight
     FROM bill AS calling
     JOIN line ON (line.kind, line.date, line.bill) = (calling.kind, calling.date, calling.id)
     JOIN line AS source ON source.id = line.source
     JOIN bill AS origin ON origin.id = source.bill
     WHERE calling.id = ? AND origin.kind = ? AND origin.rebate > 0 GROUP BY origin.id`,
  ).all(bill, sourceKind) as { id: string; rebate: number; weight: number }[]
  const weights = rows.length === 1 ? [1] : rows.map(({ weight }) => weight)
  const parts = splitByWeight(rows[0]?.rebate ?? 0, weights)
  return new Map(rows.map(({ id }, index) => [id, parts[index]]))
}

/** What the bills with these lines have left of the rebate of their source, in ledger units. */
function unitsLeft({ id, kind, rebate }: Source, calling: ExecutingLine[]): number {
  const callers = [...new Set(calling.map(({ bill }) => bill))]
  return Math.max(0, toUnits(rebate) - sumUnits(callers, (bill) => rebateBySource(bill, kind).get(id) ?? 0))
}

/** The share of the lines that a bill calls in, beside the lines of others. `exceeds` if too little is left for it. */
function shareBeside(others: ExecutingLine[], source: Source, links: Link[]) {
  const [executed, called] = [others, links].map(quantitiesBySource)
  let [openAmount, calledAmount, exceeds] = [0, 0, false]
  for (const line of source.lines) {
    const number = basicUnits(line)
    const open = Math.max(0, number - (executed.get(line.id) ?? 0))
    const wanted = called.get(line.id) ?? 0
    const amountOf = (part: number) => Math.round((toUnits(line.allPrice) * part) / number)
    openAmount += amountOf(open)
    calledAmount += amountOf(Math.min(open, wanted))
    exceeds ||= wanted > open
  }
  const left = unitsLeft(source, others)
  return { exceeds, openAmount, left, share: openAmount ? shareInCents(left, calledAmount, openAmount) : left }
}

const auditedOnly = (lines: ExecutingLine[]) => lines.filter(({ status }) => status === billStatus.audited)

/**
 * What is left of a bill's rebate for further bills that execute or return it, and the amount of the goods to which that
 * belongs. If saved bills already have all goods, a further one can only take their place, so they do not count.
 */
export function restOfRebate(source: Source, exceptBill?: string) {
  const beside = (others: ExecutingLine[]) => ({
    rebateLeft: fromUnits(unitsLeft(source, others)),
    amountWithRebate: fromUnits(shareBeside(others, source, []).openAmount),
  })
  if (!source.rebate) return { rebateLeft: 0, amountWithRebate: 0 }
  const others = executingLines(source).filter(({ bill }) => bill !== exceptBill)
  const rest = beside(others)
  return rest.amountWithRebate ? rest : beside(auditedOnly(others))
}

type SentCall = Pick<BillLine, 'id'> & Partial<Pick<BillLine, 'callDocumentId' | 'calledBefore' | 'rebateBefore'>>

/**
 * Names the orders whose rebate others have deducted since the phone called in their lines, if less is left than the
 * user has typed, as when two people each deliver a part of one order. He can save all the same, as with goods that
 * others have called in since.
 */
export function rebatesTakenSince(kind: number, rebate = 0, lines: SentCall[] = [], ownBill?: string): string[] {
  const before = new Map<string, number>()
  for (const { callDocumentId, calledBefore, rebateBefore } of rebate ? lines : []) {
    const called = calledBefore !== undefined && rebateBefore ? lineRowWithId(callDocumentId!) : undefined
    if (called && called.kind === executedKind(kind)) before.set(called.bill, rebateBefore!)
  }
  const sources = [...before.keys()].map((id) => bills.get<TradeBill>(id)!)
  const rests = sources.map((source) => ({ ...source, ...restOfRebate(source, ownBill) }))
  if (toUnits(rebate) <= sumUnits(rests, ({ rebateLeft }) => toUnits(rebateLeft))) return []
  return rests
    .filter(({ id, rebateLeft }) => rebateLeft < before.get(id)!)
    .map(({ orderNumber, rebateLeft }) => `${orderNumber}的整单优惠刚刚已用于其他单据，还剩${rebateLeft}元。`)
}

type Calling = Pick<StoredBill<TradeBill>, 'id' | 'kind' | 'lines'>

/** What each source of a bill has left of its rebate, and the share of that for the goods which the bill calls in. */
function sharesOf({ id, kind, lines }: Calling): { source: string; left: number; share: number }[] {
  const links = linksOf(lines, executedKind(kind))
  return [...new Set(links.map(({ sourceBill }) => sourceBill))].flatMap((sourceBill) => {
    const source = bills.get<TradeBill>(sourceBill)
    if (!source?.rebate) return []
    const called = links.filter((link) => link.sourceBill === sourceBill)
    const others = executingLines(source).filter((line) => line.bill !== id)
    const beside = shareBeside(others, source, called)
    // A saved bill with the same goods does not count, since only one of the two should be audited.
    const { left, share } = beside.exceeds ? shareBeside(auditedOnly(others), source, called) : beside
    return { source: source.id, left, share }
  })
}

/**
 * The rebate of a bill, split among the bills that it executes or returns if there are several. It is typed, or the sum of
 * its shares of theirs, but never more than its own total. What a user has typed beyond the shares comes from what the
 * sources have left, since he may deduct their whole rebates with the first goods.
 */
export function splitRebate(bill: Calling, typed?: number): Pick<Trade, 'rebate' | 'rebateParts'> {
  const sources = typed === 0 ? [] : sharesOf(bill)
  const [left, shared] = (['left', 'share'] as const).map((field) => sumUnits(sources, (one) => one[field]))
  const rebate = typed ?? Math.min(fromUnits(shared), sumOfLines(bill.lines))
  if (!rebate || sources.length < 2) return { rebate, rebateParts: undefined }
  const beyond = Math.max(0, toUnits(rebate) - shared) / (left - shared || 1)
  const weights = sources.map((one) => Math.round(one.share + (one.left - one.share) * beyond))
  const parts = splitByWeight(toUnits(rebate), weights)
  return { rebate, rebateParts: Object.fromEntries(sources.map(({ source }, index) => [source, parts[index]])) }
}

/**
 * The rebate of a stored bill after a user who may not see it has changed the lines. Goods that he adds bring their share
 * of the rebate of their source, the last ones all that is left of it, and goods that he deletes take theirs away. All
 * else that somebody has typed stays.
 */
export function rebateWithLines(
  bill: Calling,
  stored: Pick<Trade, 'rebate' | 'lines'>,
): Pick<Trade, 'rebate' | 'rebateParts'> {
  const before = new Map(sharesOf({ ...bill, lines: stored.lines }).map((one) => [one.source, one]))
  const typed = before.size ? rebateBySource(bill.id, executedKind(bill.kind)!) : undefined
  const typedOf = (source: string) => Math.min(typed?.get(source) ?? 0, before.get(source)?.left ?? 0)
  const parts = sharesOf(bill).map(({ source, left, share }) => {
    const added = share - (before.get(source)?.share ?? 0)
    const part = added > 0 && share === left ? left : Math.max(0, Math.min(left, typedOf(source) + added))
    return [source, part] as const
  })
  const ofNoSource = toUnits(stored.rebate) - sumUnits([...before.keys()], typedOf)
  const rebate = fromUnits(ofNoSource + sumUnits(parts, ([, part]) => part))
  return {
    rebate: Math.min(rebate, Math.max(stored.rebate, sumOfLines(bill.lines))),
    rebateParts: parts.length > 1 ? Object.fromEntries(parts) : undefined,
  }
}
