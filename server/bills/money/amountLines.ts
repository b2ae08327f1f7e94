import { summaryOfAmounts, totalOf, type AmountLine, type MoneyBill } from '@rules/bill/money'
import { staff } from '../../access/books'
import { Refusal } from '../../core/api'
import { field, largestFigure, type Field } from '../../core/input'
import { nestedRecord, type RequestRecord } from '../bill/head'
import type { BillColumns } from '../bill/store'

/** Shared by bills whose lines are amounts with a name, such as expenses and balance adjustments. */

export const amountField = (label: string) => field.figure(label, { places: 2 })

/** Reads the lines. `amount` is the name of the amount field, and `readSubject` reads the name or account of a line. */
export function amountLines(
  amount: string,
  readSubject: (sent: RequestRecord) => Pick<AmountLine, 'subject' | 'name'>,
) {
  const line: Field<AmountLine> = (sent) => ({
    ...readSubject(nestedRecord(sent)),
    id: field.text('明细')(nestedRecord(sent).id),
    amount: amountField('金额')(nestedRecord(sent)[amount]),
    remark: field.text('摘要')(nestedRecord(sent).remark),
  })
  return field.list('明细', line, 500)
}

/** Refuses a bill without lines, with this message, and a total that is too large. */
export function checkAmounts(bill: MoneyBill, noLinesMessage: string): void {
  if (!bill.lines.length) throw new Refusal(noLinesMessage)
  if (totalOf(bill) > largestFigure) throw new Refusal('金额过大！')
}

/** The columns for lists and reports. The department is that of the handler at the time of saving. */
export const amountBillColumns = (bill: MoneyBill): BillColumns => ({
  partner: bill.hmxCompanyId,
  department: staff.get(bill.sysUserId)?.userDeptId,
  total: totalOf(bill),
  summary: summaryOfAmounts(bill),
  lines: bill.lines.map(({ id, subject, amount }) => ({ id, subject, amount })),
})
