import { computed, watch } from 'vue'
import { dismissDialog } from './dialogs'
import { openPages, pressBack, topPage } from './stack'
import { delays } from './timing'

/** A page over the first one can be left; the first page itself only when it wants to hear of the press. */
const wanted = computed(
  () => openPages.value.length - 1 + (openPages.value.length === 1 && topPage.value?.backHandlers.length ? 1 : 0),
)

let depth = 0
/** A framed document may have added steps of its own, which come first and are never reported. */
let framed = false
/** Set while the browser is on its way back. */
let underWay: ReturnType<typeof setTimeout> | undefined

/** Brings the browser's history to the length that the open pages need. */
function followPages(): void {
  if (underWay) return
  while (depth < wanted.value) history.pushState({ depth: ++depth }, '')
  if (depth > wanted.value) {
    history.go(wanted.value - depth)
    // The time is the browser's and never shortened: a second step too early would close another page.
    underWay = setTimeout(arrive, framed ? delays.historyStep : delays.slowHistoryStep)
  }
}

function arrive(): void {
  clearTimeout(underWay)
  underWay = undefined
  depth = history.state?.depth ?? 0
  followPages()
}

/** Lets the browser's back button close one page at a time, or the dialog that lies over it. */
export function connectBackButton(): void {
  history.replaceState({ depth: 0 }, '')
  watch(wanted, () => (framed ||= frames.length > 0), { flush: 'sync' })
  watch(wanted, followPages, { flush: 'post' })
  addEventListener('popstate', (event) => {
    if (underWay) return arrive()
    const before = depth
    depth = event.state?.depth ?? 0
    if (depth < before && !dismissDialog()) pressBack()
    followPages()
  })
}

export function quitApplication(): void {
  window.close()
  history.go(-1 - depth)
}
