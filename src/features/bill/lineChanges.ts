import type { Wire } from './wire'

/**
 * The lists of inserted, updated and deleted lines for an edit request. They are computed from the stored bill for each
 * request, so that nothing is lost or sent twice after a refusal.
 */
export function lineChanges<Line extends { id: string }>(lines: Line[], stored: Line[], write: (line: Line) => Wire) {
  const before = new Map(stored.map((line) => [line.id, line]))
  const staying = new Set(lines.map(({ id }) => id))
  const written = (line?: Line) => line && JSON.stringify(write(line))
  return {
    insertList: lines.filter(({ id }) => !id).map(write),
    updateList: lines.filter((line) => line.id && written(line) !== written(before.get(line.id))).map(write),
    deleteList: stored.filter(({ id }) => !staying.has(id)).map(write),
  }
}
