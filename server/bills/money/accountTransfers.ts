/*
 * Turns an account transfer request into a bill, its ledger entries and its replies. `read` looks
 * up both sides' accounts and builds the bill, `checkSave` refuses one that cannot be posted, and
 * `entriesOf` works from the stored bill, so it relies on the total that `columns` supplies.
 * Replies go out under the same field names that `read` takes in.
 */
import { blankMoney, isTransferToItself, paidOf, type MoneyBill } from '@rules/bill/money'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { Refusal } from '../../core/api'
import { field } from '../../core/input'
import { accounts, type Entry } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import { accountName, moneyAccounts } from '../../records/moneyAccounts'
import { browse, commandByCode, load, postscript, save } from '../bill/actions'
import { amountBillColumns, amountField, amountLines, checkAmounts } from './amountLines'
import { audit, voidBill, redReverse } from '../bill/commands'
import { defineFamily } from '../bill/family'
import { withDictText, readHead, commonHeadToReply, type RequestRecord } from '../bill/head'
import type { Head, StoredBill } from '../bill/store'

/** Account transfer: moves money from one account to others. The first account pays the fee. */

const names = { date: 'transferDate', status: 'orderState', backDated: 'isSupplement', creator: 'createUserName' }

const lines = amountLines('inPrice', ({ inBankId }) => {
  const { id, bankName } = field.found('转入账户', moneyAccounts)(inBankId)
  return { subject: id, name: bankName }
})

/**
 * The remark may arrive as `appendix` or `postscript`, and `appendix` wins even when it is an
 * empty text, since `??` passes over only null and undefined.
 */
const read = (body: RequestRecord) => ({
  bill: {
    ...blankMoney(),
    ...readHead({ ...body, postscript: body.appendix ?? body.postscript }, body, names),
    bankId: field.found('转出账户', moneyAccounts)(body.outBankId).id,
    fee: amountField('手续费')(body.commissionPrice),
    lines: lines(body.hmxTransferOrderInfoList),
  },
})

const accountEntry = (subject: string, amount: number, reason: Entry['reason'] = 'transfer'): Entry => ({
  ledger: 'account',
  subject,
  reason,
  amount: toUnits(amount),
})

/**
 * The account entries and the fee entry add up to zero. With 150 sent and a fee of 2, the paying
 * account gets -150 and -2, the receiving account 150, and the fee ledger 2. Without a fee, the
 * last pair is left out.
 */
const entriesOf = ({ bankId, total, fee, lines }: StoredBill<MoneyBill>): Entry[] => [
  accountEntry(bankId, -total),
  ...lines.map(({ subject, amount }) => accountEntry(subject, amount)),
  ...(fee
    ? [accountEntry(bankId, -fee, 'fee'), { ...accounts.fee, reason: 'bill' as const, amount: toUnits(fee) }]
    : []),
]

/**
 * `outPrice` is the stored amount due, fee included, and not the figure that the page sent.
 */
const headToReply = (head: Head<MoneyBill>) => ({
  ...commonHeadToReply(head, names),
  // The page reads the date of the bill from this field.
  createOrderDate: head.date,
  appendix: head.postscript,
  allPrice: head.total,
  outPrice: head.due,
  commissionPrice: head.fee,
  ...withDictText('outBankId', head.bankId, accountName(head.bankId)),
})

export default defineFamily<MoneyBill>({
  kinds: [billTypes.accountTransfer],
  read,
  // Due and paid are the same figure, so a transfer never leaves a rest to be settled.
  columns: (bill) => ({ ...amountBillColumns(bill), due: paidOf(bill), paid: paidOf(bill) }),
  checkSave(bill) {
    checkAmounts(bill, '请至少添加一个账户！')
    if (isTransferToItself(bill)) throw new Refusal('转出账户与转入账户不能相同！')
  },
  posting: (bill) => ({ entries: entriesOf(bill) }),
  headToReply,
  toReply: (bill) => ({
    hmxTransferOrder: {
      ...headToReply(bill),
      hmxTransferOrderInfoList: bill.lines.map(({ id, subject, amount, remark }) => ({
        id,
        inPrice: amount,
        remark,
        inBankName: accountName(subject),
        ...withDictText('inBankId', subject, accountName(subject)),
      })),
    },
  }),
  // The second argument names the request field that holds the command code, here `status`.
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET queryById': load,
    'GET changeStatus': commandByCode(
      { [commandCodes.audit]: audit, [commandCodes.cancel]: voidBill, [commandCodes.reverse]: redReverse },
      'status',
    ),
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),
})
