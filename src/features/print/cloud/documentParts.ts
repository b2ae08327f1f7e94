import { creditLine } from '@rules/maker'
import { wholeParts } from '@rules/print/cutting'
import type { CloudColumn, CloudFields, CloudFont, CloudTemplate, CloudTitle, Fields } from '@rules/print/cloudTemplate'
import { asText } from '../figures'
import { box, Markup, px, tag, type Attributes, type Content } from './markup'

/** The common parts of the three HTML documents for cloud printers, such as page style, titles, fields and tables. */

/** Whether the paper is a third of a sheet. */
export const isCompact = ([, { typeValue }]: CloudTemplate) => ['s3', '三等分', '针式打印三联'].includes(typeValue)

export const border = '1px solid #000'
export const weight = (bold: unknown) => `font-weight:${bold ? 600 : 400};`

/** The CSS for a font. Its size may end in one character for the unit, which is ignored. */
export const font = ({ size, bold }: CloudFont) => px('font-size', asText(size).replace(/\D$/, '')) + weight(bold)
const titleFont = (style: CloudTitle) => `${font(style)}text-decoration:${style.underline ? 'underline' : 'none'};`

function pageStyle(record: CloudTemplate): string {
  const [, { typeValue, padding }, { titleStyle, subTitleStyle }] = record
  const margins = (['top', 'bottom', 'left', 'right'] as const).map((side) => px(`padding-${side}`, padding[side]))
  const compact = isCompact(record)
  return `
body{margin:0;padding:0;background:#fff;color:#000;font-family:"Microsoft YaHei",sans-serif}
img{display:block;width:100%;height:100%}
table{width:100%;border-collapse:collapse}
td,.item{white-space:pre-line}
.whole{display:inline-block}
.pre_view{position:relative;display:flex;flex-direction:column;align-items:center;background:#fff;
width:${['h1', 'h2', 'A4'].includes(typeValue) ? 1123 : 794}px;${margins.join('')}}
.logo{position:absolute;z-index:1;
${compact ? 'top:15px;left:35px;width:90px;height:30px' : 'top:35px;left:67px;width:120px;height:40px'}}
.title-container{margin-top:${compact ? 10 : 20}px;text-align:center}
.title{${titleFont(titleStyle)}}
.subtitle{${titleFont(subTitleStyle)}}
.codes{display:flex;width:100%;justify-content:flex-end;align-items:flex-end}
.code{display:flex;align-items:center}
.code-title{margin:0 5px;font-size:10px}
.code-picture{width:60px;height:60px}
.technical-support{align-self:flex-start;font-size:10px}`
}

const picture = (className: string, src: string) => box(className, tag('img', { src }))

export const logo = ({ 2: { logo } }: CloudTemplate) => Boolean(logo.selected) && picture('logo', logo.url)

export const titles = ({ 2: style }: CloudTemplate) => [
  box('title', style.titleStyle.content),
  box('subtitle', style.subTitleStyle.content),
]

/** Both titles side by side on compact paper, else one below the other. */
export const titleRow = (record: CloudTemplate) => box('title-container', box('titles', titles(record)))
export const titleRowStyle = (record: CloudTemplate) =>
  `.titles{display:flex;align-items:center;justify-content:center;
${isCompact(record) ? 'margin-top:10px' : 'margin-top:20px;flex-direction:column'}}`

export const codes = ({ 7: { qrList } }: CloudTemplate) =>
  box(
    'codes',
    qrList
      .filter(({ selected }) => selected)
      .map(({ title, url }) => box('code', box('code-title', title), picture('code-picture', url))),
  )

/** A field with its label, if the template has selected it. The default label is the name in the template. */
export function item(
  { columnData, otherData }: CloudFields,
  field: string,
  label?: string,
  value = otherData?.[field],
) {
  const entry = Array.isArray(columnData) ? undefined : columnData[field]
  return Boolean(entry?.selected) && box(`item ${field}`, label ?? entry?.name, '：', asText(value))
}

/** A field for the head or foot of a document. */
export type Item = [field: string, label?: string]
export const items = (section: CloudFields, wanted: Item[]) => wanted.map((one) => item(section, ...one))

export const visibleColumns = (columns: CloudColumn[] = []) => columns.filter(({ morenState }) => morenState)
export const widthOf = ({ width }: CloudColumn) => px('width', Math.ceil(Number(width ?? NaN)))

const whole = (content: Content) => tag('span', { class: 'whole' }, content)
const goodsText = (text: string) =>
  wholeParts(text).map((colour) => (colour[0] === ' ' ? ' ' : whole(colour.map(whole))))

/** A table cell, which stays empty for 0. */
export function cell(row: Fields, { props }: CloudColumn, attributes: Attributes = {}) {
  const text = asText(row[props] || '')
  return tag('td', attributes, props === 'norms' ? goodsText(text) : text)
}

export const lineRows = (columns: CloudColumn[], rows: Fields[]) =>
  rows.map((row) => tag('tr', {}, ...columns.map((column) => cell(row, column))))

export function table(className: string, columns: CloudColumn[], ...rows: Content[]): Markup {
  const heads = columns.map((column) => tag('th', { style: widthOf(column) }, column.morenName))
  return tag('table', { class: className }, tag('thead', {}, tag('tr', {}, heads)), tag('tbody', {}, rows))
}

interface DocumentKind {
  title: string
  style: (record: CloudTemplate) => string
  blocks: (record: CloudTemplate) => Content[]
}

/** Creates the function that turns a filled template into an HTML page with all its styles. */
export const cloudDocument =
  ({ title, style, blocks }: DocumentKind) =>
  (record?: CloudTemplate | []): string => {
    if (!record?.length) return ''
    const sheet = tag('style', {}, new Markup(pageStyle(record) + style(record)))
    const head = tag('head', {}, tag('meta', { charset: 'UTF-8' }), tag('title', {}, title), sheet)
    const body = tag('body', {}, box('pre_view', blocks(record), box('technical-support', creditLine)))
    return `<!DOCTYPE html>${tag('html', {}, head, body).html}`
  }
