import { createHash } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import { withoutMinusZero } from '@rules/exact'
import type { Operation } from '@rules/menus'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, execution, type Consent } from '@rules/bill/types'
import { currentBook } from '../access/books'
import { Refusal, type Call } from '../core/api'
import { now } from '../core/time'
import { cellsOf } from '../ledger/cells'
import { fromUnits } from '../ledger/units'
import { checkTakingBack, refuseDependents } from '../ledger/takingBack'
import { billsSettledBy, debtOf } from '../ledger/items'
import { sourceBillsOf } from '../ledger/links'
import { hasOldRules } from '../ledger/movements'
import { bookedMoves, erase, post, postingOf, reverse, type Posting } from '../ledger/postings'
import { reserve, releaseReservation, shortCellsInStock, shortInStock } from '../ledger/shortage'
import { billFor } from './access'
import { doubtsAboutCounted, quantitiesMoved } from './countDoubts'
import {
  checkLinks,
  doubtAboutCollected,
  doubtAboutFollowers,
  doubtAboutMade,
  doubtAboutReturned,
  doubtAboutWaiting,
  doubtAboutUncalledPlans,
  doubtAboutSources,
  linesCalledSince,
  presentSources,
  updateExecution,
} from './execution'
import {
  checkCosts,
  checkDate,
  checkParties,
  doubtAboutCancelledProducts,
  doubtAboutNewGoods,
  doubtAboutUnpriced,
  nameWithCells,
  reversalOptionsOf,
  refuseShort,
  refuseDoubts,
  refuseWithoutCost,
} from './checks'
import { familyOf, type AuditedLines, type CommandContext } from './family'
import { withPresentSerials } from './moves'
import { cancelledInPlans, doubtAboutLeftSubstitute } from './pickingDoubts'
import {
  balancePlans,
  differencesFor,
  doubtAboutPickings,
  forgetKeptDifferences,
  goodsIn,
  joinChanges,
  markPreliminary,
  partsPickedBefore,
  plansPickedWith,
  plansRepriced,
  plansOf,
  plansOfCosts,
  repeatCosts,
  standingCosts,
  takeBackCosts,
} from './planBalance'
import { logStep, nameOfUser } from './processLog'
import { deleteMarksOfBill } from './reconciliation'
import type { ProductionBill } from './productionLines'
import { closingStateOf, replaceLines } from './saving'
import { checkSerials, doubtAboutSerials, storeNamedSerials } from './serials'
import { bills, type AnyBill, type ChangedCost, type Head, type StoredBill } from './store'

/** The commands that change the status of a bill: audit, void, un-audit, red-reverse, complete and terminate. */

const { saved, audited, voided, reversed } = billStatus
const { open, completed, terminated } = execution

export interface Command<B extends AnyBill = AnyBill> {
  /** The right that the user needs in the menu of the bill's kind. */
  right: Operation
  /** The name in the process log and in refusals. */
  name: string
  allows(bill: StoredBill<B>): boolean
  /** Carries the command out. Returns the changes of the head, and the lines if the audit has priced them. */
  run(bill: StoredBill<B>, context: CommandContext): Partial<Head<B>> & { lines?: AnyBill['lines'] }
}

/** Copies the open amount of an audited bill from its open item, and updates its settlement state. */
function updateOpenAmount(id: string): void {
  const { amount = 0, rest = 0 } = debtOf(id) ?? {}
  if (!amount) return
  const { due } = bills.head(id)!
  const owed = withoutMinusZero(fromUnits(rest) * Math.sign(amount) * Math.sign(due))
  bills.change(id, { owed, closingStatus: closingStateOf(due, owed) })
}

/**
 * Returns a function that updates the bills which a posting has settled or executed. It can be called after the posting
 * has been deleted. `again` if the bill of the posting had been audited before.
 */
function affectedBillsUpdater(posting: number, { time }: CommandContext, again = false) {
  const [settled, sources] = [billsSettledBy(posting), sourceBillsOf(posting)]
  return () => {
    settled.forEach(updateOpenAmount)
    sources.forEach((id) => updateExecution(id, time.slice(0, 10), again))
  }
}

