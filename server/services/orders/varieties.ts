import { memoize } from '../../core/memo'
import { colours, type Matcher, type NamedGoods } from './matching'
import { nameCompleter } from './nameCompletion'
import { kinds, sizeUnit, varietyWords, withoutParticle, type VarietyWords } from './varietyWords'

/**
 * Completes names that an order shortens to a variety, as in 安全帽红色10顶黄色5顶 and 劳保鞋40、41、42码各5双. A variety is a
 * colour, a size or another word that distinguishes goods of the same name.
 */

const severalSizes = new RegExp(`(?:\\d+(?:\\.\\d+)?(${sizeUnit}))(?:\\d+(?:\\.\\d+)?\\1)+$`, 'iu')
/** Likewise with a counting unit, as in 拼图300片1000片. */
const severalCounts = /(?:\d+(\p{Script=Han})的?\s*)(?:\d+\1的?\s*)+$/u
const sizeAtEnd = new RegExp(`${kinds.figures}$`, 'iu')
const longestRange = 20

export interface Varieties extends Pick<VarietyWords, 'isVariety' | 'hasSameKind' | 'stemOf'> {
  /** The full name that a text, perhaps only a variety, means after the previous name. */
  completeName(previous: string, name: string): string
  /** The full names in a list such as 劳保鞋40、41、42码 or 三角阀冷水热水. */
  expand(parts: string[]): string[]
}

/** Whether each name means a different goods. */
function areDifferentGoods(names: string[], matchOf: Matcher<NamedGoods>): boolean {
  const areSure = names.length > 1 && names.every((name) => matchOf(name).isSure)
  return areSure && new Set(names.map((name) => matchOf(name).goods[0])).size === names.length
}

/** Expands a range of sizes: 帆布鞋38到40. */
function asRange(text: string, matchOf: Matcher<NamedGoods>): string[] | undefined {
  const [range = '', from, to] = /(\d+)[码号]?\s*(?:到|至|[-~])\s*(\d+)/.exec(text) ?? []
  const length = Number(to) - Number(from) + 1
  if (!(length > 1 && length <= longestRange)) return undefined
  const all = Array.from({ length }, (_, index) => text.replace(range, String(Number(from) + index)))
  const areChosenOnBill = all.every((name) => matchOf(name).isSure && matchOf(name).goods[0].choices?.length)
  return areChosenOnBill || areDifferentGoods(all, matchOf) ? all : undefined
}

/** Splits varieties without separators: 雨刮片16寸18寸, 三角阀冷水热水 and 安全帽红黄白. */
function asSequence(text: string, { distinctiveWords, areAlternatives }: VarietyWords): string[] | undefined {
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
function asCounts(text: string, matchOf: Matcher<NamedGoods>): string[] | undefined {
  const [counts, unit] = severalCounts.exec(text) ?? []
  if (!counts) return undefined
  const all = counts.match(new RegExp(`\\d+${unit}`, 'g'))!.map((count) => text.slice(0, -counts.length) + count)
  return areDifferentGoods(all, matchOf) ? all : undefined
}

/** Splits varieties of which only the first characters are written: 三角阀冷热, 黑白T恤 and 爽肤水清爽滋润. */
function asAbbreviations(text: string, matchOf: Matcher<NamedGoods>): string[] | undefined {
  for (const size of [1, 2, 3]) {
    const pieces = (part: string) => part.match(new RegExp(`\\p{L}{${size}}`, 'gu')) ?? []
    for (let count = 5; count > 1; count--) {
      const length = size * count
      const atEnd = pieces(text.slice(-length)).map((piece) => text.slice(0, -length) + piece)
      const atStart = pieces(text.slice(0, length)).map((piece) => piece + text.slice(length))
      const expanded = [atEnd, atStart].find((all) => all.length === count && areDifferentGoods(all, matchOf))
      if (expanded) return expanded
    }
  }
}

/** `choices` are the colours and the sizes that are chosen on the bill. */
export function varietiesOf(names: string[], matchOf: Matcher<NamedGoods>, choices: string[][] = []): Varieties {
  const words = varietyWords(names, choices, matchOf)
  const { isVariety, hasSameKind, stemOf } = words
  const completeName = nameCompleter(words, matchOf)

  /** The full names in a text with several varieties, or the text itself. */
  const splitVarieties = memoize((text) => {
    if (matchOf(text).isSure) return [text]
    const several = asRange(text, matchOf) ?? asSequence(text, words) ?? asCounts(text, matchOf)
    return several ?? asAbbreviations(text, matchOf) ?? [text]
  })

  return {
    isVariety,
    hasSameKind,
    stemOf,
    completeName,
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
