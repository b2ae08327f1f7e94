import { memoize } from '../../core/memo'
import { colours, type Matcher } from './matching'

/** Names that an order shortens: 安全帽红色10顶黄色5顶, and 劳保鞋40、41、42码各5双. */

const sizeUnit = '(?:平方|毫[米升]|厘米|公[分斤]|[米寸码目号瓦克斤升位线厘孔段度]|[mck]?[mg]|ml|l|w)(?![a-z])'

/** A new colour replaces the old one, and leaves the size as it is. */
const kinds = {
  colour: `[深浅大湖天宝藏军墨米乳玫酒土杏荧粉]?[${colours}]色|[${colours}](?!\\p{Script=Han})|透明`,
  letters: '(?<![a-z\\d])(?:x{0,4}[sl]|\\dxl|m)(?![a-z\\d])码?',
  figures: `[a-z]{0,2}\\d+(?:\\.\\d+)?(?:\\s*[x×*]\\s*\\d+(?:\\.\\d+)?)*\\s*(?:${sizeUnit})?`,
  height: '[特加]?[大中小]号?(?!\\p{Script=Han})',
}

const withoutParticle = (name: string) => name.replace(/的$/, '').trim()
const lastOf = (kind: string) => new RegExp(`(?:${kind})(?!.*(?:${kind}))`, 'iu')
const severalSizes = new RegExp(`(?:\\d+(?:\\.\\d+)?(${sizeUnit}))(?:\\d+(?:\\.\\d+)?\\1)+$`, 'iu')
const longestRange = 20

export interface Varieties {
  /** Nothing but colours and sizes. */
  isVariety(name: string): boolean
  /** Whether a name already has a variety of the kind of another. */
  repeats(name: string, variety: string): boolean
  /** The name without its colours and sizes. */
  stemOf(name: string): string
  /** What a name that may be shortened means after another. */
  after(before: string, name: string): string
  /** The names in 劳保鞋40、41、42码 and 三角阀冷水热水. */
  each(parts: string[]): string[]
}

/** What tells the goods of a like name apart, each with the places in which it does: 冷水 and 热水 after 三角阀. */
function placesOf(names: string[]): Map<string, Set<string>> {
  const places = new Map<string, Set<string>>()
  for (const name of names) {
    const [first, ...others] = name.split(' ')
    others.forEach((word, index) => {
      const own = /^\p{Script=Han}{2,4}/u.exec(word)?.[0]
      if (own) places.set(own, (places.get(own) ?? new Set()).add(`${first} ${index}`))
    })
  }
  return places
}

