/*
 * Builds the table of goods with its totals, rebate and amount due. `goodsTable` sends exchanges
 * to `exchange`, which prints two groups of lines, and other bills to `singleList`. Both take
 * their row functions from `rowsOf`, which fixes the visible columns once so that lines and
 * summary rows stay aligned. Summary rows are ordinary field records, and a value appears where a
 * visible column asks for its field.
 */
import { accAddMoreParam, hiddenFigure } from '@rules/exact'
import type { CloudColumn, CloudTemplate, Fields } from '@rules/print/cloudTemplate'
import { among, exchangeTypes } from '@rules/print/types'
import { asText, dueTitle, formatUnlessHidden, isHidden, rebateOf, sumOf } from '../figures'
import { capitalWords } from '@/common/utils/capitalWords'
import { cell, visibleColumns, table } from './documentParts'
import { tag } from './markup'
import { amountText, figureOf, quantityText } from './printData'

/**
 * Single lists total under `allPrice`, exchanges under `allPriceShow`. Summary rows fill both
 * names, and the columns of the template pick the one they need.
 */
const amountFields = ['allPrice', 'allPriceShow']
const quantityFields = ['number', 'numberShow']
const sameValue = (fields: string[], value: string) => Object.fromEntries(fields.map((field) => [field, value]))

/** Functions for the rows of a goods table. `centred` and `right` are fields to align; `right` applies to totals only. */
function rowsOf(all: CloudColumn[], centred: string[], right: string[]) {
  const columns = visibleColumns(all)
  // The second visible column, whatever its field, carries the amount in capitals or the title of
  // a summary row.
  const capitalsField = columns[1]?.props
  // Amounts count as hidden once the template has an amount column that is switched off. A
  // template without such a column still shows them in capitals.
  const showsAmounts = !all.some(({ props, morenState }) => amountFields.includes(props) && !morenState)
  const inCapitals = (amount: unknown) =>
    formatUnlessHidden(amount, () => (showsAmounts ? capitalWords(Number(amount)) : ''))
  const centring = ({ props }: CloudColumn) => centred.includes(props) && 'text-center'

  // A gift shows 赠品 in place of its amount. The replacement is spread last so that it wins over
  // the figure in the row.
  const line = (row: Fields) => {
    const values = { ...row, isGive: row.isGive ? '是' : '否', ...(row.isGive ? sameValue(amountFields, '赠品') : {}) }
    return tag('tr', {}, ...columns.map((column) => cell(values, column, { class: centring(column) })))
  }

  /** A row whose second cell also spans the third and fourth column, as room for the amount in capital numerals. */
  function mergedRow(row: Fields) {
    // With eight columns the span is 3. With three it is 2, and with two it is 1, for which no
    // `colspan` is written.
    const span = Math.min(3, columns.length - 1)
    const cells = columns.map((column, index) =>
      cell(row, column, {
        class: right.includes(column.props) ? 'text-right' : centring(column),
        colspan: index === 1 && span > 1 && span,
      }),
    )
    // The third and fourth cells are dropped because the second covers them. Eight columns leave
    // six cells, and 1 + 3 + 4 fills the row again.
    return tag('tr', {}, cells.slice(0, 2), cells.slice(4))
  }

  // Later entries win: if the second visible column is itself a quantity or amount, its figure
  // replaces the capitals.
  const total = (label: Fields, lines: Fields[], amount: unknown) =>
    mergedRow({
      ...label,
      [capitalsField]: inCapitals(amount),
      ...sameValue(quantityFields, quantityText(accAddMoreParam(lines.map(({ number }) => number)))),
      ...sameValue(amountFields, formatUnlessHidden(amount, amountText)),
    })

  const difference = (amount: unknown) =>
    mergedRow({
      changeType: '差额',
      ...sameValue(amountFields, formatUnlessHidden(amount, amountText)),
      [capitalsField]: inCapitals(amount),
    })

  const amountRow = (title: string, amount: number, capitals = '') =>
    mergedRow({ [capitalsField]: title + capitals, ...sameValue(amountFields, amountText(amount)) })

  /** The rows with the rebate and, unless the difference of an exchange names it, the amount due. */
  function rebate({ 0: { type }, 6: { otherData = {} } }: CloudTemplate, withDue = true) {
    // Without a rebate, or with amounts switched off, neither row is printed, so the amount due
    // appears only next to a rebate.
    const amount = rebateOf({ billType: type, head: otherData })
    if (!amount || !showsAmounts) return []
    const due = figureOf(otherData.receivablePrice)
    return [amountRow('整单优惠', amount), withDue && amountRow(`${dueTitle(type)}：`, due, asText(inCapitals(due)))]
  }

  return { line, total, difference, rebate }
}

/**
 * The amount invoiced now comes first, and 0 or a missing value falls back to the line's amount. A
 * masked amount is passed on as `hiddenFigure`, not read as a number.
 */
const amountOf = ({ nowInvoiceAmount, allPrice }: Fields) =>
  figureOf(nowInvoiceAmount) || (isHidden(allPrice) ? hiddenFigure : figureOf(allPrice))

function singleList(record: CloudTemplate) {
  const { columnData, tableData } = record[5]
  const { line, total, rebate } = rowsOf(columnData, ['xh', 'idx', 'unit'], ['allPrice', 'number'])
  return [tableData.map(line), total({ idx: '合计' }, tableData, sumOf(tableData.map(amountOf))), rebate(record)]
}

function exchange(record: CloudTemplate) {
  const {
    0: { type },
    5: { columnData, tableData, tableData1 = [] },
    6: foot,
  } = record
  const { line, total, difference, rebate } = rowsOf(
    columnData,
    ['xh', 'idx', 'unit', 'changeType'],
    ['allPriceShow', 'numberShow'],
  )
  // `tableData` holds the goods going out and `tableData1` those coming in. A purchase exchange
  // starts with the outgoing goods, other exchanges with the incoming ones.
  const groups = type === '采购换货单' ? [tableData, tableData1] : [tableData1, tableData]
  // Each group closes with its own total. The rebate leaves out the amount due, because the
  // difference below states it.
  return [
    groups.map((lines) => [lines.map(line), total({ changeType: '合计' }, lines, sumOf(lines.map(amountOf)))]),
    rebate(record, false),
    difference(foot.otherData?.receivablePrice || 0),
  ]
}

export function goodsTable(record: CloudTemplate) {
  const rows = among(exchangeTypes, record[0].type) ? exchange(record) : singleList(record)
  return table('el-table-print', visibleColumns(record[5].columnData), rows)
}
