import { pinyin } from 'pinyin-pro'
import { memoize } from '../../core/memo'
import { spokenFigure, valueOf } from './figures'
import { fold } from './names'
import { inSimplified } from './simplified'
import { inOtherWords } from './synonyms'

/**
 * Finds the goods that a name of an order means. All that the order says must be true of the goods, and no other
 * goods may fit as well: a wrong goods on a bill is noticed late, a missing one at once.
 */

interface Findable {
  goodsName: string
  specs: string
  /** The goods' number and barcodes, which count only when they are given whole. */
  codes: string[]
  /** Colours and sizes that are chosen on the bill, and so are no part of the name. */
  choices?: string[]
}

export interface Meaning<Goods> {
  /** All that may be meant. */
  goods: Goods[]
  /** The first of them is meant, and no other. */
  isSure: boolean
}

const soundOf = memoize((sign) => pinyin(inSimplified(sign), { toneType: 'none' }))

/** The units of sizes, by what they measure, with how many of the smallest one they are. */
const scales: Record<string, Record<string, number>> = {
  // Tools of 8寸 are sold as 200mm.
  length: { mm: 1, 毫米: 1, 厘: 1, cm: 10, 厘米: 10, 公分: 10, 寸: 25, m: 1000, 米: 1000 },
  weight: { g: 1, 克: 1, 斤: 500, kg: 1000, 公斤: 1000, 千克: 1000 },
  volume: { ml: 1, 毫升: 1, l: 1000, 升: 1000 },
  section: { 平方毫米: 1, 平方: 1, 平: 1, 方: 1 },
  power: { w: 1, 瓦: 1, kw: 1000 },
  voltage: { v: 1, 伏: 1 },
  current: { a: 1, 安: 1 },
  size: { 码: 1, 号: 1 },
  grit: { 目: 1 },
  stage: { 段: 1 },
  degree: { 度: 1, '°c': 1 },
}
const measures = new Map(
  Object.entries(scales).flatMap(([kind, units]) =>
    Object.entries(units).map(([unit, factor]) => [unit, { kind, factor }] as const),
  ),
)
const measure = [...measures.keys()].sort((a, b) => b.length - a.length).join('|')
const spokenSize = new RegExp(`${spokenFigure}(?=${measure}|[线位孔]|$)`, 'g')
/** In M8平垫 and 20方管 the figure has no unit. */
const measured = new RegExp(String.raw`(\d+(?:\.\d+)?)\s*(?:(${measure})(?![a-z]|(?<=平)[垫板面]|(?<=方)[管形]))?`, 'g')

interface Figure {
  value: number
  kind: string
  factor: number
}

const isSame = (a: Figure, b: Figure) =>
  a.value === b.value
    ? !a.kind || !b.kind || a.kind === b.kind
    : a.kind === b.kind && a.value * a.factor === b.value * b.factor

interface Traits {
  /** Chinese characters and whole words of letters. */
  signs: string[]
  figures: Figure[]
  /** All of it, without blanks. */
  text: string
}

export const colours = '红黄蓝绿黑白灰银金橙紫粉棕青彩'
const colourSign = new RegExp(`(?<=[${colours}])色`, 'g')
const endingColour = new RegExp(`(?<=\\p{Script=Han}{2})[${colours}]色$`, 'u')

/** 红色 and 红 are one colour, the M of M码 and of M one size. */
const plainly = (text: string) =>
  inSimplified(text)
    .normalize('NFKC')
    .toLowerCase()
    .replace(/mm2(?!\d)/g, '平方')
    .replace(colourSign, '')
    .replace(/(?<![a-z])([smlx]+)码/g, '$1')
    .replace(/(?<=\d)\s*[x×*乘]\s*(?=\d)/g, ' ')
    .replace(/(?<=\d(?:[mc]?m|毫米|厘米|公分|米)?)(?:[长宽高]|孔距|口径|直径)/g, '')
    .replaceAll('的', ' ')

