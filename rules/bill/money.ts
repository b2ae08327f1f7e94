import { accAdd, accAddMoreParam, accSubMoreParam } from '../exact'
import type { Bill, Passthrough, WithPartner } from './types'

/** Bills without goods, such as expenses, transfers and balance adjustments. Their lines have a name and an amount. */

export interface AmountLine extends Passthrough {
  id: string
  /** The id of the income or expense category, or of the account, that `name` shows; empty for free text. */
  subject: string
  name: string
  amount: number
  remark: string
}

/** One type for all money bills; a field that a type of bill does not use stays empty. */
export interface MoneyBill extends Bill, WithPartner {
  /** The account that is paid from or into; of a transfer, the source account. */
  bankId: string
  bankName: string
  rebate: number
  fee: number
  lines: AmountLine[]
}

export const blankMoney = (): Omit<MoneyBill, keyof Bill> => ({
  hmxCompanyId: '',
  hmxCompanyName: '',
  bankId: '',
  bankName: '',
  rebate: 0,
  fee: 0,
  lines: [],
})

export const totalOf = ({ lines }: Pick<MoneyBill, 'lines'>) => accAddMoreParam(lines.map(({ amount }) => amount))

/** The amount that is booked on the account of the bill: the lines less the rebate, plus the fee. */
export const paidOf = (bill: Pick<MoneyBill, 'lines' | 'rebate' | 'fee'>) =>
  accAdd(Math.max(0, accSubMoreParam([totalOf(bill), bill.rebate])), bill.fee)

export const summaryOfAmounts = ({ lines }: Pick<MoneyBill, 'lines'>) =>
  lines.map(({ name, amount }) => `[${name},${amount}]`).join(';')

/** Whether a transfer between accounts has its source account among the targets. */
export const isTransferToItself = ({ bankId, lines }: Pick<MoneyBill, 'bankId' | 'lines'>) =>
  lines.some(({ subject }) => subject === bankId)
