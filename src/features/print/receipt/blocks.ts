import { getTime } from '@/common/utils/dateFormatter'
import type { Fields } from '@rules/print/cloudTemplate'
import { asText } from '../figures'
import { selectedOf, type Template, type Title } from '../template/template'
import { centred, inFont, rule, styled, text, when, type Row } from './rows'

/** The blocks above and below the lines of a bill, which receipts and their previews put together. */

const textLines = (content: string) => content.split(/\r?\n|<br \/>/).map((line) => text(line))

export const title = (style: Title) => when(style.content, ...inFont(style, centred(...textLines(style.content))))

export const wideSpacing = { spacing: 100 }

export const opening = ([, { titleStyle, subTitleStyle }]: Template) =>
  styled(wideSpacing, [...title(titleStyle), ...title(subTitleStyle), rule])

export const logo = ([, { logo }]: Template) => when(logo.url, { kind: 'logo', url: logo.url })

export const inHeadFont = (template: Template, rows: Row[]) => inFont(template[1].tableHead, rows)

/** On paper, zero counts as nothing. */
export const orElse = (value: unknown, empty = '') => String(value || empty)

/** A line that a receipt prints in its own order and from its own fields, if the template has ticked it. */
export interface Fact {
  name: string
  /** The first that is not empty is printed. */
  fields: string[]
  empty?: string
}

export const fact = (name: string, ...fields: string[]): Fact => ({ name, fields })
export const amount = (name: string, field: string): Fact => ({ name, fields: [field], empty: '0' })

/** Short labels are spread, so that they line up with those of four characters. */
export const spread = (name: string) => (name.length < 4 ? [...name].join(' '.repeat(4 - name.length)) : name)

const factValue = ({ fields, empty }: Omit<Fact, 'name'>, head: Fields) =>
  orElse(fields.map((field) => head[field]).find(Boolean), empty)

export function factsByName(facts: Fact[], head: Fields, template: Template): Row[] {
  const names = [...selectedOf(template[2]), ...selectedOf(template[5])].map(({ name }) => name)
  return facts.filter(({ name }) => names.includes(name)).map((f) => text(`${spread(f.name)}：${factValue(f, head)}`))
}

/** A preview shows every ticked entry, in the template's order and from the field that the entry names. */
export const tickedEntries = (section: Template[2], head: Fields, colon = '： ') =>
  selectedOf(section).map(({ name, props }) => text(name + colon + asText(head[props])))

/** The template's own remark, where it has one. */
export const remark = ({ 7: { remark = '' } }: Template) => when(remark, ...textLines(remark), rule)
export const tickedRemark = (template: Template) => when(template[7].showRemark, ...remark(template))

/** A ticked remark leaves a line even when it is empty. */
export const remarkOrBlank = (template: Template) =>
  when(template[7].showRemark, ...(template[7].remark ? remark(template) : [text('')]))

export const printTime = (template: Template) => when(template[7].showTime, ...centred(text(getTime())))
export const greeting = (template: Template, feed?: number) => centred(text(template[7].bottomGreeting ?? '', feed))

export const codes = ({ 8: { qrList = [] } }: Template, most = qrList.length) =>
  qrList
    .slice(0, most)
    .flatMap(({ selected, url, title }) => when(selected, { kind: 'code', url, title, centred: true }))

export const closing = (template: Template) => [...printTime(template), ...greeting(template), ...codes(template)]

/** The end of a bill of trade or production: no room for an empty greeting, and two codes at most. */
export const tradeClosing = (template: Template) => [
  rule,
  ...remarkOrBlank(template),
  ...printTime(template),
  ...when(template[7].bottomGreeting, ...greeting(template, 100)),
  ...codes(template, 2),
]

export const billNumber = fact('单据编号', 'orderNumber')
export const billDate = fact('单据日期', 'outTime', 'createOrderDate')
export const handler = fact('经手人', 'sysUserId_dictText')
export const notes = [fact('备注', 'remark'), fact('附记', 'postscript')]
export const accounts = ['收款账户', '付款账户', '退款账户'].map((name) => fact(name, 'bankName'))
export const dues = ['应收金额', '应退金额', '换货差额'].map((name) => amount(name, 'receivablePrice'))
