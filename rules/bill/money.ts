import { accAdd, accAddMoreParam, accSubMoreParam } from '../exact'
import type { Bill, Passthrough, WithPartner } from './types'

/** Bills that move money, or set a balance, without any goods: a list of named amounts. */

export interface AmountLine extends Passthrough {
  id: string
  /** The id of what the name stands for, where it is not free text: a name of the catalogue, an account. */
  subject: string
  name: string
  amount: number
  remark: string
}

/** Each kind leaves empty what it does not have. */
export interface MoneyBill extends Bill, WithPartner {
  /** Through which the money goes; of a transfer, where it comes from. */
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

/** What goes through the bill's account. */
export const paidOf = (bill: Pick<MoneyBill, 'lines' | 'rebate' | 'fee'>) =>
  accAdd(Math.max(0, accSubMoreParam([totalOf(bill), bill.rebate])), bill.fee)

export const summaryOfAmounts = ({ lines }: Pick<MoneyBill, 'lines'>) =>
  lines.map(({ name, amount }) => `[${name},${amount}]`).join(';')

export const intoItself = ({ bankId, lines }: Pick<MoneyBill, 'bankId' | 'lines'>) =>
  lines.some(({ subject }) => subject === bankId)
