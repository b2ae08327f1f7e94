import { hiddenFigure } from '@rules/exact'
import { withoutMidnight } from '@/common/utils/dateFormatter'
import { formatNumber, formatPrice, formatUnitPrice, yuan } from '@/common/utils/numbers'

/** The figures of reports and their formats. */

const formats = {
  price: formatPrice,
  unitPrice: formatUnitPrice,
  number: formatNumber,
  percent: (value: unknown) => `${value || 0}%`,
}

export type Format = keyof typeof formats

/** The format among the marks of a line, if it has one. */
export const findFormat = (marks: string[]) => marks.find((mark): mark is Format => mark in formats)

/** The text of a value. A figure that is hidden from the user stays as it is. */
export const formatFigure = (value: unknown, format?: Format): string =>
  value === hiddenFigure || !format ? withoutMidnight(value) : formats[format](value)

/** A field of a row with its label, on a card or in the totals. */
export interface Figure {
  label: string
  field: string
  format?: Format
  /** The main figure of a card, which is shown beside the title. */
  lead?: boolean
  /** A short text, which shares a line with another figure. */
  short?: boolean
  /** A long figure, which gets a whole line. */
  wide?: boolean
  /** A quantity in the unit of its row, which stands behind it: 2.00箱. */
  inUnit?: boolean
  /** Replaces the formatted value of the field. */
  text?(row: Record<string, unknown>): string
}

/** Splits a text into lines, and each line into words. Empty lines are left out. */
export const wordsOfLines = (text: string): string[][] =>
  text
    .split('\n')
    .map((line) => line.trim().split(/\s+/))
    .filter(([first]) => first)

/** Throws on an unknown mark. A misspelt one, or a blank in a label, would otherwise show 0 in every row. */
export function refuseUnknown(marks: string[], isKnown: (mark: string) => boolean, line: string[]): void {
  const unknown = marks.find((mark) => !isKnown(mark))
  if (unknown) throw new Error(`"${unknown}" means nothing in the line "${line.join(' ')}".`)
}

const figureMarks = ['lead', 'short', 'wide', 'inUnit']

/** Figures written as text: each line has a label and a field, and may add a format and the marks of `figureMarks`. */
export const figures = (text: string, ...more: Figure[]): Figure[] => [
  ...wordsOfLines(text).map((line) => {
    const [label, field, ...marks] = line
    refuseUnknown(marks, (mark) => mark in formats || figureMarks.includes(mark), line)
    const [lead, short, wide, inUnit] = figureMarks.map((mark) => marks.includes(mark))
    return { label, field, format: findFormat(marks), lead, short, wide, inUnit }
  }),
  ...more,
]

/** The number of rows, with a unit such as 笔. */
export const rowCount = (label: string, word: string): Figure => ({
  label,
  field: 'totalCount',
  text: ({ totalCount }) => `${totalCount ?? 0}${word}`,
})

/** The text that is shown for a figure of a row. Amounts and prices get the sign ￥. */
export function figureText({ field, format, inUnit, text }: Figure, row: Record<string, unknown>): string {
  if (text) return text(row)
  return format === 'price' || format === 'unitPrice'
    ? yuan(row[field], formats[format])
    : `${formatFigure(row[field], format)}${inUnit ? (row.unit ?? '') : ''}`
}
