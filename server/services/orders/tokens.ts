import { figure, moneyOf, spokenFigure, valueOf, writtenFigure } from './figures'

/** Cuts an order into words, figures, prices, remarks and what stands between them. */

/** Foreign is a measure in which the book counts nothing. How surely a figure is a quantity, and no part of a name such as 钢卷尺5米 or 三只松鼠. */
export const certainty = { foreign: 0, bare: 1, measured: 2, spoken: 3, counted: 4 }

interface Piece {
  text: string
}
export interface Figure extends Piece {
  kind: 'figure'
  value: number
  unit: string
  certainty: number
}
export interface Price extends Piece {
  kind: 'price'
  value: number
}
export interface Gap extends Piece {
  kind: 'gap'
  width: 'blank' | 'colon' | 'and' | 'comma' | 'line'
}
/** 各, 改成 and 不要了 say how the figures and names beside them are meant. */
export interface Sign extends Piece {
  kind: 'words' | 'each' | 'respectively' | 'change' | 'cancel' | 'remark' | 'note'
}
export type Token = Figure | Price | Gap | Sign

const measures = '平方米 立方米 公斤 千克 毫升 平方 克 米 升 kg g ml l m'.split(' ')
/** Hardly ever the size of a goods. */
const weights = '斤 两 吨 方'.split(' ')
const counts = [
  ...'个只件箱盒包袋瓶罐桶把支枝根条张片块卷捆套台双副付对顶本册辆部粒颗板版提扎打筒盘组听串份次盏架米令刀板筐框壶杯排节樘扇匹棵株朵尾头枚坛盆束幅',
  'pcs',
  'pc',
  'ea',
]
const latin = /^[a-z]+$/i

/** The pattern of the usual units and those of the book. 10卷装 is a size, 四件套 a name. */
export function unitPattern(ownUnits: string[]): string {
  const units = [...new Set([...measures, ...weights, ...counts, ...ownUnits.filter((unit) => /^\p{L}+$/u.test(unit))])]
  const anyOf = (some: string[]) => some.sort((a, b) => b.length - a.length).join('|')
  const han = anyOf(units.filter((unit) => !latin.test(unit)))
  return `(?:(?:${han})(?!性|(?<=两)[${counts.join('')}]|装(?=的|[^a-z\\p{Script=Han}]|$)|套(?=\\s|\\d|$))|(?:${anyOf(units.filter((unit) => latin.test(unit)))})(?![a-z]))`
}

