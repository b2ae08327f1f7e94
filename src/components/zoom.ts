/**
 * Limits the offset of a zoomed picture along one axis, so that no gap opens between its edge and that of the view.
 * The picture is scaled around its centre; if it is smaller than the view, it stays centred.
 */
export function withinView(offset: number, scale: number, picture: number, view: number): number {
  if (picture * scale <= view) return 0
  const start = Math.max(0, (view - picture) / 2)
  const overhang = (picture * (scale - 1)) / 2
  return Math.min(Math.max(offset, view - picture - start - overhang), overhang - start)
}
