/*
 * Reads, checks and posts adjustments that raise or lower the balance of one account or one
 * partner. The `adjustments` table drives it all: the kind of a bill selects the field names, the
 * ledger and the sign, and `read`, `posting` and both reply functions look them up there. A new
 * kind therefore needs a row in the table, with its field set and sign, rather than a branch in
 * each function.
 */
import { billKinds } from '@rules/bill/kinds'
import { blankMoney, totalOf, type MoneyBill } from '@rules/bill/money'
import { billTypes } from '@rules/bill/numbers'
import { Refusal } from '../../core/api'
import { field } from '../../core/input'
import { accounts, withCounterEntry, type Ledger } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import { accountName, moneyAccounts } from '../../records/moneyAccounts'
import { partnerName, partners } from '../../records/partners'
import { commandRequest, load, reverseByFlag, save } from '../bill/actions'
import { amountBillColumns, amountLines, checkAmounts } from './amountLines'
import { audit, voidBill } from '../bill/commands'
import { defineFamily } from '../bill/family'
import { withDictText, readHead, commonHeadToReply, type RequestRecord } from '../bill/head'
import type { Head, StoredBill } from '../bill/store'

/** Adjustments of the balances of accounts, receivables and payables. They count as neither income nor expense. */

/** The field names of account adjustments in requests and replies. */
const fundFields = {
  type: 'billType',
  name: 'changeTypeName',
  amount: 'changeMoney',
  readSubject: (body: RequestRecord) => ({ bankId: field.found('资金账户', moneyAccounts)(body.accountId).id }),
  subjectToReply: ({ bankId }: Head<MoneyBill>) => withDictText('accountId', bankId, accountName(bankId)),
}

/** The field names of adjustments of receivables and payables. */
const debtFields = {
  type: 'orderType',
  name: 'feeTypeName',
  amount: 'feeMoney',
  readSubject: (body: RequestRecord) => ({ hmxCompanyId: field.found('往来单位', partners)(body.companyId).id }),
  subjectToReply: ({ hmxCompanyId: id }: Head<MoneyBill>) => ({
    ...withDictText('companyId', id, partnerName(id)),
    companyName: partnerName(id),
  }),
}

/**
 * Amounts on a bill are never negative, so the direction of a change comes from `sign` alone.
 */
const adjustments: Record<number, { fields: typeof fundFields | typeof debtFields; ledger: Ledger; sign: number }> = {
  [billTypes.fundsRaised]: { fields: fundFields, ledger: 'account', sign: 1 },
  [billTypes.fundsLowered]: { fields: fundFields, ledger: 'account', sign: -1 },
  [billTypes.receivableRaised]: { fields: debtFields, ledger: 'receivable', sign: 1 },
  [billTypes.receivableLowered]: { fields: debtFields, ledger: 'receivable', sign: -1 },
  [billTypes.payableRaised]: { fields: debtFields, ledger: 'payable', sign: 1 },
  [billTypes.payableLowered]: { fields: debtFields, ledger: 'payable', sign: -1 },
}

const names = { date: 'commitTime', status: 'billStatus', number: 'billNumber' }

/** An edit also sends the changed lines separately. Only `infoList` is certain to be complete. */
function read(body: RequestRecord, kind: number) {
  // The kind has to be known before reading, because the same value has another field name for
  // accounts than for partners.
  const { name, amount, readSubject } = adjustments[kind].fields
  const named = field.required(field.text('名称'), '必须输入收入名称！')
  // These lines carry a typed name instead of a record, so their subject stays empty. The subject
  // of the whole bill is set by `readSubject`.
  const lines = amountLines(amount, (line) => ({ subject: '', name: named(line[name]) }))(body.infoList)
  return { bill: { ...blankMoney(), ...readHead(body, body, names), ...readSubject(body), lines } }
}

function posting({ kind, bankId, hmxCompanyId, total }: StoredBill<MoneyBill>) {
  const { ledger, sign } = adjustments[kind]
  // `read` looks up either an account or a partner, never both, so the one that is filled is the
  // subject. Lowering a receivable by 20.5 gives -20,500,000 units.
  const change = { ledger, subject: bankId || hmxCompanyId, reason: 'bill', amount: sign * toUnits(total) } as const
  // The counter entry goes to the adjustment account, which keeps the change out of income and
  // expense.
  return { entries: withCounterEntry(accounts.adjustment, [change]) }
}

function headToReply(head: Head<MoneyBill>) {
  const { type, subjectToReply } = adjustments[head.kind].fields
  return {
    ...commonHeadToReply(head, names),
    ...subjectToReply(head),
    ...withDictText(type, String(head.kind), billKinds[head.kind].name),
    totalMoney: head.total,
  }
}

export default defineFamily<MoneyBill>({
  kinds: Object.keys(adjustments).map(Number),
  // The type is in `billType` for account adjustments and in `orderType` for the others, so the
  // kind passed in decides which field is read.
  requestedType: (data, kind) => data[adjustments[kind].fields.type],
  read,
  // Only an adjustment with a partner is owed; one of an own account has 0 here.
  columns: (bill) => ({ ...amountBillColumns(bill), owed: bill.hmxCompanyId ? totalOf(bill) : 0 }),
  checkSave(bill) {
    if (!bill.remark) throw new Refusal('调整原因不能为空，请输入！')
    checkAmounts(bill, '请填写单据细明！')
    // `some` is false for an empty list, so `checkAmounts` has to refuse that case first. Negative
    // amounts are already refused when the fields are read, which leaves zero to catch here.
    if (bill.lines.some(({ amount }) => !amount)) throw new Refusal('金额必须大于0！')
  },
  posting,
  headToReply,
  toReply(bill) {
    const { fields } = adjustments[bill.kind]
    // The keys are the ones `read` expects, so a page can send a reply back as an edit.
    const infoList = bill.lines.map(({ id, name, amount, remark }) => ({
      id,
      [fields.name]: name,
      [fields.amount]: amount,
      remark,
    }))
    return { ...headToReply(bill), infoList }
  },
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET queryById': load,
    'GET audit': commandRequest(audit),
    'GET cancel': commandRequest(voidBill),
    'GET reverse': reverseByFlag,
  }),
})
