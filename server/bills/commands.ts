import { billKinds } from '@rules/bill/kinds'
import { billStatus, type AccountShare, type TradeBill, type Consent } from '@rules/bill/types'
import { round } from '@rules/exact'
import { Refusal, type Call } from '../core/api'
import { currentBook, isOn, may } from '../access/books'
import { goods, markUsed } from '../records/goods'
import { guardTakingBack } from '../ledger/guard'
import { erase, post, reverse } from '../ledger/postings'
import { promise, release } from '../ledger/shortage'
import { isOutdated } from '../records/masters'
import { now } from '../core/time'
import {
  checkCosts,
  checkCredit,
  checkDate,
  checkMoney,
  checkParties,
  checkPrices,
  checkStock,
  checkUsable,
  refuseOtherWarehouses,
} from './checks'
import { readLines } from './lines'
import { logStep } from './log'
import { hidesPrices, withKnownPrices } from './prices'
import { checkSerials } from './serials'
import { bills, nextNumber, withAmounts, type KeptBill, type StoredBill } from './store'
import { tradePosting } from './tradePosting'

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

export function need(call: Call, kind: number, code: string): void {
  if (!may(call.member, billKinds[kind].menu, code)) throw new Refusal('没有权限！')
}

/** Nobody changes or audits a bill that he has not seen as it is now. */
export function refuseOutdated(bill: KeptBill, revision: number, draft = ''): void {
  if (isOutdated(bill, { revision: revision || undefined, draft }))
    throw new Refusal('单据已被修改，请重新打开后再操作')
}

/** Lines keep the id by which other bills refer to them; a new line gets one that no line of the bill ever had. */
function numbered(lines: TradeBill['lines'], stored?: StoredBill) {
  const free = new Set(stored?.lines.map(({ id }) => id))
  let lastLine = stored?.lastLine ?? 0
  const named = lines.map((line) => ({ ...line, id: free.delete(line.id) ? line.id : String(++lastLine) }))
  return { lines: named, lastLine }
}

const cents = (amount: number) => round(amount, 2)
const sharesInCents = (accounts: AccountShare[]) => accounts.map((share) => ({ ...share, price: cents(share.price) }))

const moneyInCents = ({ rebate, paid, accounts, logistics }: TradeBill) => ({
  rebate: cents(rebate),
  paid: cents(paid),
  accounts: sharesInCents(accounts),
  logistics: logistics && {
    ...logistics,
    expressPrice: cents(logistics.expressPrice),
    expressPayPrice: cents(logistics.expressPayPrice),
    accounts: sharesInCents(logistics.accounts),
  },
})

const promiseGoods = (bill: KeptBill) => promise(bill.id, tradePosting(bill, []))
const releaseGoods = ({ id }: KeptBill) => release(id)

/** Only a bill that is written afterwards has a date of its own; one from before the books were opened gets a new one. */
function dateOf(sent: TradeBill, stored: StoredBill | undefined, { book }: Call, time: string): string {
  if (sent.isSupplement) return sent.date.slice(0, 10)
  return stored && stored.date >= (book.enableDate ?? '') ? stored.date : time.slice(0, 10)
}

/** The bill that is to be changed, as far as the user may; none for a new one. */
function storedFor(call: Call, kind: number, sent: TradeBill): KeptBill | undefined {
  need(call, kind, sent.id ? 'edit' : 'enter')
  // The answer to a first request may have been lost on its way: the second one means the same bill.
  const stored = sent.id ? billOf(call, sent.id) : bills.drafted(call.book.id, sent.draft)
  if (!stored) return
  if (stored.kind !== kind || stored.status !== saved) throw new Refusal('当前单据状态不能修改')
  refuseOutdated(stored, sent.revision, sent.draft)
  refuseOtherWarehouses(stored, call)
  return stored
}

function check(bill: StoredBill & { id: string }, call: Call, consent: Consent): void {
  if (!bill.lines.length) throw new Refusal('商品不能为空，请选择商品！')
  checkDate(bill, call)
  checkParties(bill, call)
  checkMoney(bill)
  checkSerials(bill.lines, bill.id)
  checkPrices(bill, consent)
  checkCredit(bill, consent)
  checkUsable(bill, consent)
}

