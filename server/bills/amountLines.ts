import { summaryOfAmounts, totalOf, type AmountLine, type MoneyBill } from '@rules/bill/money'
import { staff } from '../access/books'
import { Refusal } from '../core/api'
import { field, largestFigure, type Field } from '../core/input'
import { nestedRecord, type RequestRecord } from './head'
import type { BillColumns } from './store'

/** Shared by the bills whose lines are named amounts, such as expenses and balance adjustments. */

export const amountField = (label: string) => field.figure(label, { places: 2 })

/** Reads lines of named amounts. `amount` names the amount field, and `about` reads the name or account of a line. */
export function amountLines(amount: string, about: (sent: RequestRecord) => Pick<AmountLine, 'subject' | 'name'>) {
  const line: Field<AmountLine> = (sent) => ({
    ...about(nestedRecord(sent)),
    id: field.text('明细')(nestedRecord(sent).id),
    amount: amountField('金额')(nestedRecord(sent)[amount]),
    remark: field.text('摘要')(nestedRecord(sent).remark),
  })
  return field.list('明细', line, 500)
}

export function checkAmounts(bill: MoneyBill, withoutLines: string): void {
  if (!bill.lines.length) throw new Refusal(withoutLines)
  if (totalOf(bill) > largestFigure) throw new Refusal('金额过大！')
}

/** For lists and reports, the department of the bill is that of its handler at the time of saving. */
export const amountBillColumns = (bill: MoneyBill): BillColumns => ({
  partner: bill.hmxCompanyId,
  department: staff.get(bill.sysUserId)?.userDeptId,
  total: totalOf(bill),
  summary: summaryOfAmounts(bill),
  lines: bill.lines.map(({ id, subject, amount }) => ({ id, subject, amount })),
})
