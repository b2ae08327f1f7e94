import type { Row } from 'write-excel-file/browser'

/** A table as a spreadsheet file. The writer is loaded when first used. */

export interface Cell {
  content: string
  type?: 'text'
  /** As in "#0000ff". */
  color?: string
  /** Lengths are written as in "200px". */
  width?: string
  height?: string
  fontSize?: string
  colspan?: number
  rowspan?: number
}

const pixelsPerSign = 7
const points = (length?: string) => (length ? parseFloat(length) * 0.75 : undefined)

/** Each cell at its column: a cell that spans pushes those beside and below it aside. */
export function placeCells(rows: Cell[][]): (Cell | null)[][] {
  const grid = rows.map((): (Cell | null)[] => [])
  rows.forEach((cells, row) => {
    let column = 0
    for (const cell of cells) {
      while (grid[row][column] !== undefined) column++
      for (const covered of grid.slice(row, row + (cell.rowspan || 1)))
        for (let offset = 0; offset < (cell.colspan || 1); offset++) covered[column + offset] = null
      grid[row][column] = cell
    }
  })
  return grid.map((cells) => Array.from(cells, (cell) => cell ?? null))
}

/** Marked as text, 007 keeps its zeros and =1+1 is never worked out. */
const written = (cell: Cell | null): Row[number] =>
  cell && {
    value: cell.content,
    type: String,
    format: '@',
    textColor: cell.color,
    height: points(cell.height),
    fontSize: points(cell.fontSize),
    columnSpan: cell.colspan,
    rowSpan: cell.rowspan,
  }

export async function writeSpreadsheet(rows: Cell[][]): Promise<Blob> {
  const { default: write } = await import('write-excel-file/browser')
  const grid = placeCells(rows)
  const columns = grid[0]?.map((cell) => ({ width: cell?.width ? parseFloat(cell.width) / pixelsPerSign : undefined }))
  return write(
    grid.map((cells) => cells.map(written)),
    { columns },
  ).toBlob()
}
