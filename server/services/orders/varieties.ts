import { memoize } from '../../core/memo'
import { model } from './nameMasking'
import { colours, type Matcher, type NamedGoods } from './matching'

/**
 * Completes names that an order shortens to a variety, as in 安全帽红色10顶黄色5顶 and 劳保鞋40、41、42码各5双. A variety is a
 * colour, a size or another word that distinguishes goods of the same name.
 */

const sizeUnit =
  '(?:平方|毫[米升]|厘米|公[分斤]|千克|盎司|[米寸码目号瓦克斤升位线厘孔段度抽层芯]|[mck]?[mg]|ml|l|cc|oz|[wva])(?![a-z])'

/**
 * Regular expressions of the kinds of varieties. A variety replaces only one of its own kind: a colour leaves the size.
 */
const kinds = {
  colour: `[深浅大湖天宝藏军墨米乳玫酒土杏荧粉]?[${colours}]色|[${colours}](?!\\p{Script=Han})|透明`,
  letters: '(?<![a-z\\d])(?:x{0,4}[sl]|\\dxl|m)(?![a-z\\d])码?',
  figures: `[a-z]{0,2}\\d+(?:\\.\\d+)?(?:\\s*[x×*]\\s*\\d+(?:\\.\\d+)?)*\\s*(?:${sizeUnit})?`,
  sizeWords: '[特加]?[大中小]号?(?!\\p{Script=Han})',
}

const withoutParticle = (name: string) => name.replace(/的$/, '').trim()
const lastOf = (kind: string) => new RegExp(`(?:${kind})(?!.*(?:${kind}))`, 'iu')
const severalSizes = new RegExp(`(?:\\d+(?:\\.\\d+)?(${sizeUnit}))(?:\\d+(?:\\.\\d+)?\\1)+$`, 'iu')
/** Likewise with a counting unit, as in 拼图300片1000片. */
const severalCounts = /(?:\d+(\p{Script=Han})的?\s*)(?:\d+\1的?\s*)+$/u
const sizeAtEnd = new RegExp(`${kinds.figures}$`, 'iu')
const longestRange = 20

export interface Varieties {
  /** Whether a text consists of varieties only. */
  isVariety(name: string): boolean
  /** Whether a name already contains a variety of the same kind, such as another colour. */
  hasSameKind(name: string, variety: string): boolean
  /** The name without its varieties. */
  stemOf(name: string): string
  /** The full name that a text, perhaps only a variety, means after the previous name. */
  completeName(previous: string, name: string): string
  /** The full names in a list such as 劳保鞋40、41、42码 or 三角阀冷水热水. */
  expand(parts: string[]): string[]
}

/**
 * The words that distinguish goods of the same name, each with its positions: the first word of the name and an index.
 * Words at the same position exclude each other, such as 冷水 and 热水 after 三角阀.
 */
function positionsOf(names: string[], choices: string[][]): Map<string, Set<string>> {
  const positions = new Map<string, Set<string>>()
  const add = (word: string, position: string) => {
    const start = /^\p{Script=Han}{2,4}/u.exec(word)?.[0]
    if (start) positions.set(start, (positions.get(start) ?? new Set()).add(position))
  }
  choices.forEach((list, index) => list.forEach((choice) => add(choice, `choice ${index}`)))
  for (const name of names) {
    const [first, ...others] = name.split(' ')
    others.forEach((word, index) => add(word, `${first} ${index}`))
  }
  return positions
}

