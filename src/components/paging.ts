/** What servers answer when they are asked for a page: one that may tell how many there are, or the whole list. */
export type Listed<T> = { records?: T[] | null; pages?: number; total?: number; size?: number } | T[] | null | undefined

/** A plain list tells of no further pages. One this long may have been cut by the server. */
export const longList = 1000

/** The rows of an answer, and whether they are the last after the pages that came before. */
export function pageOf<T>(result: Listed<T>, before: T[][]): { rows: T[]; last: boolean } {
  if (Array.isArray(result)) return pageOf({ records: result, size: longList }, before)
  const { pages, total, size = before[0]?.length ?? 0 } = result ?? {}
  const rows = result?.records ?? []
  if (pages) return { rows, last: before.length + 1 >= pages }
  if (!rows.length) return { rows, last: true }
  if (total) return { rows, last: before.flat().length + rows.length >= total }
  // A server that does not page sends the same rows again.
  if (JSON.stringify(rows) === JSON.stringify(before.at(-1))) return { rows: [], last: true }
  return { rows, last: rows.length < size }
}

/** So many rows of a long list come into the document together, and leave it together. */
export const chunkSize = 10

export const inChunks = <T>(rows: T[], size: number): T[][] =>
  Array.from({ length: Math.ceil(rows.length / size) }, (_, index) => rows.slice(index * size, (index + 1) * size))

/** What lies this many pixels beyond the screen counts as seen, though the page that scrolls cuts it off. */
export const within = (pixels: number) => ({ rootMargin: `${pixels}px 0px`, scrollMargin: `${pixels}px 0px` })
