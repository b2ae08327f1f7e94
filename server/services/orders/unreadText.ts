import { accMul } from '@rules/exact'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { withoutFiller } from './fillerWords'
import { noPlaceholder, placeholder } from './nameMasking'
import type { NameLookup } from './nameReader'
import { countingCharacters, figure, spokenFigure, valueOf, writtenFigure } from './numerals'
import { certainty, type Figure, type Token } from './tokens'

/** Adds rows for goods and numbers that an order names and no row shows, so that nothing vanishes where it was read wrongly. */

/** An order after all its tokens have been read. */
export interface Reading {
  tokens: Token[]
  rows: RecognisedRow[]
  /** Texts with goods that need no row, since they were cancelled, replaced or only asked about. */
  dismissed: string[]
  /** Names of which the order has changed the variety, as in 安全帽红色10顶,改成黄色的. */
  varied: string[]
  /** Quantities that others have replaced, as the first one in 雪碧3箱,改成5箱. */
  corrected: RecognisedRow['quantity'][]
}

/** Matches a text that surely excludes its first goods: 不要雪碧, but neither 不要雪碧要5箱 nor 别送错了雪碧. */
const excludesName = new RegExp(
  `^${noPlaceholder}*(?:除了|不含|不是|取消|[不别]再?[要用能拿发送]+(?:[改换]成)?)${placeholder.source}(?![也要来送拿多再加]+$|[也要来送拿多再加]*\\s*${figure})`,
)

/** Matches a number with a unit or a multiplication sign, as in NGK4支 and #02*5. */
const countedNumber = `(?:${writtenFigure}|(?<!\\d)${spokenFigure})(?=[${countingCharacters}斤])|(?<=[x*×]\\s*)${writtenFigure}`
/** Matches any number that may be a quantity, but not 12月, 6点, 6% or A12345. */
const anyNumber = `${countedNumber}|(?<![a-z])${writtenFigure}(?![\\d.号点日%]|月(?!结))`
const hasNumber = new RegExp(anyNumber, 'i')
const [countedNumbers, anyNumbers] = [countedNumber, anyNumber].map((number) => new RegExp(number, 'gi'))
const nameOrText = new RegExp(`(${placeholder.source})`)

const rowWithoutQuantity = (goodsName: string): RecognisedRow => ({
  goodsName,
  quantity: '',
  unit: '',
  price: '',
  remark: '',
})

/** The goods that the order names with a number, as in 蓝莓(15袋)可以吗 and 300斤蓝莓可以吗. */
function namedWithNumber(tokens: Token[], unmask: NameLookup['unmask']): string[] {
  const text = tokens.map((token) => (token.kind === 'cancel' ? ',' : token.text)).join('')
  return text.split(/[,;。、!?\n]/).flatMap((clause) => {
    const parts = clause.split(nameOrText)
    // In 可乐3箱雪碧 the number belongs to the name before it.
    const isCounted = (index: number) =>
      hasNumber.test(parts[index + 1]) ||
      hasNumber.test(/(?<=\s)\S*$/.exec(index > 1 ? parts[index - 1] : ` ${parts[0]}`)?.[0] ?? '')
    return parts.filter((part, index) => placeholder.test(part) && isCounted(index)).map(unmask)
  })
}

/** The first and the last token around a token without a separator other than blanks. */
function phraseAround(tokens: Token[], index: number): [start: number, end: number] {
  const isName = (token?: Token) => token?.kind === 'words' || (token?.kind === 'gap' && token.separator === 'blank')
  let [start, end] = [index, index + 1]
  while (isName(tokens[start - 1])) start--
  while (isName(tokens[end])) end++
  return [start, end]
}

const textOf = (tokens: Token[], unmask: NameLookup['unmask']) => unmask(tokens.map(({ text }) => text).join(''))

/**
 * Adds a row without a quantity for each goods of the book that the order names and no row shows. Goods that it only
 * declines or asks about need none.
 */
function addMissingGoods({ tokens, rows, dismissed, varied }: Reading, { unmask, matchOf }: NameLookup): void {
  const withNumber = namedWithNumber(tokens, unmask)
  const declined = [...dismissed]
  function isShown(goodsName: string, phrase: string): boolean {
    const { goods, isSure } = matchOf(goodsName)
    const meant = isSure ? goods.slice(0, 1) : goods
    return rows.some((row) => {
      const found = matchOf(row.goodsName)
      // 拖鞋 in 加厚拖鞋 is a part of the name of 拖鞋 加厚.
      const isPart =
        found.goods[0]?.goodsName.includes(goodsName) && phrase !== goodsName && row.goodsName.includes(phrase)
      return meant.includes(found.goods[0]) || isPart || (!found.isSure && row.goodsName.includes(goodsName))
    })
  }
  for (const [index, { kind, text }] of tokens.entries()) {
    const names = [...text].filter((character) => placeholder.test(character)).map(unmask)
    // Of 不要雪碧要可乐 only the first name is surely excluded.
    if (kind === 'exclusion' && excludesName.test(text)) declined.push(...names.splice(0, 1))
    for (const goodsName of names) {
      const phrase = withoutFiller(textOf(tokens.slice(...phraseAround(tokens, index)), unmask)).trim()
      const needsNone = withNumber.includes(goodsName) ? varied : [...declined, ...varied]
      if (
        matchOf(goodsName).goods.length &&
        !isShown(goodsName, phrase) &&
        !needsNone.some((other) => other.includes(goodsName))
      )
        rows.push(rowWithoutQuantity(goodsName))
    }
  }
}

