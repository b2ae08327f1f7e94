import { accMul } from '@rules/exact'
import type { RecognisedRow } from '@rules/recognisedOrder'
import { memoize } from '../../core/memo'
import { isReturned } from './fillerWords'
import { colours, goodsMatcher, type Matcher, type NamedGoods } from './matching'
import { countingCharacters, figure, valueOf, withLengthsWritten, withWeightsWritten } from './numerals'
import { masker, placeholder } from './nameMasking'
import { rowReader } from './rows'
import { inSimplified } from './simplified'
import { outsideRemark, withSizesMarked } from './sizes'
import { cellsOf, columnsOf, tableRow, type Column } from './table'
import { withoutIrrelevantText } from './irrelevantText'
import { namesAfterNumbers, tokenizer, unitPattern } from './tokens'
import { varietiesOf } from './varieties'

/**
 * Reads the rows of an order from free text, such as a chat message. The steps, each in its own file:
 * - `sizes.ts` marks the sizes before quantities, as in 41*2.
 * - `table.ts` reads lines under a row of headings; all other lines go through the following steps.
 * - `nameMasking.ts` replaces each name of the book's goods by one placeholder character.
 * - `irrelevantText.ts` removes telephone numbers, addresses, dates, totals and who is speaking.
 * - `tokens.ts` splits the text into words, numbers, prices, remarks and separators.
 * - `segments.ts` divides the tokens into rows. `spans.ts` reads the name, the quantity and the price of each, and
 *   `nameReader.ts` the name alone.
 * - `rows.ts` builds the rows, and applies prices, remarks and corrections to them.
 * - `unreadText.ts` adds rows for goods and numbers that no row shows.
 *
 * `matching.ts` finds the goods that a name means, `varieties.ts` completes names that are shortened to a colour or
 * size (`varietyWords.ts` recognises these), and `fillerWords.ts` strips the filler words around a name.
 */

/** The names of the book's goods and units. */
export interface Vocabulary {
  names: string[]
  units: string[]
  /** The numbers of the goods. */
  codes?: string[]
  /** The colours and the sizes that are chosen on the bill. */
  choices?: string[][]
  /** The goods by their style numbers, as `stylesOf` returns them. */
  styles?: Map<string, string>
  matchOf?: Matcher<NamedGoods>
  /** The usual prices for one such unit of the goods that a name surely means. */
  usualPrices?(name: string, unit: string): number[]
  /** How many basic units of the goods that a name surely means are in one such unit. */
  scaleOf?(name: string, unit: string): number | undefined
}

const matcherByName = (names: string[]) => goodsMatcher(names.map((goodsName) => ({ goodsName, specs: '', codes: [] })))

const isTotal = /^\s*(?:合\s*计|总\s*计|小\s*计)/
/** The numbers or bullets of list items, at the beginning of a line and within it. */
const numbering = new RegExp(
  [
    // Not in 6、8的膨胀管各: that is a list of sizes.
    String.raw`^\s*(?:\d{1,2}\s*(?:[、)](?!\s*\d+(?:、|的[^\n,;]*各))|\.(?!\d))|[-•·*])`,
    String.raw`(?<=^|[\s,;。:])(?:\(\d{1,2}\)|(?<!\([^()\n]*)[a-z]\)|[一二三四五六七八九十]{1,2}、)`,
    String.raw`(?<=\s)\d{1,2}[.)](?=\p{Script=Han})`,
  ].join('|'),
  'gimu',
)

const englishUnits: Record<string, string> = {
  box: '盒',
  carton: '箱',
  ctn: '箱',
  bottle: '瓶',
  bag: '袋',
  pack: '包',
  set: '套',
  pair: '双',
  dozen: '打',
  piece: '个',
  roll: '卷',
  meter: '米',
}
const countInEnglish = new RegExp(
  String.raw`(?<=(\d+)\s*(?:/\s*)?)(${Object.keys(englishUnits).join('|')})(?:es|s)?(?![a-z])`,
  'gi',
)

