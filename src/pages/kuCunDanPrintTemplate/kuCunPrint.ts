/*
 * Prints stock bills as receipts and supplies the parts that the screen preview shares.
 * `headFacts` and `amounts` hold the candidate lines of head and foot for all the bill types
 * together, and `selectedLines` reduces them by the template. `beginPrintBill` puts these around
 * the goods table.
 */
import { asText, sumOf, total, formatUnlessHidden } from '@/features/print/figures'
import { linesOf, type PrintData } from '@/features/print/printedBill'
import {
  accounts,
  amountLine,
  billDate,
  receiptEnd,
  dues,
  labelledLine,
  selectedLines,
  handler,
  inHeadFont,
  notes,
  receiptStart,
  textOr,
  remarkOrBlank,
} from '@/features/print/receipt/receiptParts'
import { goodsTable, onPaper, type GoodsTable, type Wording } from '@/features/print/receipt/goodsTable'
import { receiptWriter } from '@/features/print/receipt/paper'
import { bold, divider, text, when } from '@/features/print/receipt/rows'
import { delcommafy } from '@rules/exact'
import type { Fields } from '@rules/print/cloudTemplate'
import type { ColumnEntry } from '@rules/print/fieldTable'

/**
 * Several bill types keep their warehouse in the same field and differ only in the label.
 */
const warehouse = (name: string) => labelledLine(name, 'hmxStorehouseId_dictText')

/**
 * A field can occur under several labels: `hmxCStorehouseId_dictText` is both 拆前仓库 and 调出仓库. The
 * field alone therefore does not identify a line.
 */
const headFacts = [
  billDate,
  labelledLine('单据编号', 'orderNumber', 'serialNumber'),
  warehouse('盘点仓库'),
  labelledLine('拆前仓库', 'hmxCStorehouseId_dictText'),
  labelledLine('拆后仓库', 'hmxRStorehouseId_dictText'),
  labelledLine('调出仓库', 'hmxCStorehouseId_dictText'),
  labelledLine('调入仓库', 'hmxRStorehouseId_dictText'),
  labelledLine('调拨方式', 'commitTypeName'),
  ...['报损仓库', '报益仓库', '调整仓库'].map(warehouse),
  labelledLine('供应商', 'hmxCompanyId_dictText'),
  warehouse('入库仓库'),
  handler,
  labelledLine('调整日期', 'commitTime'),
  labelledLine('入库类型', 'hmxInType_dictText'),
  labelledLine('入库日期', 'putTime'),
  labelledLine('入库部门', 'hmxInDeptId_dictText'),
  labelledLine('出库仓库', 'hmxOutStorehouseId_dictText'),
  labelledLine('出库类型', 'hmxOutType_dictText'),
  labelledLine('出库日期', 'outTime'),
  labelledLine('出库部门', 'hmxOutDeptId_dictText'),
]

/**
 * `totalMoney` is set by `withTotal`, so these lines must be filled from the head that it returns,
 * not from the plain `bill.head`.
 */
const amounts = [
  amountLine('合计金额', 'totalMoney'),
  amountLine('优惠金额', 'orderDiscountPrice'),
  amountLine('应付金额', 'receivablePrice'),
  ...dues,
  amountLine('收款账户', 'bankName'),
  ...accounts.slice(1),
  labelledLine('预收定金', 'depositPrice'),
  ...['本次付款', '本次收款', '本次退款'].map((name) => labelledLine(name, 'collectionPrice')),
  ...notes,
]

/**
 * Figures for a single unit, such as `costPrice` and `goodsPrice`, are left out, since their sum
 * would mean nothing.
 */
const summed = ['price', 'number', 'surplusNum', 'oldPrice', 'updateNumber', 'allPrice', 'trimPrice']
export const isSummed = ({ props }: ColumnEntry) => summed.includes(props)
/**
 * An empty or zero result becomes the text '0', so that such a price does not leave a blank cell.
 */
const shortest = (value: unknown) => String(delcommafy(value) || 0)

const wording: Wording = {
  ...onPaper,
  // Quantities carry their unit: 5 with the unit 箱 prints as 5箱. A column titled 金额 counts as a
  // price whatever its field is, and prices go through `formatUnlessHidden`. Other cells print '0'
  // when empty.
  cell(line, { props, morenName }) {
    if (['number', 'updateNumber'].includes(props)) return textOr(line[props], '0') + asText(line.unit)
    const figure = ['costPrice', 'goodsPrice', 'newPrice'].includes(props) || morenName === '金额'
    return figure ? formatUnlessHidden(line[props], shortest) : textOr(line[props], '0')
  },
  sum: (lines, column) => (isSummed(column) ? String(total(lines, column.props)) : undefined),
}

/** The table header. Titles of four characters are split into two rows, if that of the first column is. */
function header({ columns, label, row }: GoodsTable) {
  // 商品名称 gives 商品 and 名称, while 规格 stays whole with an empty second half. A missing title counts
  // as empty, so a table without columns gets no second row.
  const halves = (title = '') => (title.length === 4 ? [title.slice(0, 2), title.slice(2)] : [title, ''])
  const half = (label: string, index: number) => row(label, ({ morenName }) => halves(morenName)[index])
  return bold(half(label, 0), ...when(halves(columns[0]?.morenName)[1], half('', 1)))
}

/** The lines for the table and the total. Of a disassembly, these are the resulting goods. */
const mainLines = (bill: PrintData) => (bill.billType === '拆装单' ? linesOf(bill, 'in') : bill.lines)

/**
 * Returns a copy and leaves the given bill as it is. Each line adds the first filled field of the
 * three, as the amount is not in the same field on every bill: a line with `price` 20 and one with
 * only `allPrice` 5 give 25. The number 0 falls through to the next field, but the string '0' does
 * not.
 */
export function withTotal(bill: PrintData): PrintData {
  const totalMoney = sumOf(mainLines(bill).map((line) => line.price || line.allPrice || line.trimPrice))
  return { ...bill, head: { ...bill.head, totalMoney } }
}

/**
 * Gives the rows below the table header. A disassembly (拆装单) gets two titled lists, the goods
 * before and after, each with its own sums; other bills get a single list without a title.
 */
export function stockLists(bill: PrintData, { rows, sums }: GoodsTable, label: string) {
  const list = (lines: Fields[]) => [...rows(lines), divider, sums(label, lines)]
  // This is built for every bill, even where it is then left out, so `linesOf` must also cope with
  // bills that are no disassembly.
  const before = [divider, ...bold(text('拆前明细:')), ...list(linesOf(bill, 'out')), ...bold(text('拆后明细:'))]
  return [...when(bill.billType === '拆装单', ...before), ...list(mainLines(bill))]
}

export const beginPrintBill = receiptWriter((bill, template) => {
  const table = goodsTable(template, wording)
  return [
    ...receiptStart(template),
    ...inHeadFont(template, [...selectedLines(headFacts, bill.head, template), divider]),
    ...header(table),
    ...stockLists(bill, table, '合计：'),
    ...selectedLines(amounts, withTotal(bill).head, template),
    divider,
    ...remarkOrBlank(template),
    ...receiptEnd(template),
  ]
})
