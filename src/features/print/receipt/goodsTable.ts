import type { Fields } from '@rules/print/cloudTemplate'
import type { ColumnEntry, FieldEntry } from '@rules/print/fieldTable'
import { asText, total, twoPlaces, formatUnlessHidden, type Format } from '../figures'
import { linesOf, type PrintData } from '../printedBill'
import { selectedOf, shownColumns, type Template } from '../template/template'
import { textOr } from './receiptParts'
import { bold, cells, divider, goodsText, tab, text, when, type Row } from './rows'

/** Functions for the texts in the goods table of a receipt. */
export interface Wording {
  /** The line above the cells: the name of the goods and other selected fields, such as its code. */
  name: (line: Fields, ticked: FieldEntry[]) => string
  cell: (line: Fields, column: ColumnEntry) => string
  /** The total of a column. Undefined if it has none. */
  sum: (lines: Fields[], column: ColumnEntry) => string | undefined
}

const unitAfter = (line: Fields, { props }: ColumnEntry) => (props === 'number' ? asText(line.unit) : '')

/** Totals for quantities and amounts only. `format` is for the amounts. */
export const summing =
  (format: Format): Wording['sum'] =>
  (lines, { props }) => {
    if (props === 'number') return String(total(lines, props))
    if (props === 'allPrice') return formatUnlessHidden(total(lines, props), format)
  }

export const onPaper: Wording = {
  name: (line, ticked) =>
    ticked
      .map(({ props }) => (props === 'goodsName' ? asText(line[props]) : line[props] ? `,${line[props]}` : ''))
      .join(''),
  cell: (line, column) =>
    textOr(line[column.props], ['allPrice', 'taxRate'].includes(column.props) ? '0' : '') + unitAfter(line, column),
  sum: summing(twoPlaces),
}

export const onScreen: Wording = {
  name: (line, ticked) => ticked.map(({ props }) => textOr(line[props], '-')).join(','),
  cell: (line, column) => asText(line[column.props]) + unitAfter(line, column),
  sum: summing(twoPlaces),
}

/** Columns that explain why the amount of a line is not its price times its quantity. */
const terms = ['discountRate', 'discountUnitPrice', 'taxRate', 'taxUnitPrice']

/** The line with what was paid for one piece as its price. */
const atPaidPrice = ({ taxUnitPrice, ...line }: Fields): Fields =>
  taxUnitPrice === undefined ? line : { ...line, salePrice: taxUnitPrice, goodsPrice: taxUnitPrice }

/** The title of one of two lists, and the label of its totals. */
type ListNames = [caption: string, totals: string]

export function goodsTable(template: Template, wording: Wording) {
  const ticked = selectedOf(template[3])
  // Templates have the remark as a column, but it is printed in its own line.
  const columns = shownColumns(template).filter(({ props }) => props !== 'remark')
  const remarks = columns.length < shownColumns(template).length
  const showsTerms = columns.some(({ props }) => terms.includes(props))
  const label = ticked.length ? '商品名称' : ''
  const row = (label: string, cell: (column: ColumnEntry) => string) => cells([label, ...columns.map(cell)])

  const cell = (line: Fields, column: ColumnEntry) =>
    line.isGive && column.props === 'allPrice' ? '赠品' : wording.cell(line, column)
  const rows = (lines: Fields[]): Row[] =>
    (showsTerms ? lines : lines.map(atPaidPrice)).flatMap((line) => [
      goodsText(wording.name(line, ticked)),
      row('', (column) => cell(line, column)),
      ...when(remarks && line.remark, text(`备注：${line.remark}`)),
    ])
  const sums = (label: string, lines: Fields[]) => row(label, (column) => wording.sum(lines, column) ?? tab)
  const list = ([caption, label]: ListNames, lines: Fields[]) => [text(caption), ...rows(lines), sums(label, lines)]

  return {
    columns,
    label,
    row,
    rows,
    sums,
    header: bold(row(label, ({ morenName }) => morenName)),
    oneList: ({ lines }: PrintData) => [...rows(lines), divider, sums('合计：', lines)],
    /** The goods that come in, then those that go out. */
    twoLists: (bill: PrintData, first: ListNames, second: ListNames) => [
      ...list(first, linesOf(bill, 'in')),
      divider,
      ...list(second, linesOf(bill, 'out')),
    ],
  }
}

export type GoodsTable = ReturnType<typeof goodsTable>