/** Writes 2 boxes as 2 盒. Otherwise two pieces would be booked. A name of the book, such as 礼品 2 sets, stays. */
const withUnitsInChinese = (text: string, names: string[]) =>
  text.replace(countInEnglish, (written, count: string, unit: string) => {
    const inName = new RegExp(String.raw`${count}\s*${written}`, 'i')
    return names.some((name) => inName.test(name)) ? written : englishUnits[unit.toLowerCase()]
  })

const formalDigits = '壹贰叁肆伍陆柒捌玖拾佰仟'
const plainDigits = '一二三四五六七八九十百千'

/** The place between 黑10 and 白10. */
const coloursWithCounts = new RegExp(`(?<=[${colours}]色?\\d{1,4})(?=[${colours}]色?\\d)${outsideRemark}`, 'g')

const numbersIn = (text: string) => text.match(/\d+(?:\.\d+)?/g) ?? []

/** Writes three numbers as in the name of a goods: 205 55 16 and 205/55/16 become 205/55R16. */
function withModelsWritten(text: string, names: string[], unit: string): string {
  const figure = String.raw`\d+(?:\.\d+)?`
  const three = new RegExp(String.raw`(?<![\d./])${figure}(?:(?:\s+|\s*/\s*)${figure}){2}(?![\d./]|\s*${unit})`, 'gu')
  if (!three.test(text)) return text
  const words = names
    .flatMap((name) => name.split(' ').map((word) => word.replace(/^\p{Script=Han}+/u, '')))
    .filter((word) => numbersIn(word).length === 3)
  const models = new Map(words.map((word) => [numbersIn(word).join(), word]))
  return text.replace(three, (written) => models.get(numbersIn(written).join()) ?? written)
}

/** A remark and a number after it that counts the goods: 浴巾(加厚)10 means 浴巾10(加厚). */
const remarkBeforeCount = /(?<=\p{Script=Han})(\([^()\d\n]+\))[^\S\n]*(\d{1,4})(?=[^\S\n]*(?:[\n,;。、]|$))/gu

/** Matches a quantity in brackets if there is no other one: 土豆(20斤), but neither 可乐一箱(24瓶) nor 雪碧(24瓶)5箱. */
function countInBrackets(unit: string): RegExp {
  const counted = String.raw`\d+(?:\.\d+)?\s*(?!毫|厘|[克米升]|[mck]?[mgl](?![a-z]))${unit}`
  return new RegExp(
    String.raw`(?<!${counted}[^\n,;。、]*|${figure}\s*${unit}\s*)\((${counted})\)(?=\s*(?:[\n,;。、]|$))`,
    'giu',
  )
}

/** Whether a text begins with a part of a name that has up to three characters, or with the beginning of a longer one. */
const beginsWithName = (text: string, names: string[]) =>
  names.some((name) => {
    const start = name.indexOf(text.slice(0, 2))
    return start >= 0 && text.startsWith(name.slice(start, start + 3).replace(/\P{Script=Han}.*/u, ''))
  })

