import { getToFixedListData } from '@/common/utils/session'
import { showText } from '@/common/utils/toast'
import { billButtons } from '@/features/bill/buttons'
import type { Check } from '@/features/bill/definition'
import type { BillEditor } from '@/features/bill/editor'
import { figure, withoutFields, text, type Wire } from '@/features/bill/wire'
import type { AmountLine, MoneyBill } from '@rules/bill/money'
import type { Bill } from '@rules/bill/types'

/** What the bills without goods have in common on the page. */

export const amountPlaces = () => Math.min(getToFixedListData().allPrice, 2)

/** How a list reads its lines, and what a new one starts with. */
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

/** A kind of bill names the fields of its lines in its own way. */
export const readAmountLine = (line: Wire, [name, amount, subject]: [string, string, string?]): AmountLine => ({
  id: text(line.id),
  subject: subject ? text(line[subject]) : '',
  name: text(line[name]),
  amount: figure(line[amount]),
  remark: text(line.remark),
  passthrough: withoutFields(line),
})

export const copiedLines = ({ lines }: MoneyBill) => ({ lines: lines.map((line) => ({ ...line, id: '' })) })

export const withLines =
  (message: string): Check<MoneyBill> =>
  ({ lines }) =>
    !lines.length && message

/** True unless there is a refusal, which the user is told. */
export function unrefused(refusal: string | false): boolean {
  if (refusal) showText(refusal)
  return !refusal
}

export function moneyButtons<B extends Bill>(editor: BillEditor<B>) {
  const { anew, save, auditOrTell } = billButtons(editor)
  return [anew, save, auditOrTell]
}
