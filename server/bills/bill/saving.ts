import { closingStates, type ClosingState } from '@rules/bill/amounts'
import { blankBill } from '@rules/bill/blank'
import { billStatus, execution, type Consent } from '@rules/bill/types'
import { may } from '../../access/books'
import { noteOperation } from '../../access/operations'
import { Refusal, type Call } from '../../core/api'
import { now } from '../../core/time'
import { reserve, shortInStock, shortInUsableCells, shortInUsableStock } from '../../ledger/shortage'
import type { Posting } from '../../ledger/postings'
import { holdersOf } from '../../ledger/stock'
import { refuseLargeSum } from '../../ledger/turnover'
import { toUnits } from '../../ledger/units'
import { markUsed } from '../../records/goods'
import { billFor, headFor, requireBillRight, refuseOutdatedBill } from './access'
import { checkDate, checkParties, goodsName, nameWithCells, refuseShort } from './checks'
import { familyOf, type Entered, type CommandContext } from './family'
import { logStep, nameOfUser } from './processLog'
import { deleteMarksOfBill } from './reconciliation'
import { checkSerials, storeNamedSerials } from './serials'
import { refuseStopped } from './stopped'
import {
  bills,
  increaseCounter,
  lineRowWithId,
  nextNumber,
  type AnyBill,
  type BillColumns,
  type StoredBill,
} from './store'

/** Saves bills of all kinds. Must run in a transaction, which a refusal rolls back. */

/**
 * Gives each new line an id that was never used before. Existing lines keep theirs, because other bills refer to it.
 */
function withLineIds<Line extends { id: string }>(lines: Line[], stored?: StoredBill): Line[] {
  const storedIds = new Set(stored?.lines.map(({ id }) => id))
  // Each id is deleted once it is found, so that a second line with the same id gets a new one.
  const isKept = lines.map(({ id }) => storedIds.delete(id))
  const needed = isKept.filter((kept) => !kept).length
  let last = increaseCounter('line', needed) - needed
  return lines.map((line, index) => (isKept[index] ? line : { ...line, id: String(++last) }))
}

/**
 * The date of a bill. Only a back-dated bill (补单) has the date that the user entered. Any other bill has the date of
 * its first save, or today's if the account book was opened after that or the clock ran ahead at that time.
 */
function dateOf(sent: AnyBill, stored: StoredBill | undefined, { call, time }: CommandContext): string {
  if (sent.isSupplement) return sent.date.slice(0, 10)
  const { enableDate = '' } = call.book
  const day = time.slice(0, 10)
  return stored && stored.date >= enableDate && stored.date <= day ? stored.date : day
}

/** The fields that the server sets, whatever the request says. */
function serverFields(kind: number, stored: StoredBill | undefined, { call, time }: CommandContext) {
  return {
    kind,
    id: stored?.id ?? String(increaseCounter('bill')),
    orderNumber: stored?.orderNumber ?? nextNumber(kind, time.slice(0, 10)),
    createName: stored?.createName ?? nameOfUser(call),
    createOrderDate: stored?.createOrderDate ?? time,
    revision: (stored?.revision ?? 0) + 1,
    status: billStatus.saved,
    execution: stored?.execution ?? execution.open,
    finished: stored?.finished ?? '',
    endedOrders: stored?.endedOrders,
  }
}

/** Whether the amount due is settled. Below 0, both amounts are owed to the partner. */
export function closingStateOf(due: number, owed: number): ClosingState {
  if (!due || !owed) return closingStates.settled
  return owed / due > 0 && owed / due < 1 ? closingStates.partly : closingStates.open
}

function amountsOf({ total, due = total, owed = 0, summary }: BillColumns) {
  return { total, due, owed, summary, closingStatus: closingStateOf(due, owed) }
}

/**
 * Saves a bill without checking the user's right to its kind. A stock count needs this, since it generates bills of
 * other kinds.
 */
export function storeBill<B extends AnyBill>(
  kind: number,
  entered: Entered<B>,
  context: CommandContext,
  stored?: StoredBill,
) {
  const { call, consent, time } = context
  const family = familyOf(kind)
  const sent = { ...blankBill(), ...entered } as unknown as AnyBill
  const fixed = { ...serverFields(kind, stored, context), date: dateOf(sent, stored, context) }
  const complete = { ...sent, ...fixed, lines: withLineIds(sent.lines, stored) }
  const computed = { ...(family.compute?.(complete, { call, stored }) ?? complete), ...fixed }
  const columns = family.columns(computed)
  const bill: StoredBill = { ...computed, ...amountsOf(columns), creditAccepted: consent.compulsoryCredit }

  checkDate(bill, call)
  for (const field of ['number', 'list'] as const)
    refuseLargeSum(columns.lines.map((line) => toUnits(line[field] ?? 0)))
  family.checkSave?.(bill, context)
  const posting = family.posting(bill)
  const { entries = [], serials = [] } = posting
  checkParties(bill, columns, entries, call)
  // What a count has missed or found can have been entered as sold or bought since, so only the audit checks that.
  if (!family.takesReserved?.(bill)) {
    checkSerials(serials, bill)
    refuseShort(shortInUsableStock(bill.id, posting), consent, namesWithHolders(bill.id, posting))
  }

  bills.put(bill, columns, entries)
  if (stored) deleteMarksOfBill(bill.id)
  storeNamedSerials(bill.id, serials)
  reserve(bill.id, posting)
  markUsed(columns.lines.flatMap(({ goods }) => goods ?? []))
  logStep(call, bill.id, stored ? '修改' : '新增', time)
  return bill as StoredBill<B>
}