/** `choices` are the colours and the sizes that are chosen on the bill. */
export function varietiesOf(names: string[], matchOf: Matcher<NamedGoods>, choices: string[][] = []): Varieties {
  const positions = positionsOf(names, choices)
  const distinctiveWords = [...positions.keys()].sort((a, b) => b.length - a.length)
  const variety = new RegExp([...distinctiveWords, ...Object.values(kinds)].join('|'), 'giu')

  /** The varieties that a text consists of; empty if it contains anything else. */
  function partsOf(name: string): string[] {
    const plain = withoutParticle(name)
    // A goods number such as GJ003 is not a size.
    if (/[a-z]+\d/i.test(plain) && matchOf(plain).isSure) return []
    return plain.replace(variety, '').replace(/[\s的]/g, '') ? [] : (plain.match(variety) ?? [])
  }
  const isVariety = memoize((name) => partsOf(name).length > 0)

  /** Puts a variety into a name, in place of one of the same kind if there is any. */
  function withVariety(name: string, part: string): string {
    const partPositions = positions.get(part)
    const alternative = distinctiveWords.find(
      (word) =>
        word !== part &&
        name.includes(word) &&
        [...positions.get(word)!].some((position) => partPositions?.has(position)),
    )
    if (alternative) return name.replace(alternative, part)
    const kind = Object.values(kinds).find((each) => new RegExp(`^(?:${each})$`, 'iu').test(part))
    return kind && lastOf(kind).test(name) ? name.replace(lastOf(kind), part) : name + part
  }

  /**
   * Puts several sizes into a name. Each replaces the one with its unit, or else the one at its place: 45的100米 after
   * 保鲜膜 30cm 50米 means 保鲜膜 45 100米.
   */
  function withSizes(name: string, sizes: string[]): string {
    const rest = [...name.matchAll(new RegExp(kinds.figures, 'giu'))]
    // After 铜版纸128, 157的A4 means 铜版纸157 A4.
    if (rest.length < sizes.length)
      return [sizes.slice(0, rest.length).reduce(withVariety, name), ...sizes.slice(rest.length)].join(' ')
    const unitOf = (size: string) => size.replace(/^.*\d\s*/, '').toLowerCase()
    const take = (position: number) => (position < 0 ? undefined : rest.splice(position, 1)[0])
    const replaced = sizes.map((size) => take(rest.findIndex(([other]) => unitOf(other) === unitOf(size))))
    const missing = replaced.filter((found) => !found).length
    rest.splice(0, rest.length - missing)
    return sizes
      .map((size, index) => ({ size, place: replaced[index] ?? rest.shift()! }))
      .sort((a, b) => b.place.index - a.place.index)
      .reduce(
        (all, { size, place: { index, 0: old } }) =>
          `${all.slice(0, index)}${size}${/\s$/.test(old) ? ' ' : ''}${all.slice(index + old.length)}`,
        name,
      )
  }

  const isSize = (part: string) => !positions.has(part) && new RegExp(`^(?:${kinds.figures})$`, 'iu').test(part)

  /**
   * In 滋润型 150ml after 防晒霜 滋润型 50ml only the size is new. After 网线 非屏蔽, 屏蔽 is new, too. Where nothing is new,
   * as in 防晒霜 alone, all parts are returned: such a name does not mean the previous goods.
   */
  function withoutRepetitions(previous: string, parts: string[]): string[] {
    const words = matchOf(previous).isSure ? matchOf(previous).goods[0].goodsName.split(' ') : previous.split(' ')
    const others = parts.filter((part) => !positions.has(part) || !words.includes(part))
    return others.length ? others : parts
  }

  function completeName(previous: string, name: string): string {
    const plain = withoutParticle(name)
    const parts = withoutRepetitions(previous, partsOf(name))
    const sizes = parts.filter(isSize)
    const otherVariety =
      sizes.length > 1
        ? withSizes(parts.filter((part) => !isSize(part)).reduce(withVariety, previous), sizes)
        : parts.reduce(withVariety, previous)
    if (parts.length && matchOf(otherVariety).isSure) return otherVariety
    if (matchOf(plain).isSure) return plain
    // 2P63A after 空气开关 1P 16A means 空气开关 2P 63A.
    const [stem] = matchOf(previous).isSure ? matchOf(previous).goods[0].goodsName.split(' ') : [previous]
    // And 5W-40 4L after 机油5W-30 4L means 机油5W-40 4L.
    const otherModel = model.test(plain) ? [`${stem.replace(model, '')} ${plain}`] : []
    // But 05 after 牛奶棉 26 does not mean 5股牛奶棉 26 again, unless its colours or sizes are chosen on the bill.
    const isMeant = (each: string) => {
      const { goods, isSure } = matchOf(each)
      return isSure && (!parts.length || Boolean(goods[0].choices?.length) || goods[0] !== matchOf(previous).goods[0])
    }
    const full = [`${stem} ${plain}`, `${previous} ${plain}`, ...otherModel].find(isMeant)
    if (full) return full
    // 香辣的 after 红烧牛肉面 means 香辣牛肉面, and 一字5×75 after 十字螺丝刀 means 一字螺丝刀 5×75.
    const [kind] =
      matchOf(previous).isSure && !matchOf(plain).goods.length ? matchOf(previous).goods[0].goodsName.split(' ') : ['']
    for (let start = 1; start < kind.length - 1; start++)
      if (isMeant(`${plain} ${kind.slice(start)}`)) return `${plain} ${kind.slice(start)}`
    // After a nut M8, M10 is another size of it. But WD40 after 502 is a name of its own, as its letters are new.
    const letters = /^[a-z]+(?=\d)/i.exec(plain)?.[0] ?? ''
    if (parts.length) return previous.toLowerCase().includes(letters.toLowerCase()) ? otherVariety : plain
    return plain
  }

  /** Whether each name means a different goods. */
  function areDifferentGoods(names: string[]): boolean {
    const areSure = names.length > 1 && names.every((name) => matchOf(name).isSure)
    return areSure && new Set(names.map((name) => matchOf(name).goods[0])).size === names.length
  }

  /** Expands a range of sizes: 帆布鞋38到40. */
  function asRange(text: string): string[] | undefined {
    const [range = '', from, to] = /(\d+)[码号]?\s*(?:到|至|[-~])\s*(\d+)/.exec(text) ?? []
    const length = Number(to) - Number(from) + 1
    if (!(length > 1 && length <= longestRange)) return undefined
    const all = Array.from({ length }, (_, index) => text.replace(range, String(Number(from) + index)))
    const areChosenOnBill = all.every((name) => matchOf(name).isSure && matchOf(name).goods[0].choices?.length)
    return areChosenOnBill || areDifferentGoods(all) ? all : undefined
  }

  /** Whether two varieties exclude each other, such as two colours. */
  const areAlternatives = (one: string, other: string) =>
    [...(positions.get(one) ?? [])].some((position) => positions.get(other)?.has(position)) ||
    Object.values(kinds).some((kind) => [one, other].every((each) => new RegExp(`^(?:${kind})$`, 'iu').test(each)))

  /** Splits varieties without separators: 雨刮片16寸18寸, 三角阀冷水热水 and 安全帽红黄白. */
  function asSequence(text: string): string[] | undefined {
    const [sizes, unit] = severalSizes.exec(text) ?? []
    const words = [...distinctiveWords, `[${colours}]色?`, '(?<![a-z])(?:x{0,4}[sl]|\\dxl|m)码'].join('|')
    const sequence = sizes ?? new RegExp(`(?:(?:${words})的?){2,}$`, 'iu').exec(text)?.[0]
    if (!sequence) return undefined
    const all = sizes ? sequence.split(new RegExp(`(?<=${unit})`, 'i')) : sequence.match(new RegExp(words, 'giu'))!
    // In T恤黑色M码L码 the colour belongs to both sizes.
    const first = all.map((variety) => sizes || areAlternatives(variety, all.at(-1)!)).lastIndexOf(false) + 1
    const name = text.slice(0, -sequence.length) + all.slice(0, first).join('')
    return all.length - first > 1 ? all.slice(first).map((variety) => name + variety) : undefined
  }

  /** Splits sizes that count pieces, if the book has each of them: 拼图300片1000片. */
  function asCounts(text: string): string[] | undefined {
    const [counts, unit] = severalCounts.exec(text) ?? []
    if (!counts) return undefined
    const all = counts.match(new RegExp(`\\d+${unit}`, 'g'))!.map((count) => text.slice(0, -counts.length) + count)
    return areDifferentGoods(all) ? all : undefined
  }

  /** Splits varieties of which only the first characters are written: 三角阀冷热, 黑白T恤 and 爽肤水清爽滋润. */
  function asAbbreviations(text: string): string[] | undefined {
    for (const size of [1, 2, 3]) {
      const pieces = (part: string) => part.match(new RegExp(`\\p{L}{${size}}`, 'gu')) ?? []
      for (let count = 5; count > 1; count--) {
        const length = size * count
        const atEnd = pieces(text.slice(-length)).map((piece) => text.slice(0, -length) + piece)
        const atStart = pieces(text.slice(0, length)).map((piece) => piece + text.slice(length))
        const expanded = [atEnd, atStart].find((all) => all.length === count && areDifferentGoods(all))
        if (expanded) return expanded
      }
    }
  }

  /** The full names in a text with several varieties, or the text itself. */
  const splitVarieties = memoize(
    (text) =>
      (!matchOf(text).isSure && (asRange(text) ?? asSequence(text) ?? asCounts(text) ?? asAbbreviations(text))) || [
        text,
      ],
  )

  function hasSameKind(name: string, other: string) {
    const [part] = partsOf(other)
    return Object.values(kinds).some((kind) => new RegExp(`^(?:${kind})$`, 'iu').test(part) && lastOf(kind).test(name))
  }

  return {
    isVariety,
    hasSameKind,
    completeName,
    stemOf: (name) => name.replace(variety, ' '),
    expand(parts) {
      const names = parts.flatMap((part) => splitVarieties(part))
      // In 红、黄、白安全帽 the name comes with the last variety.
      const first = Math.max(
        names.findIndex((name) => !isVariety(name)),
        0,
      )
      const leading = names.slice(0, first).map((name) => completeName(names[first], name))
      const full = names
        .slice(first)
        .reduce((all, name) => [...all, all.length ? completeName(all.at(-1)!, name) : withoutParticle(name)], leading)
      // In 生抽、老抽500ml the size belongs to both, if it tells which goods the first one is.
      const size = sizeAtEnd.exec(full.at(-1) ?? '')?.[0]
      const unit = size?.replace(/^.*\d\s*/, '')
      // In 牛奶棉5号、3号 each has its own.
      const hasSize = (name: string) => Boolean(unit) && new RegExp(`\\d${unit}$`, 'i').test(name)
      return full.map((name) =>
        size && !matchOf(name).isSure && !hasSize(name) && matchOf(name + size).isSure ? name + size : name,
      )
    },
  }
}
