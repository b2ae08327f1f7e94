import { pinyin } from 'pinyin-pro'
import { spokenFigure, valueOf } from './figures'
import { fold } from './names'

/** Finds the goods that a name of an order may mean. */

interface Findable {
  goodsName: string
  specs: string
  /** The goods' number and barcodes, which count only when they are given whole. */
  codes: string[]
}

/** What a text is compared by. Sounds make up for the wrong signs of a dictation. */
type Traits = Record<'signs' | 'pairs' | 'sounds' | 'figures', Set<string>>

const sounds = new Map<string, string>()
function soundOf(sign: string): string {
  if (!sounds.has(sign)) sounds.set(sign, pinyin(sign, { toneType: 'none' }))
  return sounds.get(sign)!
}

const measures: Record<string, string> = {
  ...{ 毫米: 'mm', 厘米: 'cm', 公分: 'cm', 米: 'm', 平方: 'mm', 平: 'mm' },
  ...{ 公斤: 'kg', 千克: 'kg', 克: 'g', 毫升: 'ml', 升: 'l', 瓦: 'w', 伏: 'v', 安: 'a' },
}
const spokenSize = new RegExp(`${spokenFigure}(?=${Object.keys(measures).join('|')}|[寸码目号线位的]|$)`, 'g')
const measured = new RegExp(`(?<=\\d)(?:${Object.keys(measures).join('|')})`, 'g')

const pairsOf = (parts: string[]) => parts.slice(1).map((part, index) => `${parts[index]} ${part}`)

function traitsOf(name: string): Traits {
  const text = name
    .replaceAll('²', '')
    .normalize('NFKC')
    .toLowerCase()
    .replace(spokenSize, (spoken) => ` ${valueOf(spoken)}`)
    .replace(measured, (measure) => measures[measure])
    .replace(/(?<=\d)\s*[x乘]\s*(?=\d)|的(?=\s|$)|(?<=\w)的/g, ' ')
  // The letters after a figure say less than the figure, and are often left out.
  const signs = text.replace(/(?<=\d)[a-z]+/g, '').match(/\p{Script=Han}|[a-z]+/gu) ?? []
  const figures = text.match(/\d+(?:\.\d+)?/g) ?? []
  return {
    signs: new Set(signs),
    pairs: new Set(pairsOf(signs)),
    sounds: new Set(pairsOf(signs.map(soundOf))),
    figures: new Set(figures.map((figure) => String(Number(figure)))),
  }
}

/** From 0 to 1. That all of what was asked is found weighs more than that nothing else is. */
function overlap(asked: Set<string>, offered: Set<string>): number {
  let shared = 0
  for (const trait of asked) if (offered.has(trait)) shared++
  return shared && (0.7 * shared) / asked.size + (0.3 * shared) / offered.size
}

const leastLikeness = 0.35
const mostCandidates = 10

function likeness(asked: Traits, offered: Traits): number {
  const [signs, pairs, sounds, figures] = (['signs', 'pairs', 'sounds', 'figures'] as const).map((trait) =>
    overlap(asked[trait], offered[trait]),
  )
  const words = asked.pairs.size ? 0.5 * signs + 0.15 * pairs + 0.35 * sounds : signs
  // Figures choose among goods of a like name, and make no name alike.
  return Math.max(words, sounds) < leastLikeness ? 0 : words + 0.4 * figures
}

/** Answers for a name the goods that resemble it, the best first. */
export function matcher<Goods extends Findable>(catalogue: Goods[]): (name: string) => Goods[] {
  const entries = catalogue.map((goods) => ({
    goods,
    whole: [goods.goodsName, ...goods.codes].map(fold),
    traits: traitsOf(goods.goodsName.includes(goods.specs) ? goods.goodsName : `${goods.goodsName} ${goods.specs}`),
  }))
  return (name) => {
    const [folded, asked] = [fold(name), traitsOf(name)]
    if (!folded) return []
    return entries
      .map(({ goods, whole, traits }) => ({
        goods,
        score: Number(whole.includes(folded)) * 2 + likeness(asked, traits),
      }))
      .filter(({ score }) => score)
      .sort((a, b) => b.score - a.score)
      .slice(0, mostCandidates)
      .map(({ goods }) => goods)
  }
}
