import type { PrintData } from '@/features/print/printedBill'
import {
  receiptEnd,
  inHeadFont,
  receiptStart,
  textOr,
  spread,
  selectedRemark,
  wideSpacing,
} from '@/features/print/receipt/receiptParts'
import { receiptWriter } from '@/features/print/receipt/paper'
import { bold, cells, inFont, divider, styled, text, when, type Stops } from '@/features/print/receipt/rows'
import { entriesOf, selectedOf, type Template } from '@/features/print/template/template'
import type { Fields } from '@rules/print/cloudTemplate'
import { among, invoiceTypes } from '@rules/print/types'

/**
 * A line of the printed head or foot: its field, its label, and the text for an empty field. It is only printed if the
 * template has a selected entry with this field. Without a label, the name of that entry is used.
 */
type HeadLine = [field: string, label?: string, empty?: string]

const handler: HeadLine = ['sysUserId_dictText', '经手人']
const notes: HeadLine[] = [
  ['remark', '备注'],
  ['postscript', '附记'],
]

const settlementHead: HeadLine[] = [
  ['collectionTime'],
  ['invoiceTime'],
  ['invoiceNumber'],
  ['orderNumber', '单据编号'],
  ['hmxCompanyId_dictText'],
  ['hmxExpressId_dictText', '物流公司'],
  ['settlementTypeId_dictText'],
  handler,
]
const invoiceHead: HeadLine[] = [['invoicePrice'], ['invoiceType_dictText'], ['invoiceWay_dictText']]
const settlementFoot: HeadLine[] = [
  ['discountPrice', '整单优惠', '0'],
  ['serviceCharge', '手续费', '0'],
  ...notes,
  ['price', '不含税金额'],
  ['taxAmount', '税额'],
  ['priceTaxTotal', '价税合计'],
]

const accountHead: HeadLine[] = [
  ['payTime'],
  ['transferDate'],
  ['orderNumber', '单据编号'],
  ['hmxCompanyId_dictText', '往来单位'],
  ['outBankId_dictText', '转出账户'],
  handler,
]
const accountFoot: HeadLine[] = [
  ['outPrice', '', '0'],
  ['commissionPrice', '', '0'],
  ['payPrice', '', '0'],
  ['rebatePrice', '优惠金额', '0'],
  ['bankId_dictText', '', '0'],
  ...notes,
]

const entryFor = (section: Template[2], field: string) => selectedOf(section).find(({ props }) => props === field)

const byField = (lines: HeadLine[], section: Template[2], head: Fields) =>
  lines.flatMap(([field, label, empty]) => {
    const entry = entryFor(section, field)
    return entry ? [text(`${label ? spread(label) : entry.name}：${textOr(head[field], empty)}`)] : []
  })

const stops: Stops = { 58: [0, 220], 80: [0, 280], 110: [0, 340] }

/** The names and amounts of the accounts of a settlement or a transfer, or of the fees of a bill. */
export const payments = ({ billType, accounts, lines }: PrintData) =>
  accounts?.map(({ bankName, price }) => [bankName, price]) ??
  lines.map((line) => (billType === '转账单' ? [line.inBankId_dictText, line.inPrice] : [line.costName, line.price]))

function paymentTable(title: string, bill: PrintData) {
  const rows = payments(bill).map(([name, price]) => cells([textOr(name), textOr(price, '0')], stops))
  return [...bold(cells([title, '金额'], stops)), ...rows, ...when(rows.length, divider)]
}

export const isInvoice = ({ billType }: PrintData) => among(invoiceTypes, billType)

const settledFields = ['type', 'settlementOrderNumber', 'allPrice', 'offPrice', 'surplusPrice', 'thisPrice']

/**
 * Prints a block of rows for each line of the bill. On a settlement, the fields belong to the columns of the template
 * by position.
 */
export function lineBlocks(bill: PrintData, template: Template, write: (value: unknown, field: string) => string) {
  const shown = entriesOf(template[4])
    .map((column, place) => ({ ...column, props: isInvoice(bill) ? column.props : settledFields[place] }))
    .filter(({ props, morenState }) => props && morenState)
  return bill.lines.flatMap((line) => [
    ...shown.map(({ morenName, props }) => text(`${morenName}：${write(line[props], props)}`)),
    divider,
  ])
}

const ending = (template: Template) => [divider, ...selectedRemark(template), ...receiptEnd(template)]

export const beginPrintMoneyBill = receiptWriter((bill, template) => {
  const invoice = isInvoice(bill)
  const invoiceRows = invoiceHead.flatMap((line) =>
    inFont(entryFor(template[2], line[0]) ?? {}, byField([line], template[2], bill.head)),
  )
  // On an invoice, the font of the last head line also applies to everything below it.
  const lastFont = invoiceRows.at(-1) ?? { bold: true }
  const settled = (value: unknown, field: string) => textOr(value, !invoice && field.endsWith('Price') ? '0' : '')
  const foot = [...byField(settlementFoot, template[5], bill.head), ...ending(template)]
  return [
    ...receiptStart(template),
    ...inHeadFont(template, byField(settlementHead, template[2], bill.head)),
    ...invoiceRows,
    ...inFont(lastFont, [divider]),
    ...inFont(invoice ? lastFont : {}, [
      ...(invoice ? [] : paymentTable('账户名称', bill)),
      ...lineBlocks(bill, template, settled),
      ...styled(bill.lines.length ? wideSpacing : {}, foot),
    ]),
  ]
})

export const beginPrintAccountBill = receiptWriter((bill, template) => [
  ...receiptStart(template),
  ...inHeadFont(template, [...byField(accountHead, template[2], bill.head), divider]),
  ...paymentTable('费用名称', bill),
  ...when(entryFor(template[5], 'allPrice'), cells(['合计金额：', textOr(bill.head.allPrice, '0')], stops)),
  ...byField(accountFoot, template[5], bill.head),
  ...ending(template),
])
