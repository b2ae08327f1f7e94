import { accAddMoreParam, hiddenFigure } from '@rules/exact'
import type { CloudColumn, CloudTemplate, Fields } from '@rules/print/cloudTemplate'
import { among, exchangeTypes } from '@rules/print/types'
import { isHidden, sumOf, written } from '../figures'
import { capitalWords } from './capitals'
import { cell, shown, table } from './frame'
import { tag } from './markup'
import { amountText, figureOf, quantityText } from './printData'

const amountFields = ['allPrice', 'allPriceShow']
const quantityFields = ['number', 'numberShow']
const each = (fields: string[], value: string) => Object.fromEntries(fields.map((field) => [field, value]))

/** Writes the rows of one table. These columns are centred, and those stand at the right in its totals. */
function rowsOf(all: CloudColumn[], centred: string[], right: string[]) {
  const columns = shown(all)
  const wordsField = columns[1]?.props
  const showsAmounts = !all.some(({ props, morenState }) => amountFields.includes(props) && !morenState)
  const words = (amount: unknown) => written(amount, () => (showsAmounts ? capitalWords(Number(amount)) : ''))
  const centring = ({ props }: CloudColumn) => centred.includes(props) && 'text-center'

  const line = (row: Fields) => {
    const marked = { ...row, isGive: row.isGive ? '是' : '否' }
    return tag('tr', {}, ...columns.map((column) => cell(marked, column, { class: centring(column) })))
  }

  /** The second cell takes the third and the fourth, to have room for the words. */
  function merged(row: Fields) {
    const span = Math.min(3, columns.length - 1)
    const cells = columns.map((column, index) =>
      cell(row, column, {
        class: right.includes(column.props) ? 'text-right' : centring(column),
        colspan: index === 1 && span > 1 && span,
      }),
    )
    return tag('tr', {}, cells.slice(0, 2), cells.slice(4))
  }

  const total = (label: Fields, lines: Fields[], amount: unknown) =>
    merged({
      ...label,
      [wordsField]: words(amount),
      ...each(quantityFields, quantityText(accAddMoreParam(lines.map(({ number }) => number)))),
      ...each(amountFields, written(amount, amountText)),
    })

  const difference = (amount: unknown) =>
    merged({ changeType: '差额', ...each(amountFields, written(amount, amountText)), [wordsField]: words(amount) })

  return { line, total, difference }
}

const amountOf = ({ nowInvoiceAmount, allPrice }: Fields) =>
  figureOf(nowInvoiceAmount) || (isHidden(allPrice) ? hiddenFigure : figureOf(allPrice))

function singleList({ 5: { columnData, tableData } }: CloudTemplate) {
  const { line, total } = rowsOf(columnData, ['xh', 'idx', 'unit'], ['allPrice', 'number'])
  return [tableData.map(line), total({ idx: '合计' }, tableData, sumOf(tableData.map(amountOf)))]
}

function exchange({ 0: { type }, 5: { columnData, tableData, tableData1 = [] }, 6: foot }: CloudTemplate) {
  const { line, total, difference } = rowsOf(
    columnData,
    ['xh', 'idx', 'unit', 'changeType'],
    ['allPriceShow', 'numberShow'],
  )
  const groups = type === '采购换货单' ? [tableData, tableData1] : [tableData1, tableData]
  return [
    groups.map((lines) => [lines.map(line), total({ changeType: '合计' }, lines, sumOf(lines.map(amountOf)))]),
    difference(foot.otherData?.receivablePrice || 0),
  ]
}

export function goodsTable(record: CloudTemplate) {
  const rows = among(exchangeTypes, record[0].type) ? exchange(record) : singleList(record)
  return table('el-table-print', shown(record[5].columnData), rows)
}
