import { after, delays } from './timing'

/** Listeners for `v-on` that run the action when a finger rests on the element. */
export function longPress(action: () => void) {
  let timer: ReturnType<typeof after> | undefined
  const release = () => clearTimeout(timer)
  return {
    pointerdown() {
      release()
      timer = after(delays.longPress, action)
    },
    pointerup: release,
    pointercancel: release,
    pointerleave: release,
    // The browser would answer the same press with a menu of its own.
    contextmenu: (event: Event) => event.preventDefault(),
  }
}