/** Converts different ways of writing to one, as in 2½, 贰把, 80# and 来个热风枪. */
function normalise(text: string, unit: string, names: string[]): string {
  const formal = new RegExp(`[${formalDigits}]+(?=\\s*${unit})`, 'gu')
  // 个 stands for 一个, except before a quantity, as in 来个十斤.
  const measureWord = new RegExp(`(?<=[要来拿加])个(?!\\s*${figure}\\s*(?:${unit}|[\\s,;。]|$))(?=[^\\s,;。])`, 'gu')
  // In 2千个 and 1.5万, but not in 5千克, whose unit is 千克.
  const mixedFigure = new RegExp(`(?<![\\d.])(\\d+(?:\\.\\d+)?)(?!${unit})([百千万])(?=${unit}|[\\s,;。]|$)`, 'gu')
  // 10+1箱 are ten of which one more is free. The user decides how to enter that one.
  const withFreeOne = new RegExp(String.raw`(?<![\d.])(\d{1,3})\+(\d{1,2})\s*(${unit})`, 'gu')
  const numbered = names.filter((name) => name.includes('#')).map((name) => name.slice(0, name.indexOf('#') + 1))
  return inSimplified(
    withUnitsInChinese(text, names)
      .replace(/[①-⑳]/g, '\n')
      // Removes the thousands separator in 1,200. This must come before `normalize`, which turns the full-width commas
      // of sentences into the same character.
      .replace(/(?<=(?<![\d.,])\d{1,3}),(?=\d{3}(?!\d))/g, '')
      .replace(/(?<=\d)½/g, '.5')
      .replaceAll('½', '半')
      .replaceAll('廿', '二十')
      .normalize('NFKC'),
  )
    .replace(formal, (digits) => [...digits].map((digit) => plainDigits[formalDigits.indexOf(digit)]).join(''))
    .replace(mixedFigure, (written, count: string, place: string, at: number, whole: string) =>
      // In 豆腐5千张3 the number is 5, since 千张 is a goods.
      beginsWithName(whole.slice(at + count.length), names) ? written : String(accMul(count, valueOf(`一${place}`))),
    )
    .replace(measureWord, '一个')
    .replace(withFreeOne, (written, count: string, free: string, counted: string) =>
      names.some((name) => name.includes(`${count}+${free}`)) ? written : `${count}${counted}(+${free}${counted})`,
    )
    .replace(
      new RegExp(String.raw`(?<=\d)#(?!\d(?!\d*(?:\.\d+)?${unit}))`, 'gu'),
      (sign, place: number, whole: string) =>
        // Unless it belongs to the name, as in 槽钢10#.
        numbered.some((beginning) => whole.slice(0, place + 1).endsWith(beginning)) ? sign : '的',
    )
    .replace(coloursWithCounts, ' ')
    .replace(/\(((?:改|换|取消|不[要用]了)[^()]*)\)/g, ' $1')
    .replace(/\(([^()]*)\)(?=\s*的?各)/g, ' $1 ')
    .replace(countInBrackets(unit), ' $1 ')
    .replace(remarkBeforeCount, '$2$1')
    .replace(/(?<![\d.])(\d{1,3}[码号]?)\s*[-~—–]+\s*(?=(\d{1,3})[码号]?\s*的?[各每])/g, (range, from, to) =>
      // Unless it is a size of its own, as in 拖鞋 38-39.
      names.some((name) => name.includes(`${from}-${to}`)) ? range : `${from}到`,
    )
    .replace(/(?<=[路街道巷弄])\s+(?=\d+\s*号)|(?<=\d)\s+(?=[号弄幢栋室楼])/g, '')
}

/**
 * The names of the goods with colours or sizes by their style numbers, which may be a part of the name or the number of
 * the goods. Those of several goods are left out.
 */
export function stylesOf(
  catalogue: { goodsName: string; codes: string[]; choices: string[][] }[],
): Map<string, string> {
  const styles = new Map<string, string>()
  for (const { goodsName, codes, choices } of catalogue)
    for (const style of choices.length
      ? new Set([...(goodsName.match(/[a-z]*\d{3,6}(?![\d.]|[a-z])/gi) ?? []), ...codes])
      : [])
      styles.set(style.toLowerCase(), styles.has(style.toLowerCase()) ? '' : goodsName)
  return styles
}

/** Writes the name of the goods for its style number before a colour or size, as in 8801黑XL 3件. */
function withStylesNamed(text: string, styles: Map<string, string>, choices: string[][]): string {
  const beginnings = choices.flat().flatMap((choice) => choice.toLowerCase().replace(/(?<=.)色$/, '') || [])
  const style = /(\p{Script=Han}*)\s*(?<![a-z\d.*×/-])([a-z]*\d{3,})[款号的\s]*/giu
  return text.replace(style, (written, before: string, number: string, place: number) => {
    const name = styles.get(number.toLowerCase())
    const after = text.slice(place + written.length).toLowerCase()
    if (!name || !beginnings.some((beginning) => after.startsWith(beginning))) return written
    // The order may write a part of the name, too, as in 来件羽绒服8801黑XL.
    const start = [...before].findIndex((_, index) => name.includes(before.slice(index)))
    return `${start < 0 ? before : before.slice(0, start)} ${name} `
  })
}

