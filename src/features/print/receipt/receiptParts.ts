import { getTime } from '@/common/utils/dateFormatter'
import type { Fields } from '@rules/print/cloudTemplate'
import { asText } from '../figures'
import { selectedOf, type Template, type Title } from '../template/template'
import { centred, inFont, divider, styled, text, when, type Row } from './rows'

/** The parts of a receipt above and below the goods table, from which each type of bill and its preview are built. */

const textLines = (content: string) => content.split(/\r?\n|<br \/>/).map((line) => text(line))

export const title = (style: Title) => when(style.content, ...inFont(style, centred(...textLines(style.content))))

export const wideSpacing = { spacing: 100 }

export const receiptStart = ([, { titleStyle, subTitleStyle }]: Template) =>
  styled(wideSpacing, [...title(titleStyle), ...title(subTitleStyle), divider])

export const logo = ([, { logo }]: Template) => when(logo.url, { kind: 'logo', url: logo.url })

export const inHeadFont = (template: Template, rows: Row[]) => inFont(template[1].tableHead, rows)

/** The value as text, or `empty` if there is none. Receipts treat 0 as no value. */
export const textOr = (value: unknown, empty = '') => String(value || empty)

/** A labelled line such as `经手人：…`. It is printed if the template has selected an entry with this name. */
export interface LabelledLine {
  name: string
  /** The value comes from the first of these fields that is not empty. */
  fields: string[]
  /** The text for a missing value. */
  empty?: string
}

export const labelledLine = (name: string, ...fields: string[]): LabelledLine => ({ name, fields })
export const amountLine = (name: string, field: string): LabelledLine => ({ name, fields: [field], empty: '0' })

/** Puts spaces into short labels, so that they are about as wide as those of four characters. */
export const spread = (name: string) => (name.length < 4 ? [...name].join(' '.repeat(4 - name.length)) : name)

const valueOf = ({ fields, empty }: Omit<LabelledLine, 'name'>, head: Fields) =>
  textOr(fields.map((field) => head[field]).find(Boolean), empty)

/** Those of the labelled lines that the template has selected. */
export function selectedLines(lines: LabelledLine[], head: Fields, template: Template): Row[] {
  const names = [...selectedOf(template[2]), ...selectedOf(template[5])].map(({ name }) => name)
  const selected = lines.filter(({ name }) => names.includes(name))
  return selected.map((line) => text(`${spread(line.name)}：${valueOf(line, head)}`))
}

/** A labelled line for each selected entry, in the order of the template. Previews show a bill in this way. */
export const selectedEntryLines = (section: Template[2], head: Fields, colon = '： ') =>
  selectedOf(section).map(({ name, props }) => {
    // Templates name the time of entry as the date of a bill, but the bill can be of another day.
    const value = props === 'createOrderDate' ? valueOf(billDate, head) : asText(head[props])
    return text(name + colon + value)
  })

/** The remark in the template, not that of the bill. */
export const remark = ({ 7: { remark = '' } }: Template) => when(remark, ...textLines(remark), divider)
export const selectedRemark = (template: Template) => when(template[7].showRemark, ...remark(template))

/** The remark if the template has selected it. An empty one leaves a blank line. */
export const remarkOrBlank = (template: Template) =>
  when(template[7].showRemark, ...(template[7].remark ? remark(template) : [text('')]))

export const printTime = (template: Template) => when(template[7].showTime, ...centred(text(getTime())))
export const greeting = (template: Template, feed?: number) => centred(text(template[7].bottomGreeting ?? '', feed))

export const codes = ({ 8: { qrList = [] } }: Template, maxCount = qrList.length) =>
  qrList
    .slice(0, maxCount)
    .flatMap(({ selected, url, title }) => when(selected, { kind: 'code', url, title, centred: true }))

export const receiptEnd = (template: Template) => [...printTime(template), ...greeting(template), ...codes(template)]

/** The end of a sales, purchase or production receipt: no line for an empty greeting, and at most two QR codes. */
export const tradeReceiptEnd = (template: Template) => [
  divider,
  ...remarkOrBlank(template),
  ...printTime(template),
  ...when(template[7].bottomGreeting, ...greeting(template, 100)),
  ...codes(template, 2),
]

export const billNumber = labelledLine('单据编号', 'orderNumber')
export const billDate = labelledLine('单据日期', 'outTime', 'createOrderDate')
export const handler = labelledLine('经手人', 'sysUserId_dictText')
export const notes = [labelledLine('备注', 'remark'), labelledLine('附记', 'postscript')]
export const accounts = ['收款账户', '付款账户', '退款账户'].map((name) => labelledLine(name, 'bankName'))
export const dues = ['应收金额', '应退金额', '换货差额'].map((name) => amountLine(name, 'receivablePrice'))
