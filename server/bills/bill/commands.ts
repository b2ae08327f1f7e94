import { isDeepStrictEqual } from 'node:util'
import { withoutMinusZero } from '@rules/exact'
import type { Operation } from '@rules/menus'
import { commandCodes } from '@rules/bill/numbers'
import { billStatus, execution, type Consent } from '@rules/bill/types'
import { currentBook } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { now } from '../../core/time'
import { fromUnits } from '../../ledger/units'
import { checkTakingBack } from '../../ledger/takingBack'
import { billsSettledBy, debtOf } from '../../ledger/items'
import { sourceBillsOf } from '../../ledger/links'
import { batchesOf, batchOfPlan } from '../../ledger/made'
import { bookedMoves, erase, post, postingOf, reverse } from '../../ledger/postings'
import { reserve, releaseReservation, shortCellsInStock, shortInStock } from '../../ledger/shortage'
import { billFor } from './access'
import { checkLinks, updateExecution } from './execution'
import { checkCosts, checkDate, checkParties, nameWithCells, refuseShort, refuseWithoutCost } from './checks'
import { familyOf, type CommandContext } from './family'
import { updateMadeGoods } from './madeGoods'
import { logStep, nameOfUser } from './processLog'
import { deleteMarksOfBill } from './reconciliation'
import { closingStateOf, replaceLines } from './saving'
import { checkSerials, storeNamedSerials, withPresentSerials } from './serials'
import { bills, type AnyBill, type Head, type StoredBill } from './store'

/** The commands that change the status of a bill: audit, void, un-audit, red-reverse, complete and terminate. */

const { saved, audited, voided, reversed } = billStatus
const { open, completed, terminated } = execution

export interface Command<B extends AnyBill = AnyBill> {
  /** The right that the user needs in the menu of the bill's kind. */
  right: Operation
  /** The name in the process log and in refusals. */
  name: string
  allows(bill: StoredBill<B>): boolean
  /** Carries the command out. Returns the changes of the head, and the lines if the audit has changed them. */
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
 * has been deleted.
 */
function affectedBillsUpdater(posting: number) {
  const [settled, sources] = [billsSettledBy(posting), sourceBillsOf(posting)]
  return () => {
    settled.forEach(updateOpenAmount)
    sources.forEach(updateExecution)
  }
}

/** Takes an audited bill back: `withdraw` either erases its posting or reverses it. */
function takeBack(bill: StoredBill, { consent, time }: CommandContext, withdraw: typeof reverse): void {
  const posting = postingOf(bill.id)
  const { canAsk, negativeInventory: accepted } = consent
  // Who names the consent, even to deny it, knows the question.
  checkTakingBack(posting, nameWithCells, { asks: canAsk || accepted !== undefined, accepted })
  const [updateAffected, batches] = [affectedBillsUpdater(posting), batchesOf([posting])]
  const revalued = withdraw(posting, time)
  updateAffected()
  updateMadeGoods(batches, revalued)
}

/** Completes the lines of a bill with what is only known at its audit. */
function completeForAudit(stored: StoredBill, call: Call): StoredBill {
  const named = stored.lines.map(withPresentSerials)
  const lines = familyOf(stored.kind).completeAtAudit?.({ ...stored, lines: named }, call) ?? named
  return isDeepStrictEqual(lines, stored.lines) ? stored : replaceLines(stored, lines)
}

export const audit: Command = {
  right: 'verify',
  name: '审核',
  allows: (bill) => bill.status === saved && bill.execution === open,
  run(stored, context) {
    const { call, consent, time } = context
    if (!currentBook().opened) throw new Refusal('账套还没有开账，不能审核单据')
    const family = familyOf(stored.kind)
    const bill = completeForAudit(stored, call)
    const [columns, rows] = [family.columns(bill), family.posting(bill)]
    const { moves = [], serials = [], entries = [], links = [] } = rows
    checkDate(bill, call)
    checkParties(bill, columns, entries, call)
    checkLinks(links, columns, bill)
    checkSerials(serials, bill, family.takesReserved?.(bill))
    family.checkAudit?.(bill, context)
    refuseShort(shortInStock(rows), consent, (short) => {
      const cells = shortCellsInStock(rows)
      return short.map((goods) => nameWithCells(goods, cells)).join('、')
    })
    checkCosts(bill.id, moves, consent)
    const withoutCost = family.linesWithoutCost?.(bill) ?? []

    const { id, kind, date, orderNumber: number, sysUserId: handler } = bill
    releaseReservation(id)
    storeNamedSerials(id, serials)
    const head = { bill: id, kind, date, number, handler, partner: columns.partner ?? '', time }
    const { posting, revalued } = post(head, rows)
    affectedBillsUpdater(posting)()
    updateMadeGoods(batchesOf([posting]), revalued)
    for (const { line, goods, value } of withoutCost.length ? bookedMoves(id) : [])
      if (!value && withoutCost.includes(line)) refuseWithoutCost(goods, consent)
    return { status: audited, auditName: nameOfUser(call), auditTime: time, lines: bill.lines }
  },
}

/** Voids a bill. For an order that was terminated after its audit, this also erases its posting. */
export const voidBill: Command = {
  right: 'cancel',
  name: '作废',
  allows: (bill) => bill.status === saved || (bill.status === audited && bill.execution === terminated),
  run(bill, context) {
    if (bill.status === audited) takeBack(bill, context, erase)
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
    const endedOrders = sourceBillsOf(postingOf(bill.id)).filter((id) => bills.head(id)!.execution === terminated)
    takeBack(bill, context, erase)
    // A piece that was sold, returned and sold again can be reserved by the second sale, which was un-audited before.
    // It belongs to the first sale now, which has to be audited again first.
    reserve(bill.id, family.posting(bill), { takesOver: !family.takesReserved?.(bill) })
    return { status: saved, auditName: undefined, auditTime: undefined, endedOrders }
  },
}

export const redReverse: Command = {
  right: 'red-flush',
  name: '红冲',
  allows: (bill) => bill.status === audited && bill.execution !== terminated,
  run(bill, context) {
    takeBack(bill, context, reverse)
    deleteMarksOfBill(bill.id)
    return { status: reversed }
  },
}

/** Ends an order or plan before all of it has been executed. Products of an ended plan share all that was picked for it. */
function endOrder({ id }: StoredBill, changes: Partial<StoredBill>, { time }: CommandContext): Partial<StoredBill> {
  const ended = { ...changes, finished: time.slice(0, 10) }
  bills.change(id, ended)
  updateMadeGoods([batchOfPlan(id)])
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
  run: (bill, context) => endOrder(bill, { execution: terminated }, context),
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
