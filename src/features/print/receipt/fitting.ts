import { textWidth } from '@/common/print/jpPrinter'
import { tab } from './rows'

/** Fits texts into the width of the paper, so that nothing is cut off or printed over its neighbour. */

export interface Piece {
  /** In dots from the start of the line. */
  at: number
  text: string
}

/** The least room between two cells. */
const gap = 4
/** A figure that starts this much before its stop still stands under its head. */
const leeway = 48

const widthOf = (text: string, size?: number) => (text === tab ? 0 : textWidth(text, size))
const isFigure = (text: string) => /^-?[\d.,*]+\D{0,4}$/.test(text)

/** Breaks a text into lines. Figures, dates and codes stay whole wherever they fit into a line. */
export function wrap(text: string, width: number, size?: number): string[] {
  const words = text.match(/[\w.:-]+,?|./gsu) ?? []
  const lines = ['']
  for (const word of words.flatMap((word) => (widthOf(word, size) > width ? [...word] : word))) {
    const line = lines.at(-1)!
    if (line && widthOf(line + word, size) > width) lines.push(word)
    else lines[lines.length - 1] += word
  }
  return lines
}

/** All in one line, each moved to the left as far as it must; nothing when that is too far for one of them. */
function squeezed(pieces: Piece[], width: number, size?: number): Piece[] | undefined {
  const line: Piece[] = []
  for (const { at, text } of [...pieces].reverse()) {
    const start = Math.min(at, (line.length ? line[0].at - gap : width) - widthOf(text, size))
    if (start < Math.max(0, at - leeway)) return undefined
    line.unshift({ at: start, text })
  }
  return line
}

/** Each at its stop, in the next line when the one before it reaches that far. */
function staggered(pieces: Piece[], width: number, size?: number): Piece[][] {
  const lines: Piece[][] = []
  let taken = Infinity
  for (const { at, text } of pieces) {
    const start = Math.max(0, Math.min(at, width - widthOf(text, size)))
    if (start < taken) lines.push([])
    lines.at(-1)!.push({ at: start, text })
    taken = start + widthOf(text, size) + gap
  }
  return lines
}

/** The lines that a row of cells takes. Words go on below, inside their column; a figure is never broken. */
export function fitCells(row: Piece[], width: number, size?: number): Piece[][] {
  const columns = row.map(({ at, text }) => {
    const end = row.find((other) => other.at > at)?.at ?? width + gap
    return { at, texts: isFigure(text) || text === tab ? [text] : wrap(text, end - gap - at, size) }
  })
  const height = Math.max(1, ...columns.map(({ texts }) => texts.length))
  return Array.from({ length: height }).flatMap((_, index) => {
    const pieces = columns.map(({ at, texts }) => ({ at, text: texts[index] })).filter(({ text }) => text)
    const line = squeezed(pieces, width, size)
    return line ? [line] : staggered(pieces, width, size)
  })
}
