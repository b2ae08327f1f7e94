/** Builds HTML. Every text is escaped, except in `Markup`. */

export class Markup {
  constructor(readonly html: string) {}
}

export type Content = Markup | Content[] | string | number | false | null | undefined

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' }
const escaped = (text: string) => text.replace(/[&<>"]/g, (mark) => entities[mark])

function render(content: Content): string {
  if (content instanceof Markup) return content.html
  if (Array.isArray(content)) return content.map(render).join('')
  return content === false ? '' : escaped(String(content ?? ''))
}

export type Attributes = Record<string, string | number | false | undefined>

/** Leaves out attributes without a value. */
export function tag(name: string, attributes: Attributes, ...content: Content[]): Markup {
  const present = Object.entries(attributes).filter(([, value]) => value)
  const start = `<${name}${present.map(([key, value]) => ` ${key}="${render(value)}"`).join('')}>`
  return new Markup(['img', 'br', 'meta'].includes(name) ? start : `${start}${render(content)}</${name}>`)
}

export const box = (className: string, ...content: Content[]) => tag('div', { class: className }, content)

/** The CSS for a length in pixels, or '' if it is not a number. */
export function px(property: string, length: unknown): string {
  const pixels = length === '' ? NaN : Number(length ?? NaN)
  return Number.isFinite(pixels) ? `${property}:${pixels}px;` : ''
}