export function varietiesOf(names: string[], meaningOf: Matcher<{ goodsName: string }>): Varieties {
  const places = placesOf(names)
  const ownWords = [...places.keys()].sort((a, b) => b.length - a.length)
  const variety = new RegExp([...ownWords, ...Object.values(kinds)].join('|'), 'giu')

  /** The colours and sizes that a name consists of, or none when it says more. */
  function partsOf(name: string): string[] {
    const bare = withoutParticle(name)
    // GJ003 is the number of a goods.
    if (/[a-z]+\d/i.test(bare) && meaningOf(bare).isSure) return []
    return bare.replace(variety, '').replace(/[\s的]/g, '') ? [] : (bare.match(variety) ?? [])
  }
  const isVariety = memoize((name) => partsOf(name).length > 0)

  function replaced(before: string, part: string): string {
    const slots = places.get(part)
    const own = ownWords.find(
      (word) => word !== part && before.includes(word) && [...places.get(word)!].some((place) => slots?.has(place)),
    )
    if (own) return before.replace(own, part)
    const kind = Object.values(kinds).find((each) => new RegExp(`^(?:${each})$`, 'iu').test(part))
    return kind && lastOf(kind).test(before) ? before.replace(lastOf(kind), part) : before + part
  }

  function after(before: string, name: string): string {
    const bare = withoutParticle(name)
    const parts = partsOf(name)
    const other = parts.reduce(replaced, before)
    if (parts.length && meaningOf(other).isSure) return other
    if (meaningOf(bare).isSure) return bare
    // 2P63A after 空气开关 1P 16A
    const [stem] = meaningOf(before).isSure ? meaningOf(before).goods[0].goodsName.split(' ') : [before]
    const full = [`${stem} ${bare}`, `${before} ${bare}`].find((each) => meaningOf(each).isSure)
    if (full) return full
    // 香辣的 after 红烧牛肉面 is 香辣牛肉面, and 一字5×75 after 十字螺丝刀 a 螺丝刀.
    const [kind] =
      meaningOf(before).isSure && !meaningOf(bare).goods.length ? meaningOf(before).goods[0].goodsName.split(' ') : ['']
    for (let start = 1; start < kind.length - 1; start++)
      if (meaningOf(`${bare} ${kind.slice(start)}`).isSure) return `${bare} ${kind.slice(start)}`
    // M10 may be said for a nut M10 after a nut M8, but WD40 is no 502.
    const letters = /^[a-z]+(?=\d)/i.exec(bare)?.[0] ?? ''
    if (parts.length) return before.toLowerCase().includes(letters.toLowerCase()) ? other : bare
    return bare
  }

  /** Whether each name means a goods of its own. */
  function areKnown(names: string[]): boolean {
    const areSure = names.length > 1 && names.every((name) => meaningOf(name).isSure)
    return areSure && new Set(names.map((name) => meaningOf(name).goods[0])).size === names.length
  }

  /** 帆布鞋38到40 */
  function inRange(text: string): string[] | undefined {
    const [range = '', from, to] = /(\d+)\s*(?:到|至|[-~])\s*(\d+)/.exec(text) ?? []
    const length = Number(to) - Number(from) + 1
    if (!(length > 1 && length <= longestRange)) return undefined
    const all = Array.from({ length }, (_, index) => text.replace(range, String(Number(from) + index)))
    return areKnown(all) ? all : undefined
  }

  /** 雨刮片16寸18寸, 三角阀冷水热水 and 安全帽红黄白 */
  function inRun(text: string): string[] | undefined {
    const [sizes, unit] = severalSizes.exec(text) ?? []
    const words = [...ownWords, `[${colours}]色?`].join('|')
    const run = sizes ?? new RegExp(`(?:(?:${words})的?){2,}$`, 'u').exec(text)?.[0]
    if (!run) return undefined
    const all = sizes ? run.split(new RegExp(`(?<=${unit})`, 'i')) : run.match(new RegExp(words, 'gu'))!
    return all.map((variety) => text.slice(0, -run.length) + variety)
  }

  /** 三角阀冷热, 黑白T恤 and 爽肤水清爽滋润 say only how as many varieties begin. */
  function inShort(text: string): string[] | undefined {
    for (const size of [1, 2, 3]) {
      const pieces = (part: string) => part.match(new RegExp(`\\p{L}{${size}}`, 'gu')) ?? []
      for (let count = 5; count > 1; count--) {
        const length = size * count
        const atEnd = pieces(text.slice(-length)).map((piece) => text.slice(0, -length) + piece)
        const atStart = pieces(text.slice(0, length)).map((piece) => piece + text.slice(length))
        const known = [atEnd, atStart].find((all) => all.length === count && areKnown(all))
        if (known) return known
      }
    }
  }

  /** Several varieties may have nothing between them. */
  const parted = memoize(
    (text) => (!meaningOf(text).isSure && (inRange(text) ?? inRun(text) ?? inShort(text))) || [text],
  )

  function repeats(name: string, other: string) {
    const [part] = partsOf(other)
    return Object.values(kinds).some((kind) => new RegExp(`^(?:${kind})$`, 'iu').test(part) && lastOf(kind).test(name))
  }

  return {
    isVariety,
    repeats,
    after,
    stemOf: (name) => name.replace(variety, ' '),
    each(parts) {
      const names = parts.flatMap((part) => parted(part))
      // In 红、黄、白安全帽 the goods is named last.
      const first = Math.max(
        names.findIndex((name) => !isVariety(name)),
        0,
      )
      const leading = names.slice(0, first).map((name) => after(names[first], name))
      return names
        .slice(first)
        .reduce((all, name) => [...all, all.length ? after(all.at(-1)!, name) : withoutParticle(name)], leading)
    },
  }
}
