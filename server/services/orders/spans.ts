import { isQuestion } from './fillerWords'
import { noPlaceholder, placeholder } from './nameMasking'
import { textOf, type NameReader } from './nameReader'
import { certainty, isClauseEnd, isFigure, isLineEnd, type Figure, type Gap, type Token } from './tokens'

/**
 * Reads consecutive tokens as one row: a name with its quantity and perhaps its price, or a change of an earlier row. There
 * may be several ways to do so, so each has a score.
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

type SpanWithEnd = [end: number, span: Span]

/** The scores of a quantity by its `certainty`. */
const quantityScores = [-1.3, 0.6, 0.7, 1.6, 2]
/** The scores of a gap between a name and its quantity. */
const gapScores: Record<Gap['separator'], number> = { blank: 0, colon: 0, and: -1.2, comma: -0.8, line: -1.2 }
const scoreOfGap = (token?: Token) => (token?.kind === 'gap' ? gapScores[token.separator] : 0)

/** Matches names of goods without further words. */
const onlyNames = new RegExp(`^${placeholder.source}+$`)
/** Matches texts with words between names, as 可乐照旧雪碧. */
const separateNames = new RegExp(`${placeholder.source}${noPlaceholder}+${placeholder.source}`)
const mostTokensOfRow = 12
const mostTokensOfList = 80

export const isForSeveralNames = ({ kind }: Token) => kind === 'each' || kind === 'respectively'

/** Reads a list after its common quantity: 各10卷:黑胶布、红胶布. */
function* listAfterQuantity(
  reader: NameReader,
  tokens: Token[],
  start: number,
  quantity: Figure,
): Generator<SpanWithEnd> {
  const from = tokens[start]?.kind === 'gap' ? start + 1 : start
  for (let end = from + 1; end <= Math.min(tokens.length, from + mostTokensOfList); end++) {
    const several = reader.readSeveral(tokens.slice(from, end))
    if (!several) return
    const score = several.names.length * quantityScores[quantity.certainty]
    if (tokens[end - 1].kind !== 'gap') yield [end, { ...several, quantity, score: several.score + score }]
  }
}