/**
 * Returns a function for the names of short goods. If there is enough of one in stock, but other saved bills have reserved
 * that, they are named, too: nobody would know otherwise why the goods are short. Of goods with colours and sizes, these
 * bills may have reserved others than those that are short, so the short ones are named instead.
 */
const namesWithHolders = (bill: string, posting: Posting) => (short: string[]) => {
  const missing = new Set([...shortInStock(posting), ...(posting.cells ?? []).map(({ goods }) => goods)])
  const cells = shortInUsableCells(bill, posting)
  function nameWithHolders(goods: string): string {
    if (missing.has(goods)) return nameWithCells(goods, cells)
    const taken = posting.moves?.filter((move) => move.goods === goods && move.number < 0) ?? []
    const holders = new Set(taken.flatMap(({ storehouse }) => holdersOf(goods, storehouse, bill)))
    const numbers = [...holders].map((id) => bills.head(id)?.orderNumber)
    return `${goodsName(goods)}（未审核的${numbers.slice(0, 3).join('、')}${numbers.length > 3 ? '等单据' : ''}已占用）`
  }
  return short.map(nameWithHolders).join('、')
}

/** Stores other lines for a bill, with the amounts that follow from them. */
export function replaceLines(bill: StoredBill, lines: StoredBill['lines']): StoredBill {
  const family = familyOf(bill.kind)
  const withLines = { ...bill, lines }
  const columns = family.columns(withLines)
  const changed = { ...withLines, ...amountsOf(columns) }
  bills.put(changed, columns, family.posting(changed).entries ?? [])
  return changed
}

/** Finds the stored bill that a save changes and checks the user's right to it; undefined for a new bill. */
function storedFor(
  call: Call,
  kind: number,
  { id, draft = '', revision = 0 }: Partial<AnyBill>,
): StoredBill | undefined {
  if (!id) requireBillRight(call, kind, 'enter')
  // If the reply to the first request was lost, the phone sends it again with the same draft name.
  const storedId = id || bills.findDraft(kind, draft)?.id
  if (!storedId) return
  const stored = billFor(call, id ? 'edit' : 'enter', storedId, [kind])
  const isSaved = stored.status === billStatus.saved
  // The page shows a new bill without a number, so its user must be told which one that is.
  if (!id && !(isSaved && stored.draft === draft))
    throw new Refusal(`单据已经保存为${stored.orderNumber}，此后已被修改、审核或作废，请从单据列表重新打开`)
  if (!isSaved) throw new Refusal('当前单据状态不能修改')
  refuseOutdatedBill(stored, revision, draft)
  return stored
}

type CallingLine = { id: string; callDocumentId?: string }

/** Who calls in a bill must be allowed to view it: the reply names its number. */
function checkCalledBills(call: Call, lines: CallingLine[], stored?: StoredBill): void {
  const known = new Set((stored?.lines as CallingLine[] | undefined)?.map(({ callDocumentId }) => callDocumentId))
  const called = lines.flatMap(({ callDocumentId = '' }) => (known.has(callDocumentId) ? [] : callDocumentId))
  const sources = new Set([...new Set(called)].map((id) => lineRowWithId(id)?.bill))
  for (const id of sources) if (id) headFor(call, 'view', id)
}

export function saveBill<B extends AnyBill>(
  call: Call,
  kind: number,
  sent: Entered<B>,
  consent: Consent = {},
  time = now(),
): StoredBill<B> {
  const stored = storedFor(call, kind, sent)
  const keepsDate = stored?.isSupplement && stored.date === sent.date?.slice(0, 10)
  if (sent.isSupplement && !keepsDate && !may(call.member, '补录单据', 'view'))
    throw new Refusal('没有补录单据的权限！')
  checkCalledBills(call, sent.lines, stored)
  const bill = storeBill<B>(kind, sent, { call, consent, time }, stored)
  refuseStopped(bill, stored)
  noteOperation(call, { subject: bill.orderNumber })
  return bill
}
