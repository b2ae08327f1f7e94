/** HTML in which every text is escaped, unless it was built here. */

export class Markup {
  constructor(readonly html: string) {}
}

export type Content = Markup | Content[] | string | number | false | null | undefined

const references: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escaped = (text: string) => text.replace(/[&<>"]/g, (mark) => references[mark])

function written(content: Content): string {
  if (content instanceof Markup) return content.html
  if (Array.isArray(content)) return content.map(written).join('')
  return content === false ? '' : escaped(String(content ?? ''))
}

export type Attributes = Record<string, string | number | false | undefined>

/** An attribute without a value is left out. */
export function tag(name: string, attributes: Attributes, ...content: Content[]): Markup {
  const given = Object.entries(attributes).filter(([, value]) => value)
  const start = `<${name}${given.map(([key, value]) => ` ${key}="${written(value)}"`).join('')}>`
  return new Markup(['img', 'br', 'meta'].includes(name) ? start : `${start}${written(content)}</${name}>`)
}

export const box = (className: string, ...content: Content[]) => tag('div', { class: className }, content)

/** A rule of style for a length in pixels; none for what is no number. */
export function px(property: string, length: unknown): string {
  const pixels = length === '' ? NaN : Number(length ?? NaN)
  return Number.isFinite(pixels) ? `${property}:${pixels}px;` : ''
}
