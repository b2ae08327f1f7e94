import { after, delays, paced } from './timing'

/** The largest distance between the two taps of a double tap, in pixels. Whoever taps elsewhere means it. */
const doubleTapDistance = 30

let somethingCameUp = false
let rowsMayHaveMoved = false
let ending: ReturnType<typeof after> | undefined

/**
 * Call this when a page, popup or question comes up or is closed, which can be long after the tap that led to it. Set
 * `inList` after the tapped row may have left its list, so that all below it have moved up.
 */
export function ignoreTaps(delay = delays.doubleTap, inList = false): void {
  clearTimeout(ending)
  somethingCameUp = true
  rowsMayHaveMoved = inList
  ending = after(delay, () => (somethingCameUp = false))
}

function controlAt(x: number, y: number) {
  const element = document.elementFromPoint(x, y)
  return element?.closest('button, a, label') ?? element
}

/**
 * The last tap that was not ignored, with what it has hit, and the elements around that from the inside out. `time` can be
 * that of a later one.
 */
let last = { x: 0, y: 0, time: 0, control: null as Element | null, path: [] as Element[] }

/**
 * Whether the last tap has removed the row that it has hit, and this element is in the same list. A button that is only
 * replaced by another one, as 暂停 by 继续, is no row.
 */
function isInListOfRemovedRow(element: Element): boolean {
  const place = last.path.findIndex(({ isConnected }) => isConnected)
  if (last.path[place - 1] === last.control) return false
  const list = last.path[place]
  // A closed page or question has been above what is tapped now, not beside it.
  return Boolean(list?.closest('main, .van-popup') && list.contains(element))
}

/**
 * Handles all clicks before any other code. The second tap of a double tap must not hit what has come to its place since
 * the first one: a page, a popup, a question, or a button such as the one that deletes the next row. What is still there,
 * such as a plus button, takes every tap.
 */
export function ignoreSecondTap(click: MouseEvent): void {
  // Clicks by code or by a key, such as those that start a download or send a form, are not taps.
  if (!click.detail) return
  const { clientX: x, clientY: y, timeStamp: time } = click
  // The time of the event is that of the finger, also if a slow phone handles it late.
  const isSoon = somethingCameUp || time - last.time < paced(delays.secondTap)
  const isNear = Math.hypot(x - last.x, y - last.y) <= doubleTapDistance
  // Whoever taps another row just after the rows have moved means the one that he has seen there before.
  const target = click.target as Element
  const isOnMovedRow =
    !last.control?.isConnected &&
    (isInListOfRemovedRow(target) || (somethingCameUp && rowsMayHaveMoved && target.closest('main')))
  if (isSoon && (isNear || isOnMovedRow) && controlAt(last.x, last.y) !== last.control) {
    // So a triple tap is ignored, too, and each tap of a quick series on rows that have moved. But when the button itself has
    // gone, as the back arrow with its page, whoever goes on tapping at its place means the next one.
    if (last.control?.isConnected || !isNear) last.time = time
    click.stopPropagation()
    click.preventDefault()
  } else last = { x, y, time, control: controlAt(x, y), path: click.composedPath() as Element[] }
}
