import { billStatus, type Bill, type Consent } from '../../src/common/bill/types'
import { Refusal, type Call } from '../api'
import { books, may } from '../books'
import { billKinds } from '../../src/common/bill/kinds'
import { post, reverse } from '../ledger/postings'
import { markUsed } from '../goods'
import { dropTurnover, enterTurnover } from '../ledger/turnover'
import { holdSerials, releaseSerials } from '../ledger/serials'
import { hold, release } from '../ledger/stock'
import { now } from '../masters'
import { checkContent, checkCosts, checkCredit, checkPrices, checkStock, checkUsable, priced } from './checks'
import { logStep } from './log'
import { hidesPrices, withKnownPrices } from './prices'
import { checkSerials, checkSerialsSince } from './serials'
import { bills, nextNumber, withAmounts, type KeptBill, type StoredBill } from './store'
import { movesOfLines, serialsOf, tradePosting } from './trade'

/**
 * Saving a bill and changing its status, now or at a time that lies behind.
 * Each runs in one transaction: all of it happens, or nothing.
 */

const { saved, audited, voided, reversed } = billStatus

export function billOf(call: Call, id: unknown): KeptBill {
  const bill = bills.get(id)
  if (bill?.hmxAccountBookId !== call.book.id) throw new Refusal('单据不存在或已删除')
  return bill
}

function need(call: Call, kind: number, code: string): void {
  if (!may(call.member, billKinds[kind].menu, code)) throw new Refusal('没有权限！')
}

/** Lines keep the id by which other bills refer to them. */
function numberLines(lines: Bill['lines'], orderNumber: string, stored?: StoredBill): Bill['lines'] {
  const known = stored?.lines.map(({ id }) => id) ?? []
  let last = Math.max(0, ...known.map((id) => Number(id.split('-')[1])))
  return lines.map((line) => ({ ...line, id: known.includes(line.id) ? line.id : `${orderNumber}-${++last}` }))
}

/** What a saved bill is about to take is promised to no other. */
function promise({ id, lines }: KeptBill): void {
  hold(id, movesOfLines(lines))
  holdSerials(id, lines.flatMap(serialsOf))
}

function withdraw({ id }: KeptBill): void {
  release(id)
  releaseSerials(id)
}

export function saveBill(call: Call, kind: number, sent: Bill, consent: Consent, time = now()): KeptBill {
  const stored = sent.id ? billOf(call, sent.id) : undefined
  need(call, kind, stored ? 'edit' : 'enter')
  if (stored && (stored.kind !== kind || stored.status !== saved)) throw new Refusal('当前单据状态不能修改')

  const { user, member, book } = call
  const own = stored ?? {
    orderNumber: nextNumber(book.id, kind, time.slice(0, 10)),
    createName: member.realname || user.phone,
    createOrderDate: time,
    execution: 0,
  }
  const given = hidesPrices(call, kind) ? withKnownPrices(sent.lines, stored) : sent.lines
  const bill = withAmounts({
    ...sent,
    // Only a bill that is written afterwards has a date of its own.
    date: sent.isSupplement ? sent.date : (stored?.date ?? time.slice(0, 10)),
    orderNumber: own.orderNumber,
    createName: own.createName,
    createOrderDate: own.createOrderDate,
    execution: own.execution,
    status: saved,
    hmxAccountBookId: book.id,
    kind,
    lines: numberLines(given, own.orderNumber, stored).map(priced(book.id)),
  })
  checkContent(bill, call)
  checkSerials(bill.lines, stored?.id)
  checkPrices(bill, consent)
  checkCredit(bill, consent)
  checkUsable(bill, consent)

  const kept = stored ? bills.change(stored.id, bill) : bills.add(bill)
  promise(kept)
  markUsed(kept.lines.map(({ goodsId }) => goodsId))
  logStep(call, kept.id, stored ? '修改' : '新增', time)
  return kept
}

const posted = (bill: KeptBill) => ({ book: bill.hmxAccountBookId, kind: bill.kind, bill: bill.id, date: bill.date })

function takeBack(bill: KeptBill, consent: Consent): void {
  checkSerialsSince(bill.posting!)
  checkStock(bill, consent, true)
  reverse(posted(bill), bill.posting!)
  dropTurnover(bill.id)
}

interface Command {
  right: string
  name: string
  from: number
  to: number
  run(bill: KeptBill, consent: Consent): Partial<StoredBill> | void
}

/** By the code under which a page asks for it. */
const commands: Record<number, Command> = {
  5: {
    right: 'verify',
    name: '审核',
    from: saved,
    to: audited,
    run(bill, consent) {
      if (!books.get(bill.hmxAccountBookId)!.opened) throw new Refusal('账套还没有开账，不能审核单据')
      checkSerials(bill.lines, bill.id)
      checkStock(bill, consent)
      checkCosts(bill, consent)
      withdraw(bill)
      const posting = post(posted(bill), tradePosting(bill))
      enterTurnover(posting, bill)
      return { posting }
    },
  },
  10: { right: 'cancel', name: '作废', from: saved, to: voided, run: withdraw },
  15: {
    right: 'de-approval',
    name: '反审',
    from: audited,
    to: saved,
    run(bill, consent) {
      takeBack(bill, consent)
      promise(bill)
      return { posting: undefined }
    },
  },
  20: { right: 'red-flush', name: '红冲', from: audited, to: reversed, run: takeBack },
}

export function changeStatus(call: Call, id: unknown, code: number, consent: Consent, time = now()): KeptBill {
  const bill = billOf(call, id)
  const command = commands[code]
  if (!command) throw new Refusal('没有这个操作')
  need(call, bill.kind, command.right)
  if (bill.status !== command.from) throw new Refusal(`当前单据状态不能${command.name}`)
  const changes = command.run(bill, consent)
  logStep(call, bill.id, command.name, time)
  return bills.change(bill.id, { ...changes, status: command.to })
}
