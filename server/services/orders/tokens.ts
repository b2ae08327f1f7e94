import { round } from '@rules/exact'
import { refusedDelivery, when } from './irrelevantText'
import { countingCharacters, figure, moneyOf, spokenFigure, valueOf, writtenFigure } from './numerals'

/** Splits the text of an order into tokens: words, numbers ("figures"), prices, remarks and the gaps between them. */

/** How certainly a number is a quantity, and not a part of a name as in 钢卷尺5米 or 三只松鼠. */
export const certainty = {
  /** With a measure such as 米 that is not a unit of the book. */
  unsoldMeasure: 0,
  /** Without a unit. */
  bare: 1,
  /** With a measure that is a unit of the book, or with a weight. */
  measured: 2,
  /** In Chinese numerals, with a counting unit such as 只. */
  spoken: 3,
  /** In digits, with a counting unit. */
  counted: 4,
}

interface TokenBase {
  text: string
}
export interface Figure extends TokenBase {
  kind: 'figure'
  value: number
  unit: string
  certainty: number
}
export interface Price extends TokenBase {
  kind: 'price'
  value: number
  /** The unit that costs so much, if the order names it. */
  unit?: string
  /** An amount of money without more, as 180块 in 土豆100斤180块, may also be that of the whole row. */
  mayBeTotal?: boolean
}
export interface Gap extends TokenBase {
  kind: 'gap'
  separator: 'blank' | 'colon' | 'and' | 'comma' | 'line'
}
/**
 * `words` are any other text. `each` (各), `respectively` (分别), `change` (改成) and `cancel` (不要了) tell how to read the
 * names and numbers beside them. A `remark` may contain a part of the name, as in (黄色); a `note` (备注) never does.
 */
export interface Phrase extends TokenBase {
  kind: 'words' | 'each' | 'respectively' | 'change' | 'cancel' | 'remark' | 'exclusion' | 'note'
}
export type Token = Figure | Price | Gap | Phrase

export const isFigure = (token?: Token): token is Figure => token?.kind === 'figure'
export const isLineEnd = (token: Token) => token.kind === 'gap' && token.separator === 'line'
export const isClauseEnd = (token?: Token) => token?.kind === 'gap' && ['comma', 'line'].includes(token.separator)

const measures = '平方米 立方米 公斤 千克 毫升 平方 克 米 升 kg g ml l m'.split(' ')
/** Unlike other measures, these are hardly ever a part of a goods' name. */
const weights = '斤 两 吨 方'.split(' ')
const countingUnits = [...countingCharacters, 'pcs', 'pc', 'ea']
const latin = /^[a-z]+$/i
const isWeight = /^(?:[市公]?斤|两|吨|千?克|k?g)$/i

/**
 * The regular expression that matches a common unit or one of the book. It does not match where the unit belongs to a
 * size or name, as in 10卷装, 四件套, 方盒 and 三刀头.
 */
export function unitPattern(ownUnits: string[]): string {
  const units = [
    ...new Set([...measures, ...weights, ...countingUnits, ...ownUnits.filter((unit) => /^\p{L}+$/u.test(unit))]),
  ]
  const alternatives = (words: string[]) => words.sort((a, b) => b.length - a.length).join('|')
  const chineseUnits = alternatives(units.filter((unit) => !latin.test(unit)))
  const packed = String.raw`装(?=的|[^a-z\p{Script=Han}]|$)`
  return `(?:(?:${chineseUnits})(?!性|(?<=米)色|(?<=两)[${countingUnits.join('')}吨斤方公千升米平]|${packed}|套(?=\\s|\\d|$)|(?<=件)套(?![装头裙衫管筒])|(?<=方)[形盒管钢通桶桌凳巾]|(?<=刀)[头片网架])|(?:${alternatives(units.filter((unit) => latin.test(unit)))})(?![a-z]|${packed}))`
}