function traitsOf(name: string): Traits {
  const text = plainly(name).replace(spokenSize, (spoken) => ` ${valueOf(spoken)}`)
  const figures: Figure[] = []
  const words = text.replace(measured, (_, value: string, unit?: string) => {
    const { kind, factor } = measures.get(unit ?? '') ?? { kind: '', factor: 1 }
    figures.push({ value: Number(value), kind, factor })
    return ' '
  })
  return { signs: words.match(/\p{Script=Han}|[a-z]+/gu) ?? [], figures, text: text.replaceAll(' ', '') }
}

/** Words around a name that say nothing of the goods. */
const idle = new Set([...'装款牌型号味要用个那这种些货支只把条'])

const withoutFigures = (text: string) => text.replace(measured, ' ').trim()

/** The first or the longest word says what the goods is, and its last character must not be missing: 玻璃胶 is no 玻璃胶枪. */
function headsOf(name: string, specs: string): string[] {
  const bare = specs && name.endsWith(specs) && name !== specs ? name.slice(0, -specs.length) : name
  const words = withoutFigures(plainly(bare.replace(endingColour, '')))
    .split(/\s+/)
    .map((word) => word.replace(/(?<=\p{Script=Han}{2})[a-z]+$/u, ''))
    .filter((word) => /\p{Script=Han}$/u.test(word))
  const longest = words.find((word) => words.every(({ length }) => length <= word.length))
  return [...new Set([words.at(0), longest])].flatMap((word) => word?.at(-1) ?? [])
}

/** What a name says word by word. */
interface Words {
  first: string
  others: string[]
  /** Its further words with a figure, such as 先玉335, which are names by themselves. */
  models: string[]
  heads: string[]
}

interface Entry<Goods> extends Traits {
  goods: Goods
  choices: Traits
  /** Worked out when something asked is true of the goods, which is seldom. */
  words?: Words
}

const modelOf = ({ signs, figures }: Traits) => signs.join('') + figures.map(({ value }) => value).join('')

function wordsOf(entry: Entry<Findable>): Words {
  if (entry.words) return entry.words
  const { goodsName, specs } = entry.goods
  const words = goodsName.split(' ').map(traitsOf)
  const [first, ...others] = words.map(({ signs }) => signs.filter(isHan).join(''))
  const models = words
    .slice(1)
    .filter(({ figures }) => figures.length)
    .map(modelOf)
  return (entry.words = { first, others, models, heads: headsOf(goodsName, specs) })
}

const none: Traits = { signs: [], figures: [], text: '' }

function entryOf<Goods extends Findable>(goods: Goods): Entry<Goods> {
  const { goodsName, specs, choices = [] } = goods
  const traits = traitsOf(goodsName.includes(specs) ? goodsName : `${goodsName} ${specs}`)
  return { ...traits, goods, choices: choices.length ? traitsOf(choices.join(' ')) : none }
}

/** All other signs are words of small letters. */
const isHan = (sign: string) => sign > 'z'

/** 漏保 is short for 漏电保护器, and 单开双控 for 单开开关 双控. */
function isShortFor(name: string, { first, others }: Words): boolean {
  const isInitials =
    name.length === 2 && first.length > 3 && name[0] === first[0] && [2, 4].includes(first.indexOf(name[1], 1))
  const isKind = (other: string) =>
    name.length >= other.length + 2 && name.includes(other) && first.startsWith(name.replace(other, ''))
  return isInitials || others.some((other) => other.length > 1 && other !== '透明' && isKind(other))
}

/** What a goods comes as, which is often left out: 感冒灵 is 感冒灵颗粒. */
const forms = /^(?:缓释|软|分散)?(?:颗粒|胶囊|口服液|糖浆|软膏|乳膏|冲剂|喷雾|气雾剂|饮料|酸奶|胶带|胶布)$/

/** Whether what was asked says which goods, and not merely which kind of it. */
function isNamed(words: Words, asked: Traits, heard: Set<string>): boolean {
  const { signs, figures } = asked
  const { heads, first, models } = words
  const name = signs.filter(isHan).join('')
  // 美纹纸20mm is enough for 美纹纸胶带 20mm.
  const rest = name.length > 1 && first.startsWith(name) ? first.slice(name.length) : ''
  return (
    !heads.length ||
    heads.some((head) => signs.includes(head) || heard.has(head)) ||
    (first.length > 2 && name.includes(first)) ||
    (name.length > 1 && figures.length > 0 && models.includes(modelOf(asked))) ||
    /^[圈器头]$/.test(rest) ||
    (name.length > 2 && rest.length > 1 && (figures.length > 0 || signs.length > name.length || forms.test(rest))) ||
    isShortFor(name, words)
  )
}

