import type { Row } from 'write-excel-file/browser'

/** Writes tables into spreadsheet files. The library for that is loaded when it is first used. */

export interface Cell {
  /** A text, or an amount with which the spreadsheet can compute. */
  content: string | number
  type?: 'text'
  /** The text colour, such as "#0000ff". */
  color?: string
  /** Width and height are texts such as "200px". */
  width?: string
  height?: string
  fontSize?: string
  colspan?: number
  rowspan?: number
}

const pixelsPerCharacter = 7
const points = (length?: string) => (length ? parseFloat(length) * 0.75 : undefined)

/** Finds the column of each cell. Cells that span several columns or rows move the following ones. */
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

/** Texts have their own format, so that 007 keeps its zeros and =1+1 is not computed. */
const valueOf = ({ content }: Cell) =>
  typeof content === 'number'
    ? { value: content, type: Number, format: '0.00' }
    : { value: content, type: String, format: '@' }

const written = (cell: Cell | null): Row[number] =>
  cell && {
    ...valueOf(cell),
    textColor: cell.color,
    height: points(cell.height),
    fontSize: points(cell.fontSize),
    columnSpan: cell.colspan,
    rowSpan: cell.rowspan,
  }

export async function writeSpreadsheet(rows: Cell[][]): Promise<Blob> {
  const { default: write } = await import('write-excel-file/browser')
  const grid = placeCells(rows)
  const columns = grid[0]?.map((cell) => ({
    width: cell?.width ? parseFloat(cell.width) / pixelsPerCharacter : undefined,
  }))
  return write(
    grid.map((cells) => cells.map(written)),
    { columns },
  ).toBlob()
}
