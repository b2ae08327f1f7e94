import { pinyin } from 'pinyin-pro'
import { memoize } from '../../core/memo'
import { spokenFigure, valueOf } from './numerals'
import { fold } from './nameMasking'
import { inSimplified } from './simplified'
import { inOtherWords } from './synonyms'

/**
 * Finds the goods of the book that a name in an order means. The goods must have everything that the order names, and
 * must fit better than all others. The rules are strict, since users overlook a wrong goods on a bill, but not a
 * missing one.
 */

export interface NamedGoods {
  goodsName: string
  /** The colours and the sizes of which one each is chosen on the bill. They are not part of the goods' name. */
  choices?: string[][]
}

interface SearchableGoods extends NamedGoods {
  specs: string
  /** The number of the goods and its barcodes. Only a whole code matches. */
  codes: string[]
}

export interface Match<Goods> {
  /** All goods that the name may mean, the best match first. */
  goods: Goods[]
  /** Whether the first one fits better than all others. */
  isSure: boolean
  /** The only goods whose name contains this one, if there is just one. */
  onlyHolder?: Goods
}

const soundOfCharacter = memoize((character) => pinyin(inSimplified(character), { toneType: 'none' }))

/**
 * The pinyin without tones. Speech recognition and typing confuse characters of the same sound: 生料袋 for 生料带. The
 * letters of other words are separated, since li does not sound like 李.
 */
const soundOf = (term: string) => (isChinese(term) ? soundOfCharacter(term) : [...term].join(' '))

/** The units of sizes by the quantity that they measure, each in multiples of the smallest one. */
const unitScales: Record<string, Record<string, number>> = {
  // An inch counts as 25 mm, since tools of 8寸 are sold as 200mm.
  length: { mm: 1, 毫米: 1, 厘: 1, cm: 10, 厘米: 10, 公分: 10, 寸: 25, m: 1000, 米: 1000 },
  weight: { g: 1, 克: 1, 斤: 500, kg: 1000, 公斤: 1000, 千克: 1000 },
  volume: { ml: 1, 毫升: 1, l: 1000, 升: 1000 },
  cup: { oz: 1, 盎司: 1 },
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
  Object.entries(unitScales).flatMap(([dimension, units]) =>
    Object.entries(units).map(([unit, factor]) => [unit, { dimension, factor }] as const),
  ),
)
const measure = [...measures.keys()].sort((a, b) => b.length - a.length).join('|')
const spokenSize = new RegExp(`${spokenFigure}(?=${measure}|[线位孔]|$)`, 'g')
/** A number with its measure. In M8平垫, 20方管 and 157 A4, 平, 方 and A belong to the name instead. */
const numberWithMeasure = new RegExp(
  String.raw`(\d+(?:\.\d+)?)\s*(?:(${measure})(?![a-z]|(?<=\s[a-z])\d|(?<=米)色|(?<=平)[垫板面]|(?<=方)[管形]))?`,
  'g',
)

/** A number in a name, usually a size. */
interface Figure {
  value: number
  /** What its unit measures, as in `unitScales`; empty without a unit. */
  dimension: string
  factor: number
}

const isSame = (a: Figure, b: Figure) =>
  a.value === b.value
    ? !a.dimension || !b.dimension || a.dimension === b.dimension
    : a.dimension === b.dimension && a.value * a.factor === b.value * b.factor

/** What a name consists of. */
interface Features {
  /** Single Chinese characters, and words in Latin letters. */
  terms: string[]
  figures: Figure[]
  /** The whole normalised name, without spaces. */
  text: string
}

export const colours = '红黄蓝绿黑白灰银金橙紫粉棕青彩'
/** A colour alone names no goods, and neither does 米白. But 米粉 does. */
const colourAlone = new RegExp(`^(?:[深浅大湖天宝藏军墨乳玫酒土杏荧]|米(?!粉))?[${colours}]+$|^透明$`)
const colourSuffix = new RegExp(`(?<=[${colours}])色`, 'g')
const endingColour = new RegExp(`(?<=\\p{Script=Han}{2})[${colours}]色(?=\\s*\\d|$)`, 'u')

/** Converts xxl to 2xl. The text must be in lower case. */
export const withLettersCounted = (text: string) =>
  text.replace(/(?<![a-z\d])x{2,4}(?=l(?![a-z]))/g, (letters) => `${letters.length}x`)

