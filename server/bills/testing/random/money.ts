/*
 * Makes random expense, income, transfer and adjusting bills, and works out from their lines by
 * how much each balance should change. The kind decides twice: first which extra fields a bill
 * gets, then which ledgers those fields and the lines point to.
 */
import { blankMoney, type MoneyBill } from '@rules/bill/money'
import { billTypes } from '@rules/bill/numbers'
import type { Ledger } from '../../../ledger/entries'
import type { RandomChoices, Effects, RandomFamily } from '../randomFamily'

const { expense, income, accountTransfer: transfer } = billTypes

/**
 * The ledger that each adjusting kind changes, and the sign that turns its total into the change.
 */
const adjusted: Record<number, [Ledger, number]> = {
  [billTypes.fundsRaised]: ['account', 1],
  [billTypes.fundsLowered]: ['account', -1],
  [billTypes.receivableRaised]: ['receivable', 1],
  [billTypes.receivableLowered]: ['receivable', -1],
  [billTypes.payableRaised]: ['payable', 1],
  [billTypes.payableLowered]: ['payable', -1],
}

/** The fields that only some of these kinds have. */
function specialFields(kind: number, { roll, amount, account, partner }: RandomChoices): Partial<MoneyBill> {
  if (kind === transfer) return { bankId: account(), fee: roll(2) ? amount(5) : 0 }
  if (kind === expense || kind === income)
    return { bankId: account(), hmxCompanyId: roll(2) ? partner() : '', rebate: roll(2) ? amount(20) : 0 }
  return adjusted[kind][0] === 'account' ? { bankId: account() } : { hmxCompanyId: partner() }
}

export default {
  kinds: [expense, income, transfer, ...Object.keys(adjusted).map(Number)],

  make(kind, random) {
    // The subject is an account because a transfer pays each line into it; the effects of the
    // other kinds ignore it.
    const line = () => ({ id: '', subject: random.account(), name: '杂项', amount: random.amount(300), remark: '' })
    const lines = Array.from({ length: 1 + random.roll(2) }, line)
    return { ...blankMoney(), remark: '核对', lines, ...specialFields(kind, random) }
  },

  effects({ kind, bankId, hmxCompanyId, rebate, fee, lines }): Effects {
    const total = lines.reduce((sum, { amount }) => sum + amount, 0)
    // Lines of 100 and 50 with a rebate of 20 take 130 from the account; as income they add 130.
    if (kind === expense) return { balances: [['account', bankId, rebate - total]] }
    if (kind === income) return { balances: [['account', bankId, total - rebate]] }
    if (kind === transfer) {
      const arrived = lines.map(({ subject, amount }): [Ledger, string, number] => ['account', subject, amount])
      // The fee is paid on top: lines of 100 and 50 with a fee of 5 take 155 from bankId, while
      // 150 arrive.
      return { balances: [['account', bankId, -total - fee], ...arrived] }
    }
    const [ledger, sign] = adjusted[kind]
    return { balances: [[ledger, bankId || hmxCompanyId, sign * total]] }
  },
} satisfies RandomFamily<MoneyBill>
