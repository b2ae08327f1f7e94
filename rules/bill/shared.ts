import { billTypes } from './numbers'

/** A bill of goods as it is handed to its partner. The spreadsheet and the poster lay it out alike. */

export interface Sharing {
  /** What the bill calls its partner. */
  partner: string
  /** The field of the head that says what it comes to. An exchange sums its two lists instead. */
  total: string
  /** Whether it has share settings, and with them a page of its own for the partner. */
  online: boolean
}

const toSupplier: Sharing = { partner: '供应商', total: 'allPrice', online: true }
const toCustomer: Sharing = { ...toSupplier, partner: '客户' }

/** The kinds that can be shared. */
export const sharedKinds: Record<number, Sharing> = {
  [billTypes.purchaseOrder]: { ...toSupplier, total: 'purchaseOrderPrice' },
  [billTypes.receipt]: toSupplier,
  [billTypes.purchaseReturn]: toSupplier,
  [billTypes.purchaseExchange]: toSupplier,
  [billTypes.salesOrder]: toCustomer,
  [billTypes.delivery]: toCustomer,
  [billTypes.salesReturn]: toCustomer,
  [billTypes.salesExchange]: toCustomer,
  [billTypes.otherIn]: { ...toSupplier, online: false },
  [billTypes.otherOut]: { ...toCustomer, online: false },
}

export const sharedTypes = Object.keys(sharedKinds).map(Number)

/** The widths are pixels. */
export const sharedColumns = [
  { title: '编号', width: 60, field: 'bianhao' },
  { title: '条码', width: 100, field: 'goodsCode' },
  { title: '产品', width: 160, field: 'goodsName' },
  { title: '规格型号', width: 120, field: 'norms' },
  { title: '单位', width: 80, field: 'unit' },
  { title: '总数量', width: 80, field: 'number', figure: true },
  { title: '单价', width: 100, field: 'taxUnitPrice', figure: true },
  { title: '金额', width: 120, field: 'allPrice', figure: true },
  { title: '备注', width: 120, field: 'remark' },
] as const

export type SharedLine = Record<(typeof sharedColumns)[number]['field'], string | number>

export const sharedTexts = [
  ...(['documentType', 'orderNumber', 'billDate', 'createName', 'remark'] as const),
  ...(['companyName', 'companyPhone', 'companyAddress'] as const),
  ...(['clientText', 'clientPhone', 'clientAddress', 'clientAvatar'] as const),
  ...(['allPrice', 'allPrice1', 'diffPrice', 'allPriceChinese', 'allPriceChinese1', 'diffPriceChinese'] as const),
]

/** Every figure is written out already. Only an exchange has the second list: the goods that go out. */
export type SharedBill = { id?: string } & Record<(typeof sharedTexts)[number], string> &
  Record<'goodsList' | 'goodsList1', SharedLine[]>

/** A line of goods, or a total: as a figure, and in capitals. */
type SharedRow = { line: SharedLine } | { total: [string, string] }

const total = (title: string, capitalsTitle: string, figure: string, capitals: string): SharedRow => ({
  total: [`${title}：${figure}`, `${capitalsTitle}：${capitals} ${figure}`],
})

const rowsOf = (lines: SharedLine[]) => lines.map((line) => ({ line }))

export function sharedRows(bill: SharedBill, isExchange: boolean): SharedRow[] {
  const first = rowsOf(bill.goodsList)
  if (!isExchange) return [...first, total('产品合计', '合计金额', bill.allPrice, bill.allPriceChinese)]
  return [
    ...first,
    total('换入产品合计', '换入合计金额', bill.allPrice, bill.allPriceChinese),
    ...rowsOf(bill.goodsList1),
    total('换出产品合计', '换出合计金额', bill.allPrice1, bill.allPriceChinese1),
    total('换货差额合计', '换货合计金额', bill.diffPrice, bill.diffPriceChinese),
  ]
}

/** The two lines under the table, each with its left and its right side. */
export const sharedFoot = (bill: SharedBill) => [
  [`订货电话: ${bill.companyPhone}`, `制单人: ${bill.createName}`],
  [`订货地址: ${bill.companyAddress}`, '收货人(签字):'],
]