export function saveBill(call: Call, kind: number, sent: TradeBill, consent: Consent, time = now()): KeptBill {
  const { user, member, book } = call
  const stored = storedFor(call, kind, sent)
  if (sent.isSupplement && !stored?.isSupplement && !may(member, '补录单据', 'view'))
    throw new Refusal('没有补录单据的权限！')

  const own = stored ?? {
    orderNumber: nextNumber(book.id, kind, time.slice(0, 10)),
    createName: member.realname || user.phone,
    createOrderDate: time,
    execution: 0,
    revision: 0,
  }
  const pricesHidden = hidesPrices(call, kind)
  const priced = pricesHidden ? withKnownPrices(sent.lines, stored) : sent.lines
  const bill = withAmounts({
    ...sent,
    ...moneyInCents(sent),
    ...(stored && pricesHidden && { rebate: stored.rebate, paid: stored.paid, accounts: stored.accounts }),
    ...numbered(readLines(call, priced, stored?.lines), stored),
    date: dateOf(sent, stored, call, time),
    orderNumber: own.orderNumber,
    createName: own.createName,
    createOrderDate: own.createOrderDate,
    execution: own.execution,
    revision: own.revision + 1,
    status: saved,
    hmxAccountBookId: book.id,
    kind,
  })
  check({ ...bill, id: stored?.id ?? '' }, call, consent)

  const kept = stored ? bills.change(stored.id, bill) : bills.add(bill)
  promiseGoods(kept)
  markUsed(kept.lines.map(({ goodsId }) => goodsId))
  logStep(call, kept.id, stored ? '修改' : '新增', time)
  return kept
}

const posted = (bill: KeptBill, time: string) => ({
  number: bill.orderNumber,
  partner: bill.hmxCompanyId,
  handler: bill.sysUserId,
  kind: bill.kind,
  bill: bill.id,
  date: bill.date,
  time,
})

/** Who gives the command, what he accepts, and when it happens. */
interface Order {
  call: Call
  consent: Consent
  time: string
}

function guard(bill: KeptBill, { negativeInventory }: Consent): number {
  const negative = !isOn('allow_negative_inventory') ? 'forbidden' : negativeInventory ? 'accepted' : 'asks'
  guardTakingBack(bill.posting!, { nameOf: (id) => String(goods.get(id)?.goodsName), negative })
  return bill.posting!
}

interface Command {
  right: string
  name: string
  from: number
  to: number
  run(bill: KeptBill, order: Order): Partial<StoredBill> | void
}

/** By the code under which a page asks for it. */
const commands: Record<number, Command> = {
  5: {
    right: 'verify',
    name: '审核',
    from: saved,
    to: audited,
    run(bill, { call, consent, time }) {
      if (!currentBook().opened) throw new Refusal('账套还没有开账，不能审核单据')
      checkDate(bill, call)
      checkParties(bill, call)
      checkSerials(bill.lines, bill.id)
      checkCredit(bill, consent)
      checkStock(bill, consent)
      checkCosts(bill, consent)
      releaseGoods(bill)
      return { posting: post(posted(bill, time), tradePosting(bill, [])) }
    },
  },
  10: { right: 'cancel', name: '作废', from: saved, to: voided, run: releaseGoods },
  15: {
    right: 'de-approval',
    name: '反审',
    from: audited,
    to: saved,
    run(bill, order) {
      erase(guard(bill, order.consent))
      promiseGoods(bill)
      return { posting: undefined }
    },
  },
  20: {
    right: 'red-flush',
    name: '红冲',
    from: audited,
    to: reversed,
    run: (bill, { consent, time }) => reverse(guard(bill, consent), time),
  },
}

export function changeStatus(call: Call, id: unknown, code: number, consent: Consent, time = now()): KeptBill {
  const bill = billOf(call, id)
  const command = commands[code]
  if (!command) throw new Refusal('没有这个操作')
  need(call, bill.kind, command.right)
  refuseOtherWarehouses(bill, call)
  if (bill.status !== command.from) throw new Refusal(`当前单据状态不能${command.name}`)
  const changes = command.run(bill, { call, consent, time })
  logStep(call, bill.id, command.name, time)
  return bills.change(bill.id, { ...changes, status: command.to })
}