/** Converts different spellings to one: 红色 to 红, M码 to M, XXL to 2XL, mm2 to 平方. */
const normalised = (text: string) =>
  withLettersCounted(inSimplified(text).normalize('NFKC').toLowerCase())
    .replace(/mm2(?!\d)/g, '平方')
    .replace(colourSuffix, '')
    .replace(/(?<![a-z])([smlx]+)码/g, '$1')
    .replace(/(?<=\d)\s*[x×*乘]\s*(?=\d)/g, ' ')
    .replace(/(?<=\d(?:[mc]?m|毫米|厘米|公分|米)?)(?:[长宽高]|孔距|口径|直径)/g, '')
    .replaceAll('的', ' ')

function featuresOf(name: string): Features {
  const text = normalised(name).replace(spokenSize, (spoken) => ` ${valueOf(spoken)}`)
  const figures: Figure[] = []
  const words = text.replace(numberWithMeasure, (_, value: string, unit?: string) => {
    const { dimension, factor } = measures.get(unit ?? '') ?? { dimension: '', factor: 1 }
    figures.push({ value: Number(value), dimension, factor })
    return ' '
  })
  return { terms: words.match(/\p{Script=Han}|[a-z]+/gu) ?? [], figures, text: text.replaceAll(' ', '') }
}

/** Words in an order that need not occur in the name of the goods. */
const stopWords = new Set([...'装款牌型号味要用个那这种些货支只把条'])

/** What ends the name of a flavour, a size or a style, and is often omitted: 鸡肉2kg means 鸡肉味2kg. */
const varietySuffixes = '味号款型'
const endingSuffix = new RegExp(`(?<=.{2})[${varietySuffixes}]$|(?<=试用|体验|旅行|便携|家庭|补充|替换|礼盒)装$`)

/** The words of a name, without its sizes: 鸡肉味2kg and 鸡肉味10kg are one product. */
const productOf = ({ terms }: Features) => terms.filter((term) => !varietySuffixes.includes(term)).join('')

const withoutFigures = (text: string) => text.replace(numberWithMeasure, ' ').trim()

/**
 * The last characters of the first and of the longest word of a name. They say what the goods is, so an order must
 * contain one of them: 玻璃胶 does not mean 玻璃胶枪.
 */
function headCharactersOf(name: string, specs: string): string[] {
  const withoutSpecs = specs && name.endsWith(specs) && name !== specs ? name.slice(0, -specs.length) : name
  const words = withoutFigures(normalised(withoutSpecs.replace(endingColour, '')))
    .split(/\s+/)
    .map((word) => word.replace(endingSuffix, '').replace(/(?<=\p{Script=Han}{2})[a-z]+$/u, ''))
    .filter((word) => /\p{Script=Han}$/u.test(word))
  const longest = words.find((word) => words.every(({ length }) => length <= word.length))
  return [...new Set([words.at(0), longest])].flatMap((word) => word?.at(-1) ?? [])
}

/** The words of a goods' name. */
interface NameParts {
  /** The Chinese characters of the first word, and of each other one. */
  first: string
  others: string[]
  /** The Latin letters of the first word, such as PVC in PVC手套. */
  letters: string[]
  /** Further words with a number, such as 先玉335. An order may use them instead of the name. */
  models: string[]
  headCharacters: string[]
}

/** A goods with the features of its name. */
interface Entry<Goods> extends Features {
  goods: Goods
  choices: Features
  /** Computed when first needed, which is only for a few goods. */
  parts?: NameParts
}

const modelOf = ({ terms, figures }: Features) => terms.join('') + figures.map(({ value }) => value).join('')

function partsOf(entry: Entry<SearchableGoods>): NameParts {
  if (entry.parts) return entry.parts
  const { goodsName, specs } = entry.goods
  const words = goodsName.split(' ').map(featuresOf)
  const [first, ...others] = words.map(({ terms }) => terms.filter(isChinese).join(''))
  const models = words
    .slice(1)
    .filter(({ figures }) => figures.length)
    .map(modelOf)
  const letters = words[0].terms.filter((term) => !isChinese(term))
  return (entry.parts = { first, others, letters, models, headCharacters: headCharactersOf(goodsName, specs) })
}

const noFeatures: Features = { terms: [], figures: [], text: '' }