/**
 * Takes an audited bill back: `withdraw` either erases its posting or reverses it. Returns the costs that its audit had changed
 * besides, which are as before now, and the plans whose materials cost something else without it.
 */
function takeBack(
  bill: StoredBill,
  context: CommandContext,
  withdraw: (posting: number, time: string) => number[],
): { changedCosts: ChangedCost[]; repricedPlans: string[] } {
  const posting = postingOf(bill.id)
  checkTakingBack(posting, reversalOptionsOf(context.consent))
  const updateAffected = affectedBillsUpdater(posting, context)
  // Products keep the cost that they have got by a corrected purchase: whoever changes its remark next is asked nothing. Only the
  // answer that they keep their former cost is taken back.
  const [isOfPlan, standing] = [plansOf(bill).length > 0, standingCosts(bill)]
  const changedCosts = isOfPlan ? standing : standing.filter((one) => bills.head(one.bill)!.kind === billTypes.plan)
  const revalued = withdraw(posting, context.time)
  takeBackCosts(changedCosts)
  markPreliminary(bill.answeredReceipts, true)
  updateAffected()
  const repriced = [...plansRepriced(revalued), ...(isOfPlan ? [] : plansOfCosts(changedCosts))]
  return { changedCosts, repricedPlans: without(plansOf(bill), repriced) }
}

/** The plans but those of the bill itself, which are compared anyway. */
const without = (own: string[], plans: string[]) => [...new Set(plans)].filter((id) => !own.includes(id))

/** A short text that differs if any of the figures differs from which the lines were computed. */
const digestOf = ({ basis }: AuditedLines) => createHash('sha1').update(JSON.stringify(basis)).digest('base64')

/** The ledger rows of a bill. One that an older version has audited is valued as before, unless it was changed. */
function postingOfBill(bill: StoredBill): Posting {
  const rows = familyOf(bill.kind).posting(bill)
  return bill.hasOldRules ? { ...rows, moves: rows.moves?.map((move) => ({ ...move, presetCost: undefined })) } : rows
}

/** Completes the lines of a bill for its audit. Returns a doubt about their costs, too. */
function completeForAudit(
  stored: StoredBill,
  { call, consent }: CommandContext,
): Pick<AuditedLines, 'doubt' | 'isUnusual' | 'isPreliminary'> & { bill: StoredBill } {
  const lines = stored.lines.map(withPresentSerials)
  const bill = isDeepStrictEqual(lines, stored.lines) ? stored : replaceLines(stored, lines)
  const audited = familyOf(bill.kind).completeAtAudit?.(bill, call)
  if (!audited || digestOf(audited) === bill.basis) return { bill, isPreliminary: stored.hasPreliminaryCost }
  audited.withoutCost.forEach((id) => refuseWithoutCost(id, consent))
  return { ...audited, bill: replaceLines(bill, audited.lines) }
}

/** Questions about what was made from a bill or has corrected the stock for it. `moved` is what the bill has moved. */
const doubtsAboutCancelling = (bill: StoredBill, moved: StoredBill['formerQuantities']) => [
  doubtAboutFollowers(bill, moved),
  moved && doubtAboutMade(bill),
  ...doubtsAboutCounted(bill, moved),
]

