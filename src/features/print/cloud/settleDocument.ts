/*
 * Lays out the page for settlements and other money bills, from the record filled by
 * `settleDataFromBillData`. Settlement types get a table of accounts followed by the bills they
 * settle, while the other money types get one table of lines with totals. Fields in the head and
 * foot print only if the template selects them, so the lists here may name more than any one type
 * uses. Deductions come between tables and foot, and `generateSettleHtml` puts the parts in order.
 */
import { accAddMoreParam, delcommafy } from '@rules/exact'
import type { CloudColumn, CloudLines, CloudTemplate, Fields } from '@rules/print/cloudTemplate'
import { bill } from '@rules/print/fields'
import { among, moneyTypes, settlementTypes } from '@rules/print/types'
import {
  cell,
  cloudDocument,
  codes,
  border,
  font,
  isCompact,
  item,
  items,
  lineRows,
  logo,
  visibleColumns,
  table,
  titleRow,
  titleRowStyle,
  weight,
  widthOf,
  type Item,
} from './documentParts'
import { box, px, tag } from './markup'
import { amountText, figureOf } from './printData'

const parties: Item[] = [
  ['hmxCompanyId_dictText'],
  ['hmxExpressId_dictText'],
  ['settlementTypeId_dictText'],
  ['bankId_dictText'],
  ['outBankId_dictText'],
]

/** The fields on the right of the head, from bottom to top. */
const numberAndDates: Item[] = [['orderNumber', '单据编号'], ['collectionTime'], ['payTime'], ['transferDate']]

/**
 * Two pairs of fields share a label, 审核人 and 制单人. The template's selection decides which of them
 * appears.
 */
const footItems: Item[] = [
  ['sysUserId_dictText', '经手人'],
  ['verifyId_dictText', '审核人'],
  ['auditId_dictText', '审核人'],
  ['createName', '制单人'],
  ['createUserName', '制单人'],
  ['createOrderDate', '制单日期'],
  ['remark', '备注'],
  ['postscript', '附记'],
]

/**
 * The parties are inline, so the space added after each one separates it from the next and lets
 * the line wrap there. Unselected fields are skipped together with their space.
 */
const head = ({ 4: section }: CloudTemplate) =>
  box(
    'bill-head',
    box(
      'bill-head-left',
      box('parties', ...items(section, parties).map((one) => one && [one, ' '])),
      item(section, 'remark'),
    ),
    box('bill-head-right', items(section, numberAndDates)),
  )

/**
 * Read through `cell` like a row of data, so the headings follow the visible columns and their
 * order. A column with another field gets an empty heading.
 */
const accountHeads = { idx: '序号', bankName: '账户名称', price: '金额', remark: '备注' }

/**
 * The table of accounts is drawn even without rows. The caption and the second table need at least
 * one settled bill.
 */
function settlementTables({ topColumnData, topTableData = [], columnData, tableData }: CloudLines) {
  const [accounts, settled] = [visibleColumns(topColumnData), visibleColumns(columnData)]
  const heading = tag('tr', { class: 'heading' }, ...accounts.map((column) => cell(accountHeads, column)))
  // The caption is stored under `idx`, so it shows when that is the first visible column. Without
  // visible columns the row stays empty.
  const caption = tag('tr', { class: 'caption' }, accounts[0] && cell({ idx: '结销明细' }, accounts[0], { colspan: 4 }))
  const settles = tableData.length > 0
  return [
    tag('table', { class: 'el-table-print-top' }, heading, lineRows(accounts, topTableData), settles && caption),
    settles && table('el-table-print-bottom', settled, lineRows(settled, tableData)),
  ]
}

/**
 * Adds up `price` and `inPrice` and leaves the cells of other columns empty. The rows already hold
 * text, so separators are removed first: 1,200.00 and 35.50 give 1,235.50. If one figure cannot be
 * read, the total is shown as 0 instead of NaN.
 */
function columnTotal(rows: Fields[], { props }: CloudColumn) {
  if (!['price', 'inPrice'].includes(props)) return ''
  const figures = rows.map((row) => delcommafy(row[props]))
  return amountText(figures.some(Number.isNaN) ? 0 : accAddMoreParam(figures))
}

/**
 * One label cell spans the full width, and the sums follow in a row of their own. These cells
 * repeat the column widths of the head.
 */
