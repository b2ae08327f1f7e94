import { memoize } from '../../core/memo'
import type { Matcher, NamedGoods } from './matching'
import { noPlaceholder, placeholder } from './nameMasking'
import { certainty, type Figure, type Gap, type Token } from './tokens'
import type { Varieties } from './varieties'
import { withoutFiller, isChatter, isQuestion, afterRequest } from './fillerWords'

/**
 * Decides which tokens of an order are the name and which the quantity of a row. Names and quantities may come in any
 * order, with or without separators. So every way to divide the tokens into rows gets a score, and the best one is
 * taken. This is dynamic programming: the best reading up to a position is built from the best ones up to earlier
 * positions.
 */

/** Consecutive tokens, read as one row, or as several rows that share a quantity. */
export interface Span {
  score: number
  /** Empty in a change that names no goods, as in 改成30卷. */
  names: string[]
  quantity?: Figure
  /** A quantity for each name, as in 红黄分别10、20顶. */
  quantities?: Figure[]
  /** It may be that of the whole row, unless the amount follows it, too. */
  price?: { value: number; mayBeTotal: boolean }
  /** Whether each name has the quantity, as before 各. */
  isForEach?: boolean
  /** Whether the quantities are whole packages and single pieces of one goods, as in 墙砖5箱3片. */
  isMixed?: boolean
  /** What to do with an earlier row: change its quantity, change its name, or remove it. By default, a row is added. */
  action?: 'change' | 'rename' | 'cancel'
  /** A question such as 生料带有货吗 becomes a row only if a quantity follows. */
  isQuestion?: boolean
}
/** The best way to read the tokens up to a position. */
interface BestReading {
  score: number
  /** Where its last span or skipped token starts. */
  start: number
  /** Whether there has been a name. Only after one does a colour or a size alone make sense. */
  hasNames: boolean
  span?: Span
}

/**
 * The scores. A reading gains for what it explains, and loses for what is unlikely or left over. The values were tuned
 * with the orders in the tests.
 */
const nameScores = { sure: 3.5, ambiguous: 1.9, otherSize: 1.5, variety: 0.6, unknown: 0.5, chatter: -0.8 }
/** The scores of a number by its `certainty`, when it is skipped, a quantity, or a size in a name. */
const figureScores = {
  skipped: [-0.6, -0.8, -1.2, -2, -2.5],
  quantity: [-1.3, 0.6, 0.7, 1.6, 2],
  size: [0, -0.2, -0.1, -1, -3],
  sizeInList: [0, 0, 0, -4, -6],
}
const gapInNameScores: Record<Gap['separator'], number> = { blank: -0.15, colon: -0.6, and: -1.5, comma: -3, line: -6 }
const gapBesideNameScores: Record<Gap['separator'], number> = { blank: 0, colon: 0, and: -1.2, comma: -0.8, line: -1.2 }

const kindsForSeveralNames = new Set<Token['kind']>(['each', 'respectively'])
/** Matches names of goods without further words. */
const onlyNames = new RegExp(`^${placeholder.source}+$`)
/** Matches texts with words between names, as 可乐照旧雪碧. */
const separateNames = new RegExp(`${placeholder.source}${noPlaceholder}+${placeholder.source}`)
const mostTokensOfRow = 12
const mostTokensOfList = 80

const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0)

/** What is needed to recognise names. */
export interface NameLookup {
  /** Replaces placeholders by the names of the goods. */
  unmask(text: string): string
  matchOf: Matcher<NamedGoods>
  varieties: Varieties
  /** Whether a goods of the book begins with this word, as 伊利酸奶 with 伊利. */
  beginsGoods(word: string): boolean
  /** The usual prices for one such unit of the goods that a name surely means. */
  usualPrices(name: string, unit: string): number[]
  /** How many basic units of the goods that a name surely means are in one such unit, if the goods has it. */
  scaleOf(name: string, unit: string): number | undefined
}

/** A part of the order: either a span, or a single token that belongs to none and was skipped. */
export interface Segment {
  start: number
  end: number
  span?: Span
}

