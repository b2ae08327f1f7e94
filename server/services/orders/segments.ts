import { placeholder } from './nameMasking'
import { NameReader, type NameLookup } from './nameReader'
import { isForSeveralNames, spansFrom, type Span } from './spans'
import { isFigure, type Token } from './tokens'

/**
 * Decides which tokens of an order are the name and which the quantity of a row. Names and quantities may come in any
 * order, with or without separators. So every way to divide the tokens into rows gets a score, and the best one is
 * taken. This is dynamic programming: the best reading up to a position is built from the best ones up to earlier
 * positions.
 *
 * A reading gains for what it explains, and loses for what is unlikely or left over. The scores, here and in `spans.ts` and
 * `nameReader.ts`, were tuned with the orders in the tests.
 */

/** A part of the order: either a span, or a single token that belongs to none and was skipped. */
export interface Segment {
  start: number
  end: number
  span?: Span
}

/** The best way to read the tokens up to a position. */
interface BestReading {
  score: number
  /** Where its last span or skipped token starts. */
  start: number
  /** Whether there has been a name. Only after one does a colour or a size alone make sense. */
  hasNames: boolean
  span?: Span
}

/** The scores of a number that is skipped, by its `certainty`. */
const skippedScores = [-0.6, -0.8, -1.2, -2, -2.5]

function scoreOfSkipping({ plainName, lookup }: NameReader, [token, gap, next]: Token[]): number {
  if (isFigure(token)) return skippedScores[token.certainty]
  if (token.kind !== 'words') return isForSeveralNames(token) ? -1 : 0
  // 伊利 纯牛奶 does not mean 蒙牛纯牛奶 where the book has other goods of 伊利.
  const isBeforeName = gap?.kind === 'gap' && gap.separator === 'blank' && next?.kind === 'words'
  if (isBeforeName && !placeholder.test(token.text) && lookup.beginsGoods(plainName(token.text))) return -6
  const isMeaningful = placeholder.test(token.text) || lookup.varieties.isVariety(plainName(token.text))
  return isMeaningful ? -2 : -0.4
}

/** Returns a function that divides tokens into segments. */
export function segmenter(names: NameLookup): (tokens: Token[]) => Segment[] {
  const reader = new NameReader(names)
  const { isVariety } = names.varieties
  return (tokens) => {
    /** The best reading of the tokens up to each position. */
    const best: BestReading[] = [{ score: 0, start: -1, hasNames: false }]
    const keepIfBetter = (end: number, reading: BestReading) => {
      if (!best[end] || reading.score > best[end].score) best[end] = reading
    }
    for (let start = 0; start < tokens.length; start++) {
      const { score, hasNames } = best[start]
      const skipScore = scoreOfSkipping(reader, tokens.slice(start, start + 3))
      keepIfBetter(start + 1, { score: score + skipScore, start, hasNames })
      for (const [end, span] of spansFrom(reader, tokens, start)) {
        const isVarietyWithoutName = !hasNames && span.names.length > 0 && isVariety(span.names[0])
        keepIfBetter(end, { score: score + span.score - (isVarietyWithoutName ? 1.5 : 0), start, span, hasNames: true })
      }
    }
    const segments: Segment[] = []
    for (let end = tokens.length; end > 0; end = best[end].start) segments.unshift({ ...best[end], end })
    return segments
  }
}
