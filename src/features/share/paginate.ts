/** A range of rows, without the row `to`. */
export type RowRange = [from: number, to: number]

/** Splits rows with these heights into pages. No row is cut, and the last `together` rows stay on one page. */
export function paginate(heights: number[], room: number, together: number): RowRange[] {
  const lastBlock = Math.max(heights.length - together, 0)
  const blocks = [...heights.slice(0, lastBlock), heights.slice(lastBlock).reduce((sum, height) => sum + height, 0)]
  const starts = [0]
  let filled = 0
  blocks.forEach((height, row) => {
    if (filled && filled + height > room) {
      starts.push(row)
      filled = 0
    }
    filled += height
  })
  return starts.map((from, page) => [from, starts[page + 1] ?? heights.length])
}
