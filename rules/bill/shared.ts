import { cutIntoLines } from '../print/cutting'
import { billTypes } from './numbers'

/** Content and layout of a bill that is shared with its partner. Spreadsheet and poster both use them. */

export interface Sharing {
  /** The label for the partner: supplier or customer. */
  partner: string
  /** Whether the bill can also be shared as a web page, for which there are share settings. */
  online: boolean
}

const toSupplier: Sharing = { partner: '供应商', online: true }
const toCustomer: Sharing = { ...toSupplier, partner: '客户' }

/** The types of bill that can be shared. */
export const sharedKinds: Record<number, Sharing> = {
  [billTypes.purchaseOrder]: toSupplier,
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

/** The columns of the goods table; widths in pixels. */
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
  /** Whole texts with the rebate and the amount due. Both are empty on a bill without a rebate. */
  ...(['rebateText', 'dueText'] as const),
  /** Whole texts with what has been paid and what is left. Both are empty if nothing was paid. */
  ...(['paidText', 'owedText'] as const),
  ...(['allPrice', 'allPrice1', 'diffPrice', 'allPriceChinese', 'allPriceChinese1', 'diffPriceChinese'] as const),
]

/** A shared bill, with all numbers formatted as text. `goodsList1`, the goods that go out, exists in exchanges only. */
export type SharedBill = { id?: string } & Record<(typeof sharedTexts)[number], string> &
  Record<'goodsList' | 'goodsList1', SharedLine[]>

/** A table row: a line of goods, or a total in two texts, with digits and with Chinese capital numerals. */
type SharedRow = { line: SharedLine } | { total: [string, string] }

const total = (title: string, capitalsTitle: string, figure: string, capitals: string): SharedRow => ({
  total: [`${title}：${figure}`, `${capitalsTitle}：${capitals} ${figure}`],
})

const emptyLine = Object.fromEntries(sharedColumns.map(({ field }) => [field, ''])) as SharedLine

/** The width of a text in a spreadsheet, in pixels. Chinese characters are wider than digits and letters. */
export const widthOf = (text: string) => [...text].reduce((sum, character) => sum + (character < '\u2e80' ? 7 : 15), 0)

/** The width of the column for specifications, without its margins. */
const specificationWidth = 112

/** Neither a page nor a row of a spreadsheet is high enough for more. */
const mostLines = 25

/** The rows of each line. A specification with many colours or serial numbers goes on in further rows. */
const rowsOf = (lines: SharedLine[]): SharedRow[] =>
  lines.flatMap((line) => {
    const norms = cutIntoLines(String(line.norms ?? ''), (text) => widthOf(text) <= specificationWidth, true)
    const rows = Array.from({ length: Math.ceil(norms.length / mostLines) }, (_, index) => ({
      ...(index ? emptyLine : line),
      norms: norms.slice(index * mostLines, (index + 1) * mostLines).join('\n'),
    }))
    return rows.map((row) => ({ line: row }))
  })

export function sharedRows(bill: SharedBill, isExchange: boolean): SharedRow[] {
  const first = rowsOf(bill.goodsList)
  const optional = (...texts: [string, string]): SharedRow[] => (texts[0] ? [{ total: texts }] : [])
  const rebate = optional(bill.rebateText, bill.dueText)
  const paid = optional(bill.paidText, bill.owedText)
  if (!isExchange)
    return [...first, total('产品合计', '合计金额', bill.allPrice, bill.allPriceChinese), ...rebate, ...paid]
  return [
    ...first,
    total('换入产品合计', '换入合计金额', bill.allPrice, bill.allPriceChinese),
    ...rowsOf(bill.goodsList1),
    total('换出产品合计', '换出合计金额', bill.allPrice1, bill.allPriceChinese1),
    ...rebate,
    total('换货差额合计', '换货合计金额', bill.diffPrice, bill.diffPriceChinese),
    ...paid,
  ]
}

/** The two lines below the goods table, each as left and right text. */
export const sharedFoot = (bill: SharedBill) => [
  [`订货电话: ${bill.companyPhone}`, `制单人: ${bill.createName}`],
  [`订货地址: ${bill.companyAddress}`, '收货人(签字):'],
]