/** The first two characters of each name that follows a number, such as 双开 in 单开双控 10 双开单控 5. */
export function namesAfterNumbers(text: string, names: string[]): string[] {
  const beginnings = [...new Set(text.match(/(?<=\d\s+)\p{Script=Han}{2}/gu))]
  return beginnings.filter((beginning) =>
    // But 米床 in 床单1.8米床 does not begin a name.
    names.some((name) => name.includes(beginning) && !/\d$/.test(name.slice(0, name.indexOf(beginning)))),
  )
}

/** Regular expressions of the tokens. Where several match, the first one wins. */
function patterns(unit: string, nextNames: string[]) {
  const smallChange = String.raw`(?:\d{1,2}|[一二三四五六七八九])(?![\d.百千万]|${unit})[毛角]?`
  const yuan = String.raw`${figure}\s*(?:块钱|[元块](?:${smallChange})?|毛(?:钱|[1-9](?![\d.]|${unit}))?)`
  const perUnit = String.raw`(?:\s*[/每]\s*|一)`
  const afterPriceWord = String.raw`(?:单价|价格|价钱|[@¥]|按)\s*(?:[:是为]|就?按)?\s*¥?`
  const perUnitBefore = String.raw`(?:每|(?<=(?:^|${unit})\s*)一)(?<unitBeforePrice>${unit})\s*`
  const nextRow = String.raw`[\s、]+(?:${figure}\s*${unit})?[\ue000-\uf8ff]|\s+[^\s,;。!]*${figure}\s*${unit}`
  /** Of a clause, what stands before the next row of the order: 不要坏的 in 不要坏的 雪碧5箱. */
  const untilNextRow = String.raw`(?:(?!${nextRow})[^,;。!\n])`
  const withCurrency = String.raw`(?=${figure}\s*(?:元(?!\p{Script=Han}*(?:奶|豆|猪))|毛(?![巾毯线衣裤绒呢毡刷笔边豆肚尖桃栗葱蛋蟹血])|块(?:钱|${smallChange}|${perUnit}${unit})))`
  // In 6×100 and M8 the numbers are sizes, but a number after 20mm is not.
  const notInSize = String.raw`(?:(?!\d)|(?<!\d[x*×]|(?<![\da-z])[a-z]*[a-wyz]))`
  // In 单控20 双控15, 双 is not the unit of 20 but the beginning of the next name.
  const nextNameBegins = String.raw`(?<=\p{Script=Han}\d+)\s+\p{Script=Han}{2}|\s+(?:${nextNames.map((name) => `${name}|`).join('')}\d?[xsml]+码?的[\s:/-]*\d)`
  // In 5000 M8, M is not the unit. A unit on the next line is alone there. Otherwise the next name begins.
  const beforeUnit = String.raw`(?:(?![^\S\n]+[a-z]+\d)[^\S\n]*|\s*\n\s*(?=${unit}[^\S\n]*(?:\n|$)))`
  // 铁丝不要换成麻绳5卷 orders 麻绳. Without a quantity it may mean that 铁丝 must not be replaced.
  const replacement = String.raw`[改换]成[^,;。!\n]*${figure}`
  // In 没有就换500ml的 the ordered goods stay. Another size is taken only if they are missing. But 没有了,换雪碧5箱 orders it.
  const ifMissing = String.raw`(?:要是|如果|万一)?(?:没有?|[没缺断]货)了?(?:的话)?[\s,]*就?(?:给我)?[换改](?![^,;。!\n]*${figure}\s*${unit}(?!的))`
  const cancelled = '(?:都|全部?|先|就|暂时)?(?:不(?:要|用|需要|拿|订|来)|取消|别要|别发|去掉|划掉|删掉)(?:了|啦)?'
  // In 雪碧330ml*24罐 5箱 the quantity is 5箱. The name has become a placeholder.
  const packOfName = String.raw`(?<=[\ue000-\uf8ff]\s*)[x*×]\s*\d{1,3}\s*(?:${unit})?(?=\s+${writtenFigure}\s*(?!块)${unit})`
  // 1箱20斤 after 苹果3箱. But in 白糖 500克 1袋 1000克 5袋 the next row begins with 1000克, and so does one with 1kg.
  const packAfterQuantity = String.raw`(?<=${unit}[\s,]+)[一1](?!${measures.join('|')})${unit}[^\S\n]*[有装]?[^\S\n]*${figure}(?!块)${unit}(?=[\s,;。]|$)(?<!(?:${[...measures, ...weights].join('|')})(?=\s+${figure}\s*${unit}))`
  return {
    remark: String.raw`(?:(?<=[^\s,;、。])|(?<=\d${unit})[^\S\n]+)\((?<bracketed>[^()\n]*)\)|备注[:\s]*(?<remark>(?:(?![\s,;、。]+[\ue000-\uf8ff])[^\n])*)|(?<content>每${unit}\s*[有装]?\s*${figure}\s*(?!块)${unit}|(?:一${unit}\s*[有装]?\s*${figure}${unit}|${figure}${unit}一${unit})装?的(?=[^,;。\n]*\d)|${figure}(?!块)${unit}/${unit}(?=[^,;。\n]*\d)|${packAfterQuantity}|${packOfName})|(?<exclusion>(?:(?:${when}|\d{1,2}[号日]|[到至和、])\s*)*${refusedDelivery}${untilNextRow}*|不是[^,;。!\s]*的(?=[\s,;。!]|$)|不是(?!\s*${figure})[^,;。!\s是]+(?=[\s,;。!]|$)(?!\s*,?\s*(?:而?是|要|应该))|其中[^,;。\n]*\d[^,;。\n]*|${ifMissing}${untilNextRow}*|(?:不要|别要|别拿|别发|取消(?![改换])|除了|不含)(?!了|啦|${replacement}|[\s,;、。!]|$)${untilNextRow}+)`,
    // In 500ml*15瓶 10箱 the quantity is 10箱. What stands before it is the size of a pack.
    // 3/4 is a size in inches.
    packSize: String.raw`(?<packSize>(?<![\d/.])[1357]/(?:2|4|8|16)(?![\d/])|${writtenFigure}\s*(?:${measures.join('|')})\s*[x*×]\s*\d+\s*${unit}(?=[^,;。\n]*\d)|${writtenFigure}\s*(?:克|g|毫升|ml)(?=\s*[x*×]\s*\d{1,4}(?:${unit})?(?:[\s,;。]|$)))`,
    cancel: String.raw`(?<cancel>${cancelled}(?=[\s,;、。!~]|$|(?<!不(?:要|用|需要))[改换]|${replacement}))`,
    change: String.raw`(?<change>(?:[哦噢啊额呃]\s*)?(?:不对|不是\s*${figure}\s*(?:${unit})?\s*,?\s*而?是|不是(?!\s*${figure})|说错了?|写错了?|打错了?|搞错了?|(?<![送发拿寄配的])错了|更正(?:一下)?|改一下|(?:数量)?有(?:变化?|改动)|应该是|不(?=\s*[,:]\s*(?:是|要)?\s*${figure})|(?:数量)?(?:改|换|变|加|减|调)(?:成|为|到)|[改换](?=${figure})(?!一下)|[哦噢]不)(?:\s*[,，]?\s*(?:是|要))?)`,
    // After a quantity, 一桶160 is the price of one, if nothing follows.
    oneForPrice: String.raw`(?<=${unit}半?[\s,]+)一(?<boughtOne>${unit})\s*(?<onesPrice>${writtenFigure})(?=[\s,;。]|$)`,
    // 每千个45元, 一千个45元 and 45元/千个. But 一百五十块 is a price of its own.
    priceOfMany: String.raw`(?:每|(?<=${unit}[\s,]*)一)(?<manyBeforePrice>[百千万])(?:(?!块)(?<unitOfManyBefore>${unit})|(?!\s*${spokenFigure}))\s*(?<priceAfterMany>${yuan}|${figure}(?=[\s,;。]|$))|(?<priceBeforeMany>${yuan}(?=\s*[/每]|一)|${writtenFigure}(?=\s*[/每]))\s*[/每]?\s*[一1]?(?<manyAfterPrice>[百千万])(?<unitOfManyAfter>${unit})?(?=[\s,;。]|$)`,
    rate: String.raw`(?:每(?<unitBeforeRate>${unit})\s*:?\s*|(?=${writtenFigure}\s*(?:/\s*${unit}|每${unit}(?!\s*\d))))(?<rate>${writtenFigure})(?![\d.])(?:\s*[/每]\s*(?<unitAfterRate>${unit})|(?!\s*(?:${unit}|[元块毛])))`,
    // 一手价60, and 每500克2.5元.
    priceOfUnit: String.raw`[每一](?<unitWithPrice>${unit})价[格钱]?\s*[:是为]?\s*¥?(?<priceOfUnit>${yuan}|${figure})|每(?<countWithPrice>${figure})(?<countedWithPrice>${unit})\s*(?<priceOfCount>${yuan})`,
    price: `(?:(?:${afterPriceWord}|${perUnitBefore}(?=${yuan}))(?<afterPriceWord>${yuan}|${figure})|${withCurrency}(?<money>${yuan}))(?:${perUnit}(?<unitAfterPrice>${unit}))?算?`,
    respectively: '(?<respectively>分别(?:各?[要来拿是为])?)',
    each: String.raw`(?<each>(?:的|都)?\s*(?:各(?:自|种|样|色)?(?=[要来拿发订]|\s*${figure}|\s*$)|(?:(?:每[样种款]|(?<!${unit}[\s,]*)每个)各?|一样)(?=[要来拿]?\s*${figure})|都(?=[要来拿]\s*${figure}))(?:要|来|拿|发|订)?)`,
    // 5x可乐 means the same as 可乐x5.
    times: String.raw`(?<=^|[\s,;、])(?<times>\d{1,6})\s*[x*×](?=\s*[\p{Script=Han}\ue000-\uf8ff])`,
    quantity: String.raw`${notInSize}(?<count>${figure})(?!${nextNameBegins})${beforeUnit}(?<unit>${unit})(?<half>半)?`,
    // In M8×80×6包 the last factor is the quantity, since a unit follows it.
    factor: String.raw`(?<=\d)\s*[x*×](?<factor>\d{1,6})(?<factorUnit>(?!${measures.join('|')})${unit})(?=[\s,;、。]|$)`,
    bare: String.raw`(?:(?<!\d)[x*×]\s*|(?<=^|[\s,;:=、/+&.…_—~-]|\p{Script=Han}|[\ue000-\uf8ff]))(?<bare>${writtenFigure})(?=[\s,;、/+&。!~的各和要来加拿=(]|$)`,
    // A Chinese numeral without a unit, as in 生料带二十.
    spokenAlone: String.raw`(?<=[\s各\ue000-\uf8ff])(?<spokenAlone>(?!半)${spokenFigure})(?=[\s,;。]|$)`,
    line: String.raw`(?<line>\s*\n\s*)`,
    comma: String.raw`(?<comma>\s*(?:[,;。!?~]|不是\s*${figure}\s*(?:${unit})?(?=[\s,;。!]|$)|还有|另外|以及|然后|再(?=[要来加拿])|外加)\s*)`,
    and: String.raw`(?<and>\s*(?:[、/&]|\+(?!\d)|(?<!\d)\+)\s*|(?<=[^\s,;。])[和跟与及](?=[^\s,;。])|\s+[和跟与及]\s*)`,
    colon: String.raw`(?<colon>\s*:\s*)`,
    blank: String.raw`(?<blank>(?:[\s=_|·…()]|\.{2,}|[-—–]{1,}(?=\s*\d)|[-—–]{2,})+)`,
  }
}

