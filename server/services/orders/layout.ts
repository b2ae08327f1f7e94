import { columnsOf } from './table'

/** Arranges the pieces of text that were recognised in a picture into lines and table cells. */

export interface Piece {
  text: string
  /** The centre of the piece. */
  x: number
  y: number
  width: number
  height: number
  /** The angle of the baseline, in radians. */
  angle: number
}

/** Corrects a tilted photograph by the median angle of its long pieces. */
function straightened(pieces: Piece[]): Piece[] {
  const angles = pieces.filter(({ width, height }) => width > 3 * height).map(({ angle }) => angle)
  const angle = angles.sort((a, b) => a - b)[angles.length >> 1] ?? 0
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  return pieces.map((piece) => ({ ...piece, x: piece.x * cos + piece.y * sin, y: piece.y * cos - piece.x * sin }))
}

function linesOf(pieces: Piece[]): Piece[][] {
  const lines: Piece[][] = []
  for (const piece of [...pieces].sort((a, b) => a.y - b.y)) {
    const last = lines.at(-1)?.at(-1)
    if (last && piece.y - last.y < Math.min(piece.height, last.height) / 2) lines.at(-1)!.push(piece)
    else lines.push([piece])
  }
  return lines.map((line) => line.sort((a, b) => a.x - b.x))
}

const leftOf = ({ x, width }: Piece) => x - width / 2
const shortestSentence = 12

/**
 * Whether a sentence was wrapped to the next line, as in a chat bubble: the line is full, and the next one close below.
 */
function continuesBelow([above, ...beside]: Piece[], [below]: Piece[], widest: number): boolean {
  const isSentence = !beside.length && above.text.length >= shortestSentence && /[,，]/.test(above.text)
  const isUnder = below.y - above.y < 1.6 * above.height && Math.abs(leftOf(below) - leftOf(above)) < above.height
  return isSentence && above.width > widest - above.height && isUnder
}

/** Assigns each piece of a line to the nearest heading, so that empty cells do not shift the others. */
function cellsUnder(headings: Piece[], line: Piece[]): string[] {
  const cells = headings.map(() => '')
  for (const { text, x, width } of line) {
    const gaps = headings.map((heading) => Math.abs(heading.x - x) - (heading.width + width) / 2)
    cells[gaps.indexOf(Math.min(...gaps))] += ` ${text}`
  }
  return cells.map((cell) => cell.trim())
}

/** The text of a picture, line by line. The cells of a table are separated by tabs. */
export function textOf(pieces: Piece[]): string {
  let headings: Piece[] | undefined
  const widest = Math.max(...pieces.map(({ width }) => width))
  const textLines = linesOf(straightened(pieces)).map((line, index, lines) => {
    const texts = line.map(({ text }) => text)
    if (columnsOf(texts)) headings = line
    if (headings) return `${cellsUnder(headings, line).join('\t')}\n`
    const next = lines.at(index + 1)
    return texts.join(' ') + (next && continuesBelow(line, next, widest) ? '' : '\n')
  })
  return textLines.join('')
}
