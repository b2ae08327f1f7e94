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

/**
 * Reports whenever an element comes nearer to the visible part of its page than this many pixels, or leaves again. Returns a
 * function that stops this. Older browsers know such a distance only from a scrolled element that is named as the root.
 */
export function watchNear(
  element: Element,
  pixels: number,
  report: (entry: IntersectionObserverEntry) => void,
): () => void {
  const options = { root: element.closest('main'), rootMargin: `${pixels}px 0px` }
  const watcher = new IntersectionObserver((entries) => report(entries.at(-1)!), options)
  watcher.observe(element)
  return () => watcher.disconnect()
}