/** Reads names with a quantity each: 安全帽红黄分别10、20顶. */
function readRespectively(reader: NameReader, tokens: Token[]): Span | undefined {
  const position = tokens.findIndex(({ kind }) => kind === 'respectively')
  const several = reader.readSeveral(tokens.slice(0, position))
  const after = tokens.slice(position + 1).filter(({ kind }) => kind !== 'gap')
  const quantities = after.filter(isFigure)
  if (several?.names.length !== quantities.length || after.length > quantities.length) return undefined
  const { unit } = quantities.at(-1)!
  const inUnit = quantities.map((quantity) => ({ ...quantity, unit: quantity.unit || unit }))
  return { ...several, quantities: inUnit, score: several.score + 2 * quantities.length }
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

/**
 * Whether a second number counts single pieces beside whole packages: 3片 in 墙砖5箱3片, but neither 24瓶 in 可乐3箱24瓶 nor
 * 1片 in 墙砖5箱 1片12元.
 */
function isPartOf(reader: NameReader, name: string, { unit }: Figure, pieces?: Token): boolean {
  if (!isFigure(pieces) || !pieces.unit || pieces.value === 1) return false
  const [scale, scaleOfPiece] = [unit, pieces.unit].map((each) => reader.lookup.scaleOf(name, each))
  return Boolean(scale && scaleOfPiece && pieces.value * scaleOfPiece < scale)
}

/**
 * Reads a name before its quantity, as in 可乐3箱, perhaps with a price after it. `name` are the tokens before the
 * quantity.
 */
function* nameThenQuantity(reader: NameReader, tokens: Token[], end: number, name: Token[]): Generator<SpanWithEnd> {
  const quantity = tokens[end - 1] as Figure
  const [parts, gap] = name.at(-1)?.kind === 'gap' ? [name.slice(0, -1), scoreOfGap(name.at(-1))] : [name, 0]
  // Before 的 the number is more likely a size, as in 乳胶漆18升的.
  const isSize = quantity.certainty <= certainty.measured && tokens[end]?.text.startsWith('的')
  const score = quantityScores[quantity.certainty] + gap - (isSize ? 1 : 0)
  const lastKind = parts.at(-1)?.kind
  if (lastKind === 'each') {
    const several = reader.readSeveral(parts.slice(0, -1))
    if (several)
      yield [end, { ...several, quantity, isForEach: true, score: several.score + several.names.length * score }]
  } else if (name.some(({ kind }) => kind === 'respectively')) {
    const several = readRespectively(reader, [...name, quantity])
    if (several) yield [end, several]
  } else if (name.length < mostTokensOfRow && parts.length) {
    const isChange = lastKind === 'change'
    // In 换150的 the number is another size.
    if (isChange && !quantity.unit && tokens[end]?.text.startsWith('的')) return
    const one =
      isChange && parts.length === 1 ? { names: [], score: 2 } : reader.readOne(isChange ? parts.slice(0, -1) : parts)
    if (!one) return
    // In 手套有货吗 3把管钳 the quantity rather belongs to the text after it.
    // So it does for certain in 手套有货吗,再加3把管钳.
    const isBeforeName = tokens[end]?.kind === 'words' && placeholder.test(tokens[end].text)
    const penalty = parts.some(({ text }) => isQuestion(text)) ? (isBeforeName ? 4 : 0.5) : 0
    // The bonus of 0.1 prefers the usual order, with the name first, between readings of the same score.
    const row: Span = {
      ...one,
      quantity,
      score: one.score + score + 0.1 - penalty,
      action: isChange ? 'change' : undefined,
    }
    yield [end, row]
    const rest = /^(?:零| +)$/.test(tokens[end]?.text) ? end + 1 : end
    if (!isChange && isPartOf(reader, one.names[0], quantity, tokens[rest])) {
      const quantities = [quantity, tokens[rest] as Figure]
      const names = [...one.names, ...one.names]
      yield [rest + 1, { ...row, names, quantities, isMixed: true, score: row.score + 2.5 }]
    }
    const priced = priceAfter(tokens, end, quantity)
    if (priced) yield [priced.end, { ...row, price: priced.price, score: row.score + priced.score }]
  }
}

/**
 * Reads a name after its quantity: 3箱可乐. `previous` is the token before the quantity, apart from gaps, and `after` the
 * one directly after the name.
 */
function quantityThenName(
  reader: NameReader,
  [quantity, next, ...others]: Token[],
  previous?: Token,
  after?: Token,
): Span | undefined {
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
  if (isClauseEnd(next) && previous?.kind === 'words' && (reader.scoreOf(reader.plainName(previous.text)) ?? 0) > 0)
    return undefined
  const name = reader.readOne(nameTokens)
  // A separator is less likely here than after a name: 可乐,3箱 is common, but 3箱,可乐 is not.
  const score =
    quantityScores[quantity.certainty] + 2.5 * scoreOfGap(next) - (mayBePrice ? 1 : 0) - (followsSize ? 3 : 0)
  // In 201 土豆50斤 黄瓜20斤 the first number is a room or the like.
  const hasOwnQuantity = !quantity.unit && isFigure(after) && after.unit !== ''
  return name && { ...name, quantity, score: name.score + score - (hasOwnQuantity ? 3 : 0) }
}

/** Reads a change of the goods: 安全帽改成黄色的, or only 改成黄色的. */
function readRenaming(reader: NameReader, tokens: Token[]): Span | undefined {
  const position = tokens.findIndex(({ kind }) => kind === 'change')
  if (position < 0) return undefined
  const [from, to] = [reader.readOne(tokens.slice(0, position)), reader.readOne(tokens.slice(position + 1))]
  if (!to || (position && !from)) return undefined
  return { names: [...(from?.names ?? []), ...to.names], action: 'rename', score: (from?.score ?? 0) + to.score }
}

/**
 * Whether tokens name only what is cancelled or asked about after them. Of 麻绳 手套不要了, 麻绳没了、手套不要了, 麻绳照旧手套不要了
 * and 麻绳没了 其他不要了 this is not true, since 麻绳 may be ordered.
 */
function areOneSubject(reader: NameReader, tokens: Token[]): boolean {
  const last = tokens.map(({ text }) => placeholder.test(text)).lastIndexOf(true)
  const before = tokens.slice(0, Math.max(last, 0))
  const after = tokens.slice(last + 1).filter(({ kind }) => kind !== 'gap')
  return (
    !separateNames.test(tokens[last]?.text ?? '') &&
    (last < 0 || after.every(({ text }) => reader.lookup.varieties.isVariety(reader.plainName(text)))) &&
    before.every(({ kind, text }, index) =>
      kind === 'gap'
        ? !before.slice(0, index).some((token) => placeholder.test(token.text)) || /[和跟与及、/&+]/.test(text)
        : !placeholder.test(text) || onlyNames.test(text),
    )
  )
}

/** Reads what is cancelled by the text after it, as one name and as several. */
function cancelledNames(reader: NameReader, tokens: Token[]): Span[] {
  if (!areOneSubject(reader, tokens)) return []
  const [one, several] = [reader.readOne(tokens), reader.readSeveral(tokens)]
  return [one, several && several.names.length > 1 && several].flatMap((names) =>
    names ? { ...names, action: 'cancel', score: names.score + 1 } : [],
  )
}

/** Reads the name of a goods without a quantity. Only goods of the book count. */
function nameAlone(reader: NameReader, tokens: Token[]): Span | undefined {
  const name = reader.readOne(tokens)
  if (!name || !reader.isGoods(name.names[0])) return undefined
  const isAsked = isQuestion(textOf(tokens)) || tokens.some(({ text }) => isQuestion(text))
  return isAsked && !areOneSubject(reader, tokens) ? undefined : { ...name, score: -0.2, isQuestion: isAsked }
}

/** All spans that may start at a position, each with its end. */
export function* spansFrom(reader: NameReader, tokens: Token[], start: number): Generator<SpanWithEnd> {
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
  const followsName = before?.kind === 'words' && reader.plainName(before.text)
  if (first.kind === 'each' && isFigure(second) && !followsName)
    yield* listAfterQuantity(reader, tokens, start + 2, second)
  let isList = false
  for (let end = start + 1; end <= Math.min(tokens.length, start + mostTokensOfList); end++) {
    // Only one token may follow a line end: the quantity, but no further part of the name.
    if (end > start + 2 && isLineEnd(tokens[end - 3])) return
    const last = tokens[end - 1]
    const isShort = end - start <= mostTokensOfRow
    if (!isShort && isLineEnd(last)) return
    isList ||= isForSeveralNames(last)
    if (last.kind === 'gap' || !(isShort || (isList && isFigure(last)))) continue
    const name = tokens.slice(start, end - 1)
    if (isFigure(last)) yield* nameThenQuantity(reader, tokens, end, name)
    if (!isShort) continue
    const all = [...name, last]
    if (last.kind === 'cancel')
      for (const span of cancelledNames(reader, name.at(-1)?.kind === 'gap' ? name.slice(0, -1) : name))
        yield [end, span]
    // In 换成麻绳5卷 the quantity belongs to the name, too.
    const next = tokens.slice(end).find(({ text }) => text.trim())
    // In 蓝莓一板12盒,草莓10斤 the name has a quantity of its own.
    const counted =
      !(isClauseEnd(second) && isFigure(next) && next.unit) && quantityThenName(reader, all, previous, tokens[end])
    // 3斤大葱8块 has a price.
    const price = tokens[end]
    if (counted && isFigure(price) && isMoney(tokens, end, first as Figure))
      yield [end + 1, { ...counted, price: { value: price.value, mayBeTotal: true }, score: counted.score + 2 }]
    for (const span of [
      counted,
      last.kind === 'words' && !isFigure(next) && readRenaming(reader, all),
      nameAlone(reader, all),
    ])
      if (span) yield [end, span]
  }
}