const isSpoken = new RegExp(`^${spokenFigure}`)

/** Converts a match of `patterns`, with its named groups, to a token. */
function tokenOf(text: string, groups: Record<string, string | undefined>, ownUnits: string[]): Token {
  const {
    afterPriceWord,
    money,
    count,
    unit,
    half,
    factor,
    factorUnit = '',
    bare = factor ?? groups.times ?? groups.spokenAlone,
  } = groups
  if (groups.priceOfUnit) return { kind: 'price', text, value: moneyOf(groups.priceOfUnit), unit: groups.unitWithPrice }
  if (groups.priceOfCount) {
    const value = round(moneyOf(groups.priceOfCount) / valueOf(groups.countWithPrice!), 12)
    return { kind: 'price', text, value, unit: groups.countedWithPrice }
  }
  const priceOfMany = groups.priceAfterMany ?? groups.priceBeforeMany
  if (priceOfMany) {
    const many = (groups.manyBeforePrice ?? groups.manyAfterPrice)!
    const value = round(moneyOf(priceOfMany) / valueOf(`一${many}`), 12)
    // Where goods are also sold in 百, the price of one could be taken for that of a hundred.
    const piece = ownUnits.includes(many) ? '个' : undefined
    return { kind: 'price', text, value, unit: groups.unitOfManyBefore ?? groups.unitOfManyAfter ?? piece }
  }
  const price = groups.rate ?? groups.onesPrice ?? afterPriceWord ?? money
  if (price) {
    const unitAfter = groups.unitAfterPrice ?? groups.unitAfterRate
    const pricedUnit = unitAfter ?? groups.unitBeforePrice ?? groups.unitBeforeRate ?? groups.boughtOne
    return { kind: 'price', text, value: moneyOf(price), unit: pricedUnit, mayBeTotal: price === money && !pricedUnit }
  }
  if (bare) return { kind: 'figure', text, value: valueOf(bare), unit: factorUnit, certainty: certainty.bare }
  if (count && unit) {
    const isSoldByWeight = isWeight.test(unit) && ownUnits.some((own) => isWeight.test(own))
    const measure = ownUnits.includes(unit) || weights.includes(unit) || isSoldByWeight ? 'measured' : 'unsoldMeasure'
    const level = [...measures, ...weights].includes(unit.toLowerCase())
      ? measure
      : isSpoken.test(count)
        ? 'spoken'
        : 'counted'
    return { kind: 'figure', text, value: valueOf(count) + (half ? 0.5 : 0), unit, certainty: certainty[level] }
  }
  if (groups.remark !== undefined) return { kind: 'note', text: groups.remark.trim() }
  if (groups.packSize) return { kind: 'words', text }
  for (const kind of ['each', 'respectively', 'change', 'cancel'] as const) if (groups[kind]) return { kind, text }
  for (const separator of ['line', 'comma', 'and', 'colon', 'blank'] as const)
    if (groups[separator] !== undefined) return { kind: 'gap', text, separator }
  if (groups.exclusion) return { kind: 'exclusion', text: groups.exclusion.trim() }
  return { kind: 'remark', text: (groups.bracketed ?? groups.content ?? '').trim() }
}

export function tokenizer(unit: string, ownUnits: string[], nextNames: string[], isName: (rest: string) => boolean) {
  const pattern = new RegExp(Object.values(patterns(unit, nextNames)).join('|'), 'giu')
  return (text: string): Token[] => {
    const tokens: Token[] = []
    let position = 0
    const addWords = (end: number) => {
      if (end > position) tokens.push({ kind: 'words', text: text.slice(position, end) })
    }
    for (const match of text.matchAll(pattern)) {
      addWords(match.index)
      // In 300套半盖铰链 the name begins with 半.
      const end = match.index + match[0].length
      const isHalfOfName = match.groups!.half && isName(text.slice(end - 1))
      const groups = isHalfOfName ? { ...match.groups, half: undefined } : match.groups!
      position = isHalfOfName ? end - 1 : end
      tokens.push(tokenOf(text.slice(match.index, position), groups, ownUnits))
    }
    addWords(text.length)
    return tokens
  }
}
