import { knownServers, BASE_URL } from '@/common/http/config'
import { fullAddress } from '@/common/utils/address'
import { formatNumber, formatPrice, formatUnitPrice } from '@/common/utils/numbers'
import { getAccountBookId } from '@/common/utils/session'
import { capitalWords } from '@/common/utils/capitalWords'
import { asText, dueTitle, rebateOf } from '@/features/print/figures'
import { linesOf, type PrintData } from '@/features/print/printedBill'
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { sharedKinds, sharedTypes, type SharedBill, type SharedLine, type Sharing } from '@rules/bill/shared'
import { accSubMoreParam, delcommafy } from '@rules/exact'
import type { Fields } from '@rules/print/cloudTemplate'
import { among } from '@rules/print/types'

/** Converts a bill to the form in which it is shared with its partner. */

type SharedKind = BillKind & Sharing

/** The kinds of bill that can be shared, by their names. */
export const billOptions = new Map<string, SharedKind>(
  sharedTypes.map((type) => [billKinds[type].name, { ...billKinds[type], ...sharedKinds[type] }]),
)

type Texts<Name extends string> = Partial<Record<Name, string | null>>
export type Business = Texts<'companyName' | 'phoneNumber' | 'address' | 'avatar'>

/** An amount in Chinese capital numerals. Zero as a text with decimals gives ''. */
export function toChinese(amount: number | string): string {
  if (typeof amount === 'number') return capitalWords(amount)
  const figure = amount.replace(/[,\s]/g, '').replace('￥', '')
  return /^-?0\.0+$/.test(figure) ? '' : capitalWords(Number(figure))
}

const isGift = ({ isGive, isGift }: Fields) => [true, '0'].some((yes) => yes === (isGive ?? isGift))

const sharedLines = (lines: Fields[], gift: string): SharedLine[] =>
  lines.map((line, index) => ({
    ...(line as SharedLine),
    bianhao: index + 1,
    number: formatNumber(line.number),
    taxUnitPrice: formatUnitPrice(line.taxUnitPrice ?? line.goodsPrice),
    allPrice: isGift(line) ? gift : formatPrice(line.allPrice),
  }))

/** The goods lists of a bill and their totals. An exchange has two lists, and a difference, which is the amount due. */
function listsOf(data: PrintData, { returned }: SharedKind) {
  const { head, lines } = data
  if (!returned) return { first: lines, second: [], totals: [delcommafy(head.allPrice ?? sumOfLines(lines)), 0, 0] }
  const [first, second] = [linesOf(data, 'in'), linesOf(data, 'out')]
  const [incoming, outgoing] = [sumOfLines(first), sumOfLines(second)]
  const amounts = returned === 'out' ? [incoming, outgoing] : [outgoing, incoming]
  const difference = accSubMoreParam([...amounts, rebateOf(data)])
  return { first, second, totals: [incoming, outgoing, difference] }
}

/** The texts below the totals. On an exchange, the difference already names the amount due. */
function rebateTexts(data: PrintData, total: number, { returned }: SharedKind, { capitals }: Wording) {
  const rebate = rebateOf(data)
  if (!rebate) return { rebateText: '', dueText: '' }
  const due = accSubMoreParam([total, rebate])
  return {
    rebateText: `整单优惠：${formatPrice(rebate)}`,
    dueText: returned ? '' : `${dueTitle(data.billType)}：${capitals(due)} ${formatPrice(due)}`,
  }
}

/** What has been paid, directly or by a deposit, what the carrier pays or collects, and what is left. */
function paymentTexts({ billType, head }: PrintData, { capitals }: Wording) {
  const due = delcommafy(head.receivablePrice) || 0
  const owed = delcommafy(head.owePrice ?? due) || 0
  const carried = delcommafy(head.expressPayPrice) || 0
  const paid = accSubMoreParam([due, owed, carried])
  // Such as the second character of 应收金额.
  const [, direction] = dueTitle(billType)
  const paidTitle = billType.endsWith('订单') ? `预${direction}定金` : `已${direction}金额`
  const carriedTitle = among(['销售出库单', '采购退货单'], billType) ? '物流代收' : '物流代付'
  const texts = [paid && `${paidTitle}：${formatPrice(paid)}`, carried && `${carriedTitle}：${formatPrice(carried)}`]
  const paidText = texts.filter(Boolean).join('，')
  return { paidText, owedText: paidText && `未${direction}金额：${capitals(owed)} ${formatPrice(owed)}` }
}

function parties({ name, partner: label }: SharedKind, business: Business, partner: Fields) {
  return {
    companyName: asText(business.companyName) + name,
    companyPhone: asText(business.phoneNumber),
    companyAddress: asText(business.address),
    clientAvatar: asText(business.avatar),
    clientText: `${label}：${asText(partner.companyName)}`,
    clientPhone: `${label}电话：${asText(partner.companyPhone || partner.companyLandline)}`,
    clientAddress: `${label}地址：${fullAddress(partner)}`,
  }
}

/** What differs between spreadsheet and poster: the mark for a gift, and how amounts get their capital numerals. */
interface Wording {
  gift: string
  capitals(amount: number): string
}
export const inSpreadsheet: Wording = { gift: '[赠品]', capitals: (amount) => toChinese(formatPrice(amount)) }
export const onPoster: Wording = { gift: '【赠品】', capitals: (amount) => toChinese(delcommafy(formatPrice(amount))) }

export function sharedBill(data: PrintData, business: Business, partner: Fields, wording: Wording): SharedBill {
  const { head } = data
  const kind = billOptions.get(data.billType)!
  const { first, second, totals } = listsOf(data, kind)
  const [allPrice, allPrice1, diffPrice] = totals.map((total) => formatPrice(total))
  const [allPriceChinese, allPriceChinese1, diffPriceChinese] = totals.map((total) => wording.capitals(total))
  return {
    ...head,
    id: data.billId,
    ...parties(kind, business, partner),
    ...rebateTexts(data, totals[0], kind, wording),
    ...paymentTexts(data, wording),
    allPrice,
    allPrice1,
    diffPrice,
    allPriceChinese,
    allPriceChinese1,
    diffPriceChinese,
    documentType: kind.abbr,
    goodsList: sharedLines(first, wording.gift),
    goodsList1: sharedLines(second, wording.gift),
    orderNumber: asText(head.orderNumber),
    billDate: asText(head.outTime) || asText(head.createOrderDate).slice(0, 10),
    createName: asText(head.createName || head.createUserName),
    remark: asText(head.remark),
  }
}

const serverAt = (base: string) => knownServers().find((server) => server.base === base)

/** Whether the link leads to a web page that shows the bill. */
export const linkShowsBill = (base = BASE_URL) => Boolean(serverAt(base)?.showsBills)

/** The text to share, with a link to the bill if the web address of the server is known. */
export function linkText({ billType, billId }: PrintData, business: Business, server = BASE_URL): string {
  const origin = serverAt(server)?.origin
  const query = new URLSearchParams({ from: billOptions.get(billType)!.abbr, aid: getAccountBookId(), bid: billId })
  const link = origin ? `${origin}/share/tables.html?${query}` : ''
  return `${asText(business.companyName)}${billType}${link} 点击链接直接打开`
}
