import { getToFixedListData } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { billButtons } from '@/features/bill/buttons'
import type { Check } from '@/features/bill/definition'
import type { BillEditor } from '@/features/bill/editor'
import { figure, withoutFields, text, type Wire } from '@/features/bill/wire'
import type { AmountLine, MoneyBill } from '@rules/bill/money'
import type { Bill } from '@rules/bill/types'

/** Shared helpers for the pages of bills without goods, such as expenses, transfers and settlements. */

/** The decimals of an amount: those that the account book has set, but at most 2. */
export const amountPlaces = () => Math.min(getToFixedListData().allPrice, 2)

/** Creates the lines of an `AmountLines` card, and reads the name and the amount of a line. */
export interface LineKind<Line> {
  blank(): Line
  nameOf(line: Line): string
  amountOf(line: Line): number
}

export const namedAmounts: LineKind<AmountLine> = {
  blank: () => ({ id: '', subject: '', name: '', amount: 0, remark: '' }),
  nameOf: ({ name }) => name,
  amountOf: ({ amount }) => amount,
}

/** Reads a line. The second parameter has the fields of its name, amount and subject, which differ between bills. */
export const readAmountLine = (line: Wire, [name, amount, subject]: [string, string, string?]): AmountLine => ({
  id: text(line.id),
  subject: subject ? text(line[subject]) : '',
  name: text(line[name]),
  amount: figure(line[amount]),
  remark: text(line.remark),
  passthrough: withoutFields(line),
})

export const copiedLines = ({ lines }: MoneyBill) => ({ lines: lines.map((line) => ({ ...line, id: '' })) })

export const hasLines =
  (message: string): Check<MoneyBill> =>
  ({ lines }) =>
    !lines.length && message

/** Returns true if there is no refusal. Otherwise shows it to the user and returns false. */
export function passesUnless(refusal: string | false): boolean {
  if (refusal) showText(refusal)
  return !refusal
}

export function moneyButtons<B extends Bill>(editor: BillEditor<B>) {
  const { anew, save, auditOrTell } = billButtons(editor)
  return [anew, save, auditOrTell]
}
