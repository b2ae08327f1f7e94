/*
 * Translates balance bills between the server's fields and `MoneyBill`, and defines how the bill
 * pages treat them. A `BalanceOwner` carries the field names of both sides, so `read`,
 * `writeLine`, `write` and `printDataOf` compute their keys from it and need no branch on the
 * owner. Fields of a reply that have no place in `MoneyBill` travel along in `passthrough`, and
 * `write` sends them back beneath the values that the page may have changed. `balanceDefinition`
 * ties these functions to one `BalanceKind` and adds the checks, commands and texts.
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
import { copiedLines, readAmountLine, hasLines } from './moneyBill'

/** Balance adjustments: bills with which the user changes the balance of a money account or of a partner by hand. */

/** The owner of the balance: a money account or a partner. */
export interface BalanceOwner {
  /** The fields of the bill with its id and name. */
  id: 'bankId' | 'hmxCompanyId'
  name: 'bankName' | 'hmxCompanyName'
  /** The message if none is chosen. */
  missing: string
  /** The names of the fields in requests and replies. */
  wire: { id: string; type: string; name: string; amount: string }
}

export const ofAccount: BalanceOwner = {
  id: 'bankId',
  name: 'bankName',
  missing: '资金账户不能为空，请选择！',
  wire: { id: 'accountId', type: 'billType', name: 'changeTypeName', amount: 'changeMoney' },
}

export const ofPartner: BalanceOwner = {
  id: 'hmxCompanyId',
  name: 'hmxCompanyName',
  missing: '请选择往来单位！',
  wire: { id: 'companyId', type: 'orderType', name: 'feeTypeName', amount: 'feeMoney' },
}

export interface BalanceKind {
  kind: BillKind
  owner: BalanceOwner
  /** The title of the name of a line. */
  nameTitle: string
  /** Changes the default head fields of a new bill. */
  newHead?: Wire
  /** Head fields that change when the bill is un-audited on the page. */
  unaudited?: Wire
}

const names = { status: 'billStatus', date: 'createOrderDate', number: 'billNumber' }

/**
 * Blank values come first, so a field that the later parts do not set keeps its default. The name
 * of the owner comes from the id field with `_dictText` added: for an account,
 * `accountId_dictText` fills `bankName`. `infoList` stays out of `passthrough` because `lines`
 * holds it.
 */
const read = ({ id, name, wire }: BalanceOwner, reply: Wire): MoneyBill => ({
  ...blankMoney(),
  ...readHead(reply, names, []),
  [id]: text(reply[wire.id]),
  [name]: text(reply[`${wire.id}_dictText`]),
  lines: records(reply.infoList).map((line) => readAmountLine(line, [wire.name, wire.amount])),
  passthrough: withoutFields(reply, 'infoList'),
})

/**
 * `passthrough` comes first so that edited values replace those from the server. The amount goes
 * out twice: for an account, 20.5 becomes `changeMoneyShow: '20.50'` and `changeMoney: 20.5`.
 */
const writeLine = ({ wire }: BalanceOwner, { passthrough, name, amount, remark }: AmountLine) => ({
  ...passthrough,
  [wire.name]: name,
  [`${wire.amount}Show`]: fixed(amount, 2),
  [wire.amount]: amount,
  remark,
})

/**
 * The order of the spreads decides which value wins: fixed defaults, then `newHead`, then what the
 * server sent, then the fields of the bill. A bill without an id has nothing to compare with, so
 * `stored` is not called and no lists of changed lines are added. `infoList` has all lines in
 * either case.
 */
function write({ kind, owner, newHead }: BalanceKind, bill: MoneyBill, stored: () => MoneyBill): Wire {
  const { id, draft, revision, sysUserId, remark } = bill
  const writeOne = (line: AmountLine) => writeLine(owner, line)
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
    [owner.wire.type]: String(kind.type),
    [owner.wire.id]: bill[owner.id],
    totalMoney: fixed(totalOf(bill), 2),
    summary: summaryOfAmounts(bill),
    infoList: bill.lines.map(writeOne),
    ...(id && lineChanges(bill.lines, stored().lines, writeOne)),
  }
}

/**
 * The cast through `unknown` switches off the check of the fields, so the compiler does not report
 * one that is missing or renamed.
 */
const printDataOf = ({ kind, owner }: BalanceKind, bill: MoneyBill) =>
  ({
    billId: bill.id,
    billType: kind.name,
    head: {
      ...printedHead(bill),
      billNumber: bill.orderNumber,
      commitTime: bill.date,
      totalMoney: totalOf(bill),
      [owner.wire.id]: bill[owner.id],
      [`${owner.wire.id}_dictText`]: bill[owner.name],
    },
    lines: bill.lines.map((line) => writeLine(owner, line)),
  }) as unknown as BalanceBill satisfies BillPrintData

export const saveFirst = '请先保存。'
const questionFor = (command: string) => `确定要${command}当前的单据吗？`
/**
 * Ignores the bill, so a new bill needs the right `XiuGai` too, besides what `mayEnter` demands.
 */
const hasEditRight: Check = (_bill, may) => !may.XiuGai && '没有修改权限！'

export function balanceDefinition(definition: BalanceKind): BillDefinition<MoneyBill> {
  const { kind, owner } = definition
  const { audit, cancel, unaudit, reverse } = commandsByAction()
  const saved = '单据保存成功！'
  return {
    kind,
    blank: () => ({ ...blankMoney(), date: getTime() }),
    copy: (bill) => ({ ...copiedLines(bill), date: getTime() }),
    read: (reply) => read(owner, reply),
    write: (bill, _consent, stored) => write(definition, bill, stored),
    requests: { read: 'queryById', edit: 'PUT', browse: ['queryPageList', { [owner.wire.type]: String(kind.type) }] },
    checks: [
      (bill) => !bill[owner.id] && owner.missing,
      ({ remark }) => !remark && '调整原因不能为空，请输入！',
      hasLines('请填写单据细明！'),
      mayEnter,
      hasEditRight,
    ],
    commands: {
      audit,
      unaudit,
      cancel: { ...cancel, question: confirmation(questionFor('作废')) },
      reverse: { ...reverse, question: confirmation(questionFor('红冲')) },
    },
    words: {
      added: saved,
      edited: saved,
      saveFirst,
      copy: questionFor('复制'),
      mayNotAudit: '当前状态不支持审核操作！',
      first: '当前已是第一条数据！',
      last: '当前已是最后一条数据！',
    },
    // Prints the bill it is given and not the stored one.
    printData: (bill) => printDataOf(definition, bill),
  }
}