function entryOf<Goods extends SearchableGoods>(goods: Goods): Entry<Goods> {
  const { goodsName, specs, choices = [] } = goods
  const features = featuresOf(goodsName.includes(specs) ? goodsName : `${goodsName} ${specs}`)
  return { ...features, goods, choices: choices.length ? featuresOf(choices.flat().join(',')) : noFeatures }
}

/** Whether a term is a Chinese character. All others are words in lower-case Latin letters. */
const isChinese = (term: string) => term > 'z'

/** Whether a name is a usual abbreviation, such as 漏保 for 漏电保护器 and 单开双控 for 单开开关 双控. */
function isShortFor(name: string, { first, others }: NameParts): boolean {
  const isInitials =
    name.length === 2 && first.length > 3 && name[0] === first[0] && [2, 4].includes(first.indexOf(name[1], 1))
  const isWithOther = (other: string) =>
    name.length >= other.length + 2 && name.includes(other) && first.startsWith(name.replace(other, ''))
  return isInitials || others.some((other) => other.length > 1 && other !== '透明' && isWithOther(other))
}

/** The form in which a product is sold. Orders often omit it: 感冒灵 means 感冒灵颗粒. */
const productForms = /^(?:缓释|软|分散)?(?:颗粒|胶囊|口服液|糖浆|软膏|乳膏|冲剂|喷雾|气雾剂|饮料|酸奶|胶带|胶布)$/

/** Whether the query contains enough of the goods' name, and not only its colour, size or kind. */
function isNamed(parts: NameParts, query: Features, soundAlikes: Set<string>): boolean {
  const { terms, figures } = query
  const { headCharacters, first, models } = parts
  const name = terms.filter(isChinese).join('')
  // 美纹纸20mm is enough for 美纹纸胶带 20mm.
  const rest = name.length > 1 && first.startsWith(name) ? first.slice(name.length) : ''
  return (
    !headCharacters.length ||
    headCharacters.some((head) => terms.includes(head) || soundAlikes.has(head)) ||
    (first.length > 2 && name.includes(first)) ||
    (name.length > 1 && figures.length > 0 && models.includes(modelOf(query))) ||
    /^[圈器头]$/.test(rest) ||
    (name.length > 2 &&
      rest.length > 1 &&
      (figures.length > 0 || terms.length > name.length || productForms.test(rest))) ||
    isShortFor(name, parts)
  )
}

/** Whether the characters of `part` occur in `word` in the same order, perhaps with others between them. */
function isSubsequence(part: string, word: string): boolean {
  let position = 0
  for (const term of word) if (term === part[position]) position++
  return position === part.length
}

/**
 * Whether a name can be cut into parts that each begin a word or are longer than one character. Single characters from
 * different words are not enough: 头灯 does not mean 应急灯 双头.
 */
function isMadeOf(name: string, words: string[]): boolean {
  const isWithinWord = (part: string) => words.some((word) => isSubsequence(part, word))
  if (isWithinWord(name)) return true
  const isPart = (part: string) =>
    words.some((word) => word.startsWith(part) || (word.includes(part) && (part.length > 1 || colours.includes(part))))
  /** The positions before and after which the name consists of parts. What remains between two of them is one, too. */
  const [starts, ends] = [[0], [name.length]]
  for (let cut = 1; cut < name.length; cut++) {
    if (starts.some((start) => isPart(name.slice(start, cut)))) starts.push(cut)
    if (ends.some((end) => isPart(name.slice(-cut, end)))) ends.push(name.length - cut)
  }
  return starts.some((start) => ends.some((end) => start < end && isWithinWord(name.slice(start, end))))
}

/** Whether too little of the first word is named: 透明胶 does not mean 硅酮胶 透明, and 鸡肉 does not mean 鸡胸肉. */
function isVague(name: string, parts: NameParts): boolean {
  const { first, others } = parts
  if (name.length < 2 || name === first || isShortFor(name, parts)) return false
  const furtherWords = [...others].sort((a, b) => b.length - a.length)
  const rest = furtherWords.reduce((remaining, word) => remaining.replace(word, ''), name)
  return (
    rest.length === 1 ||
    (rest.length === 2 && !first.includes(rest) && !furtherWords.some((word) => word.includes(rest)))
  )
}

const hasFigures = ({ figures, choices }: Entry<SearchableGoods>, wanted: Figure[]) =>
  wanted.every((figure) => [...figures, ...choices.figures].some((other) => isSame(figure, other)))

