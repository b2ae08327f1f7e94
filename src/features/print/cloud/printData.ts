/*
 * Turns a template's JSON and a bill into the record that the documents draw. Each mapping parses
 * a fresh copy, so it may write into the sections without changing the stored template. Goods,
 * stock and settlement bills differ in where their values go: into `otherData`, into the
 * template's own entries, or both. Lines are formatted to text here, and the documents read
 * figures back with `figureOf` when they need sums.
 */
import { fullAddress } from '@/common/utils/address'
import { getTime } from '@/common/utils/dateFormatter'
import { valueFixed } from '@/common/utils/numbers'
import { getToFixedListData } from '@/common/utils/session'
import { storage } from '@/platform/storage'
import { delcommafy } from '@rules/exact'
import type { CloudFields, CloudTemplate, Fields } from '@rules/print/cloudTemplate'
import { among, exchangeTypes, settlementTypes } from '@rules/print/types'
import { asText, formatFields, type Format } from '../figures'
import { linesOf, type PrintData } from '../printedBill'
import { entriesOf } from '../template/template'

/** Fills cloud templates with the data of a bill. Figures get two decimals, whatever the account book has set. */

export const figureOf = (value: unknown) => delcommafy(value) || 0
export const quantityText: Format = (value) => valueFixed(figureOf(value), 2)
export const amountText: Format = (value) => valueFixed(figureOf(value), 2, getToFixedListData().formatAllPrice)
const unitPriceText: Format = (value) => valueFixed(figureOf(value), 2, getToFixedListData().formatUnitPrice)

/**
 * Fields not listed here, such as names and units, keep their value.
 */
const formats: [fields: string[], format: Format][] = [
  [['salePrice', 'taxUnitPrice', 'discountUnitPrice'], unitPriceText],
  [['allPrice', 'basicPrice', 'taxPrice', 'costPrice'], amountText],
  [['number', 'deliverNum', 'basicNumber', 'deliverNumber', 'notDeliverNumber'], quantityText],
]

/**
 * Each format works on the result of the one before, so a line passes through all three groups.
 */
const formatted = (line: Fields) => formats.reduce((copy, [fields, format]) => formatFields(copy, fields, format), line)
/**
 * Numbers start at 1 and replace any `idx` the line already had.
 */
const numbered = (lines: Fields[]): Fields[] => lines.map((line, index) => ({ ...line, idx: index + 1 }))

/** Replaces figures by their copies for display: `allPrice` by `allPriceShow`. */
function asShown(line: Fields): Fields {
  // A line with `allPrice` 598.00 and `allPriceShow` 299.00 gets 299.00 in both. Totals are summed
  // after this step and so agree with the printed lines.
  const shown = Object.entries(line).filter(([field]) => field.endsWith('Show'))
  return { ...line, ...Object.fromEntries(shown.map(([field, value]) => [field.slice(0, -'Show'.length), value])) }
}

/**
 * Throws on text that is not JSON, which `drawBill` catches.
 */
function parse(template: string): CloudTemplate {
  const record: CloudTemplate = JSON.parse(template)
  record[0].showPrintTime = false
  return record
}

/**
 * Works on the whole text before parsing. `settleDataFromBillData` skips this step, so `isCompact`
 * has to know both names of the small paper.
 */
const withPaperNames = (template: string) =>
  template.replaceAll('针式打印二联', '二等分').replaceAll('针式打印三联', '三等分')

function partnerBlock(id: unknown, partners: Fields[]) {
  // Only the partner's id is turned into text, so the id of the bill must be a string to match.
  // Without a match the partner fields are blank.
  const partner = partners.find((other) => asText(other.id) === id) ?? {}
  // The home page reads this record again and again, the other one is that of the sign-in.
  const book = storage.get<Fields>('account_book_info') ?? storage.get<Fields>('account_book')
  return {
    companyName: asText(partner.companyName),
    companyUserName: asText(partner.companyUserName),
    phone: asText(partner.companyPhone || partner.companyLandline),
    address: fullAddress(partner),
    footPhone: book?.phoneNumber,
    footAddress: book?.address,
  }
}

type Mapping = (template: string, bill: PrintData, partners: Fields[]) => CloudTemplate

export const baseDataFromBillData: Mapping = (template, bill, partners) => {
  const record = parse(withPaperNames(template))
  const { 0: kind, 4: head, 5: lines, 6: foot } = record
  const printExclusive = bill.lines.map(formatted)
  // Must come before `otherData` is replaced below, or the remarks stored in the template are
  // lost. The new names keep them apart from the bill's own `remark`.
  const { remark: appendRemark, appendRemark: appendRemark1 } = foot.otherData ?? {}
  const partner = partnerBlock(bill.head.hmxCompanyId, partners)
  kind.printTime = getTime()
  // Head and foot share this object. The partner is spread after the bill, so its fields win over
  // fields of the same name in the bill.
  head.otherData = foot.otherData = { ...bill.head, ...partner, printExclusive, appendRemark, appendRemark1 }
  if (among(exchangeTypes, kind.type)) {
    // Exchange lines get a change type instead of a running number, and take their values from
    // `linesOf` without the formatting above.
    lines.tableData1 = linesOf(bill, 'in').map((line) => ({ ...line, changeType: '换入' }))
    lines.tableData = linesOf(bill, 'out').map((line) => ({ ...line, changeType: '换出' }))
  } else lines.tableData = numbered(printExclusive).map(asShown)
  return record
}

/**
 * Writes the values into the entries of the template itself. A missing value becomes an empty
 * text, while 0 is kept.
 */
function fill(section: CloudFields, head: Fields, otherData: Fields): void {
  section.otherData = otherData
  for (const entry of entriesOf(section)) entry.value = head[entry.props ?? ''] ?? ''
}

export const stockDataFromBillData: Mapping = (template, { head, lines }) => {
  const record = parse(withPaperNames(template))
  // The first number that is not empty is used, whichever of the three fields holds it.
  fill(record[4], head, { orderNumber: head.orderNumber || head.serialNumber || head.billNumber || '' })
  record[5].tableData = numbered(lines.map(formatted))
  fill(record[6], head, { createName: head.createName, createOrderDate: head.createOrderDate })
  return record
}

/**
 * Ignoring case lets the pattern match `price` as well as `inPrice` and `payPrice`.
 */
const withAmountTexts = (line: Fields) =>
  formatFields(
    line,
    Object.keys(line).filter((field) => /price/i.test(field)),
    amountText,
  )

export const settleDataFromBillData: Mapping = (template, { head, lines, accounts = [] }) => {
  const record = parse(template)
  // The copy keeps later changes to the record away from the bill. Head and foot share it.
  record[4].otherData = record[6].otherData = { ...head }
  if (among(settlementTypes, record[0].type)) record[5].topTableData = numbered(accounts.map(withAmountTexts))
  record[5].tableData = numbered(lines.map(withAmountTexts))
  return record
}
