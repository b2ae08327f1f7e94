import { after, delays } from './timing'

/** Event listeners, for `v-on`, that run an action on a long press. */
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
    // On a long press, browsers open their context menu.
    contextmenu: (event: Event) => event.preventDefault(),
  }
}