export const audit: Command = {
  right: 'verify',
  name: '审核',
  allows: (bill) => bill.status === saved && bill.execution === open,
  run(stored, context) {
    const { call, consent, time } = context
    if (!currentBook().opened) throw new Refusal('账套还没有开账，不能审核单据')
    const family = familyOf(stored.kind)
    const { bill, doubt, isUnusual, isPreliminary } = completeForAudit(stored, context)
    const [columns, rows] = [family.columns(bill), postingOfBill(bill)]
    const { moves = [], serials = [], entries = [], links = [] } = rows
    checkDate(bill, call)
    checkParties(bill, columns, entries, call)
    checkLinks(links, columns, bill)
    const moved = quantitiesMoved(rows)
    const change = [bill, bill.formerQuantities, moved] as const
    const called = [
      doubtAboutReturned(bill),
      doubtAboutCancelledProducts(
        bill.kind === billTypes.materialReturn ? cancelledInPlans(bill as StoredBill<ProductionBill>) : [],
      ),
      bill.kind === billTypes.materialReturn ? doubtAboutLeftSubstitute(bill as StoredBill<ProductionBill>) : undefined,
      doubtAboutUncalledPlans(bill),
      doubtAboutSources(bill),
      doubtAboutCollected(bill),
      doubtAboutSerials(serials, links),
      doubtAboutFollowers(...change),
      ...linesCalledSince(bill.kind, bill.lines, bill.id),
    ]
    const doubts = [
      doubt,
      doubtAboutNewGoods(bill, moves),
      doubtAboutUnpriced(bill, moves),
      ...called,
      ...doubtsAboutCounted(...change),
    ]
    checkSerials(serials, bill, family.takesReserved?.(bill))
    family.checkAudit?.(bill, context)
    refuseShort(shortInStock(rows), consent, (short) => {
      const cells = shortCellsInStock(rows)
      return short.map((goods) => nameWithCells(goods, cells)).join('、')
    })
    checkCosts(bill.id, moves, consent)

    const { id, kind, date, orderNumber: number, sysUserId: handler } = bill
    releaseReservation(id)
    storeNamedSerials(id, serials)
    const parts = partsPickedBefore(bill, moves)
    const head = { bill: id, kind, date, number, handler, partner: columns.partner ?? '', time }
    const { posting, revalued } = post(head, rows)
    affectedBillsUpdater(posting, context, Boolean(bill.endedOrders))()
    const isSame = bill === stored && isDeepStrictEqual(bill.formerQuantities, moved)
    const repeated = isSame ? repeatCosts(bill) : []
    // A price that was corrected, or a purchase that was noted late, changes what materials cost that were picked before.
    const repriced = without(plansOf(bill), [...(stored.repricedPlans ?? []), ...plansRepriced(revalued)])
    const answeredBefore = repeated.length ? (bill.answeredReceipts ?? []) : []
    markPreliminary(answeredBefore, undefined)
    const { changes, answered, question } = balancePlans(bill, call, consent, { isUnusual, parts, repriced })
    const answeredReceipts = [...new Set([...answeredBefore, ...answered, ...(isPreliminary && question ? [id] : [])])]
    const changedCosts = joinChanges([...repeated, ...changes])
    // One consent answers all of them, so they have to come together.
    refuseDoubts(doubts, consent, question)
    return {
      status: audited,
      auditName: nameOfUser(call),
      auditTime: time,
      repricedPlans: undefined,
      hasPreliminaryCost: (isPreliminary && !answeredReceipts.includes(id)) || undefined,
      changedCosts: changedCosts.length ? changedCosts : undefined,
      answeredReceipts: answeredReceipts.length ? answeredReceipts : undefined,
      sources: presentSources(bill),
      lines: bill.lines,
    }
  },
}

/** Voids a bill. For an order that was terminated after its audit, this also erases its posting. */
export const voidBill: Command = {
  right: 'cancel',
  name: '作废',
  allows: (bill) => bill.status === saved || (bill.status === audited && bill.execution === terminated),
  run(bill, context) {
    if (bill.status === audited) takeBack(bill, context, erase)
    else {
      const doubts = doubtsAboutCancelling(bill, bill.formerQuantities)
      const options = { repriced: bill.repricedPlans }
      const balanced = bill.formerQuantities && balancePlans(bill, context.call, context.consent, options)
      refuseDoubts(doubts, context.consent, balanced?.question)
    }
    releaseReservation(bill.id)
    return { status: voided }
  },
}

export const unaudit: Command = {
  right: 'de-approval',
  name: '反审',
  allows: (bill) => bill.status === audited && bill.execution === open,
  run(bill, context) {
    const family = familyOf(bill.kind)
    const posting = postingOf(bill.id)
    const endedOrders = sourceBillsOf(posting).filter((id) => bills.head(id)!.execution === terminated)
    const oldRules = hasOldRules(posting)
    const formerDifferences = differencesFor(bill)
    // What other bills have changed since then stays, and is not to be changed again.
    const { changedCosts, repricedPlans } = takeBack(bill, context, erase)
    forgetKeptDifferences(bill)
    // A piece that was sold, returned and sold again can be reserved by the second sale, which was un-audited before.
    // It belongs to the first sale now, which has to be audited again first.
    const rows = family.posting(bill)
    reserve(bill.id, rows, { takesOver: !family.takesReserved?.(bill) })
    const formerQuantities = quantitiesMoved(rows)
    const audited = family.completeAtAudit?.(bill, context.call)
    const basis = audited && digestOf(audited)
    const remembered = {
      changedCosts,
      endedOrders,
      formerQuantities,
      formerDifferences,
      basis,
      repricedPlans,
      hasOldRules: oldRules,
    }
    return { status: saved, auditName: undefined, auditTime: undefined, ...remembered }
  },
}

