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
  const written = linesOf(straightened(pieces)).map((line) => {
    const texts = line.map(({ text }) => text)
    if (columnsOf(texts)) headings = line
    return headings ? cellsUnder(headings, line).join('\t') : texts.join(' ')
  })
  return written.join('\n')
}
