/*
 * Builds the HTML page for a stock bill from a cloud template that already holds the bill's data.
 * `cloudDocument` receives the style sheet and a function that returns the blocks from top to
 * bottom. The block builders here take their sections out of the record by number: 4 feeds the
 * head, 5 the table and 6 the foot. `style` refers to the class names that they give to their
 * boxes, so both must change together.
 */
import { accAddMoreParam, hiddenFigure } from '@rules/exact'
import type { CloudColumn, CloudFields, CloudTemplate, Fields } from '@rules/print/cloudTemplate'
import { asText, isHidden, type Format } from '../figures'
import { selectedOf } from '../template/template'
import {
  cloudDocument,
  codes,
  border,
  isCompact,
  lineRows,
  logo,
  visibleColumns,
  table,
  titleRow,
  titleRowStyle,
  weight,
  widthOf,
} from './documentParts'
import { box, px, tag } from './markup'
import { amountText, quantityText } from './printData'

/**
 * A column without an entry here has no total: `columnTotal` returns undefined for it.
 */
const summed: Record<string, Format | undefined> = {
  price: amountText,
  priceShow: amountText,
  number: quantityText,
  numberShow: quantityText,
}

/**
 * Commas are removed first, so '1,234.50' counts as a figure. Null and empty text do too, since
 * Number('') is 0, but undefined does not.
 */
const isFigure = (value: unknown) => value !== undefined && !Number.isNaN(Number(asText(value).replaceAll(',', '')))

function columnTotal(rows: Fields[], { props }: CloudColumn) {
  const values = rows.map((row) => row[props])
  // This must come before the check for figures: *** is not a number, so a hidden column would
  // otherwise show a total of zero.
  if (summed[props] && values.some(isHidden)) return hiddenFigure
  // One value that is not a figure, such as a missing field, makes the whole total a formatted 0
  // instead of a partial sum.
  return summed[props]?.(values.every(isFigure) ? accAddMoreParam(values) : 0)
}

function lines({ 5: { columnData, tableData } }: CloudTemplate) {
  const columns = visibleColumns(columnData)
  const label = box('total-label', box('', '合计'), box('', `共${tableData.length}条明细`))
  const totals = columns.map((column) =>
    tag('div', { class: 'total', style: widthOf(column) }, columnTotal(tableData, column)),
  )
  // A single cell spans all columns. The flex box in it gives each total the width of its column,
  // and the label lies over the left end.
  const totalRow = tag(
    'tr',
    { class: 'total-row' },
    tag('td', { colspan: columns.length }, box('totals', label, totals)),
  )
  return box('bill_body', table('el-table-print', columns, lineRows(columns, tableData), totalRow))
}

const fields = (section: CloudFields) =>
  selectedOf(section).map(({ name, value }) => box('', name, '： ', asText(value)))

const head = ({ 4: section }: CloudTemplate) =>
  box(
    'bill_head',
    box('head-fields', fields(section)),
    section.otherData && box('bill-number', '单据编号：', asText(section.otherData.orderNumber)),
  )

const signatures = ({ createName, createOrderDate }: Fields) => [
  box('', '制单人：', asText(createName)),
  box('', '制单日期：', asText(createOrderDate)),
]

const foot = ({ 6: section }: CloudTemplate) =>
  box(
    'bill_foot',
    box('foot-fields', fields(section)),
    box('signatures', section.otherData && signatures(section.otherData)),
  )

function style(record: CloudTemplate): string {
  // Row and foot heights lose their fraction below, so 30.7 becomes 30, while the head height is
  // passed on as it is.
  const { headHeight, rowHeight, footHeight } = record[3]
  return `${titleRowStyle(record)}
.logo{top:35px}
.bill_head,.bill_foot{display:flex;justify-content:space-between;width:100%;margin:10px 0 5px;font-size:12px}
.head-fields{display:flex;flex:1;flex-wrap:wrap;align-content:flex-end;align-items:flex-end}
.head-fields div{margin-right:30px}
.bill-number{white-space:nowrap;${isCompact(record) ? 'height:40px' : ''}}
.bill_body{width:100%;margin:5px 0;overflow:hidden}
.el-table-print{border:${border}}
th,td{padding:0;border-right:${border};border-bottom:${border};text-align:center;word-break:break-all}
th{border-top:${border};background:#ededed;${px('height', headHeight)}}
td{${px('height', Math.trunc(rowHeight))}}
.total-row{background:#ededed}
.totals{position:relative;display:flex;font-size:12px;${weight(record[2].tableBody.bold)}}
.total-label{position:absolute;top:0;bottom:0;left:0;display:flex;align-items:center;gap:20px;min-height:20px;padding:0 10px}
.total{display:flex;flex:auto;align-items:center;justify-content:flex-end;min-height:20px;text-align:right;${px('height', Math.trunc(footHeight))}}
.foot-fields{width:60%}
.signatures{display:flex;justify-content:flex-end;gap:10px;width:40%;white-space:nowrap}
.code-title{margin:0}
.code-picture{margin:10px}
@media print{.el-table-print{border:${border}!important}}`
}

/** The HTML page for a stock bill, a cost adjustment or a balance adjustment. */
export const generateStockHtml = cloudDocument({
  title: '库存单据',
  style,
  blocks: (record) => [logo(record), titleRow(record), head(record), lines(record), foot(record), codes(record)],
})
