/** The geometry of the crop frame over a picture. Insets are the distances of the frame from the picture's edges. */

export interface Size {
  width: number
  height: number
}
export type Insets = Record<'left' | 'top' | 'right' | 'bottom', number>
export type Handle = keyof Insets | 'rightBottom'
/** How far a finger has moved to the right and down. */
type Shift = Record<'x' | 'y', number>

/** The size at which a picture fits into the area. The subtracted pixels are for margins, hint and buttons. */
export function fitPicture(picture: Size, area: Size): Size {
  const aspect = picture.width / picture.height
  const [width, height] = [area.width - 10, area.height - 133]
  return aspect < 1 && height * aspect < width ? { width: height * aspect, height } : { width, height: width / aspect }
}

/** The first frame: the whole picture or, with a ratio of width to height, the largest such frame in the middle. */
export function initCutArea({ width, height }: Size, ratio = width / height): Insets {
  const beside = Math.max(width - height * ratio, 0) / 2
  const above = Math.max(height - width / ratio, 0) / 2
  return { left: beside, right: beside, top: above, bottom: above }
}

const clamp = (value: number, min: number, max: number) => Math.min(Math.max(value, min), max)

export function moveFrame({ left, top, right, bottom }: Insets, shift: Shift): Insets {
  const [x, y] = [clamp(shift.x, -left, right), clamp(shift.y, -top, bottom)]
  return { left: left + x, right: right - x, top: top + y, bottom: bottom - y }
}

/** Moves an edge of the frame with the finger, at most to the edge of the picture or the opposite edge of the frame. */
export function freeDrag(start: Insets, handle: Handle, { x, y }: Shift, { width, height }: Size): Insets {
  const dragged = {
    left: clamp(start.left + x, 0, width - start.right),
    right: clamp(start.right - x, 0, width - start.left),
    top: clamp(start.top + y, 0, height - start.bottom),
    bottom: clamp(start.bottom - y, 0, height - start.top),
  }
  const { right, bottom } = dragged
  return handle === 'rightBottom' ? { ...start, right, bottom } : { ...start, [handle]: dragged[handle] }
}

/** Resizes a frame with a fixed ratio. Only the corner can be dragged, and only horizontal movement counts. */
export function ratioDrag(start: Insets, handle: Handle, { x }: Shift, { width }: Size, ratio: number): Insets {
  if (handle !== 'rightBottom') return start
  const growth = clamp(x, start.left + start.right - width, Math.min(start.right, start.bottom * ratio))
  return { ...start, right: start.right - growth, bottom: start.bottom - growth / ratio }
}