const hasTerms = ({ terms }: Features, wanted: string[]) =>
  wanted.every((term) => {
    const isTerm = (other: string) => other === term
    return terms.filter(isTerm).length >= wanted.filter(isTerm).length
  })

const featuresOfChoice = memoize(featuresOf)

/** Whether one colour and one size have all these features. In 军绿 165 170 there are two sizes, so two rows are meant. */
function isOneChoice({ terms, figures }: Pick<Features, 'terms' | 'figures'>, choices: string[][] = []): boolean {
  let rest = { terms, figures }
  for (const list of choices) {
    const without = list.map(featuresOfChoice).map((choice) => ({
      // Each only once: XL 2XL are two sizes.
      terms: rest.terms.filter((term, index) => !choice.terms.includes(term) || rest.terms.indexOf(term) < index),
      figures: rest.figures.filter((figure) => !choice.figures.some((other) => isSame(figure, other))),
    }))
    const restLength = (each: typeof rest) => each.terms.length + each.figures.length
    rest = without.reduce((best, each) => (restLength(each) < restLength(best) ? each : best), rest)
  }
  return !rest.terms.length && !rest.figures.length
}

/** The colour and the size of the goods that a name contains, each undefined if there is none. */
export function choicesIn(name: string, { goodsName, choices = [] }: NamedGoods): (string | undefined)[] {
  const { terms, figures } = featuresOf(name)
  const isIn = (choice: Features) =>
    choice.terms.every((term) => terms.includes(term)) &&
    choice.figures.every((figure) => figures.some((other) => isSame(figure, other)))
  // 小白鞋灰色 is grey.
  const isOfGoods = (choice: string) => goodsName.includes(choice.replace(colourSuffix, ''))
  // 2XL contains XL, too.
  return choices.map((list) =>
    list
      .filter((choice) => isIn(featuresOfChoice(choice)))
      .sort((a, b) => Number(isOfGoods(a)) - Number(isOfGoods(b)) || b.length - a.length)
      .at(0),
  )
}

/** How well a goods matches the query; 0 if it lacks anything that the query contains. */
function scoreOf(query: Features, entry: Entry<SearchableGoods>): number {
  const figures = [...entry.figures]
  const chosen: Pick<Features, 'terms' | 'figures'> = { terms: [], figures: [] }
  for (const figure of query.figures) {
    const position = figures.findIndex((other) => isSame(figure, other))
    if (position >= 0) figures.splice(position, 1)
    else if (entry.choices.figures.some((other) => isSame(figure, other))) chosen.figures.push(figure)
    else return 0
  }

  const remaining = [...entry.terms]
  const soundAlikes = new Set<string>()
  /** For each term of the query, the term of the goods' name that it matches; empty if none. */
  const matched = query.terms.map((term) => {
    const position = remaining.indexOf(term)
    if (position >= 0) remaining.splice(position, 1)
    return position < 0 ? '' : term
  })
  let misheard = 0
  for (const [index, term] of query.terms.entries()) {
    if (matched[index]) continue
    if (entry.choices.terms.includes(term)) {
      chosen.terms.push(term)
      continue
    }
    // 不要蓝色 does not mean 不锈钢 蓝色.
    if (stopWords.has(term) && query.terms.length > 1 && query.terms[index - 1] !== '不') continue
    const position = colours.includes(term)
      ? -1
      : remaining.findIndex((other) => isChinese(term) && soundOf(other) === soundOf(term))
    if (position < 0) return 0
    soundAlikes.add(remaining[position])
    ;[matched[index]] = remaining.splice(position, 1)
    misheard++
  }
  if (!isOneChoice(chosen, entry.goods.choices)) return 0
  if (misheard && misheard * 2 > query.terms.filter((term) => !stopWords.has(term)).length) return 0
  const parts = partsOf(entry)
  const written = matched.filter(isChinese).join('')
  if (!isNamed(parts, query, soundAlikes) || !isMadeOf(written, [parts.first, ...parts.others])) return 0
  if (query.terms.every(isChinese) && isVague(written, parts)) return 0
  const name = query.terms.join('')
  const isComplete = !figures.length && remaining.every((term) => varietySuffixes.includes(term))
  const holdsFirstWord =
    (parts.first === name || (parts.first.length > 1 && !misheard && name.includes(parts.first))) &&
    // 手套 does not mean PVC手套 rather than 乳胶手套.
    parts.letters.every((letters) => query.terms.includes(letters))
  const isContiguous = entry.terms.join('').includes(name)
  // SPF50 means the goods SPF50 rather than SPF30 50ml.
  const hasModel = parts.models.some((model) => /[a-z]\d/.test(model) && query.text.includes(model))
  // The order of the characters counts, too: 双控单开开关 has the same ones as 双开开关 单控.
  const score = isComplete ? (remaining.length ? 7 : 8) : holdsFirstWord ? 6 : isContiguous ? 4 : 2
  return score - (misheard ? 1 : 0) + (hasModel ? 0.5 : 0) + (holdsFirstWord ? 0.2 : 0)
}