/** Tells which numbers of an order are on its rows. */
function shownNumbers({ rows, varied, corrected }: Reading, { matchOf }: NameLookup) {
  const values = rows.flatMap(({ quantity, price }) => [
    quantity,
    price,
    accMul(Number(price) || 0, Number(quantity) || 0),
  ])
  values.push(...corrected)
  const ownNames = rows
    .map(({ goodsName }) => matchOf(goodsName))
    .flatMap(({ goods, isSure }) => (isSure ? goods[0].goodsName : []))
  const texts = [...rows.map(({ goodsName, remark }) => `${goodsName} ${remark}`), ...ownNames, ...varied]
  return {
    /** Whether a name or a remark has the number. M8 has the 8, but 4.8×18 has not. */
    isInText: (written: string) =>
      texts.some((text) =>
        text
          .split(written)
          .some((_, at, parts) => at > 0 && !/\d\.?$/.test(parts[at - 1]) && !/^\.?\d/.test(parts[at])),
      ),
    /** Whether a quantity, a price or an amount has the value. Each stands for only one number of the order. */
    take(value: number): boolean {
      const place = values.indexOf(value)
      if (place >= 0) values.splice(place, 1)
      return place >= 0
    },
  }
}
type ShownNumbers = ReturnType<typeof shownNumbers>

/** Adds a row for each number that no row shows and that the order has not taken back. */
function addLostFigures({ tokens, rows }: Reading, { isInText, take }: ShownNumbers, unmask: NameLookup['unmask']) {
  /** The text that may name the goods of a number: what stands directly before it, else after it. */
  function nameBeside(index: number): string {
    const [start, end] = phraseAround(tokens, index)
    // In 201 土豆50斤 the name has its own number.
    const after = tokens[end]?.kind === 'figure' ? '' : withoutFiller(textOf(tokens.slice(index + 1, end), unmask))
    return withoutFiller(textOf(tokens.slice(start, index), unmask)) || after || tokens[index].text.trim()
  }
  // Numbers with units come first, so that in 弯头20 30个 25 20个 the size 20 does not take the place of the quantity.
  const hasUnit = ([, token]: [number, Figure]) => token.unit !== ''
  const figures = [...tokens.entries()].filter((entry): entry is [number, Figure] => entry[1].kind === 'figure')
  for (const [index, token] of [...figures.filter(hasUnit), ...figures.filter((entry) => !hasUnit(entry))]) {
    // 块 is money where it is no quantity, and 一箱 belongs to a price, as in 啤酒三箱84一箱.
    if (token.certainty < certainty.bare || token.unit === '块' || token.value === 1) continue
    const isWritten = isInText(unmask(token.text).trim())
    // 三只 belongs to the name 三只松鼠, but a number alone can be in another name, too.
    if ((isWritten && token.unit) || take(token.value) || isWritten) continue
    rows.push({ ...rowWithoutQuantity(nameBeside(index)), quantity: token.value, unit: token.unit })
  }
}

/** Adds a row for each number that was taken for a part of a name, a remark or the like, as in NGK4支 and 雪碧：20不用送. */
function addNumbersInTexts({ tokens, rows }: Reading, { isInText, take }: ShownNumbers, unmask: NameLookup['unmask']) {
  const isComplete = rows.every(({ quantity }) => quantity !== '')
  for (const [index, { kind, text }] of tokens.entries()) {
    if (['figure', 'price', 'change', 'gap'].includes(kind)) continue
    // Where no row lacks a quantity, 302室 in a clause of its own is none.
    const previous = tokens[index - 1]
    const isAtStart = !previous || (previous.kind === 'gap' && ['comma', 'line'].includes(previous.separator))
    const numbers = text.match(isAtStart && isComplete ? countedNumbers : anyNumbers) ?? []
    const lost = numbers.filter((written) => !isInText(written) && !take(valueOf(written)))
    const before = textOf(tokens.slice(phraseAround(tokens, index)[0], index), unmask)
    if (lost.length) rows.push(rowWithoutQuantity(`${/\d/.test(before) ? '' : before}${unmask(text)}`.trim()))
  }
}

export function addUnreadText(reading: Reading, names: NameLookup): void {
  addMissingGoods(reading, names)
  const shown = shownNumbers(reading, names)
  addLostFigures(reading, shown, names.unmask)
  addNumbersInTexts(reading, shown, names.unmask)
}
