import type { ReportRow } from './definition'
import { shownFigure, type Format } from './figures'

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

const words: Record<string, (value: unknown) => string> = {
  reconciliationFlag: (value) => (String(value) === '1' ? '已对账' : '未对账'),
  // This flag says yes with "0".
  isReplacementOrder: (value) => (String(value) === '1' ? '否' : '是'),
}

export const detailText = (record: ReportRow, field: string, format?: Format): string =>
  words[field] ? words[field](record[field]) : shownFigure(record[field], format)