/** A name, which may have become a placeholder, and directly after it a number without a unit. */
const countedName = String.raw`(?:${placeholder.source}|\p{Script=Han}{2,8})\d+(?:\.\d+)?`
/** The full stop of a line that ends so. */
const fullStop = new RegExp(String.raw`(?<=${countedName})\.(?=\s*$)`, 'gmu')
const mark = String.raw`(?:[.·-]+[^\S\n]*)?`
/** The end of a size, as in 绿茶500克装2包, where 克装 is no goods even if the book has 冰博克. But 套装 is a name. */
const endOfSize = String.raw`(?:千?克|毫?升|公?斤|(?!套)[${countingCharacters}])装\d`
/** The place between two of them. In 螺母8垫圈8各2包 the numbers are sizes. */
const betweenCountedNames = new RegExp(
  String.raw`(?<=${countedName})${mark}(?!${endOfSize})(?=(${countedName})(?:${mark}${countedName})*(?!${mark}${countedName}|[\d.]|[^\S\n]*[的都各每x*×/\d一二两三四五六七八九十百]))`,
  'gu',
)

/** Separates goods with a number each and no unit, as in 土豆20黄瓜10茄子5 and 土豆20.黄瓜10.茄子5. */
const withCountedNamesApart = (masked: string, isGoods: (name: string) => boolean) =>
  masked
    .replace(fullStop, '')
    .replace(betweenCountedNames, (mark, next: string) => (isGoods(next.replace(/[\d.]+$/, '')) ? ',' : mark))

/** Puts each item of a numbered list on a line of its own, as in 1、大葱5斤2、生姜3斤, whose 2 is no price. */
function withItemsOnLines(line: string, unit: string): string {
  const number = new RegExp(String.raw`(?<=^|[\s,;:。)元块]|${unit})\d{1,2}(?=[、)]|\.(?!\d))`, 'gu')
  const starts: number[] = []
  for (const found of line.matchAll(number)) if (Number(found[0]) === starts.length + 1) starts.push(found.index)
  if (starts.length < 2) return line
  return [0, ...starts].map((start, index) => line.slice(start, starts[index])).join('\n')
}

/**
 * Removes the numbers 1, 2, 3… at the beginning of lines. They could be taken for quantities, or for a part of 1.5米.
 */
function withoutLineNumbers(lines: string[]): string[] {
  const isNumberedList = lines.length > 2 && lines.every((line, index) => line.trim().startsWith(`${index + 1}.`))
  const numbered = lines.map((line) =>
    (isNumberedList ? /^\s*(\d+)\./ : /^\s*(\d{1,3})(?:\s+|\s*[,;。:]\s*)(?=\D.*\d)/).exec(line),
  )
  const numbers = numbered.filter((found) => found !== null).map(([, number]) => Number(number))
  const areConsecutive = numbers.length > 1 && numbers.every((number, index) => number === index + 1)
  return areConsecutive ? lines.map((line, index) => line.slice(numbered[index]?.[0].length ?? 0)) : lines
}

/** Makes a remark of what comes free with a quantity: 琴弦10盒送1盒 orders ten boxes. Else the second quantity would replace the first. */
function withGiftsAsRemarks(text: string, unit: string): string {
  const quantity = String.raw`${figure}\s*${unit}`
  const gift = String.raw`(?:另外?|再|加)?[送赠]\s*${quantity}`
  const afterQuantity = String.raw`(?<=${quantity}[^\d,，;。()\n]{0,20})[,，]?\s*`
  return text.replace(new RegExp(String.raw`${afterQuantity}(${gift})(?=[\s,，;。]|$)`, 'gmu'), '($1)')
}

