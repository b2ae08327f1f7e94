import { computed, watch } from 'vue'
import { dismissDialog } from './dialogs'
import { openPages, pressBack, topPage } from './stack'
import { after, delays } from './timing'

/** A page over the first one can be left; the first page itself only when it wants to hear of the press. */
const wanted = computed(
  () => openPages.value.length - 1 + (openPages.value.length === 1 && topPage.value?.backHandlers.length ? 1 : 0),
)

let depth = 0
let moving = false

/** Brings the browser's history to the length that the open pages need. */
function followPages(): void {
  if (moving) return
  while (depth < wanted.value) history.pushState({ depth: ++depth }, '')
  if (depth > wanted.value) {
    moving = true
    history.go(wanted.value - depth)
    after(delays.historyStep, checkArrival)
  }
}

/** A framed document may have added steps of its own, which come first and are never reported. */
function checkArrival(): void {
  if (!moving) return
  moving = false
  depth = history.state?.depth ?? 0
  followPages()
}

/** Lets the browser's back button close one page at a time, or the dialog that lies over it. */
export function connectBackButton(): void {
  history.replaceState({ depth: 0 }, '')
  watch(wanted, followPages, { flush: 'post' })
  addEventListener('popstate', (event) => {
    const before = depth
    depth = event.state?.depth ?? 0
    if (moving) moving = false
    else if (depth < before && !dismissDialog()) pressBack()
    followPages()
  })
}

export function quitApplication(): void {
  window.close()
  history.go(-1 - depth)
}
