/** The forms of a reply to a paged request: a page, which may tell the number of pages or records, or a plain array. */
export type Listed<T> = { records?: T[] | null; pages?: number; total?: number; size?: number } | T[] | null | undefined

/** A plain array of at least this many rows may have been cut by the server, so the next page is requested, too. */
export const longList = 1000

/** The rows of a reply, and whether it is the last page. `before` has the pages loaded so far. */
export function pageOf<T>(result: Listed<T>, before: T[][]): { rows: T[]; last: boolean } {
  if (Array.isArray(result)) return pageOf({ records: result, size: longList }, before)
  const { pages, total, size = before[0]?.length ?? 0 } = result ?? {}
  const rows = result?.records ?? []
  if (pages) return { rows, last: before.length + 1 >= pages }
  if (!rows.length) return { rows, last: true }
  if (total) return { rows, last: before.flat().length + rows.length >= total }
  // Without paging on the server, each request returns the same rows.
  if (JSON.stringify(rows) === JSON.stringify(before.at(-1))) return { rows: [], last: true }
  return { rows, last: rows.length < size }
}

/** The number of all rows on the server, if the reply tells it. */
export const totalOf = (result: Listed<unknown>) => (Array.isArray(result) ? undefined : result?.total)

/** The number of rows in a `ListChunk`, which are added to the document and removed from it together. */
export const chunkSize = 10

export const inChunks = <T>(rows: T[], size: number): T[][] =>
  Array.from({ length: Math.ceil(rows.length / size) }, (_, index) => rows.slice(index * size, (index + 1) * size))

/** Options for an IntersectionObserver that also reports elements up to this many pixels outside the visible area. */
export const within = (pixels: number) => ({ rootMargin: `${pixels}px 0px`, scrollMargin: `${pixels}px 0px` })