const mostCandidates = 10
const mostGoodsOfOneTerm = 200
/** How many goods are compared with a name. If more have all its words and sizes, it says too little. */
const mostCompared = 500
/** Longer names must be written exactly as that of the goods. */
const longestName = 100

export type Matcher<Goods> = (name: string) => Match<Goods>

function addTo<Key, Value>(lists: Map<Key, Value[]>, key: Key, value: Value): void {
  const list = lists.get(key)
  if (list) list.push(value)
  else lists.set(key, [value])
}

/** The search index of a catalogue. */
interface Index<Goods> {
  /** The goods with a term in their names that sounds like this one. */
  withTerm(term: string): Set<Goods>
  /** The goods by each number in their names, as it is written and in the smallest unit. */
  byFigure: Map<number, Goods[]>
  /** The goods by their folded names, numbers and barcodes. */
  byCode: Map<string, Goods[]>
  /** The names without sizes, as `productOf` returns them. */
  products: Set<string>
  /** Filled as goods are first compared with a query. All of them would take much memory. */
  entries: Map<Goods, Entry<Goods>>
}

const indexes = new WeakMap<SearchableGoods[], Index<SearchableGoods>>()

function indexFor<Goods extends SearchableGoods>(catalogue: Goods[]): Index<Goods> {
  const cached = indexes.get(catalogue) as Index<Goods> | undefined
  if (cached) return cached
  const bySound = new Map<string, Goods[]>()
  const withSound = memoize((sound) => new Set(bySound.get(sound)))
  /** Terms of the same sound share a list. Finding it by the term first saves a tenth of the time. */
  const byTerm = new Map<string, Goods[]>()
  function goodsWith(term: string): Goods[] {
    const known = byTerm.get(term)
    if (known) return known
    const list = bySound.get(soundOf(term)) ?? []
    bySound.set(soundOf(term), list)
    byTerm.set(term, list)
    return list
  }
  const index: Index<Goods> = {
    withTerm: (term) => (bySound.has(soundOf(term)) ? withSound(soundOf(term)) : new Set()),
    byFigure: new Map(),
    byCode: new Map(),
    products: new Set(),
    entries: new Map(),
  }
  for (const goods of catalogue) {
    const entry = entryOf(goods)
    index.products.add(productOf(entry))
    for (const { terms, figures } of [entry, entry.choices]) {
      for (const term of terms) goodsWith(term).push(goods)
      for (const { value, factor } of figures) {
        addTo(index.byFigure, value, goods)
        if (factor !== 1) addTo(index.byFigure, value * factor, goods)
      }
    }
    // The set removes duplicates: the number of a goods may equal its name or barcode.
    for (const code of new Set([goods.goodsName, ...goods.codes].map(fold))) addTo(index.byCode, code, goods)
  }
  indexes.set(catalogue, index as unknown as Index<SearchableGoods>)
  return index
}

