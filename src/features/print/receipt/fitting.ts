import { textWidth } from '@/common/print/jpPrinter'
import { cutIntoLines } from '@rules/print/cutting'
import { tab } from './rows'

/** Fits texts into the width of the paper, so that nothing is cut off or overlaps. All lengths are in dots. */

/** A text and where it starts in its line. */
export interface Piece {
  at: number
  text: string
}

/** The smallest space between two cells. */
const gap = 4
/** How far a cell may start to the left of its column and still seem to belong to it. */
const leeway = 48

const widthOf = (text: string, size?: number) => (text === tab ? 0 : textWidth(text, size))
const isFigure = (text: string) => /^-?[\d.,*]+\D{0,4}$/.test(text)

/**
 * Breaks a text at its line breaks, and where it is too long for the paper. Figures, dates and codes are only broken if
 * they are longer than a line.
 */
export const wrap = (text: string, width: number, size?: number, aboutGoods?: boolean) =>
  cutIntoLines(text, (part) => widthOf(part, size) <= width, aboutGoods)

/** Moves cells to the left until all fit into one line. Undefined if one would have to move too far. */
function fitInOneLine(pieces: Piece[], width: number, size?: number): Piece[] | undefined {
  const line: Piece[] = []
  for (const { at, text } of [...pieces].reverse()) {
    const start = Math.min(at, (line.length ? line[0].at - gap : width) - widthOf(text, size))
    if (start < Math.max(0, at - leeway)) return undefined
    line.unshift({ at: start, text })
  }
  return line
}

/** Puts each cell where its column starts, and into a new line if the previous cell is in the way. */
function spreadOverLines(pieces: Piece[], width: number, size?: number): Piece[][] {
  const lines: Piece[][] = []
  let end = Infinity
  for (const { at, text } of pieces) {
    const start = Math.max(0, Math.min(at, width - widthOf(text, size)))
    if (start < end) lines.push([])
    lines.at(-1)!.push({ at: start, text })
    end = start + widthOf(text, size) + gap
  }
  return lines
}

/** Breaks a table row into printed lines. Texts wrap within their column, figures are never broken. */
export function fitCells(row: Piece[], width: number, size?: number): Piece[][] {
  const columns = row.map(({ at, text }) => {
    const end = row.find((other) => other.at > at)?.at ?? width + gap
    return { at, texts: isFigure(text) || text === tab ? [text] : wrap(text, end - gap - at, size) }
  })
  const height = Math.max(1, ...columns.map(({ texts }) => texts.length))
  return Array.from({ length: height }).flatMap((_, index) => {
    const pieces = columns.map(({ at, texts }) => ({ at, text: texts[index] })).filter(({ text }) => text)
    const line = fitInOneLine(pieces, width, size)
    return line ? [line] : spreadOverLines(pieces, width, size)
  })
}