function isWithin(part: string, word: string): boolean {
  let place = 0
  for (const sign of word) if (sign === part[place]) place++
  return place === part.length
}

/** Whether the words of a name are still to be seen in what was asked: 头灯 is not made of 应急灯 双头. */
function isMadeOf(name: string, all: string[]): boolean {
  if (all.some((word) => isWithin(name, word))) return true
  return Array.from({ length: Math.max(name.length - 1, 0) }, (_, index) => index + 1).some((cut) => {
    const [start, end] = [name.slice(0, cut), name.slice(cut)]
    const isPart = (part: string) =>
      all.some((word) => word.startsWith(part) || (word.includes(part) && (part.length > 1 || colours.includes(part))))
    return (isPart(start) && isMadeOf(end, all)) || (isPart(end) && isMadeOf(start, all))
  })
}

/** One character beside a colour or a kind is too little: 透明胶 is no 硅酮胶 透明, 鸡肉 no 鸡胸肉. */
function isVague(name: string, words: Words): boolean {
  if (name.length < 2 || name === words.first || isShortFor(name, words)) return false
  const kinds = [...words.others].sort((a, b) => b.length - a.length)
  const rest = kinds.reduce((left, kind) => left.replace(kind, ''), name)
  return (
    rest.length === 1 ||
    (rest.length === 2 && !words.first.includes(rest) && !kinds.some((kind) => kind.includes(rest)))
  )
}

/** How well the goods fits what was asked, or 0 where something asked is not true of it. */
function fit(asked: Traits, entry: Entry<Findable>): number {
  const figures = [...entry.figures]
  for (const figure of asked.figures) {
    const place = figures.findIndex((other) => isSame(figure, other))
    if (place >= 0) figures.splice(place, 1)
    else if (!entry.choices.figures.some((other) => isSame(figure, other))) return 0
  }

  const left = [...entry.signs]
  const heard = new Set<string>()
  /** What was asked, as the goods writes it. */
  const meant = asked.signs.map((sign) => {
    const place = left.indexOf(sign)
    if (place >= 0) left.splice(place, 1)
    return place < 0 ? '' : sign
  })
  let misheard = 0
  for (const [index, sign] of asked.signs.entries()) {
    if (meant[index] || entry.choices.signs.includes(sign) || (idle.has(sign) && asked.signs.length > 1)) continue
    const place = colours.includes(sign)
      ? -1
      : left.findIndex((other) => isHan(sign) && soundOf(other) === soundOf(sign))
    if (place < 0) return 0
    heard.add(left[place])
    ;[meant[index]] = left.splice(place, 1)
    misheard++
  }
  if (misheard && misheard * 2 > asked.signs.filter((sign) => !idle.has(sign)).length) return 0
  const words = wordsOf(entry)
  const written = meant.filter(isHan).join('')
  if (!isNamed(words, asked, heard) || !isMadeOf(written, [words.first, ...words.others])) return 0
  if (asked.signs.every(isHan) && isVague(written, words)) return 0
  const name = asked.signs.join('')
  const isWhole = !left.length && !figures.length
  const isFirst = words.first === name || (words.first.length > 1 && !misheard && name.includes(words.first))
  const isTogether = entry.signs.join('').includes(name)
  // SPF50 is meant by SPF50 rather than by SPF30 50ml.
  const hasModel = words.models.some((model) => /[a-z]\d/.test(model) && asked.text.includes(model))
  // 双控单开开关 holds the same characters as 双开开关 单控.
  const worth = isWhole ? 8 : isFirst ? 6 : isTogether ? 4 : 2
  return worth - (misheard ? 1 : 0) + (hasModel ? 0.5 : 0) + (isFirst ? 0.2 : 0)
}

const mostCandidates = 10
const mostAlike = 200

export type Matcher<Goods> = (name: string) => Meaning<Goods>

