/*
 * Builds the paper receipt of the purchase bills. `tradeRows` combines the head lines, the goods
 * table and the money fields into rows, and `receiptWriter` prints them.
 */
import { hasTwoLists, linesOf, type PrintData } from '@/features/print/printedBill'
import { labelledLine, handler, textOr } from '@/features/print/receipt/receiptParts'
import { goodsTable, onPaper, type Wording } from '@/features/print/receipt/goodsTable'
import { papers, receiptWriter } from '@/features/print/receipt/paper'
import { inFont, divider, text } from '@/features/print/receipt/rows'
import { tradeRows } from '@/features/print/receipt/tradeReceipt'
import type { Template } from '@/features/print/template/template'
import type { Fields } from '@rules/print/cloudTemplate'

/**
 * Three of the labels read the same field, `hmxStorehouseId_dictText`, so the label is what tells
 * the kinds of bill apart.
 */
const head = [
  labelledLine('供应商', 'hmxCompanyId_dictText'),
  labelledLine('入库仓库', 'hmxStorehouseId_dictText'),
  labelledLine('退货仓库', 'hmxStorehouseId_dictText'),
  labelledLine('换出仓库', 'hmxOutStorehouseId_dictText'),
  labelledLine('换入仓库', 'hmxStorehouseId_dictText'),
  handler,
  labelledLine('发票类别', 'invoiceType_dictText'),
]

const wording: Wording = {
  ...onPaper,
  // The tax rate bypasses the cell text of `onPaper` and is written as it stands.
  cell: (line, column) => (column.props === 'taxRate' ? textOr(line.taxRate) : onPaper.cell(line, column)),
}

function goods(bill: PrintData, template: Template) {
  const table = goodsTable(template, wording)
  const rows = (lines: Fields[]) => inFont(template[1].tableBody, table.rows(lines))
  const list = (name: string, lines: Fields[]) => [
    text(`${name}明细：`),
    ...rows(lines),
    table.sums(`${name}合计`, lines),
  ]
  // With two lists each total closes its own list and one divider ends the table; a single list
  // has the divider before its total.
  return hasTwoLists(bill)
    ? [...table.header, ...list('换入', linesOf(bill, 'in')), ...list('换出', linesOf(bill, 'out')), divider]
    : [...table.header, ...rows(bill.lines), divider, table.sums('合计：', bill.lines)]
}

const rows = tradeRows({
  head,
  goods,
  rebate: 'rebatePrice',
  // A 采购入库单 takes its due amount from `receivablePrice`, the other types from
  // `purchaseOrderPrice`.
  due: ({ billType }) => (billType === '采购入库单' ? 'receivablePrice' : 'purchaseOrderPrice'),
  paid: {
    预付定金: 'depositPrice',
    预收定金: 'depositPrice',
    本次付款: 'payPrice',
    本次收款: 'collectionPrice',
    本次退款: 'payPrice',
  },
})

/**
 * Only 110 mm paper changes, to 66 dashes. The spreads make copies, so the shared `papers` stay as
 * they are.
 */
export const beginPrintBill = receiptWriter(rows, { ...papers, 110: { ...papers[110], dashes: 66 } })