/** The goods that have all words and sizes of a name, at most one more than are compared. */
function candidatesFor<Goods extends SearchableGoods>(
  { terms, figures }: Features,
  { withTerm, byFigure, entries }: Index<Goods>,
): Entry<Goods>[] {
  const tellingTerms = terms.filter((term) => !stopWords.has(term))
  const withTerms = tellingTerms.map(withTerm)
  // A single character that many goods share says too little.
  if (tellingTerms.length === 1 && isChinese(tellingTerms[0]) && withTerms[0].size > mostGoodsOfOneTerm) return []
  const [rarestTerm] = [...withTerms].sort((a, b) => a.size - b.size)
  if (!rarestTerm) return []
  const withFigure = ({ value, factor }: Figure) =>
    (byFigure.get(value) ?? []).concat((factor !== 1 && byFigure.get(value * factor)) || [])
  const [rarestFigure] = figures.map(withFigure).sort((a, b) => a.length - b.length)
  const candidates: Entry<Goods>[] = []
  for (const goods of rarestFigure?.length < rarestTerm.size ? new Set(rarestFigure) : rarestTerm) {
    if (!withTerms.every((others) => others.has(goods))) continue
    const entry = entries.get(goods) ?? entryOf(goods)
    entries.set(goods, entry)
    if (hasFigures(entry, figures)) candidates.push(entry)
    if (candidates.length > mostCompared) break
  }
  return candidates
}

/** Returns a function that finds the goods for a name. If there is none, it tries the synonyms of the name. */
export function goodsMatcher<Goods extends SearchableGoods>(catalogue: Goods[]): Matcher<Goods> {
  const index = indexFor(catalogue)
  const { byCode, products } = index

  function search(name: string): Match<Goods> {
    const withCode = byCode.get(fold(name)) ?? byCode.get(fold(inSimplified(name)))
    if (withCode) return { goods: withCode, isSure: withCode.length === 1 }
    const none = { goods: [], isSure: false }
    if (name.length > longestName) return none
    const query = featuresOf(name)
    if (colourAlone.test(query.text)) return none
    const candidates = candidatesFor(query, index)
    const isTooVague = candidates.length > mostCompared
    const scored = candidates.slice(0, mostCompared).map((entry) => ({ entry, score: scoreOf(query, entry) }))
    const matches = scored.filter(({ score }) => score).sort((a, b) => b.score - a.score)
    const others = scored.filter(({ score }) => !score).map(({ entry }) => entry)
    const [best, second] = matches

    const written = query.terms.filter(isChinese).join('')
    /** Whether a name contains a further word of the goods, but not its first one, as 逍遥丸 does for 仲景 逍遥丸. */
    function isByFurtherWord(entry: Entry<Goods>): boolean {
      const { first, others } = partsOf(entry)
      return !written.includes(first) && others.some((word) => word.length > 1 && written.includes(word))
    }
    /** Goods that the name fits as well, but that score nothing, since their first word is at least as long. */
    const rivals =
      best && isByFurtherWord(best.entry)
        ? others.filter((entry) => hasTerms(entry, query.terms) && isByFurtherWord(entry))
        : []
    // 空滤 is no short form of 空调滤 if there is a 空滤卡罗拉.
    const isBeginningOfOther =
      !best?.entry.text.includes(query.text) && others.some(({ text }) => text.startsWith(query.text))
    // 鸡肉味2kg does not mean 鸡肉三文鱼味2kg if there is a 鸡肉味10kg.
    const isOtherProduct = best && products.has(productOf(query)) && productOf(best.entry) !== productOf(query)
    const isBest = matches.length === 1 || best?.score > second?.score
    const holders = candidates.filter(({ text }) => text.includes(query.text))
    return {
      goods: [...matches.map(({ entry }) => entry), ...rivals].map(({ goods }) => goods),
      isSure: isBest && !isTooVague && !isBeginningOfOther && !isOtherProduct && !rivals.length,
      onlyHolder: !isTooVague && holders.length === 1 ? holders[0].goods : undefined,
    }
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

const stemOf = ({ goodsName }: SearchableGoods) => goodsName.split(' ')[0]

/**
 * Returns a function that lists the goods to offer for a name: first the match, or else the only goods whose name contains
 * this one, then its other sizes and colours, in case the match is wrong. For an ambiguous name the list is empty, since
 * the page selects the first goods.
 */
export function candidateFinder<Goods extends SearchableGoods>(
  catalogue: Goods[],
  matchOf = goodsMatcher(catalogue),
): (name: string) => Goods[] {
  const sameStem = new Map<string, Goods[]>()
  for (const goods of catalogue) addTo(sameStem, stemOf(goods), goods)
  return (name) => {
    const { goods, isSure, onlyHolder } = matchOf(name)
    const [match, ...others] = isSure ? goods : onlyHolder ? [onlyHolder] : []
    return match ? [...new Set([match, ...others, ...sameStem.get(stemOf(match))!])].slice(0, mostCandidates) : []
  }
}