function addTo<Key, Value>(lists: Map<Key, Value[]>, key: Key, value: Value): void {
  const list = lists.get(key)
  if (list) list.push(value)
  else lists.set(key, [value])
}

/** Where the goods of a catalogue are found. */
interface Index<Goods> {
  bySound: Map<string, Set<Goods>>
  byCode: Map<string, Goods[]>
  /** Only those that something was asked about. */
  entries: Map<Goods, Entry<Goods>>
}

const indexes = new WeakMap<Findable[], Index<Findable>>()

function indexOf<Goods extends Findable>(catalogue: Goods[]): Index<Goods> {
  const known = indexes.get(catalogue) as Index<Goods> | undefined
  if (known) return known
  const bySound = new Map<string, Set<Goods>>()
  const byCode = new Map<string, Goods[]>()
  for (const goods of catalogue) {
    const { goodsName, specs, codes, choices = [] } = goods
    const written = `${goodsName} ${specs} ${choices.join(' ')}`.normalize('NFKC').toLowerCase()
    for (const sign of written.match(/\p{Script=Han}|[a-z]+/gu) ?? []) {
      const sound = soundOf(sign)
      const alike = bySound.get(sound)
      if (alike) alike.add(goods)
      else bySound.set(sound, new Set([goods]))
    }
    // A goods whose number is its name or its barcode is still one goods.
    for (const code of new Set([goodsName, ...codes].map(fold))) addTo(byCode, code, goods)
  }
  const index = { bySound, byCode, entries: new Map<Goods, Entry<Goods>>() }
  indexes.set(catalogue, index as unknown as Index<Findable>)
  return index
}

/** Answers what a name means. The goods are looked up by the sounds of their names, and only those found are looked into. */
export function meanings<Goods extends Findable>(catalogue: Goods[]): Matcher<Goods> {
  const { bySound, byCode, entries } = indexOf(catalogue)

  function entryFor(goods: Goods): Entry<Goods> {
    if (!entries.has(goods)) entries.set(goods, entryOf(goods))
    return entries.get(goods)!
  }

  function search(name: string): Meaning<Goods> {
    const named = byCode.get(fold(name)) ?? byCode.get(fold(inSimplified(name)))
    if (named) return { goods: named, isSure: named.length === 1 }
    const asked = traitsOf(name)
    const telling = asked.signs.filter((sign) => !idle.has(sign))
    const [fewest = new Set<Goods>(), ...others] = telling
      .map((sign) => bySound.get(soundOf(sign)) ?? new Set<Goods>())
      .sort((a, b) => a.size - b.size)
    // One character that so many goods have names none of them.
    if (telling.length === 1 && isHan(telling[0]) && fewest.size > mostAlike) return { goods: [], isSure: false }
    const fits: { goods: Goods; worth: number }[] = []
    for (const goods of fewest) {
      const worth = others.every((other) => other.has(goods)) && fit(asked, entryFor(goods))
      if (worth) fits.push({ goods, worth })
    }
    fits.sort((a, b) => b.worth - a.worth)
    return { goods: fits.map(({ goods }) => goods), isSure: fits.length === 1 || fits[0]?.worth > fits[1]?.worth }
  }

  return memoize((name) => {
    const found = search(name)
    if (found.goods.length) return found
    return (
      inOtherWords(name)
        .map(search)
        .find(({ goods }) => goods.length) ?? found
    )
  })
}

const stemOf = ({ goodsName }: Findable) => goodsName.split(' ')[0]

/**
 * Answers for a name the goods that it means, followed by those for which it may have been mistaken: its other sizes
 * and colours. A name that leaves a choice is answered with nothing, since the first goods would count as chosen.
 */
export function matcher<Goods extends Findable>(catalogue: Goods[]): (name: string) => Goods[] {
  const meaningOf = meanings(catalogue)
  const alike = new Map<string, Goods[]>()
  for (const goods of catalogue) addTo(alike, stemOf(goods), goods)
  return (name) => {
    const { goods, isSure } = meaningOf(name)
    return isSure ? [...new Set([...goods, ...alike.get(stemOf(goods[0]))!])].slice(0, mostCandidates) : []
  }
}