function patterns(unit: string) {
  const small = String.raw`(?:\d{1,2}|[一二三四五六七八九])(?![\d.]|${unit})[毛角]?`
  const yuan = String.raw`${figure}\s*(?:块钱|[元块](?:${small})?|毛钱?)`
  const perUnit = String.raw`(?:\s*[/每]\s*${unit}|一${unit})`
  const announced = String.raw`(?:单价|价格|价钱|[@¥]|按)\s*(?:[:是为]|就?按)?\s*¥?`
  const eachAt = String.raw`(?:每|(?<=(?:^|${unit})\s*)一)${unit}\s*`
  const surelyMoney = String.raw`(?=${figure}\s*(?:元(?!\p{Script=Han}*(?:奶|豆|猪))|毛(?![巾毯线衣刷豆肚])|块(?:钱|${small}|${perUnit})))`
  // The figures in 6×100 and M8 are sizes; the one after 20mm is none.
  const outsideSize = String.raw`(?<!\d[x*×]|(?<![\da-z])[a-z]*[a-wyz])`
  // In 单控20 双控15 the 双 begins the next name.
  const endsName = String.raw`(?<=\p{Script=Han}\d+)\s+\p{Script=Han}{2}`
  const notWanted = '(?:都|全部?|先|就|暂时)?(?:不(?:要|用|需要|拿|订|来)|取消|别要|别发)(?:了|啦)?'
  return {
    remark: String.raw`(?<=[^\s,;、。])\((?<bracketed>[^()\n]*)\)|备注[:\s]*(?<remark>[^\n]*)|(?<content>每${unit}\s*[有装]?\s*${figure}\s*(?!块)${unit})|(?<unwanted>不是[^,;。!\s]*的(?=[\s,;。!]|$)|其中[^,;。\n]*\d[^,;。\n]*|(?:不要|别要|别拿|别发|除了|不含)(?!了|啦|[\s,;。!]|$)[^,;。!\n]+)`,
    // 500ml*15瓶 10箱 is ten of what holds fifteen.
    pack: String.raw`(?<pack>${writtenFigure}\s*(?:${measures.join('|')})\s*[x*×]\s*\d+\s*${unit}(?=[^,;。\n]*\d))`,
    cancel: String.raw`(?<cancel>${notWanted}(?=[\s,;。!~]|$))`,
    change: String.raw`(?<change>(?:[哦噢啊额呃]\s*)?(?:不对|不是\s*${figure}\s*(?:${unit})?\s*,?\s*而?是|不是|说错了?|写错了?|打错了?|搞错了?|错了|更正|应该是|不(?=\s*[,:]\s*(?:是|要)?\s*${figure})|(?:数量)?(?:改|换|变|加|减|调)(?:成|为|到)|改(?=${figure})|[哦噢]不)(?:\s*[,，]?\s*(?:是|要))?)`,
    // After a quantity 46一只 is what one costs.
    oneAt: String.raw`(?<=${unit}[\s,]+)(?<oneAt>${writtenFigure})一${unit}`,
    rate: String.raw`(?:每${unit}\s*:?\s*|(?=${writtenFigure}\s*/\s*${unit}))(?<rate>${writtenFigure})(?![\d.])(?:\s*/\s*${unit}|(?!\s*(?:${unit}|[元块毛])))`,
    price: `(?:(?:${announced}|${eachAt}(?=${yuan}))(?<announced>${yuan}|${figure})|${surelyMoney}(?<money>${yuan}))${perUnit}?算?`,
    respectively: '(?<respectively>分别(?:各?[要来拿是为])?)',
    each: String.raw`(?<each>(?:的|都)?\s*(?:各(?:自|种|样|色)?(?=[要来拿发订]|\s*${figure}|\s*$)|(?:每[样种款个]各?|一样)(?=[要来拿]?\s*${figure})|都(?=[要来拿]\s*${figure}))(?:要|来|拿|发|订)?)`,
    // 5x可乐 and 5×可乐 count as 可乐x5 does.
    times: String.raw`(?<=^|[\s,;、])(?<times>\d{1,6})\s*[x*×](?=\s*[\p{Script=Han}\ue000-\uf8ff])`,
    quantity: String.raw`${outsideSize}(?<count>${figure})(?!${endsName})\s*(?<unit>${unit})(?<half>半)?`,
    // In M8×80×6包 the last factor counts, where a unit ends the name.
    factor: String.raw`(?<=\d)\s*[x*×](?<factor>\d{1,6})(?<factorUnit>(?!${measures.join('|')})${unit})(?=[\s,;。]|$)`,
    bare: String.raw`(?:(?<!\d)[x*×]\s*|(?<=^|[\s,;:=、/+&.…_—-]|\p{Script=Han}|[\ue000-\uf8ff]))(?<bare>${writtenFigure})(?=[\s,;、/+&。!~的各和要来加拿=]|$)`,
    // 生料带二十
    spokenAlone: String.raw`(?<=[\s各\ue000-\uf8ff])(?<spokenAlone>(?!半)${spokenFigure})(?=[\s,;。]|$)`,
    line: String.raw`(?<line>\s*\n\s*)`,
    comma: String.raw`(?<comma>\s*(?:[,;。!?~]|还有|另外|以及|然后|再(?=[要来加拿])|外加)\s*)`,
    and: String.raw`(?<and>\s*(?:[、/&]|\+(?!\d)|(?<!\d)\+)\s*|(?<=[^\s,;。])[和跟与及](?=[^\s,;。])|\s+[和跟与及]\s*)`,
    colon: String.raw`(?<colon>\s*:\s*)`,
    blank: String.raw`(?<blank>(?:[\s=_|·…()]|\.{2,}|[-—–]{1,}(?=\s*\d)|[-—–]{2,})+)`,
  }
}

const isSpoken = new RegExp(`^${spokenFigure}`)

function tokenOf(text: string, groups: Record<string, string | undefined>, ownUnits: string[]): Token {
  const {
    announced,
    money,
    count,
    unit,
    half,
    factor,
    factorUnit = '',
    bare = factor ?? groups.times ?? groups.spokenAlone,
  } = groups
  const price = groups.rate ?? groups.oneAt ?? announced ?? money
  if (price) return { kind: 'price', text, value: moneyOf(price) }
  if (bare) return { kind: 'figure', text, value: valueOf(bare), unit: factorUnit, certainty: certainty.bare }
  if (count && unit) {
    const measure = ownUnits.includes(unit) || weights.includes(unit) ? 'measured' : 'foreign'
    const how = [...measures, ...weights].includes(unit.toLowerCase())
      ? measure
      : isSpoken.test(count)
        ? 'spoken'
        : 'counted'
    return { kind: 'figure', text, value: valueOf(count) + (half ? 0.5 : 0), unit, certainty: certainty[how] }
  }
  if (groups.remark !== undefined) return { kind: 'note', text: groups.remark.trim() }
  if (groups.pack) return { kind: 'words', text }
  for (const kind of ['each', 'respectively', 'change', 'cancel'] as const) if (groups[kind]) return { kind, text }
  for (const width of ['line', 'comma', 'and', 'colon', 'blank'] as const)
    if (groups[width] !== undefined) return { kind: 'gap', text, width }
  return { kind: 'remark', text: (groups.bracketed ?? groups.content ?? groups.unwanted ?? '').trim() }
}

export function tokenizer(unit: string, ownUnits: string[]) {
  const pattern = new RegExp(Object.values(patterns(unit)).join('|'), 'giu')
  return (text: string): Token[] => {
    const tokens: Token[] = []
    let place = 0
    const takeWords = (end: number) => {
      if (end > place) tokens.push({ kind: 'words', text: text.slice(place, end) })
    }
    for (const found of text.matchAll(pattern)) {
      takeWords(found.index)
      tokens.push(tokenOf(found[0], found.groups!, ownUnits))
      place = found.index + found[0].length
    }
    takeWords(text.length)
    return tokens
  }
}
