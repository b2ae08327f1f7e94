import { columnsOf } from './table'

/** Puts the pieces of text that were found in a picture back into lines. */

export interface Piece {
  text: string
  /** The middle of the piece. */
  x: number
  y: number
  width: number
  height: number
  /** How far its baseline is turned, in radians. */
  angle: number
}

/** Turns the page back by the angle of its long pieces. */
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

/** A sentence that fills the width of the text goes on close under it, as in the bubble of a chat. */
function goesOn([above, ...beside]: Piece[], [below]: Piece[], widest: number): boolean {
  const isSentence = !beside.length && above.text.length >= shortestSentence && /[,，]/.test(above.text)
  const isUnder = below.y - above.y < 1.6 * above.height && Math.abs(leftOf(below) - leftOf(above)) < above.height
  return isSentence && above.width > widest - above.height && isUnder
}

/** Every piece goes under the heading nearest to it, so that an empty cell moves no other. */
function cellsUnder(headings: Piece[], line: Piece[]): string[] {
  const cells = headings.map(() => '')
  for (const { text, x, width } of line) {
    const gaps = headings.map((heading) => Math.abs(heading.x - x) - (heading.width + width) / 2)
    cells[gaps.indexOf(Math.min(...gaps))] += ` ${text}`
  }
  return cells.map((cell) => cell.trim())
}

/** One line of text for each line of the picture; the cells of a table are parted by tabs. */
export function textOf(pieces: Piece[]): string {
  let headings: Piece[] | undefined
  const widest = Math.max(...pieces.map(({ width }) => width))
  const written = linesOf(straightened(pieces)).map((line, index, lines) => {
    const texts = line.map(({ text }) => text)
    if (columnsOf(texts)) headings = line
    if (headings) return `${cellsUnder(headings, line).join('\t')}\n`
    const next = lines.at(index + 1)
    return texts.join(' ') + (next && goesOn(line, next, widest) ? '' : '\n')
  })
  return written.join('')
}
