/*
 * Handles expense and income bills with one set of functions, which take their differences from
 * `feeKinds`. `read` resolves each line to a name of the right type, `checkSave` limits the
 * rebate, and `columns` works out the amount due. `entriesOf` then uses that stored amount for the
 * payment and spreads the rebate over the lines, so the names together carry exactly what the
 * account pays or receives.
 */
import { billKinds } from '@rules/bill/kinds'
import { blankMoney, paidOf, type MoneyBill } from '@rules/bill/money'
import { billGroups, billTypes, commandCodes } from '@rules/bill/numbers'
import { Refusal } from '../../core/api'
import { field } from '../../core/input'
import type { Entry, Ledger } from '../../ledger/entries'
import { splitByWeight, toUnits } from '../../ledger/units'
import { costNames, costNameTypes } from '../../records/costNames'
import { accountName, moneyAccounts } from '../../records/moneyAccounts'
import { partnerName, partners } from '../../records/partners'
import { browse, commandByCode, load, postscript, save } from '../bill/actions'
import { amountBillColumns, amountField, amountLines, checkAmounts } from './amountLines'
import { audit, voidBill, redReverse } from '../bill/commands'
import { defineFamily } from '../bill/family'
import { withDictText, readHead, commonHeadToReply, type RequestRecord } from '../bill/head'
import type { Head, StoredBill } from '../bill/store'

/** General expense and other income bills. They are paid immediately from one account. */

/** For each kind: its ledgers, the sign of its payment, and the type and the Chinese word of its names. */
const feeKinds: Record<number, { ledger: Ledger; debt: Ledger; cash: number; nameType: string; word: string }> = {
  [billTypes.expense]: { ledger: 'expense', debt: 'payable', cash: -1, nameType: costNameTypes.expense, word: '费用' },
  [billTypes.income]: { ledger: 'income', debt: 'receivable', cash: 1, nameType: costNameTypes.income, word: '收入' },
}

const names = { date: 'payTime', status: 'orderStatus' }

function read(body: RequestRecord, kind: number) {
  const { nameType, word } = feeKinds[kind]
  const lines = amountLines('price', ({ costNameId }) => {
    const { id, costName, costNameType } = field.found(`${word}名称`, costNames)(costNameId)
    // An existing id is not enough: an expense name on an income bill would put its amount under a
    // subject of the wrong ledger.
    if (costNameType !== nameType) throw new Refusal(`${costName}不是${word}名称`)
    return { subject: id, name: costName }
  })
  // The partner may be missing, as `entriesOf` allows for, but the account must be found because
  // each bill pays through one.
  const bill = {
    ...blankMoney(),
    ...readHead(body, body, names),
    hmxCompanyId: field.id('往来单位', partners)(body.hmxCompanyId),
    bankId: field.found('账户', moneyAccounts)(body.bankId).id,
    rebate: amountField('优惠金额')(body.rebatePrice),
    lines: lines(body.hmxGeneralCostOrderInfoList),
  }
  return { bill }
}

/**
 * Each expense or income name gets its share of the rebate. If there is a partner, a debt is booked and settled at
 * once.
 */
function entriesOf({ kind, lines, rebate, due, bankId, hmxCompanyId }: StoredBill<MoneyBill>): Entry[] {
  const { ledger, debt, cash } = feeKinds[kind]
  const amounts = lines.map(({ amount }) => toUnits(amount))
  // The split is by line amount and leaves no remainder. A rebate of 0.10 on lines of 200 and 100
  // becomes 0.07 and 0.03, so the names end at 199.93 and 99.97, together the 299.90 that is paid.
  const rebates = splitByWeight(toUnits(rebate), amounts)
  const paid = toUnits(due)
  // Amount and rebate stay separate entries, so that reports can show them in separate columns:
  // 300 added and 3 taken off, not just 297.
  const byName = lines.flatMap(({ subject }, index) =>
    [amounts[index], -rebates[index]].map((amount): Entry => ({ ledger, subject, reason: 'bill', amount })),
  )
  // The two entries cancel out, so the partner's balance does not change, yet the dealing is
  // recorded under the partner.
  const withPartner: Entry[] = [
    { ledger: debt, subject: hmxCompanyId, reason: 'bill', amount: paid },
    { ledger: debt, subject: hmxCompanyId, reason: 'money', amount: -paid },
  ]
  // `cash` turns the same positive figure into money out for an expense and money in for income.
  return [
    ...byName,
    ...(hmxCompanyId ? withPartner : []),
    { ledger: 'account', subject: bankId, reason: 'money', amount: cash * paid },
  ]
}

const headToReply = (head: Head<MoneyBill>) => ({
  ...commonHeadToReply(head, names),
  allPrice: head.total,
  rebatePrice: head.rebate,
  payPrice: head.due,
  ...withDictText('orderType', String(head.kind), billKinds[head.kind].name),
  ...withDictText('bankId', head.bankId, accountName(head.bankId)),
  ...withDictText('hmxCompanyId', head.hmxCompanyId, partnerName(head.hmxCompanyId)),
})

export default defineFamily<MoneyBill>({
  kinds: billGroups.fees,
  requestedType: ({ orderType }) => orderType,
  read,
  // Due is the total less the rebate, and paid equals it because nothing stays open.
  columns: (bill) => ({ ...amountBillColumns(bill), rebate: bill.rebate, due: paidOf(bill), paid: paidOf(bill) }),
  checkSave(bill) {
    const { word } = feeKinds[bill.kind]
    checkAmounts(bill, `请至少添加一个${word}！`)
    // A rebate equal to the total is accepted. On a total of 10, a rebate of 10.01 is refused.
    if (bill.rebate > bill.total) throw new Refusal(`优惠金额不能大于${word}总金额！`)
  },
  posting: (bill) => ({ entries: entriesOf(bill) }),
  headToReply,
  // A line shows the current name from the records, so a renamed expense also changes on old
  // bills. The name saved with the line is used only when the record is not found.
  toReply: (bill) => ({
    costOrderPage: {
      ...headToReply(bill),
      hmxGeneralCostOrderInfoList: bill.lines.map(({ id, subject, name, amount, remark }) => ({
        id,
        costNameId: subject,
        costName: costNames.get(subject)?.costName ?? name,
        price: amount,
        remark,
      })),
    },
  }),
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET queryById': load,
    'GET changeStatus': commandByCode({
      [commandCodes.audit]: audit,
      [commandCodes.cancel]: voidBill,
      [commandCodes.reverse]: redReverse,
    }),
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),
})
