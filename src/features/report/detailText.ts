import type { ReportRow } from './definition'
import { formatFigure, type Format } from './figures'

/** Copies extension fields into the record, because the server sends them as lists and a column shows one field. */
export function withExtensions(record: ReportRow): ReportRow {
  const lists = [
    ['goodsExtendFields', 'goodsExtendField'],
    ['orderExtendFields', 'orderExtendField'],
    ['extendFields', 'orderExtendField'],
  ]
  const values = lists.flatMap(([list, field]) =>
    ((record[list] ?? []) as { sort: number; fieldValue: string }[]).map(({ sort, fieldValue }) => [
      `${field}${sort}`,
      fieldValue,
    ]),
  )
  return { ...record, ...Object.fromEntries(values) }
}

/** The texts of flags that the server sends without a display text. */
const flagTexts: Record<string, (value: unknown) => string> = {
  reconciliationFlag: (value) => (String(value) === '1' ? '已对账' : '未对账'),
  // In this flag, "0" means yes.
  isReplacementOrder: (value) => (String(value) === '1' ? '否' : '是'),
}

/** The text of a field on the page of one record. */
export const detailText = (record: ReportRow, field: string, format?: Format): string =>
  flagTexts[field] ? flagTexts[field](record[field]) : formatFigure(record[field], format)
