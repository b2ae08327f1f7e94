/*
 * Maps transfer bills between the server and `MoneyBill`, and defines how they are checked, saved
 * and printed. The account that pays is `bankId` of the bill, while a line keeps the id of the
 * receiving account in `subject` and its name in `name`. The fee is added to the outgoing amount
 * and not taken from the lines. `write` and `printDataOf` both put some values under several
 * names.
 */
import { getAccountBookId, getUserInfoId } from '@/common/utils/session'
import { firstChecks } from '@/features/bill/checks'
import type { BillDefinition } from '@/features/bill/definition'
import { printedHead, type BillPrintData } from '@/features/bill/printData'
import { commandsByCode } from '@/features/bill/statusCommands'
import { figure, withoutFields, readHead, record, records, text, writeHead, type Wire } from '@/features/bill/wire'
import { billKinds } from '@rules/bill/kinds'
import { blankMoney, isTransferToItself, paidOf, totalOf, type MoneyBill } from '@rules/bill/money'
import { billTypes } from '@rules/bill/numbers'
import { readAmountLine, hasLines } from './moneyBill'

/** Account transfers: money goes from the account of the bill into the accounts of its lines. */

export const sameAccount = '转出账户与转入账户不能相同！'

const names = { status: 'orderState', date: 'createOrderDate', backDated: 'isSupplement', creator: 'createUserName' }
const linesKey = 'hmxTransferOrderInfoList'

/**
 * Uses `appendix` as the postscript if the head has none; `write` sends the postscript back as
 * `appendix`. `date` is read from the server's `createOrderDate`, while `createOrderDate` of the
 * bill is the server's `createTime`.
 */
function read(reply: Wire): MoneyBill {
  const head = record(reply.hmxTransferOrder)
  return {
    ...blankMoney(),
    ...readHead({ ...head, postscript: head.postscript || head.appendix }, names, []),
    createOrderDate: text(head.createTime),
    bankId: text(head.outBankId),
    bankName: text(head.outBankId_dictText),
    fee: figure(head.commissionPrice),
    lines: records(head[linesKey]).map((line) => readAmountLine(line, ['inBankId_dictText', 'inPrice', 'inBankId'])),
    passthrough: withoutFields(head, linesKey),
  }
}

/**
 * Lines of 150 and a fee of 2 give an `outPrice` of 152.
 */
const amountsOf = (bill: MoneyBill) => ({ allPrice: totalOf(bill), outPrice: paidOf(bill), commissionPrice: bill.fee })

/**
 * The first three fields are defaults that `passthrough` overrides. Lines are rebuilt without
 * their `id` and `passthrough`, so the request carries no link to the stored lines.
 */
const write = (bill: MoneyBill): Wire => ({
  createUserId: getUserInfoId(),
  orderStatus: '0',
  thisPrice: '0.00',
  ...bill.passthrough,
  ...writeHead(bill, names),
  ...amountsOf(bill),
  createOrderDate: bill.date,
  transferDate: bill.date,
  collectionTime: bill.date,
  bankId: bill.bankId,
  outBankId: bill.bankId,
  discountPrice: paidOf(bill),
  appendix: bill.postscript,
  [linesKey]: bill.lines.map(({ subject, name, amount, remark }) => ({
    inBankId: subject,
    inPrice: amount,
    inBankName: name,
    remark,
    hmxAccountBookId: getAccountBookId(),
  })),
})

const printDataOf = (bill: MoneyBill): BillPrintData => ({
  billId: bill.id,
  billType: '转账单',
  head: { ...printedHead(bill), ...amountsOf(bill), transferDate: bill.date, outBankId_dictText: bill.bankName },
  // Templates name the account and the amount of a line in different ways.
  lines: bill.lines.map(({ passthrough, subject, name, amount, remark }) => ({
    ...passthrough,
    inBankId: subject,
    inBankId_dictText: name,
    inBankName: name,
    inPrice: amount,
    bankId: subject,
    bankName: name,
    price: amount,
    remark,
  })),
})

const { audit, cancel, reverse } = commandsByCode({ key: 'status' })

/**
 * The accounts are compared last, after the checks that a line exists and that a source account is
 * chosen.
 */
export const transferDefinition: BillDefinition<MoneyBill> = {
  kind: billKinds[billTypes.accountTransfer],
  blank: blankMoney,
  read,
  write,
  requests: { read: 'queryById', edit: 'PUT', browse: ['preOrNextOrder'], postscript: ['addPostScript', 'orderId'] },
  checks: [
    ...firstChecks,
    hasLines('请至少添加一个账户！'),
    ({ bankId }) => !bankId && '转入账户不能为空，请选择！',
    (bill) => isTransferToItself(bill) && sameAccount,
  ],
  commands: { audit, cancel, reverse },
  // Takes the stored bill, so unsaved edits are not printed.
  printData: (_bill, stored) => printDataOf(stored()),
}
