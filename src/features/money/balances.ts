/*
 * Defines bills on the balance of an account or a partner for the shared bill code: how a reply
 * becomes a `MoneyBill`, what must hold before saving, and what is sent or printed.
 * `balanceDefinition` closes over one `BalanceKind`, and its functions hand `whose` on to `read`,
 * `write` and `printDataOf`. These take their field names from `whose.wire`, which lets one set of
 * functions serve both owners. `writeLine` gives requests and print data the same form of line.
 */
import { getTime } from '@/common/utils/dateFormatter'
import { mayEnter } from '@/features/bill/checks'
import type { BillDefinition, Check } from '@/features/bill/definition'
import { lineChanges } from '@/features/bill/lineChanges'
import { printedHead, type BillPrintData } from '@/features/bill/printData'
import { commandsByAction, confirmation } from '@/features/bill/statusCommands'
import { withoutFields, readHead, records, text, type Wire } from '@/features/bill/wire'
import type { BalanceBill } from '@/features/print/printedBill'
import type { BillKind } from '@rules/bill/kinds'
import { blankMoney, summaryOfAmounts, totalOf, type AmountLine, type MoneyBill } from '@rules/bill/money'
import { fixed } from '@rules/exact'
import { copiedLines, readAmountLine, withLines } from './moneyBill'

/** The bills with which the balance of an account or of a partner is set by hand. */

/** Whose balance it is, and what the server calls the fields of such bills. */
export interface Whose {
  /**
   * The key of `MoneyBill` that holds the id of the owner; `wire.id` is the same field as the
   * server names it.
   */
  id: 'bankId' | 'hmxCompanyId'
  name: 'bankName' | 'hmxCompanyName'
  missing: string
  /**
   * Two more keys are derived from these: `id` with `_dictText` added is the name of the owner,
   * and `amount` with `Show` added is the formatted amount.
   */
  wire: { id: string; type: string; name: string; amount: string }
}

export const ofAccount: Whose = {
  id: 'bankId',
  name: 'bankName',
  missing: '资金账户不能为空，请选择！',
  wire: { id: 'accountId', type: 'billType', name: 'changeTypeName', amount: 'changeMoney' },
}

export const ofPartner: Whose = {
  id: 'hmxCompanyId',
  name: 'hmxCompanyName',
  missing: '请选择往来单位！',
  wire: { id: 'companyId', type: 'orderType', name: 'feeTypeName', amount: 'feeMoney' },
}

export interface BalanceKind {
  kind: BillKind
  whose: Whose
  nameTitle: string
  /** Where the head of a new bill is not the usual one. */
  newHead?: Wire
  /** What the head says once the bill has been un-audited on the page. */
  unaudited?: Wire
}

const names = { status: 'billStatus', date: 'createOrderDate', number: 'billNumber' }

/**
 * Starts from a blank bill, whose values those from the reply then replace. `passthrough` keeps
 * the head without its lines, so that `write` can return fields that the page does not know.
 */
const read = ({ id, name, wire }: Whose, reply: Wire): MoneyBill => ({
  ...blankMoney(),
  ...readHead(reply, names, []),
  [id]: text(reply[wire.id]),
  [name]: text(reply[`${wire.id}_dictText`]),
  lines: records(reply.infoList).map((line) => readAmountLine(line, [wire.name, wire.amount])),
  passthrough: withoutFields(reply, 'infoList'),
})

/**
 * The id is not written by name: a stored line brings it along in `passthrough`. A line added on
 * the page has no `passthrough`, and spreading undefined adds nothing.
 */
const writeLine = ({ wire }: Whose, { passthrough, name, amount, remark }: AmountLine) => ({
  ...passthrough,
  [wire.name]: name,
  [`${wire.amount}Show`]: fixed(amount, 2),
  [wire.amount]: amount,
  remark,
})

/**
 * `passthrough` must come after `newHead`, or saving an edited bill would reset its stored head to
 * the values of a new one. It must come before the rest, or the old values would undo the edit.
 * With an id, `lineChanges` compares the lines with the stored ones, and its result is added to
 * the full `infoList`.
 */
function write({ kind, whose, newHead }: BalanceKind, bill: MoneyBill, stored: () => MoneyBill): Wire {
  const { id, draft, revision, sysUserId, remark } = bill
  const written = (line: AmountLine) => writeLine(whose, line)
  return {
    pageSize: 1,
    pageNo: 0,
    createName: '',
    billOrderStatus: '',
    isReplacementOrder: '1',
    ...newHead,
    ...bill.passthrough,
    id,
    draft,
    revision,
    billNumber: bill.orderNumber,
    sysUserId,
    remark,
    commitTime: getTime(),
    createOrderDate: getTime(),
    [whose.wire.type]: String(kind.type),
    [whose.wire.id]: bill[whose.id],
    totalMoney: fixed(totalOf(bill), 2),
    summary: summaryOfAmounts(bill),
    infoList: bill.lines.map(written),
    ...(id && lineChanges(bill.lines, stored().lines, written)),
  }
}

/**
 * `commitTime` is the date of the bill here, while `write` puts the time of saving there. The
 * total is a plain number, not text with two decimals.
 */
const printDataOf = ({ kind, whose }: BalanceKind, bill: MoneyBill) =>
  ({
    billId: bill.id,
    billType: kind.name,
    head: {
      ...printedHead(bill),
      billNumber: bill.orderNumber,
      commitTime: bill.date,
      totalMoney: totalOf(bill),
      [whose.wire.id]: bill[whose.id],
      [`${whose.wire.id}_dictText`]: bill[whose.name],
    },
    lines: bill.lines.map((line) => writeLine(whose, line)),
  }) as unknown as BalanceBill satisfies BillPrintData

export const saveFirst = '请先保存。'
const asks = (what: string) => `确定要${what}当前的单据吗？`
const mayEditToo: Check = (_bill, may) => !may.XiuGai && '没有修改权限！'

export function balanceDefinition(given: BalanceKind): BillDefinition<MoneyBill> {
  const { kind, whose } = given
  const { audit, cancel, unaudit, reverse } = commandsByAction()
  const saved = '单据保存成功！'
  return {
    kind,
    blank: () => ({ ...blankMoney(), date: getTime() }),
    copy: (bill) => ({ ...copiedLines(bill), date: getTime() }),
    read: (reply) => read(whose, reply),
    write: (bill, _consent, stored) => write(given, bill, stored),
    requests: { read: 'queryById', edit: 'PUT', browse: ['queryPageList', { [whose.wire.type]: String(kind.type) }] },
    checks: [
      (bill) => !bill[whose.id] && whose.missing,
      ({ remark }) => !remark && '调整原因不能为空，请输入！',
      withLines('请填写单据细明！'),
      mayEnter,
      mayEditToo,
    ],
    commands: {
      audit,
      unaudit,
      cancel: { ...cancel, question: confirmation(asks('作废')) },
      reverse: { ...reverse, question: confirmation(asks('红冲')) },
    },
    words: {
      added: saved,
      edited: saved,
      saveFirst,
      copy: asks('复制'),
      mayNotAudit: '当前状态不支持审核操作！',
      first: '当前已是第一条数据！',
      last: '当前已是最后一条数据！',
    },
    printData: (bill) => printDataOf(given, bill),
  }
}