/**
 * In a table without headings, joins a quantity with its unit, which is in the cell before or after it. In a line with
 * tabs only they separate cells: in PPR弯头 25⇥个⇥30 the quantity is 30.
 */
function withUnitsJoined(text: string, unit: string): string {
  const join = (line: string, separator: string) => {
    const cellEnd = String.raw`(?=[^\S\n]*(?:${separator}|$)|${separator})`
    const [before, after] = [
      new RegExp(String.raw`(?<=${separator})(${unit})${separator}+(\d+(?:\.\d+)?)${cellEnd}`, 'gu'),
      new RegExp(String.raw`(?<=${separator})(\d+(?:\.\d+)?)${separator}+(${unit})${cellEnd}`, 'gu'),
    ]
    return line.replace(after, '$1$2').replace(before, '$2$1')
  }
  return text
    .split('\n')
    .map((line) => join(line, line.includes('\t') ? '\t' : '[, ]'))
    .join('\n')
}

/** Leaves the unit of a price out if it is that of the quantity: 45 for 3箱 at 45/箱, but 22.5/盒 for 500个. */
function withPlainPrice(row: RecognisedRow): RecognisedRow {
  const [price, unit] = String(row.price).split('/')
  return unit && unit === row.unit ? { ...row, price: Number(price) } : row
}

/**
 * Returns a function that writes a size and a colour as one word, if the book has goods with both: 0.7黑 in 笔芯 0.5 黑 5盒
 * 0.7 黑 2盒 and in 笔芯 黑 0.5 5盒 黑 0.7 2盒. Alone, 0.7 could be the price of 5盒, or a quantity.
 */
function sizeAndColourJoiner(names: string[], unit: string): (text: string) => string {
  const number = String.raw`\d+(?:\.\d+)?`
  const quantity = String.raw`(?:${figure}\s*(?!块)${unit}|[x*×]\s*\d+)`
  const colour = `[${colours}]色?`
  // A number after the last quantity of the line, too, tells that these are prices.
  const pricesFollow = String.raw`[^\n,;。]*${quantity}\s+${number}\s*(?:$|[\n,;。])`
  const sizeFirst = String.raw`(${number})[^\S\n]+(${colour})(?=[^\S\n]*${quantity})`
  const afterQuantity = new RegExp(String.raw`(?<=${quantity}[^\S\n]+)${sizeFirst}(?!${pricesFollow})`, 'giu')
  // Here the price stands before it already: 笔芯 0.5 黑 5盒 12 0.7 黑 2盒 12.
  const afterPrice = new RegExp(
    String.raw`(?<=(?:${quantity}[^\S\n]+${number}|^|[\n,;。])[^\S\n]*(?<![\d.]))${sizeFirst}`,
    'giu',
  )
  const colourFirst = new RegExp(String.raw`(${colour})[^\S\n]*(${number})(?=[^\S\n]+${quantity})`, 'giu')
  const colourInName = new RegExp(colour, 'g')
  // The 5 of V5 is no size.
  const sizeInName = new RegExp(`(?<![a-z\\d.-])${number}`, 'gi')
  const pairs = new Set(
    names.flatMap((name) => {
      const sizes = name.match(sizeInName) ?? []
      return (name.match(colourInName) ?? []).flatMap(([first]) => sizes.map((size) => size + first))
    }),
  )
  const join = (written: string, size: string, word: string) => (pairs.has(size + word[0]) ? size + word : written)
  return (text) =>
    text
      .replace(afterPrice, join)
      .replace(afterQuantity, join)
      .replace(colourFirst, (written, word: string, size: string) => join(written, size, word))
}

/** What comes back is not sold. With this word before the name the goods has no match, so that the page asks. */
const withReturnNamed = (row: RecognisedRow): RecognisedRow =>
  isReturned(row.remark) ? { ...row, goodsName: `退货${row.goodsName}`, remark: '' } : row

/**
 * Returns a function that writes 28 for the #28 in 口红 #21 2支，#28 3支. The number alone completes the name before it.
 * Without a quantity, as in #2 口红 #21 2支, it may be the number of the line.
 */
