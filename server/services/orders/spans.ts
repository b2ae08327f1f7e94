import type { Matcher } from './matching'
import { mask } from './names'
import { type Figure, type Gap, type Token } from './tokens'
import type { Varieties } from './varieties'

/**
 * Parts an order into its rows. Names and quantities come in any order and with or without signs between them, so every
 * way to part the order into rows is weighed, and the one that leaves the least unexplained is taken.
 */

/** One row, or several that share a quantity, and what it costs or gains to read the tokens so. */
export interface Span {
  worth: number
  /** The texts of the names, and the quantity; a change or a cancellation may lack one of them. */
  names: string[]
  quantity?: Figure
  /** One for each name: 红黄分别10、20顶 */
  quantities?: Figure[]
  price?: number
  does?: 'change' | 'rename' | 'cancel'
  /** 生料带有货吗 orders nothing unless a quantity follows. */
  isQuestion?: boolean
}
interface Reading {
  worth: number
  start: number
  /** A colour or a size alone means something only after a name. */
  hasNames: boolean
  span?: Span
}

const polite =
  '老板娘?|.[总哥姐](?=[\\s给帮麻请我])|[你您]好|麻烦[你您]?|请?问一?下?|请|帮我们?|帮忙|给我们?|我们?|这边|这次|上次|那边|[今明后]天|[上下]午|' +
  '刚才|刚刚|之前|上面|说的|看看|有没有|一半|再|还有?|另外|然后|以及|顺便|先|想|需|那[个种款]?|这个|对了|就|也|是|都|配套的?|[和跟与、:]'
const verb = '(?:要|来|发货?|送货?|拿|订购?|买|进货?|补货?|加|带|下单|配)(?:过来|点|些|一下)?'
const opening = new RegExp(
  String.raw`^(?:[\s,]|(?:${polite})(?:${verb})*|要|(?:${verb})+(?=[\s:\d]|$|${mask.source}))+`,
)
const ending =
  /(?:[\s:、,x*×-]|数量|的?(?:给我|再|先|也|还|都)*(?:要|来|拿|加)个?$|(?<=.)到\p{Script=Han}+$|给我|过[来去]|也|那[种款个]|这[种款]|[吧啊呀哈了]|快?(?:没有?|用完|卖完)了?|谢谢[你您]?|多谢|辛苦了?|尽快|急用?)+$/u
/** Around a goods that the book knows by its whole name more can be told from it: 我这边工地要安全帽, 球泡不错. */
const beforeName = new RegExp(`^[^${mask.source.slice(1, -1)}]*(?:[要缺订买补送发拿来用]|款的?|说的)(?=${mask.source})`)
const afterName = new RegExp(
  `(?<=${mask.source}[^\\s,]{0,6})(?:各种|不错|不够|好用|快?没|挺|有货|什么|怎么|多少)[^\\d]*$`,
)
/** What people say beside an order; it is no goods unless the book has one of that name. */
export const chatter =
  /没有|多少|多谢|^好的|可以|在不|安排|发票|老地方|[付结记转]账?款?$|^缺|仓库|^送|^急|(?:[吗呢嘛货单到要送发拿来订用]|师傅|工地)$/

const asking = /行不行|便宜|怎么|多少|[吗呢]$/

const byCertainty = {
  skipped: [-0.6, -0.8, -1.2, -2, -2.5],
  quantity: [-1.3, 0.6, 1, 1.6, 2],
  size: [0, -0.2, -0.1, -1, -3],
  sizeInList: [0, 0, 0, -4, -6],
}
const gapInName: Record<Gap['width'], number> = { blank: -0.15, colon: -0.6, and: -1.5, comma: -3, line: -6 }
const gapBeside: Record<Gap['width'], number> = { blank: 0, colon: 0, and: -1.2, comma: -0.8, line: -1.2 }

const isForSeveral = new Set<Token['kind']>(['each', 'respectively'])
const longestRow = 12
const longestList = 80

const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0)

export interface Names {
  show(text: string): string
  meaningOf: Matcher<{ goodsName: string }>
  varieties: Varieties
}

/** The words without what people say around a name. */
export const essenceOf = (words: string) =>
  words
    .replace(beforeName, '')
    .replace(afterName, '')
    .replace(opening, '')
    .replace(ending, '')
    .replace(/^的/, '')
    .replace(/\s+/g, ' ')
    .trim()

/** A part of the order that is one span, or one token that belongs to none. */
export interface Step {
  start: number
  end: number
  span?: Span
}

