/*
 * Maps expense and income bills between the server and `MoneyBill`, and defines their checks,
 * commands and print data. The head lies in `costOrderPage` of a reply, with the lines inside it,
 * while `write` sends a flat body. `amountsOf` computes the three totals anew for requests and for
 * paper, so they follow the lines and the rebate of the bill. `feeDefinition` puts the words of a
 * `FeeKind` into the messages.
 */
import { getAccountBookId, getUserInfoId } from '@/common/utils/session'
import { firstChecks } from '@/features/bill/checks'
import type { BillDefinition } from '@/features/bill/definition'
import { printedHead, type BillPrintData } from '@/features/bill/printData'
import { commandsByCode, confirmation } from '@/features/bill/statusCommands'
import { figure, withoutFields, readHead, record, records, text, writeHead, type Wire } from '@/features/bill/wire'
import type { FeeBill } from '@/features/print/printedBill'
import type { BillKind } from '@rules/bill/kinds'
import { blankMoney, paidOf, totalOf, type AmountLine, type MoneyBill } from '@rules/bill/money'
import { copiedLines, readAmountLine, hasLines } from './moneyBill'

/** Expenses and other income. The two kinds of bills differ only in their texts. */

export interface FeeKind {
  kind: BillKind
  /** The type of the names for its lines: 1 expenses, 2 income. */
  costNameType: string
  words: {
    /** 付款 or 收款. */
    way: string
    /** 费用 or 收入. */
    item: string
    /** The word for a line in messages. */
    line: string
    /** The title of the amount that is paid or received. */
    paid: string
    /** 应付款 or 应收款. */
    debt: string
  }
}

/**
 * Serves `readHead` and `writeHead` alike, so both directions use the same fields.
 */
const names = { status: 'orderStatus', date: 'payTime' }
const linesKey = 'hmxGeneralCostOrderInfoList'

function read(reply: Wire): MoneyBill {
  const head = record(reply.costOrderPage)
  return {
    ...blankMoney(),
    ...readHead(head, names, []),
    hmxCompanyId: text(head.hmxCompanyId),
    hmxCompanyName: text(head.hmxCompanyId_dictText),
    bankId: text(head.bankId),
    bankName: text(head.bankId_dictText),
    rebate: figure(head.rebatePrice),
    lines: records(head[linesKey]).map((line) => readAmountLine(line, ['costName', 'price', 'costNameId'])),
    passthrough: withoutFields(head, linesKey),
  }
}

/**
 * With lines of 0.3 in total and a rebate of 0.1, `payPrice` is 0.2.
 */
const amountsOf = (bill: MoneyBill) => ({ allPrice: totalOf(bill), rebatePrice: bill.rebate, payPrice: paidOf(bill) })

const writeLine = ({ passthrough, id, subject, name, amount, remark }: AmountLine) => ({
  ...passthrough,
  id,
  costNameId: subject,
  costName: name,
  price: amount,
  remark,
})

/**
 * `createUserId` comes before `passthrough`, so a creator that came with the reply stays; the
 * fields after it replace old values. An empty partner id becomes undefined and so drops out of
 * the JSON. Each line gets the account book of the session.
 */
const write = ({ type }: BillKind, bill: MoneyBill): Wire => ({
  createUserId: getUserInfoId(),
  ...bill.passthrough,
  ...writeHead(bill, names),
  ...amountsOf(bill),
  orderType: String(type),
  bankId: bill.bankId,
  hmxCompanyName: bill.hmxCompanyName,
  hmxCompanyId: bill.hmxCompanyId || undefined,
  companyId: bill.hmxCompanyId || undefined,
  [linesKey]: bill.lines.map((line) => ({ ...writeLine(line), open: false, hmxAccountBookId: getAccountBookId() })),
})

const printDataOf = ({ name }: BillKind, bill: MoneyBill): BillPrintData => ({
  billId: bill.id,
  billType: name as FeeBill['billType'],
  head: {
    ...printedHead(bill),
    ...amountsOf(bill),
    payTime: bill.date,
    bankId_dictText: bill.bankName,
    hmxCompanyId: bill.hmxCompanyId,
    hmxCompanyId_dictText: bill.hmxCompanyName,
  },
  lines: bill.lines.map(writeLine),
})

/**
 * The first check lets a rebate equal to the total pass and refuses a larger one: with lines of 5
 * in total, a rebate of 5 is accepted and 6 is not.
 */
export function feeDefinition({ kind, words }: FeeKind): BillDefinition<MoneyBill> {
  const { audit, cancel, reverse } = commandsByCode()
  const question = confirmation(`注：对应的${words.debt}记录将会被自动红冲`, '确定要红冲当前单据吗？')
  return {
    kind,
    blank: blankMoney,
    copy: copiedLines,
    read,
    write: (bill) => write(kind, bill),
    requests: {
      read: 'queryById',
      edit: 'PUT',
      browse: ['preOrNextOrder', { type: String(kind.type) }],
      postscript: ['addPostScript', 'orderId'],
    },
    checks: [
      (bill) => totalOf(bill) < bill.rebate && `优惠金额不能大于${words.item}总金额！`,
      ...firstChecks,
      ({ bankId }) => !bankId && `请选择${words.way}账户！`,
      hasLines(`请至少添加一个${words.line}！`),
    ],
    commands: { audit, cancel, reverse: { ...reverse, question } },
    // Prints the stored bill, so edits that are not saved do not reach the paper.
    printData: (_bill, stored) => printDataOf(kind, stored()),
  }
}
