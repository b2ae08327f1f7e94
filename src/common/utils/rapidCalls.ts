import { after, delays } from '@/platform/timing'

/** Passes a call on and drops those that follow it too soon. */
export function throttle<Given extends unknown[]>(action: (...given: Given) => void, wait = delays.throttle) {
  let resting = false
  return function (this: unknown, ...given: Given): void {
    if (resting) return
    resting = true
    after(wait, () => (resting = false))
    action.apply(this, given)
  }
}

/** Of calls in quick succession only one counts: the last, once it is quiet, or the first, at once. */
export function debounce<Given extends unknown[]>(
  action: (...given: Given) => void,
  wait = delays.debounce,
  atOnce = false,
) {
  let timer: ReturnType<typeof after> | undefined
  return function (this: unknown, ...given: Given): void {
    const first = !timer
    clearTimeout(timer)
    timer = after(wait, () => {
      timer = undefined
      if (!atOnce) action.apply(this, given)
    })
    if (atOnce && first) action.apply(this, given)
  }
}
