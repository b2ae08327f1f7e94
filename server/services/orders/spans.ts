import { memoize } from '../../core/memo'
import type { Matcher } from './matching'
import { mask } from './names'
import { certainty, type Figure, type Gap, type Token } from './tokens'
import type { Varieties } from './varieties'
import { essenceOf, isChatter, isQuestion, requested } from './wording'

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

/**
 * What a reading gains by each thing that it explains, and loses by each that it strains or leaves over. The figures
 * were found by trying them on the orders of the tests.
 */
const nameWorth = { sure: 3.5, ambiguous: 1.9, otherSize: 1.5, variety: 0.6, unknown: 0.5, chatter: -0.8 }
const byCertainty = {
  skipped: [-0.6, -0.8, -1.2, -2, -2.5],
  quantity: [-1.3, 0.6, 0.7, 1.6, 2],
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

/** A part of the order that is one span, or one token that belongs to none. */
export interface Step {
  start: number
  end: number
  span?: Span
}

export function spanReader({ show, meaningOf, varieties }: Names): (tokens: Token[]) => Step[] {
  const essence = memoize((words) => show(essenceOf(words)))

  const textOf = (tokens: Token[]) =>
    tokens.map((token) => (token.kind === 'gap' && token.width !== 'and' ? ' ' : token.text)).join('')

  /** How much a name explains; nothing where it is none. */
  const worthOf = memoize((name): number | undefined => {
    if (!name || name.length > 60) return undefined
    if (varieties.isVariety(name)) return nameWorth.variety
    if (!/\p{L}|\d{7}|\d[-/+]\d/u.test(name) || isQuestion(name)) return undefined
    const { goods, isSure } = meaningOf(name)
    if (goods.length) return isSure ? nameWorth.sure : nameWorth.ambiguous
    if (meaningOf(varieties.stemOf(name)).goods.length) return nameWorth.otherSize
    if (isChatter(name)) return nameWorth.chatter
    const length = name.replace(/[^\p{Script=Han}]/gu, '').length
    return nameWorth.unknown - Math.max(0, length - 10) * 0.1
  })

  /** 5号工地送地漏 asks for 地漏, if the book has it. */
  function withoutRequest(name: string): string {
    const rest = requested(name)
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
    // What the book knows by this name needs no other proof, unless it holds a quantity or goes over two lines.
    const isDoubtful = tokens.some(
      (token, index) =>
        isLineEnd(token) ||
        (isQuantity(token) && token.certainty >= certainty.spoken && !tokens[index + 1]?.text.startsWith('的')),
    )
    return { worth: own + (own === nameWorth.sure && !isDoubtful ? sum(inside) / 10 : sum(inside)), names: [name] }
  }

  /** 锄头镰刀铁锹 are three goods that the book knows by these names. */
  function apart(words: string): string[] {
    const all = [...words].map(show)
    const areGoods = all.length > 1 && [...words].every((sign) => mask.test(sign) && meaningOf(show(sign)).goods.length)
    return areGoods && !meaningOf(all.join('')).goods.length ? all : [show(words)]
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
    const names = varieties.each(parts.flatMap((part) => apart(essenceOf(textOf(part)))).filter(Boolean))
    const worths = names.map((name) => worthOf(name))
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

  type Ending = [end: number, span: Span]

  /** 可乐3箱, also with a price behind it; `name` is all that stands before the quantity. */
  function* withQuantityBehind(tokens: Token[], end: number, name: Token[]): Generator<Ending> {
    const quantity = tokens[end - 1] as Figure
    const [parts, gap] = name.at(-1)?.kind === 'gap' ? [name.slice(0, -1), besideGap(name.at(-1))] : [name, 0]
    // 乳胶漆18升的 is more likely a size.
    const isSize = quantity.certainty <= certainty.measured && tokens[end]?.text.startsWith('的')
    const worth = byCertainty.quantity[quantity.certainty] + gap - (isSize ? 1 : 0)
    const sign = parts.at(-1)?.kind
    if (sign === 'each') {
      const several = namesIn(parts.slice(0, -1))
      if (several) yield [end, { ...several, quantity, worth: several.worth + several.names.length * worth }]
    } else if (name.some(({ kind }) => kind === 'respectively')) {
      const several = respectively([...name, quantity])
      if (several) yield [end, several]
    } else if (name.length < longestRow && parts.length) {
      const isChange = sign === 'change'
      const one =
        isChange && parts.length === 1 ? { names: [], worth: 2 } : nameIn(isChange ? parts.slice(0, -1) : parts)
      if (!one) return
      // Of two readings that explain as much, the one with the name in front is the usual one.
      const row: Span = { ...one, quantity, worth: one.worth + worth + 0.1, does: isChange ? 'change' : undefined }
      yield [end, row]
      const priced = priceAfter(tokens, end, quantity)
      if (priced) yield [priced.end, { ...row, price: priced.value, worth: row.worth + priced.worth }]
    }
  }

  /** 3箱可乐 */
  function withQuantityInFront([quantity, next, ...others]: Token[]): Span | undefined {
    if (!isQuantity(quantity) || !next) return undefined
    // 20米的铜线 is 20米 of it, but 20的弯头 is one of 20, and 20米的,铜线 tells what came before.
    if (next.text.startsWith('的') && (!quantity.unit || others[0]?.kind === 'gap')) return undefined
    const name = nameIn(next.kind === 'gap' ? others : [next, ...others])
    // 可乐,3箱 is common, 3箱,可乐 is not.
    const worth = byCertainty.quantity[quantity.certainty] + 2.5 * besideGap(next)
    return name && { ...name, quantity, worth: name.worth + worth }
  }

  /** 安全帽改成黄色的, or 改成黄色的 of what stands before. */
  function renaming(tokens: Token[]): Span | undefined {
    const sign = tokens.findIndex(({ kind }) => kind === 'change')
    if (sign < 0) return undefined
    const [from, to] = [nameIn(tokens.slice(0, sign)), nameIn(tokens.slice(sign + 1))]
    if (!to || (sign && !from)) return undefined
    return { names: [...(from?.names ?? []), ...to.names], does: 'rename', worth: (from?.worth ?? 0) + to.worth }
  }

  /** A goods of the book without a quantity. */
  function alone(tokens: Token[]): Span | undefined {
    const name = nameIn(tokens)
    if (!name || !meaningOf(name.names[0]).goods.length) return undefined
    return { ...name, worth: -0.2, isQuestion: isQuestion(textOf(tokens)) }
  }

  /** All that the tokens from one place on may be, with the place where it ends. */
  function* spansFrom(tokens: Token[], start: number): Generator<Ending> {
    const [first, second] = [tokens[start], tokens.at(start + 1)]
    if (first.kind === 'gap' || first.text.startsWith('的')) return
    if (first.kind === 'each' && isQuantity(second)) yield* listAfter(tokens, start + 2, second)
    let isList = false
    for (let end = start + 1; end <= Math.min(tokens.length, start + longestList); end++) {
      // A name may stand above its quantity, but does not itself go on in the next line.
      if (end > start + 2 && isLineEnd(tokens[end - 3])) return
      const last = tokens[end - 1]
      const isShort = end - start <= longestRow
      if (!isShort && isLineEnd(last)) return
      isList ||= isForSeveral.has(last.kind)
      if (last.kind === 'gap' || !(isShort || (isList && isQuantity(last)))) continue
      const name = tokens.slice(start, end - 1)
      if (isQuantity(last)) yield* withQuantityBehind(tokens, end, name)
      if (!isShort) continue
      const all = [...name, last]
      const cancelled = last.kind === 'cancel' && nameIn(name.at(-1)?.kind === 'gap' ? name.slice(0, -1) : name)
      if (cancelled) yield [end, { ...cancelled, does: 'cancel', worth: cancelled.worth + 1 }]
      for (const span of [withQuantityInFront(all), last.kind === 'words' && renaming(all), alone(all)])
        if (span) yield [end, span]
    }
  }

  /** In 可乐 3箱 45 and 可乐3箱45块 the second figure is the price. */
  function priceAfter(tokens: Token[], end: number, quantity: Figure) {
    const place = tokens[end]?.kind === 'gap' && (tokens[end] as Gap).width === 'blank' ? end + 1 : end
    const price = tokens[place]
    const isPrice = isQuantity(price) && (price.unit === '' || (price.unit === '块' && quantity.unit))
    // 角磨机一台125的 tells which one.
    if (!isPrice || tokens[place + 1]?.text.startsWith('的')) return undefined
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
