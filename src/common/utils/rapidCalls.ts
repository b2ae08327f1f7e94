import { after, delays } from '@/platform/timing'

/** Runs the first call, and ignores further calls until the pause is over. */
export function throttle<Args extends unknown[]>(action: (...args: Args) => void, wait = delays.throttle) {
  let resting = false
  return function (this: unknown, ...args: Args): void {
    if (resting) return
    resting = true
    after(wait, () => (resting = false))
    action.apply(this, args)
  }
}

/** Runs only one of several calls in quick succession: the last one after a pause, or the first one at once. */
export function debounce<Args extends unknown[]>(
  action: (...args: Args) => void,
  wait = delays.debounce,
  atOnce = false,
) {
  let timer: ReturnType<typeof after> | undefined
  return function (this: unknown, ...args: Args): void {
    const first = !timer
    clearTimeout(timer)
    timer = after(wait, () => {
      timer = undefined
      if (!atOnce) action.apply(this, args)
    })
    if (atOnce && first) action.apply(this, args)
  }
}
