import type { Wire } from './wire'

/**
 * What an edit tells of its lines. It is worked out against the bill as the server has it, each time it is sent,
 * so a refusal loses nothing and doubles nothing.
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
