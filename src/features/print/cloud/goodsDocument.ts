/*
 * Lays out the page for bills that list goods, from a template record already filled by
 * `baseDataFromBillData`. The sections of the record are addressed by position: 0 holds the type,
 * 4 the head, 5 the lines, 6 the foot and 7 the codes. The type picks the fields of the head, and
 * invoices get a shorter head and foot. `generatePrintHtml` joins these blocks with the table from
 * `goodsTable` and the styles, which rely on the class names that `item` derives from field names.
 */
import type { CloudTemplate, Fields } from '@rules/print/cloudTemplate'
import { among, exchangeTypes, invoiceTypes } from '@rules/print/types'
import { asText } from '../figures'
import { cloudDocument, codes, border, font, item, items, logo, titles, type Item } from './documentParts'
import { goodsTable } from './goodsTable'
import { box, px, tag } from './markup'

const isInvoice = ([{ type }]: CloudTemplate) => among(invoiceTypes, type)

/**
 * A label given here wins over the name in the template. Entries without one, as for 销售出库单, keep
 * the template's name.
 */
const billNumber: Item = ['orderNumber', '单据编号']
const handler: Item = ['sysUserId_dictText', '经手人']
const orderItems: Item[] = [billNumber, ['orderTime', '订单日期'], handler]

/** A sales order has only one warehouse, in `hmxStorehouseId_dictText`. It is printed as the outbound one. */
const withOutWarehouse = (values: Fields) => ({
  ...values,
  hmxOutStorehouseId_dictText: values.hmxOutStorehouseId_dictText || values.hmxStorehouseId_dictText,
})

/** The fields on the right of the head for each type of bill, from bottom to top. `complete` adds missing values. */
const rightItems: [types: readonly string[], items: Item[], complete?: (values: Fields) => Fields][] = [
  [
    invoiceTypes,
    [
      ['invoiceTime', '开票日期'],
      ['invoiceNumber', '发票号码'],
      ['invoicePrice', '开票金额'],
      ['invoiceType_dictText', '发票类型'],
    ],
  ],
  [
    ['销售出库单', '销售退货单'],
    [['orderNumber'], ['outTime'], ['sysUserId_dictText'], ['hmxOutStorehouseId_dictText']],
  ],
  [
    ['采购入库单', '采购退货单'],
    [['orderNumber'], ['putTime'], ['sysUserId_dictText'], ['hmxStorehouseId_dictText']],
  ],
  [['销售订单'], [...orderItems, ['hmxOutStorehouseId_dictText', '出货仓库']], withOutWarehouse],
  [['采购订单'], [...orderItems, ['hmxStorehouseId_dictText', '入货仓库']]],
  [exchangeTypes, [billNumber, ['outTime', '单据日期'], handler]],
]

/**
 * Builds the partner on the left and the fields of the bill on the right. The right side is
 * stacked with `column-reverse`, so the first field of a list ends up at the bottom.
 */
function head(record: CloudTemplate) {
  const {
    0: { type },
    4: section,
  } = record
  // A type without an entry gets no fields on the right, and its values pass through unchanged.
  const [, fields = [], complete = (values: Fields) => values] = rightItems.find(([types]) => among(types, type)) ?? []
  // The completed values go into a copy of the section. Head and foot share one `otherData`
  // object, so writing to it here would change the foot as well.
  const right = items({ ...section, otherData: complete(section.otherData ?? {}) }, fields)
  // Exchanges also name the contact person. For other types the first entry is false and prints
  // nothing.
  const contact = box(
    'side-by-side',
    among(exchangeTypes, type) && item(section, 'companyUserName'),
    item(section, 'phone'),
  )
  // An invoice prints just the company name here, without phone or address.
  const partner = box('', item(section, 'companyName'), !isInvoice(record) && [contact, item(section, 'address')])
  return box(
    'bill-head',
    box('bill-head-left', Boolean(type) && partner),
    box('bill-head-right', box('bill-head-right-content', right)),
  )
}

const invoiceFoot: Item[] = [
  ['price', '不含税金额'],
  ['taxAmount', '税额'],
  ['priceTaxTotal', '价税合计'],
]

/**
 * `footAddress` and `footPhone` come from the user's account book, unlike the address and phone in
 * the head, which are the partner's.
 */
const footItems: Item[] = [
  ['footAddress', '地址'],
  ['footPhone', '电话'],
  ['beforeDebt', '此前欠款'],
  ['collectionPrice', '本次收款'],
  ['totalDebt', '累计欠款'],
  ['remark', '备注'],
]

