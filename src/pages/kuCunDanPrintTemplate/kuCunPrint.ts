import { asText, sumOf, total, written } from '@/features/print/figures'
import { linesOf, type PrintData } from '@/features/print/printedBill'
import {
  accounts,
  amount,
  billDate,
  closing,
  dues,
  fact,
  factsByName,
  handler,
  inHeadFont,
  notes,
  opening,
  orElse,
  remarkOrBlank,
} from '@/features/print/receipt/blocks'
import { goodsTable, onPaper, type GoodsTable, type Wording } from '@/features/print/receipt/goodsTable'
import { receiptWriter } from '@/features/print/receipt/paper'
import { bold, rule, text, when } from '@/features/print/receipt/rows'
import { delcommafy } from '@rules/exact'
import type { Fields } from '@rules/print/cloudTemplate'

const warehouse = (name: string) => fact(name, 'hmxStorehouseId_dictText')

const headFacts = [
  billDate,
  fact('单据编号', 'orderNumber', 'serialNumber'),
  warehouse('盘点仓库'),
  fact('拆前仓库', 'hmxCStorehouseId_dictText'),
  fact('拆后仓库', 'hmxRStorehouseId_dictText'),
  fact('调出仓库', 'hmxCStorehouseId_dictText'),
  fact('调入仓库', 'hmxRStorehouseId_dictText'),
  fact('调拨方式', 'commitTypeName'),
  ...['报损仓库', '报益仓库', '调整仓库'].map(warehouse),
  fact('供应商', 'hmxCompanyId_dictText'),
  warehouse('入库仓库'),
  handler,
  fact('调整日期', 'commitTime'),
  fact('入库类型', 'hmxInType_dictText'),
  fact('入库日期', 'putTime'),
  fact('入库部门', 'hmxInDeptId_dictText'),
  fact('出库类型', 'hmxOutType_dictText'),
  fact('出库日期', 'outTime'),
  fact('出库部门', 'hmxOutDeptId_dictText'),
]

const amounts = [
  amount('合计金额', 'totalMoney'),
  amount('优惠金额', 'orderDiscountPrice'),
  amount('应付金额', 'receivablePrice'),
  ...dues,
  amount('收款账户', 'bankName'),
  ...accounts.slice(1),
  fact('预收定金', 'depositPrice'),
  ...['本次付款', '本次收款', '本次退款'].map((name) => fact(name, 'collectionPrice')),
  ...notes,
]

const summed = ['price', 'number', 'surplusNum', 'oldPrice', 'updateNumber', 'allPrice', 'goodsPrice', 'trimPrice']
const shortest = (value: unknown) => String(delcommafy(value) || 0)

const wording: Wording = {
  ...onPaper,
  cell(line, { props, morenName }) {
    if (['number', 'updateNumber'].includes(props)) return orElse(line[props], '0') + asText(line.unit)
    const figure = ['costPrice', 'goodsPrice', 'newPrice'].includes(props) || morenName === '金额'
    return figure ? written(line[props], shortest) : orElse(line[props], '0')
  },
  sum: (lines, { props }) => (summed.includes(props) ? String(total(lines, props)) : undefined),
}

/** The table header. Titles of four characters are split into two rows, if that of the first column is. */
function header({ columns, label, row }: GoodsTable) {
  const halves = (title = '') => (title.length === 4 ? [title.slice(0, 2), title.slice(2)] : [title, ''])
  const half = (label: string, index: number) => row(label, ({ morenName }) => halves(morenName)[index])
  return bold(half(label, 0), ...when(halves(columns[0]?.morenName)[1], half('', 1)))
}

/** The lines for the table and the total. Of a disassembly, these are the resulting goods. */
const mainLines = (bill: PrintData) => (bill.billType === '拆装单' ? linesOf(bill, 'in') : bill.lines)

export function withTotal(bill: PrintData): PrintData {
  const totalMoney = sumOf(mainLines(bill).map((line) => line.price || line.allPrice || line.trimPrice))
  return { ...bill, head: { ...bill.head, totalMoney } }
}

export function stockLists(bill: PrintData, { rows, sums }: GoodsTable, label: string) {
  const list = (lines: Fields[]) => [...rows(lines), rule, sums(label, lines)]
  const before = [rule, ...bold(text('拆前明细:')), ...list(linesOf(bill, 'out')), ...bold(text('拆后明细:'))]
  return [...when(bill.billType === '拆装单', ...before), ...list(mainLines(bill))]
}

export const beginPrintBill = receiptWriter((bill, template) => {
  const table = goodsTable(template, wording)
  return [
    ...opening(template),
    ...inHeadFont(template, [...factsByName(headFacts, bill.head, template), rule]),
    ...header(table),
    ...stockLists(bill, table, '合计：'),
    ...factsByName(amounts, withTotal(bill).head, template),
    rule,
    ...remarkOrBlank(template),
    ...closing(template),
  ]
})