/** Returns a function that divides tokens into segments. */
export function spanFinder({
  unmask,
  matchOf,
  varieties,
  beginsGoods,
  scaleOf,
}: Omit<NameLookup, 'usualPrices'>): (tokens: Token[]) => Segment[] {
  const plainName = memoize((words) => unmask(withoutFiller(words)))

  const textOf = (tokens: Token[]) =>
    tokens.map((token) => (token.kind === 'gap' && token.separator !== 'and' ? ' ' : token.text)).join('')

  /** The score of a text as a name; undefined if it cannot be one. */
  const scoreOfName = memoize((name): number | undefined => {
    if (!name || name.length > 60) return undefined
    if (varieties.isVariety(name)) return nameScores.variety
    if (!/\p{L}|\d{7}|\d[-/+]\d/u.test(name) || isQuestion(name)) return undefined
    const { goods, isSure } = matchOf(name)
    if (goods.length) return isSure ? nameScores.sure : nameScores.ambiguous
    if (matchOf(varieties.stemOf(name)).goods.length) return nameScores.otherSize
    if (isChatter(name)) return nameScores.chatter
    const length = name.replace(/[^\p{Script=Han}]/gu, '').length
    return nameScores.unknown - Math.max(0, length - 10) * 0.1
  })

  /** Reduces 5号工地送地漏 to 地漏, if the book has that goods. */
  function withoutRequest(name: string): string {
    const rest = afterRequest(name)
    return rest && !matchOf(name).goods.length && matchOf(rest).goods.length ? rest : name
  }

  /** Whether a name is only a number with its unit. In 雪花3箱5瓶 the 3箱 does not mean a goods such as 周转箱. */
  const isOnlyQuantity = ([first, ...others]: Token[], name: string) =>
    isFigure(first) &&
    first.unit !== '' &&
    !others.length &&
    first.certainty > certainty.measured &&
    !varieties.isVariety(name) &&
    !matchOf(name).goods.some(({ goodsName }) => goodsName.includes(name))

  /** Reads tokens as one name. */
  function readName(tokens: Token[]): Span | undefined {
    if (!tokens.some(({ kind }) => kind === 'words' || kind === 'figure')) return undefined
    if (tokens.some(({ kind }) => kind !== 'words' && kind !== 'figure' && kind !== 'gap')) return undefined
    const name = withoutRequest(plainName(textOf(tokens)))
    const baseScore = scoreOfName(name)
    if (baseScore === undefined || isOnlyQuantity(tokens, name)) return undefined
    const scoresInside = tokens.map((token) => {
      if (token.kind === 'figure') return figureScores.size[token.certainty]
      return token.kind === 'gap' ? gapInNameScores[token.separator] : 0
    })
    // For a goods of the book, numbers and gaps in the name hardly count, unless there is a quantity or a line end in
    // it.
    const isDoubtful = tokens.some(
      (token, index) =>
        isLineEnd(token) ||
        (isFigure(token) && token.certainty >= certainty.spoken && !tokens[index + 1]?.text.startsWith('的')),
    )
    return {
      score: baseScore + (baseScore === nameScores.sure && !isDoubtful ? sum(scoresInside) / 10 : sum(scoresInside)),
      names: [name],
    }
  }

  /** Splits names of goods that follow each other without a separator, as in 锄头镰刀铁锹. */
  function splitGoodsNames(words: string): string[] {
    const all = [...words].map(unmask)
    const areAllGoods =
      all.length > 1 &&
      [...words].every((character) => placeholder.test(character) && matchOf(unmask(character)).goods.length)
    return areAllGoods && !matchOf(all.join('')).goods.length ? all : [unmask(words)]
  }

  /** Reads tokens as several names, as before 各. */
  function readNames(tokens: Token[]): Span | undefined {
    if (!tokens.length || tokens.some(({ kind }) => !['words', 'figure', 'gap'].includes(kind))) return undefined
    if (tokens.some((token) => token.kind === 'gap' && token.separator === 'line')) return undefined
    const parts: Token[][] = [[]]
    for (const [index, token] of tokens.entries()) {
      const isSeparator =
        token.kind === 'gap' && (token.separator !== 'blank' || startsNewName(tokens.slice(index + 1), parts.at(-1)!))
      if (isSeparator) parts.push([])
      else parts.at(-1)!.push(token)
    }
    // In 手套有货吗,麻绳、铁丝各5卷 the quantity is not that of 手套.
    if (parts.some((part) => isQuestion(textOf(part)))) return undefined
    const names = varieties.expand(
      parts.flatMap((part) => splitGoodsNames(withoutFiller(textOf(part)))).filter(Boolean),
    )
    const scores = names.map((name) => scoreOfName(name))
    if (!names.length || scores.includes(undefined)) return undefined
    const sizes = tokens.map((token, index) =>
      token.kind === 'figure' ? figureScores.sizeInList[token.certainty] - doubtOfSize(token, tokens.slice(index)) : 0,
    )
    // In 6斤苦瓜,冬瓜、小葱各1盒 the comma ends a row of its own.
    const isMixed = ['comma', 'and'].every((separator) =>
      tokens.some((token) => token.kind === 'gap' && token.separator === separator),
    )
    const isSentenceEnd = ({ kind, text }: Token) => kind === 'gap' && /[;。]/.test(text)
    const doubt = isMixed ? (tokens.some(isSentenceEnd) ? 4 : 1) : 0
    return { score: sum(scores as number[]) + sum(sizes) - doubt, names }
  }

  /** In 再加6斤苦瓜,冬瓜、小葱各1盒 the weight before the comma is a quantity rather than a size. */
  const doubtOfSize = ({ unit, certainty: level }: Figure, [, ...after]: Token[]) =>
    level === certainty.measured && /[斤两]$/.test(unit) && after.some(isClauseEnd) ? 8 : 0

  /** Whether a new name begins after a space: in PPR三通 20 25, it does at the second number. */
  function startsNewName([next]: Token[], before: Token[]): boolean {
    if (!before.length || !next) return false
    const name = plainName(textOf(before))
    const areNames =
      [next, ...before].filter(({ text }) => placeholder.test(text)).length > 1 && placeholder.test(next.text)
    const areBothSure = () => [name, next.text].every((each) => matchOf(unmask(each)).isSure)
    return (
      (areNames || varieties.hasSameKind(name, next.text) || areBothSure()) &&
      !matchOf(unmask(`${name} ${next.text}`)).goods.length
    )
  }

  const isClauseEnd = (token?: Token) => token?.kind === 'gap' && ['comma', 'line'].includes(token.separator)
  const isLineEnd = (token: Token) => token.kind === 'gap' && token.separator === 'line'
  const scoreOfGapBeside = (token?: Token) => (token?.kind === 'gap' ? gapBesideNameScores[token.separator] : 0)
  const isFigure = (token?: Token): token is Figure => token?.kind === 'figure'

  /** Reads a list after its common quantity: 各10卷:黑胶布、红胶布. */
  function* listAfterQuantity(tokens: Token[], start: number, quantity: Figure): Generator<[end: number, span: Span]> {
    const from = tokens[start]?.kind === 'gap' ? start + 1 : start
    for (let end = from + 1; end <= Math.min(tokens.length, from + mostTokensOfList); end++) {
      const several = readNames(tokens.slice(from, end))
      if (!several) return
      const score = several.names.length * figureScores.quantity[quantity.certainty]
      if (tokens[end - 1].kind !== 'gap') yield [end, { ...several, quantity, score: several.score + score }]
    }
  }

  /** Reads names with a quantity each: 安全帽红黄分别10、20顶. */
  function readRespectively(tokens: Token[]): Span | undefined {
    const position = tokens.findIndex(({ kind }) => kind === 'respectively')
    const several = readNames(tokens.slice(0, position))
    const after = tokens.slice(position + 1).filter(({ kind }) => kind !== 'gap')
    const quantities = after.filter(isFigure)
    if (several?.names.length !== quantities.length || after.length > quantities.length) return undefined
    const { unit } = quantities.at(-1)!
    const inUnit = quantities.map((quantity) => ({ ...quantity, unit: quantity.unit || unit }))
    return { ...several, quantities: inUnit, score: several.score + 2 * quantities.length }
  }

  type SpanWithEnd = [end: number, span: Span]

  /**
   * Reads a name before its quantity, as in 可乐3箱, perhaps with a price after it. `name` are the tokens before the
   * quantity.
   */
  function* nameThenQuantity(tokens: Token[], end: number, name: Token[]): Generator<SpanWithEnd> {
    const quantity = tokens[end - 1] as Figure
    const [parts, gap] = name.at(-1)?.kind === 'gap' ? [name.slice(0, -1), scoreOfGapBeside(name.at(-1))] : [name, 0]
    // Before 的 the number is more likely a size, as in 乳胶漆18升的.
    const isSize = quantity.certainty <= certainty.measured && tokens[end]?.text.startsWith('的')
    const score = figureScores.quantity[quantity.certainty] + gap - (isSize ? 1 : 0)
    const lastKind = parts.at(-1)?.kind
    if (lastKind === 'each') {
      const several = readNames(parts.slice(0, -1))
      if (several)
        yield [end, { ...several, quantity, isForEach: true, score: several.score + several.names.length * score }]
    } else if (name.some(({ kind }) => kind === 'respectively')) {
      const several = readRespectively([...name, quantity])
      if (several) yield [end, several]
    } else if (name.length < mostTokensOfRow && parts.length) {
      const isChange = lastKind === 'change'
      // In 换150的 the number is another size.
      if (isChange && !quantity.unit && tokens[end]?.text.startsWith('的')) return
      const one =
        isChange && parts.length === 1 ? { names: [], score: 2 } : readName(isChange ? parts.slice(0, -1) : parts)
      if (!one) return
      // In 手套有货吗 3把管钳 the quantity rather belongs to the text after it.
      // So it does for certain in 手套有货吗,再加3把管钳.
      const isBeforeName = tokens[end]?.kind === 'words' && placeholder.test(tokens[end].text)
      const doubt = parts.some(({ text }) => isQuestion(text)) ? (isBeforeName ? 4 : 0.5) : 0
      // The bonus of 0.1 prefers the usual order, with the name first, between readings of the same score.
      const row: Span = {
        ...one,
        quantity,
        score: one.score + score + 0.1 - doubt,
        action: isChange ? 'change' : undefined,
      }
      yield [end, row]
      const rest = /^(?:零| +)$/.test(tokens[end]?.text) ? end + 1 : end
      if (!isChange && isPartOf(one.names[0], quantity, tokens[rest])) {
        const quantities = [quantity, tokens[rest] as Figure]
        const names = [...one.names, ...one.names]
        yield [rest + 1, { ...row, names, quantities, isMixed: true, score: row.score + 2.5 }]
      }
      const priced = priceAfter(tokens, end, quantity)
      if (priced) yield [priced.end, { ...row, price: priced.price, score: row.score + priced.score }]
    }
  }

  /**
   * Whether a second number counts single pieces beside whole packages: 3片 in 墙砖5箱3片, but neither 24瓶 in 可乐3箱24瓶 nor
   * 1片 in 墙砖5箱 1片12元.
   */
  function isPartOf(name: string, { unit }: Figure, pieces?: Token): boolean {
    if (!isFigure(pieces) || !pieces.unit || pieces.value === 1) return false
    const [scale, scaleOfPiece] = [unit, pieces.unit].map((each) => scaleOf(name, each))
    return Boolean(scale && scaleOfPiece && pieces.value * scaleOfPiece < scale)
  }

  /**
   * Reads a name after its quantity: 3箱可乐. `previous` is the token before the quantity, apart from gaps, and `after` the
   * one directly after the name.
   */
  function quantityThenName([quantity, next, ...others]: Token[], previous?: Token, after?: Token): Span | undefined {
    if (!isFigure(quantity) || !next) return undefined
    // In 花蛤30斤 6.5 黄鱼20斤 18 the second number is a price.
    const mayBePrice = !quantity.unit && isFigure(previous) && previous.certainty >= certainty.measured
    // In 三通 25 30个 弯头 25 10个 it is a size, and 30个 the quantity of 三通.
    const followsSize = quantity.unit !== '' && isFigure(previous) && !previous.unit
    // In 20米的铜线 the number is a quantity. In 20的弯头 it is a size, and in 20米的,铜线 it belongs to the text before.
    if (next.text.startsWith('的') && (!quantity.unit || others[0]?.kind === 'gap')) return undefined
    const nameTokens = next.kind === 'gap' ? others : [next, ...others]
    // In 2盒 1.5 the second number is a price. A size has its unit or 的.
    if (nameTokens.length === 1 && isFigure(nameTokens[0]) && !nameTokens[0].unit) return undefined
    // In 白糖2袋 8.5,面粉有货吗 the number belongs to the text before.
    if (next.kind === 'gap' && isQuestion(textOf(nameTokens))) return undefined
    // In 石膏3包,手套照旧 it does, too, even if the book has no 石膏.
    if (isClauseEnd(next) && previous?.kind === 'words' && (scoreOfName(plainName(previous.text)) ?? 0) > 0)
      return undefined
    const name = readName(nameTokens)
    // A separator is less likely here than after a name: 可乐,3箱 is common, but 3箱,可乐 is not.
    const score =
      figureScores.quantity[quantity.certainty] +
      2.5 * scoreOfGapBeside(next) -
      (mayBePrice ? 1 : 0) -
      (followsSize ? 3 : 0)
    // In 201 土豆50斤 黄瓜20斤 the first number is a room or the like.
    const hasOwnQuantity = !quantity.unit && isFigure(after) && after.unit !== ''
    return name && { ...name, quantity, score: name.score + score - (hasOwnQuantity ? 3 : 0) }
  }

  /** Reads a change of the goods: 安全帽改成黄色的, or only 改成黄色的. */
  function readRenaming(tokens: Token[]): Span | undefined {
    const position = tokens.findIndex(({ kind }) => kind === 'change')
    if (position < 0) return undefined
    const [from, to] = [readName(tokens.slice(0, position)), readName(tokens.slice(position + 1))]
    if (!to || (position && !from)) return undefined
    return { names: [...(from?.names ?? []), ...to.names], action: 'rename', score: (from?.score ?? 0) + to.score }
  }

  /**
   * Whether tokens name only what is cancelled or asked about after them. Of 麻绳 手套不要了, 麻绳没了、手套不要了, 麻绳照旧手套不要了
   * and 麻绳没了 其他不要了 this is not true, since 麻绳 may be ordered.
   */
  function areOneSubject(tokens: Token[]): boolean {
    const last = tokens.map(({ text }) => placeholder.test(text)).lastIndexOf(true)
    const before = tokens.slice(0, Math.max(last, 0))
    const after = tokens.slice(last + 1).filter(({ kind }) => kind !== 'gap')
    return (
      !separateNames.test(tokens[last]?.text ?? '') &&
      (last < 0 || after.every(({ text }) => varieties.isVariety(plainName(text)))) &&
      before.every(({ kind, text }, index) =>
        kind === 'gap'
          ? !before.slice(0, index).some((token) => placeholder.test(token.text)) || /[和跟与及、/&+]/.test(text)
          : !placeholder.test(text) || onlyNames.test(text),
      )
    )
  }

  /** Reads the name of a goods without a quantity. Only goods of the book count. */
  function nameAlone(tokens: Token[]): Span | undefined {
    const name = readName(tokens)
    if (!name || !matchOf(name.names[0]).goods.length) return undefined
    const isAsked = isQuestion(textOf(tokens)) || tokens.some(({ text }) => isQuestion(text))
    return isAsked && !areOneSubject(tokens) ? undefined : { ...name, score: -0.2, isQuestion: isAsked }
  }

  /** All spans that may start at a position, each with its end. */
  function* spansFrom(tokens: Token[], start: number): Generator<SpanWithEnd> {
    const [first, second] = [tokens[start], tokens.at(start + 1)]
    if (first.kind === 'gap' || first.text.startsWith('的')) return
    // In 可乐3箱改成5箱 雪碧 the quantity belongs to the change.
    const previous = tokens
      .slice(Math.max(0, start - 2), start)
      .filter(({ kind }) => kind !== 'gap')
      .at(-1)
    if (isFigure(first) && previous?.kind === 'change' && second?.kind === 'gap') return
    // In 生抽老抽各一箱 海天的 the names come before.
    const before = tokens[start - 1]
    const followsName = before?.kind === 'words' && plainName(before.text)
    if (first.kind === 'each' && isFigure(second) && !followsName) yield* listAfterQuantity(tokens, start + 2, second)
    let isList = false
    for (let end = start + 1; end <= Math.min(tokens.length, start + mostTokensOfList); end++) {
      // Only one token may follow a line end: the quantity, but no further part of the name.
      if (end > start + 2 && isLineEnd(tokens[end - 3])) return
      const last = tokens[end - 1]
      const isShort = end - start <= mostTokensOfRow
      if (!isShort && isLineEnd(last)) return
      isList ||= kindsForSeveralNames.has(last.kind)
      if (last.kind === 'gap' || !(isShort || (isList && isFigure(last)))) continue
      const name = tokens.slice(start, end - 1)
      if (isFigure(last)) yield* nameThenQuantity(tokens, end, name)
      if (!isShort) continue
      const all = [...name, last]
      const parts = name.at(-1)?.kind === 'gap' ? name.slice(0, -1) : name
      const [one, several] = last.kind === 'cancel' && areOneSubject(parts) ? [readName(parts), readNames(parts)] : []
      for (const cancelled of [one, several && several.names.length > 1 && several])
        if (cancelled) yield [end, { ...cancelled, action: 'cancel', score: cancelled.score + 1 }]
      // In 换成麻绳5卷 the quantity belongs to the name, too.
      const next = tokens.slice(end).find(({ text }) => text.trim())
      // In 蓝莓一板12盒,草莓10斤 the name has a quantity of its own.
      const counted =
        !(isClauseEnd(second) && isFigure(next) && next.unit) && quantityThenName(all, previous, tokens[end])
      // 3斤大葱8块 has a price.
      const price = tokens[end]
      if (counted && isFigure(price) && isMoney(tokens, end, first as Figure))
        yield [end + 1, { ...counted, price: { value: price.value, mayBeTotal: true }, score: counted.score + 2 }]
      for (const span of [counted, last.kind === 'words' && !isFigure(next) && readRenaming(all), nameAlone(all)])
        if (span) yield [end, span]
    }
  }

  /**
   * Whether a number directly after a row is surely its price, even if the book sells some goods by 块: in 生姜3斤8块,大蒜2斤 it
   * is no quantity of the next goods.
   */
  function isMoney(tokens: Token[], position: number, quantity: Figure): boolean {
    const token = tokens[position]
    const isAtEnd = (tokens[position + 1]?.kind ?? 'gap') === 'gap'
    return isFigure(token) && token.unit === '块' && quantity.unit !== '块' && isAtEnd
  }

  /** A second number after the quantity, if it is the price: 可乐 3箱 45 or 可乐3箱45块. */
  function priceAfter(tokens: Token[], end: number, quantity: Figure) {
    const separator = (at: number) => (tokens[at]?.kind === 'gap' ? (tokens[at] as Gap).separator : undefined)
    // In 油5桶,170 the price is a clause of its own.
    const isOwnClause =
      separator(end) === 'comma' &&
      quantity.certainty >= certainty.spoken &&
      (end + 2 >= tokens.length || ['comma', 'line'].includes(separator(end + 2) ?? ''))
    const position = separator(end) === 'blank' || isOwnClause ? end + 1 : end
    const price = tokens[position]
    const isPrice = isFigure(price) && (price.unit === '' || (price.unit === '块' && quantity.unit))
    // Before 的 it is a size, as in 角磨机一台125的.
    if (!isPrice || tokens[position + 1]?.text.startsWith('的')) return undefined
    // If the amount follows, it is certainly the price.
    const amount = tokens[position + 2]
    const isProven = isFigure(amount) && Math.abs(amount.value - quantity.value * price.value) < 0.01
    return {
      end: isProven ? position + 3 : position + 1,
      price: { value: price.value, mayBeTotal: !isProven },
      score: isProven || (position === end && isMoney(tokens, position, quantity)) ? 2 : 0.3,
    }
  }

  function scoreOfSkipping([token, gap, next]: Token[]): number {
    if (isFigure(token)) return figureScores.skipped[token.certainty]
    if (token.kind !== 'words') return kindsForSeveralNames.has(token.kind) ? -1 : 0
    // 伊利 纯牛奶 does not mean 蒙牛纯牛奶 where the book has other goods of 伊利.
    const isBeforeName = gap?.kind === 'gap' && gap.separator === 'blank' && next?.kind === 'words'
    if (isBeforeName && !placeholder.test(token.text) && beginsGoods(plainName(token.text))) return -6
    const isMeaningful = placeholder.test(token.text) || varieties.isVariety(plainName(token.text))
    return isMeaningful ? -2 : -0.4
  }

  return (tokens) => {
    /** The best reading of the tokens up to each position. */
    const best: BestReading[] = [{ score: 0, start: -1, hasNames: false }]
    const keepIfBetter = (end: number, reading: BestReading) => {
      if (!best[end] || reading.score > best[end].score) best[end] = reading
    }
    for (let start = 0; start < tokens.length; start++) {
      const { score, hasNames } = best[start]
      const skipScore = scoreOfSkipping(tokens.slice(start, start + 3))
      keepIfBetter(start + 1, { score: score + skipScore, start, hasNames })
      for (const [end, span] of spansFrom(tokens, start)) {
        const isVarietyWithoutName = !hasNames && span.names.length > 0 && varieties.isVariety(span.names[0])
        keepIfBetter(end, { score: score + span.score - (isVarietyWithoutName ? 1.5 : 0), start, span, hasNames: true })
      }
    }
    const segments: Segment[] = []
    for (let end = tokens.length; end > 0; end = best[end].start) segments.unshift({ ...best[end], end })
    return segments
  }
}
