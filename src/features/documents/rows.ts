import { withoutMidnight } from '@/common/utils/dateFormatter'
import { formatFour, yuan } from '@/common/utils/numbers'
import type { ReportRow } from '@/features/report/definition'
import { rowCount, type Figure } from '@/features/report/figures'

/** Helpers for reading the rows of document lists, whose field names differ between the types of bills. */

export interface RowSummary {
  date: string
  title: string
  /** The text under the title, mostly the bill number. */
  note?: string
  /** The status texts. */
  states?: string[]
  /** The formatted amount. */
  amount?: string
  /** The title of the amount, if it is not the amount of the bill. */
  amountTitle?: string
  facts?: [label: string, text: string][]
}

/** Reads a field. "order.number" reads the field `number` of the nested record `order`. */
export const valueOf = (record: ReportRow, field: string): unknown =>
  field.split('.').reduce<unknown>((inside, name) => (inside as ReportRow | null)?.[name], record)

const firstOf = (record: ReportRow, fields: string[], counts: (value: unknown) => boolean) =>
  fields.map((field) => valueOf(record, field)).find(counts)

export const firstFilled = (record: ReportRow, fields: string[]): unknown =>
  firstOf(record, fields, (value) => value != null && value !== '')

/** The first figure that is not 0. A hidden figure (***) counts. */
export const firstFigure = (record: ReportRow, fields: string[]): unknown =>
  firstOf(record, fields, (value) => Boolean(value) && Number(value) !== 0)

export const textOf = (record: ReportRow, ...fields: string[]): string => withoutMidnight(firstFilled(record, fields))
export const dayOf = (record: ReportRow, ...fields: string[]): string => textOf(record, ...fields).slice(0, 10)

/** The time of entry. For a back-dated bill it is the date of the bill, by which the lists are filtered and sorted. */
export function dateOf(record: ReportRow): string {
  const entered = textOf(record, 'createOrderDate', 'createTime', 'commitTime')
  const date = dayOf(record, 'billDate', 'billTime', 'commitTime')
  return entered.startsWith(date) ? entered : date
}

/** An amount with two decimals, whatever the account book has set. 0 has no decimals. */
export const plainYuan = (value: unknown): string =>
  yuan(value, (figure) => (Number(figure) ? formatFour(figure) : '0'))

export const billAmounts = ['billAccount', 'allPrice', 'orderAllPrice']
export const rowAmounts = [...billAmounts, 'purchaseOrderPrice', 'changeMoney', 'feeMoney']
const totalAmounts = ['purchaseOrderPrice', ...billAmounts, 'changeMoney', 'feeMoney', 'sumPrice']

export const count = rowCount('共', '笔')

/** The total amount in the footer of a list. */
export const total = (text: (sums: ReportRow) => string): Figure => ({ label: '', field: 'amount', text })
export const amountTotal = total((sums) => yuan(firstFigure(sums, totalAmounts)))

export const countTotal = (records: ReportRow[]): ReportRow => ({ totalCount: records.length })
