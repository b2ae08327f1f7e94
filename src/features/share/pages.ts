/** The rows from the first up to, but without, the second. */
export type Stretch = [from: number, to: number]

/** Deals rows of these heights onto pages with this much room. No row is cut; the last `together` stay on one page. */
export function paginate(heights: number[], room: number, together: number): Stretch[] {
  const closing = Math.max(heights.length - together, 0)
  const blocks = [...heights.slice(0, closing), heights.slice(closing).reduce((sum, height) => sum + height, 0)]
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