export function spanReader({ show, meaningOf, varieties }: Names): (tokens: Token[]) => Step[] {
  const essence = (words: string) => show(essenceOf(words))

  const textOf = (tokens: Token[]) =>
    tokens.map((token) => (token.kind === 'gap' && token.width !== 'and' ? ' ' : token.text)).join('')

  /** How much a name explains; nothing where it is none. */
  function worthOf(name: string): number | undefined {
    if (!name || name.length > 60) return undefined
    if (varieties.isVariety(name)) return 0.6
    if (!/\p{L}|\d{7}/u.test(name) || asking.test(name)) return undefined
    const { goods, isSure } = meaningOf(name)
    if (goods.length) return isSure ? 3.5 : 1.9
    if (meaningOf(varieties.stemOf(name)).goods.length) return 1.5
    return chatter.test(name) ? -0.8 : 0.5 - Math.max(0, name.replace(/[^\p{Script=Han}]/gu, '').length - 10) * 0.1
  }

  /** 5号工地送地漏 asks for 地漏, if the book has it. */
  function withoutRequest(name: string): string {
    const [, rest] = /[送要发来买订拿补配](.+)$/.exec(name) ?? []
    return rest && !meaningOf(name).goods.length && meaningOf(rest).goods.length ? rest : name
  }

  /** Reads tokens as one name. */
  function nameIn(tokens: Token[]): Span | undefined {
    if (!tokens.some(({ kind }) => kind === 'words' || kind === 'figure')) return undefined
    if (tokens.some(({ kind }) => kind !== 'words' && kind !== 'figure' && kind !== 'gap')) return undefined
    const name = withoutRequest(essence(textOf(tokens)))
    const own = worthOf(name)
    if (own === undefined) return undefined
    const inside = tokens.map((token) => {
      if (token.kind === 'figure') return byCertainty.size[token.certainty]
      return token.kind === 'gap' ? gapInName[token.width] : 0
    })
    // What the book knows by this name needs no other proof.
    const isProven = own === 3.5 && !tokens.some((token) => token.kind === 'gap' && token.width === 'line')
    return { worth: own + (isProven ? sum(inside) / 10 : sum(inside)), names: [name] }
  }

  /** Reads what stands before 各 as several names. */
  function namesIn(tokens: Token[]): Span | undefined {
    if (!tokens.length || tokens.some(({ kind }) => !['words', 'figure', 'gap'].includes(kind))) return undefined
    if (tokens.some((token) => token.kind === 'gap' && token.width === 'line')) return undefined
    const parts: Token[][] = [[]]
    for (const [index, token] of tokens.entries()) {
      const isEnd =
        token.kind === 'gap' && (token.width !== 'blank' || isOwnName(tokens.slice(index + 1), parts.at(-1)!))
      if (isEnd) parts.push([])
      else parts.at(-1)!.push(token)
    }
    const names = varieties.each(parts.map((part) => essence(textOf(part))).filter(Boolean))
    const worths = names.map(worthOf)
    if (!names.length || worths.includes(undefined)) return undefined
    const sizes = tokens.map((token) => (token.kind === 'figure' ? byCertainty.sizeInList[token.certainty] : 0))
    return { worth: sum(worths as number[]) + sum(sizes), names }
  }

  /** Whether after a blank another name begins: in PPR三通 20 25 the second figure does. */
  function isOwnName([next]: Token[], before: Token[]): boolean {
    if (!before.length || !next) return false
    const name = essence(textOf(before))
    return varieties.repeats(name, next.text) && !meaningOf(`${name} ${next.text}`).goods.length
  }

  const isLineEnd = (token: Token) => token.kind === 'gap' && token.width === 'line'
  const besideGap = (token?: Token) => (token?.kind === 'gap' ? gapBeside[token.width] : 0)
  const isQuantity = (token?: Token): token is Figure => token?.kind === 'figure'

  /** 各10卷:黑胶布、红胶布 */
  function* listAfter(tokens: Token[], start: number, quantity: Figure): Generator<[end: number, span: Span]> {
    const from = tokens[start]?.kind === 'gap' ? start + 1 : start
    for (let end = from + 1; end <= Math.min(tokens.length, from + longestList); end++) {
      const several = namesIn(tokens.slice(from, end))
      if (!several) return
      const worth = several.names.length * byCertainty.quantity[quantity.certainty]
      if (tokens[end - 1].kind !== 'gap') yield [end, { ...several, quantity, worth: several.worth + worth }]
    }
  }

  /** 安全帽红黄分别10、20顶 */
  function respectively(tokens: Token[]): Span | undefined {
    const sign = tokens.findIndex(({ kind }) => kind === 'respectively')
    const several = namesIn(tokens.slice(0, sign))
    const after = tokens.slice(sign + 1).filter(({ kind }) => kind !== 'gap')
    const quantities = after.filter(isQuantity)
    if (several?.names.length !== quantities.length || after.length > quantities.length) return undefined
    const { unit } = quantities.at(-1)!
    const inUnit = quantities.map((quantity) => ({ ...quantity, unit: quantity.unit || unit }))
    return { ...several, quantities: inUnit, worth: several.worth + 2 * quantities.length }
  }

  /** All that the tokens from one place on may be, with the place where it ends. */
  function* spansFrom(tokens: Token[], start: number): Generator<[end: number, span: Span]> {
    const first = tokens[start]
    if (first.kind === 'gap') return
    const shared = tokens[start + 1]
    if (first.kind === 'each' && isQuantity(shared)) yield* listAfter(tokens, start + 2, shared)
    for (let end = start + 1; end <= Math.min(tokens.length, start + longestList); end++) {
      const last = tokens[end - 1]
      // A name may stand above its quantity, but does not itself go on in the next line.
      if (end > start + 2 && isLineEnd(tokens[end - 3])) return
      const isShort = end - start <= longestRow
      if (!isShort) {
        if (isLineEnd(last)) return
        const isList = isQuantity(last) && tokens.slice(start, end - 1).some(({ kind }) => isForSeveral.has(kind))
        if (!isList) continue
      }
      const within = tokens.slice(start, end - 1)
      const gap = besideGap(within.at(-1))
      const parts = within.at(-1)?.kind === 'gap' ? within.slice(0, -1) : within

      if (isQuantity(last)) {
        const worth = byCertainty.quantity[last.certainty] + gap
        const sign = parts.at(-1)
        if (sign?.kind === 'each') {
          const several = namesIn(parts.slice(0, -1))
          if (several) yield [end, { ...several, quantity: last, worth: several.worth + several.names.length * worth }]
        } else if (within.some(({ kind }) => kind === 'respectively')) {
          const several = respectively(tokens.slice(start, end))
          if (several) yield [end, several]
        } else if (sign?.kind === 'change' && isShort) {
          const changed = parts.length > 1 ? nameIn(parts.slice(0, -1)) : { names: [], worth: 2 }
          if (changed) yield [end, { ...changed, quantity: last, does: 'change', worth: changed.worth + worth }]
        } else if (isShort && parts.length) {
          const one = nameIn(parts)
          if (one) {
            const row = { ...one, quantity: last, worth: one.worth + worth + 0.1 }
            yield [end, row]
            const priced = priceAfter(tokens, end, last)
            if (priced) yield [priced.end, { ...row, price: priced.value, worth: row.worth + priced.worth }]
          }
        }
      }
      const changing = isShort && last.kind === 'words' ? within.findIndex(({ kind }) => kind === 'change') : -1
      if (changing >= 0) {
        const [from, to] = [nameIn(within.slice(0, changing)), nameIn([...within.slice(changing + 1), last])]
        if (to && (from || !changing))
          yield [
            end,
            { names: [...(from?.names ?? []), ...to.names], does: 'rename', worth: (from?.worth ?? 0) + to.worth },
          ]
      }
      if (last.kind === 'cancel' && isShort) {
        const cancelled = nameIn(parts)
        if (cancelled) yield [end, { ...cancelled, does: 'cancel', worth: cancelled.worth + 1 }]
      }
      if (isShort && last.kind !== 'gap') {
        if (isQuantity(first) && end > start + 1) {
          const [next, ...others] = tokens.slice(start + 1, end)
          const name = nameIn(next.kind === 'gap' ? others : [next, ...others])
          // 可乐,3箱 is common, 3箱,可乐 is not.
          const worth = byCertainty.quantity[first.certainty] + 2.5 * besideGap(next)
          if (name) yield [end, { ...name, quantity: first, worth: name.worth + worth }]
        }
        const alone = nameIn(tokens.slice(start, end))
        if (alone && meaningOf(alone.names[0]).goods.length)
          yield [end, { ...alone, worth: -0.2, isQuestion: asking.test(textOf(tokens.slice(start, end))) }]
      }
    }
  }

  /** In 可乐 3箱 45 and 可乐3箱45块 the second figure is the price. */
  function priceAfter(tokens: Token[], end: number, quantity: Figure) {
    const place = tokens[end]?.kind === 'gap' && (tokens[end] as Gap).width === 'blank' ? end + 1 : end
    const price = tokens[place]
    const isPrice = isQuantity(price) && (price.unit === '' || (price.unit === '块' && quantity.unit))
    if (!isPrice) return undefined
    // An amount after it proves that it is the price.
    const amount = tokens[place + 2]
    const isProven = isQuantity(amount) && Math.abs(amount.value - quantity.value * price.value) < 0.01
    return { end: isProven ? place + 3 : place + 1, value: price.value, worth: isProven ? 2 : 0.3 }
  }

  function costOfSkipping(token: Token): number {
    if (isQuantity(token)) return byCertainty.skipped[token.certainty]
    if (token.kind !== 'words') return isForSeveral.has(token.kind) ? -1 : 0
    const isTelling = mask.test(token.text) || varieties.isVariety(essence(token.text))
    return isTelling ? -2 : -0.4
  }

  /** For each place of the order it is kept how the text up to there is best read. */
  return (tokens) => {
    const best: Reading[] = [{ worth: 0, start: -1, hasNames: false }]
    const offer = (end: number, reading: Reading) => {
      if (!best[end] || reading.worth > best[end].worth) best[end] = reading
    }
    tokens.forEach((token, start) => {
      const { worth, hasNames } = best[start]
      const cost = costOfSkipping(token)
      offer(start + 1, { worth: worth + cost, start, hasNames })
      for (const [end, span] of spansFrom(tokens, start)) {
        const isOrphan = !hasNames && span.names.length > 0 && varieties.isVariety(span.names[0])
        offer(end, { worth: worth + span.worth - (isOrphan ? 1.5 : 0), start, span, hasNames: true })
      }
    })
    const steps: Step[] = []
    for (let end = tokens.length; end > 0; end = best[end].start) steps.unshift({ ...best[end], end })
    return steps
  }
}
