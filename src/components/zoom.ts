/**
 * How far a picture may be moved along one side: until its edge meets the edge of the view.
 * It grows from its middle; one that is smaller than the view rests in the middle of it.
 */
export function withinView(offset: number, scale: number, picture: number, view: number): number {
  if (picture * scale <= view) return 0
  const start = Math.max(0, (view - picture) / 2)
  const grown = (picture * (scale - 1)) / 2
  return Math.min(Math.max(offset, view - picture - start - grown), grown - start)
}
