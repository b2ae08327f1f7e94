/** The geometry of a frame over a picture. The frame is given by its distances from the picture's four edges. */

export interface Size {
  width: number
  height: number
}
export type Insets = Record<'left' | 'top' | 'right' | 'bottom', number>
export type Handle = keyof Insets | 'rightBottom'
/** How far a finger has gone to the right and down. */
type Shift = Record<'x' | 'y', number>

/** A tall picture is fitted to the height of the area, any other to its width; the rest is room for hint and buttons. */
export function fitPicture(picture: Size, area: Size): Size {
  const aspect = picture.width / picture.height
  const [width, height] = [area.width - 10, area.height - 133]
  return aspect < 1 && height * aspect < width ? { width: height * aspect, height } : { width, height: width / aspect }
}

/** The whole picture, or the largest frame in its middle whose width is `ratio` times its height. */
export function initCutArea({ width, height }: Size, ratio = width / height): Insets {
  const beside = Math.max(width - height * ratio, 0) / 2
  const above = Math.max(height - width / ratio, 0) / 2
  return { left: beside, right: beside, top: above, bottom: above }
}

const within = (value: number, least: number, most: number) => Math.min(Math.max(value, least), most)

export function moveFrame({ left, top, right, bottom }: Insets, shift: Shift): Insets {
  const [x, y] = [within(shift.x, -left, right), within(shift.y, -top, bottom)]
  return { left: left + x, right: right - x, top: top + y, bottom: bottom - y }
}

/** An edge follows the finger, up to the picture's edge and the opposite one. */
export function freeDrag(start: Insets, handle: Handle, { x, y }: Shift, { width, height }: Size): Insets {
  const dragged = {
    left: within(start.left + x, 0, width - start.right),
    right: within(start.right - x, 0, width - start.left),
    top: within(start.top + y, 0, height - start.bottom),
    bottom: within(start.bottom - y, 0, height - start.top),
  }
  const { right, bottom } = dragged
  return handle === 'rightBottom' ? { ...start, right, bottom } : { ...start, [handle]: dragged[handle] }
}

/** The frame keeps its shape: only its corner answers, and only to the finger's way across. */
export function ratioDrag(start: Insets, handle: Handle, { x }: Shift, { width }: Size, ratio: number): Insets {
  if (handle !== 'rightBottom') return start
  const growth = within(x, start.left + start.right - width, Math.min(start.right, start.bottom * ratio))
  return { ...start, right: start.right - growth, bottom: start.bottom - growth / ratio }
}
