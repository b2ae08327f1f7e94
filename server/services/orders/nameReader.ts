import { memoize } from '../../core/memo'
import { afterRequest, isChatter, isQuestion, withoutFiller } from './fillerWords'
import type { Matcher, NamedGoods } from './matching'
import { placeholder } from './nameMasking'
import { certainty, isClauseEnd, isFigure, isLineEnd, type Figure, type Gap, type Token } from './tokens'
import type { Varieties } from './varieties'

/** What is needed to recognise names. */
export interface NameLookup {
  /** Replaces placeholders by the names of the goods. */
  unmask(text: string): string
  matchOf: Matcher<NamedGoods>
  varieties: Varieties
  /** Whether a goods of the book begins with this word, as 伊利酸奶 with 伊利. */
  beginsGoods(word: string): boolean
  /** The usual prices for one such unit of the goods that a name surely means. */
  usualPrices(name: string, unit: string): number[]
  /** How many basic units of the goods that a name surely means are in one such unit, if the goods has it. */
  scaleOf(name: string, unit: string): number | undefined
}

interface Names {
  /** How likely the tokens are these names. */
  score: number
  names: string[]
}

const nameScores = { sure: 3.5, ambiguous: 1.9, otherSize: 1.5, variety: 0.6, unknown: 0.5, chatter: -0.8 }
/** The scores of a number in a name by its `certainty`. */
const sizeScores = [0, -0.2, -0.1, -1, -3]
const sizeInListScores = [0, 0, 0, -4, -6]
const gapScores: Record<Gap['separator'], number> = { blank: -0.15, colon: -0.6, and: -1.5, comma: -3, line: -6 }

const sum = (figures: number[]) => figures.reduce((total, figure) => total + figure, 0)

export const textOf = (tokens: Token[]) =>
  tokens.map((token) => (token.kind === 'gap' && token.separator !== 'and' ? ' ' : token.text)).join('')

/** In 再加6斤苦瓜,冬瓜、小葱各1盒 the weight before the comma is a quantity rather than a size. */
const isWeightOfClause = ({ unit, certainty: level }: Figure, after: Token[]) =>
  level === certainty.measured && /[斤两]$/.test(unit) && after.some(isClauseEnd)

/** Reads tokens as names of goods. */
export class NameReader {
  constructor(readonly lookup: NameLookup) {}

  readonly plainName = memoize((words) => this.lookup.unmask(withoutFiller(words)))

  /** The score of a text as a name; undefined if it cannot be one. */
  readonly scoreOf = memoize((name): number | undefined => {
    const { matchOf, varieties } = this.lookup
    if (!name || name.length > 60) return undefined
    if (varieties.isVariety(name)) return nameScores.variety
    if (!/\p{L}|\d{7}|\d[-/+]\d/u.test(name) || isQuestion(name)) return undefined
    const { goods, isSure } = matchOf(name)
    if (goods.length) return isSure ? nameScores.sure : nameScores.ambiguous
    if (matchOf(varieties.stemOf(name)).goods.length) return nameScores.otherSize
    if (isChatter(name)) return nameScores.chatter
    const length = name.replace(/[^\p{Script=Han}]/gu, '').length
    return nameScores.unknown - Math.max(0, length - 10) * 0.1
  })

  /** Whether the book has goods that a name may mean. */
  isGoods(name: string): boolean {
    return this.lookup.matchOf(name).goods.length > 0
  }

  /** Reduces 5号工地送地漏 to 地漏, if the book has that goods. */
  private withoutRequest(name: string): string {
    const rest = afterRequest(name)
    return rest && !this.isGoods(name) && this.isGoods(rest) ? rest : name
  }

  /** Whether a name is only a number with its unit. In 雪花3箱5瓶 the 3箱 does not mean a goods such as 周转箱. */
  private isOnlyQuantity([first, ...others]: Token[], name: string): boolean {
    return (
      isFigure(first) &&
      first.unit !== '' &&
      !others.length &&
      first.certainty > certainty.measured &&
      !this.lookup.varieties.isVariety(name) &&
      !this.lookup.matchOf(name).goods.some(({ goodsName }) => goodsName.includes(name))
    )
  }