function linesTable({ columnData, tableData }: CloudLines) {
  const columns = visibleColumns(columnData)
  const label = tag('td', { colspan: columns.length }, `合计 共${tableData.length}条明细`)
  const totals = columns.map((column) => tag('td', { style: widthOf(column) }, columnTotal(tableData, column)))
  const totalRows = [tag('tr', { class: 'total-label' }, label), tag('tr', { class: 'totals' }, totals)]
  return table('el-table-print', columns, lineRows(columns, tableData), totalRows)
}

const deductions = ['discountPrice', 'serviceCharge', 'rebatePrice', 'commissionPrice']
const paid = ['payPrice', 'outPrice']

/** What was deducted from the amounts in the tables or added to them, and the amount that was paid. */
function deducted({ 0: { type }, 6: { otherData = {} } }: CloudTemplate) {
  // The labels come from the field definitions of the bill type. A type without them yields an
  // empty map, and then nothing is printed.
  const names = new Map(Object.values(bill[type]?.billFoot ?? {}).map(({ props, name }) => [props, name]))
  const fields = deductions.filter((field) => names.has(field) && figureOf(otherData[field]))
  // Without a deduction the paid amount is left out too, since it would not differ from the tables
  // through any of these fields.
  if (!fields.length) return
  // A rebate of 35.5 with 1200 paid prints 35.50 and then 1,200.00. The paid fields are not tested
  // for 0, only for a name in this type.
  const shown = [...fields, ...paid].filter((field) => names.has(field))
  return box('deducted', ...shown.map((field) => box('', names.get(field), '：', amountText(otherData[field]))))
}

/**
 * A type in neither group prints no table.
 */
function body({ 0: { type }, 5: lines }: CloudTemplate) {
  if (among(settlementTypes, type)) return box('bill_body', settlementTables(lines))
  return among(moneyTypes, type) && box('bill_body', linesTable(lines))
}

function style(record: CloudTemplate): string {
  const { tableHead, tableBody } = record[2]
  // A height of 35.7 becomes 35, while 12 is raised to 20. A missing or unreadable height counts
  // as 0 and so also gives 20.
  const totalHeight = Math.max(20, Math.trunc(record[3].footHeight) || 0)
  // The right side of the head is stacked from bottom to top. On compact paper its height is fixed
  // at 40px, and fields that do not fit wrap into a further column.
  return `${titleRowStyle(record)}
.bill-head{display:flex;justify-content:space-between;width:100%;margin:10px 0 1px;font-size:12px}
.bill-head-left{flex:1;min-width:0;line-height:16px}
.parties .item{display:inline}
.hmxCompanyId_dictText,.hmxExpressId_dictText{margin-right:20px}
.bill-head-right{display:flex;flex:none;flex-direction:column-reverse;margin-left:20px;text-align:left;
${isCompact(record) ? 'height:40px;flex-wrap:wrap-reverse' : ''}}
.bill-head-right .item{margin-left:10px}
.bill_body{box-sizing:border-box;width:100%;margin:5px 0;padding:5px 8px;overflow:hidden}
table{border-left:${border}}
th,td{padding:3px 1px;border-right:${border};border-bottom:${border}}
th{border-top:${border};background:#ededed;text-align:center;${font(tableHead)}}
td{height:20px;background:transparent;text-align:left;${font(tableBody)}}
.el-table-print-top td{box-sizing:border-box;height:30px;padding:3px}
.heading td{border-top:${border};text-align:center;${weight(true)}}
.caption td{border-bottom:0}
.el-table-print-bottom{margin-top:10px}
.total-label td,.totals td{box-sizing:border-box;${px('height', totalHeight)}}
.total-label td{padding:0 10px;${px('line-height', totalHeight)}}
.totals td{padding:2px 3px;background:#ededed}
.deducted{display:flex;box-sizing:border-box;justify-content:flex-end;gap:20px;width:100%;padding:0 8px;font-size:12px}
.bill_foot{width:100%;margin:10px 0 5px;font-size:12px}
.foot-fields{display:flex;justify-content:space-between}
.codes{margin-top:10px}`
}

/** The HTML page for a settlement, an expense, other income or an account transfer. */
export const generateSettleHtml = cloudDocument({
  title: '结算单据',
  style,
  // `deducted` may return undefined and `body` false, and both render as nothing, so the order
  // here holds for all types.
  blocks: (record) => [
    logo(record),
    titleRow(record),
    head(record),
    body(record),
    deducted(record),
    box('bill_foot', box('foot-fields', items(record[6], footItems)), codes(record)),
  ],
})
