import { memoize } from '../../core/memo'
import { colours, type Matcher, type NamedGoods } from './matching'

/** Recognises varieties: colours, sizes and the other words that distinguish goods of the same name. */

export const sizeUnit =
  '(?:平方|毫[米升]|厘米|公[分斤]|千克|盎司|[米寸码目号瓦克斤升位线厘孔段度抽层芯]|[mck]?[mg]|ml|l|cc|oz|[wva])(?![a-z])'

/**
 * Regular expressions of the kinds of varieties. A variety replaces only one of its own kind: a colour leaves the size.
 */
export const kinds = {
  colour: `[深浅大湖天宝藏军墨米乳玫酒土杏荧粉]?[${colours}]色|[${colours}](?!\\p{Script=Han})|透明`,
  letters: '(?<![a-z\\d])(?:x{0,4}[sl]|\\dxl|m)(?![a-z\\d])码?',
  figures: `[a-z]{0,2}\\d+(?:\\.\\d+)?(?:\\s*[x×*]\\s*\\d+(?:\\.\\d+)?)*\\s*(?:${sizeUnit})?`,
  sizeWords: '[特加]?[大中小]号?(?!\\p{Script=Han})',
}

const lastOf = (kind: string) => new RegExp(`(?:${kind})(?!.*(?:${kind}))`, 'iu')
const isOfKind = (kind: string, text: string) => new RegExp(`^(?:${kind})$`, 'iu').test(text)

export const withoutParticle = (name: string) => name.replace(/的$/, '').trim()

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

export type VarietyWords = ReturnType<typeof varietyWords>

/** `choices` are the colours and the sizes that are chosen on the bill. */
export function varietyWords(names: string[], choices: string[][], matchOf: Matcher<NamedGoods>) {
  const positions = positionsOf(names, choices)
  const distinctiveWords = [...positions.keys()].sort((a, b) => b.length - a.length)
  const variety = new RegExp([...distinctiveWords, ...Object.values(kinds)].join('|'), 'giu')

  /** Whether two words stand at the same position of names. */
  const haveSamePosition = (one: string, other: string) =>
    [...(positions.get(one) ?? [])].some((position) => positions.get(other)?.has(position))

  /** The varieties that a text consists of; empty if it contains anything else. */
  function partsOf(name: string): string[] {
    const plain = withoutParticle(name)
    // A goods number such as GJ003 is not a size.
    if (/[a-z]+\d/i.test(plain) && matchOf(plain).isSure) return []
    return plain.replace(variety, '').replace(/[\s的]/g, '') ? [] : (plain.match(variety) ?? [])
  }

  /** Puts a variety into a name, in place of one of the same kind if there is any. */
  function withVariety(name: string, part: string): string {
    const alternative = distinctiveWords.find(
      (word) => word !== part && name.includes(word) && haveSamePosition(word, part),
    )
    if (alternative) return name.replace(alternative, part)
    const kind = Object.values(kinds).find((each) => isOfKind(each, part))
    return kind && lastOf(kind).test(name) ? name.replace(lastOf(kind), part) : name + part
  }

  return {
    distinctiveWords,
    partsOf,
    withVariety,
    /** Whether a text consists of varieties only. */
    isVariety: memoize((name) => partsOf(name).length > 0),
    isDistinctive: (word: string) => positions.has(word),
    isSize: (part: string) => !positions.has(part) && isOfKind(kinds.figures, part),
    /** Whether two varieties exclude each other, such as two colours. */
    areAlternatives: (one: string, other: string) =>
      haveSamePosition(one, other) || Object.values(kinds).some((kind) => isOfKind(kind, one) && isOfKind(kind, other)),
    /** Whether a name already contains a variety of the same kind, such as another colour. */
    hasSameKind(name: string, other: string): boolean {
      const [part] = partsOf(other)
      return Object.values(kinds).some((kind) => isOfKind(kind, part) && lastOf(kind).test(name))
    },
    /** The name without its varieties. */
    stemOf: (name: string) => name.replace(variety, ' '),
  }
}