/**
 * Line breaks become `br` elements placed before every line but the first, so two lines give text,
 * break, text. The lines stay plain strings and are therefore still escaped. An empty remark
 * leaves no box behind.
 */
const appendedRemark = (remark: unknown) =>
  Boolean(remark) &&
  box(
    'appended',
    ...asText(remark)
      .split(/\r?\n/)
      .map((line, index) => [index > 0 && tag('br', {}), line]),
  )

function foot(record: CloudTemplate) {
  const section = record[6]
  // Invoices leave here with their three amounts, without notes, signatures or codes.
  if (isInvoice(record)) return box('bill-foot', box('bill-foot-left', items(section, invoiceFoot)))
  // The two appended remarks are texts stored in the template, which `baseDataFromBillData` moves
  // under these names. They print without a label and regardless of any selection, unlike the
  // fields around them.
  const { postscript, appendRemark, appendRemark1, createName, createUserName } = section.otherData ?? {}
  const notes = [
    item(section, 'postscript', '附记', postscript || '-'),
    appendedRemark(appendRemark),
    appendedRemark(appendRemark1),
  ]
  // The value passed for `createName` replaces the lookup in `item`, so that `createUserName` can
  // stand in when it is empty.
  const signatures = [
    item(section, 'verifyId_dictText', '审核人'),
    item(section, 'createName', '制单人', createName || createUserName),
    item(section, 'createOrderDate', '制单日期'),
  ]
  return box(
    'bill-foot',
    box('bill-foot-left', items(section, footItems), notes),
    box('bill-foot-right', box('side-by-side', signatures), record[7].qrList.length > 0 && codes(record)),
  )
}

/**
 * These rules follow the common page style and add to it. Selectors such as `.companyName` match
 * the class that `item` takes from the field, so a renamed field loses its spacing. A top padding
 * of 10 puts the print time at 40px, and a padding that is no number drops the `top` rule, because
 * `px` returns an empty text.
 */
const style = ([, { padding }, { tableHead, tableBody }]: CloudTemplate) => `
.print-time{position:absolute;${px('top', Number(padding.top) + 30)}right:22px;font-size:8px}
.side-by-side{display:flex}
.bill-head{position:relative;display:flex;justify-content:space-between;width:100%;margin:10px 0 1px;font-size:12px}
.bill-head-left{display:flex;flex-wrap:wrap;align-items:flex-end;line-height:16px}
.companyName{margin-right:20px;line-height:22px}
.companyUserName{margin-right:20px}
.bill-head-right{position:absolute;right:0;bottom:0}
.bill-head-right-content{display:flex;flex-direction:column-reverse}
.bill-head-right .item{margin-left:10px}
.bill-body{box-sizing:border-box;width:100%;margin:5px 0;padding:5px 8px;overflow:hidden;overflow-x:clip}
.el-table-print{border-left:${border};table-layout:fixed}
th,td{box-sizing:border-box;padding:1px 3px;overflow:hidden;overflow-wrap:anywhere;border-right:${border};border-bottom:${border};text-align:left}
th{border-top:${border};background:#ededed;text-align:center;${font(tableHead)}}
td{background:transparent;${font(tableBody)}}
.text-center{text-align:center}
.text-right{text-align:right}
.bill-foot{display:flex;justify-content:space-between;width:100%;margin:10px 0 5px;font-size:12px}
.bill-foot-left{width:60%;text-align:left;word-break:break-all}
.appended{white-space:pre-wrap}
.bill-foot-right{width:40%;text-align:right;white-space:nowrap}
.bill-foot-right .side-by-side{justify-content:flex-end}
.verifyId_dictText,.createName{margin-right:10px}
.codes{margin-top:10px}
@media print{.el-table-print{border:0!important;border-left:${border}!important}}`

/** The HTML page for a sales or purchase bill, a disassembly or an invoice. */
export const generatePrintHtml = cloudDocument({
  title: '打印单据',
  style,
  // 发票信息不标记明细 prints no goods, yet its empty `bill-body` box stays and keeps the distance between
  // head and foot.
  blocks: (record) => [
    Boolean(record[0].showPrintTime) && box('print-time', '打印时间：', record[0].printTime),
    logo(record),
    box('title-container', titles(record)),
    head(record),
    box('bill-body', record[0].type !== '发票信息不标记明细' && goodsTable(record)),
    foot(record),
  ],
})