  readOne(tokens: Token[]): Names | undefined {
    if (!tokens.some(({ kind }) => kind === 'words' || kind === 'figure')) return undefined
    if (tokens.some(({ kind }) => kind !== 'words' && kind !== 'figure' && kind !== 'gap')) return undefined
    const name = this.withoutRequest(this.plainName(textOf(tokens)))
    const baseScore = this.scoreOf(name)
    if (baseScore === undefined || this.isOnlyQuantity(tokens, name)) return undefined
    const scoresInside = tokens.map((token) => {
      if (token.kind === 'figure') return sizeScores[token.certainty]
      return token.kind === 'gap' ? gapScores[token.separator] : 0
    })
    // For a goods of the book, numbers and gaps in the name hardly count, unless there is a quantity or a line end in
    // it.
    const hasQuantityOrLineEnd = tokens.some(
      (token, index) =>
        isLineEnd(token) ||
        (isFigure(token) && token.certainty >= certainty.spoken && !tokens[index + 1]?.text.startsWith('的')),
    )
    const weight = baseScore === nameScores.sure && !hasQuantityOrLineEnd ? 10 : 1
    return { score: baseScore + sum(scoresInside) / weight, names: [name] }
  }

  /** Splits names of goods that follow each other without a separator, as in 锄头镰刀铁锹. */
  private splitGoodsNames(words: string): string[] {
    const { unmask } = this.lookup
    const all = [...words].map(unmask)
    const areAllGoods =
      all.length > 1 && [...words].every((character) => placeholder.test(character) && this.isGoods(unmask(character)))
    return areAllGoods && !this.isGoods(all.join('')) ? all : [unmask(words)]
  }

  /** Whether a new name begins after a space: in PPR三通 20 25, it does at the second number. */
  private startsNewName(next: Token | undefined, before: Token[]): boolean {
    if (!before.length || !next) return false
    const { unmask, matchOf, varieties } = this.lookup
    const name = this.plainName(textOf(before))
    const areNames =
      [next, ...before].filter(({ text }) => placeholder.test(text)).length > 1 && placeholder.test(next.text)
    const areBothSure = () => [name, next.text].every((each) => matchOf(unmask(each)).isSure)
    return (
      (areNames || varieties.hasSameKind(name, next.text) || areBothSure()) &&
      !this.isGoods(unmask(`${name} ${next.text}`))
    )
  }

  /** Reads tokens as several names, as before 各. */
  readSeveral(tokens: Token[]): Names | undefined {
    if (!tokens.length || tokens.some(({ kind }) => !['words', 'figure', 'gap'].includes(kind))) return undefined
    if (tokens.some(isLineEnd)) return undefined
    const parts: Token[][] = [[]]
    for (const [index, token] of tokens.entries()) {
      const isSeparator =
        token.kind === 'gap' && (token.separator !== 'blank' || this.startsNewName(tokens[index + 1], parts.at(-1)!))
      if (isSeparator) parts.push([])
      else parts.at(-1)!.push(token)
    }
    // In 手套有货吗,麻绳、铁丝各5卷 the quantity is not that of 手套.
    if (parts.some((part) => isQuestion(textOf(part)))) return undefined
    const names = this.lookup.varieties.expand(
      parts.flatMap((part) => this.splitGoodsNames(withoutFiller(textOf(part)))).filter(Boolean),
    )
    const scores = names.map((name) => this.scoreOf(name))
    if (!names.length || scores.includes(undefined)) return undefined
    const sizes = tokens.map((token, index) =>
      isFigure(token)
        ? sizeInListScores[token.certainty] - (isWeightOfClause(token, tokens.slice(index + 1)) ? 8 : 0)
        : 0,
    )
    // In 6斤苦瓜,冬瓜、小葱各1盒 the comma ends a row of its own.
    const hasRowBefore = ['comma', 'and'].every((separator) =>
      tokens.some((token) => token.kind === 'gap' && token.separator === separator),
    )
    const isSentenceEnd = ({ kind, text }: Token) => kind === 'gap' && /[;。]/.test(text)
    const penalty = hasRowBefore ? (tokens.some(isSentenceEnd) ? 4 : 1) : 0
    return { score: sum(scores as number[]) + sum(sizes) - penalty, names }
  }
}