function shadeSimplifier(names: string[], unit: string): (text: string) => string {
  const shades = new Set(names.flatMap((name) => name.match(/#\d+/g) ?? []))
  const shadeAlone = new RegExp(
    `(?<=(?:^|[,;、]|${figure}\\s*${unit})[^\\S\\n]*)#\\d+(?=[^\\S\\n]*(?:、|[的各要来]*[^\\S\\n]*${figure}))(?![\\dx*×])`,
    'gmu',
  )
  return (text) => text.replace(shadeAlone, (shade) => (shades.has(shade) ? shade.slice(1) : shade))
}

/** Writes the lines of an order in one way, before the names of goods are looked for in them. */
function withLinesPrepared(lines: string[], unit: string, isName: (rest: string) => boolean): string {
  const items = lines.flatMap((line) => withItemsOnLines(line, unit).split('\n'))
  const text = withGiftsAsRemarks(withoutLineNumbers(items).join('\n').replaceAll('|', '\t'), unit)
  return withUnitsJoined(withLengthsWritten(withWeightsWritten(text), unit, isName), unit).replace(numbering, '')
}

/** Reads the rows of an order, which may be a chat, a list, a table or a spoken sentence. */
export function readOrder(
  text: string,
  {
    names,
    units,
    codes,
    choices = [],
    styles = new Map(),
    matchOf = matcherByName(names),
    usualPrices = () => [],
    scaleOf = () => undefined,
  }: Vocabulary,
): RecognisedRow[] {
  const unit = unitPattern(units)
  const { mask, unmask } = masker(names, unit, codes)
  const varieties = varietiesOf(names, matchOf, choices)
  const beginsGoods = memoize((word) => word.length > 1 && names.some((name) => name !== word && name.startsWith(word)))
  const toRows = rowReader({ unmask, matchOf, varieties, beginsGoods, usualPrices, scaleOf })
  const written = withStylesNamed(withModelsWritten(normalise(text, unit, names), names, unit), styles, choices)
  const order = withSizesMarked(written, names, unit, choices.at(1))
  const isName = (rest: string) => beginsWithName(rest, names)
  const toTokens = tokenizer(unit, units, namesAfterNumbers(order, names), isName)

  const withShadesPlain = shadeSimplifier(names, unit)
  const withSizesAtColours = sizeAndColourJoiner(names, unit)
  const isGoods = (name: string) => matchOf(name).goods.length > 0
  const unitBeforeName = new RegExp(`^${unit}(?=..)`, 'iu')
  /** In 清洁刷5个电推剪5把, 个 does not belong to the next name, but in 土豆5包菜5 the name begins with 包. */
  const beginsWithUnit = (name: string) =>
    unitBeforeName.test(name) && !names.some((one) => one.includes(name)) && isGoods(name.replace(unitBeforeName, ''))

  const rows: RecognisedRow[] = []
  let columns: Column[] | undefined
  let textLines: string[] = []
  const readTextLines = () => {
    const masked = withLinesPrepared(textLines, unit, isName).split('\n').map(mask).join('\n')
    const plain = withSizesAtColours(withShadesPlain(masked))
    const apart = withCountedNamesApart(plain, (name) => isGoods(unmask(name)) && !beginsWithUnit(name))
    rows.push(...toRows(toTokens(withoutIrrelevantText(apart, unit, isGoods))))
    textLines = []
  }
  for (const line of order.split(/\r?\n/)) {
    const cells = cellsOf(line)
    const headings = columnsOf(cells)
    columns = headings ?? columns
    const row = columns && tableRow(cells, columns)
    if (row || headings) readTextLines()
    if (row && !isTotal.test(row.goodsName)) rows.push(row)
    if (!row && !headings) textLines.push(columns ? line.replace(/^\s*\d+\s/, '') : line)
  }
  readTextLines()
  return rows.map(withPlainPrice).map(withReturnNamed)
}
