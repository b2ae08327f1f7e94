import { formatFour, yuan } from '@/common/utils/numbers'
import type { ReportRow } from '@/features/report/definition'
import { rowCount, type Figure } from '@/features/report/figures'

/** How the lists read a row, whose fields every kind of bill calls by other names. */

export interface RowSummary {
  date: string
  title: string
  /** Under the title, mostly the number of the bill. */
  note?: string
  /** How the bill stands. */
  states?: string[]
  /** As it is shown. */
  amount?: string
  /** What the amount is, where it is not that of the bill. */
  amountTitle?: string
  facts?: [label: string, text: string][]
}

/** A dot in the name leads into a nested record. */
export const valueOf = (record: ReportRow, field: string): unknown =>
  field.split('.').reduce<unknown>((inside, name) => (inside as ReportRow | null)?.[name], record)

const firstOf = (record: ReportRow, fields: string[], counts: (value: unknown) => boolean) =>
  fields.map((field) => valueOf(record, field)).find(counts)

export const firstFilled = (record: ReportRow, fields: string[]): unknown =>
  firstOf(record, fields, (value) => value != null && value !== '')

/** The first figure that is not zero; a hidden one counts. */
export const firstFigure = (record: ReportRow, fields: string[]): unknown =>
  firstOf(record, fields, (value) => Boolean(value) && Number(value) !== 0)

export const textOf = (record: ReportRow, ...fields: string[]): string => String(firstFilled(record, fields) ?? '')
export const dayOf = (record: ReportRow, ...fields: string[]): string => textOf(record, ...fields).slice(0, 10)
export const writtenOn = (record: ReportRow): string => textOf(record, 'createOrderDate', 'createTime', 'commitTime')

/** Two places whatever the account book keeps; nothing is a bare 0. */
export const plainYuan = (value: unknown): string =>
  yuan(value, (figure) => (Number(figure) ? formatFour(figure) : '0'))

export const billAmounts = ['billAccount', 'allPrice', 'orderAllPrice']
export const rowAmounts = [...billAmounts, 'purchaseOrderPrice', 'changeMoney', 'feeMoney']
const totalAmounts = ['purchaseOrderPrice', ...billAmounts, 'changeMoney', 'feeMoney', 'sumPrice']

export const count = rowCount('共', '笔')

/** The amount of all rows, at the foot of a list. */
export const total = (text: (sums: ReportRow) => string): Figure => ({ label: '', field: 'amount', text })
export const amountTotal = total((sums) => yuan(firstFigure(sums, totalAmounts)))

export const counted = (records: ReportRow[]): ReportRow => ({ totalCount: records.length })