export const redReverse: Command = {
  right: 'red-flush',
  name: '红冲',
  allows: (bill) => bill.status === audited && bill.execution !== terminated,
  run(bill, context) {
    const posting = postingOf(bill.id)
    // Nobody shall answer questions only to be refused.
    refuseDependents(posting)
    const booked = { moves: bookedMoves(bill.id), cells: cellsOf(posting) }
    const doubts = doubtsAboutCancelling(bill, quantitiesMoved(booked))
    // A refusal for lack of stock would hide the question that tells its reason. Only costs are compared afterwards.
    if (!plansOf(bill).length) refuseDoubts(doubts, context.consent)
    const { changedCosts, repricedPlans: repriced } = takeBack(bill, context, reverse)
    const options = { parts: goodsIn(changedCosts), repriced }
    refuseDoubts(doubts, context.consent, balancePlans(bill, context.call, context.consent, options).question)
    deleteMarksOfBill(bill.id)
    return { status: reversed }
  },
}

/** Ends an order by hand, before all of it has been executed. */
function endOrder(
  bill: StoredBill,
  changes: Partial<StoredBill>,
  { call, consent, time }: CommandContext,
  doubt?: string,
): Partial<StoredBill> {
  const ended = { ...changes, finished: time.slice(0, 10) }
  if (bill.kind !== billTypes.plan || bill.status !== audited) {
    refuseDoubts([doubt], consent)
    return ended
  }
  // The products that are in bear what was picked for a few that are missing, or what a cancelled order has left of a common picking.
  bills.change(bill.id, ended)
  const { question } = balancePlans(bill, call, consent, { repriced: [bill.id, ...plansPickedWith([bill.id])] })
  refuseDoubts([doubt, doubtAboutPickings(bill.id)], consent, question)
  return ended
}

export const complete: Command = {
  right: 'complete',
  name: '完成',
  allows: (bill) => bill.status === audited && bill.execution === open,
  run: (bill, context) => endOrder(bill, { execution: completed, completedByHand: true }, context),
}

export const terminate: Command = {
  right: 'stop',
  name: '终止',
  allows: (bill) => [saved, audited].includes(bill.status) && bill.execution === open,
  run: (bill, context) => endOrder(bill, { execution: terminated }, context, doubtAboutWaiting(bill)),
}

/** The commands by the codes that the phone sends. */
export const statusCommands: Record<number, Command> = {
  [commandCodes.audit]: audit,
  [commandCodes.cancel]: voidBill,
  [commandCodes.unaudit]: unaudit,
  [commandCodes.reverse]: redReverse,
}
export const executionCommands: Record<number, Command> = {
  [commandCodes.complete]: complete,
  [commandCodes.terminate]: terminate,
}

/**
 * Runs a command without checking the user's right. A stock count needs this, since it audits the bills it generates.
 */
export function runCommand<B extends AnyBill>(
  command: Command<B>,
  bill: StoredBill<B>,
  context: CommandContext,
): StoredBill<B> {
  if (!command.allows(bill)) throw new Refusal(`当前单据状态不能${command.name}`)
  const { lines = bill.lines, ...changes } = command.run(bill, context)
  bills.change(bill.id, changes)
  logStep(context.call, bill.id, command.name, context.time)
  return { ...bill, ...bills.head(bill.id), lines } as StoredBill<B>
}

/** Runs the command with this code, after checking the user's right. */
export function changeStatus(call: Call, id: unknown, code: number, consent: Consent = {}, time = now()): StoredBill {
  const command = statusCommands[code] ?? executionCommands[code]
  return runCommand(command, billFor(call, command.right, id), { call, consent, time })
}
