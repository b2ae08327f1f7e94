import { computed, watch } from 'vue'
import { dismissDialog } from './dialogs'
import { openPages, pressBack, topPage } from './stack'
import { delays } from './timing'

/** The history entries needed: one for each page above the first, or one if the first has a back handler. */
const wanted = computed(
  () => openPages.value.length - 1 + (openPages.value.length === 1 && topPage.value?.backHandlers.length ? 1 : 0),
)

/** The position of the browser in its history, counted from the start of the application. */
let depth = 0
/** Whether an iframe was open: it may have added history entries, and going back through those fires no `popstate`. */
let framed = false
/** The timeout of a `history.go` in progress. */
let underWay: ReturnType<typeof setTimeout> | undefined

/** Adds or removes history entries to match the open pages. */
function followPages(): void {
  if (underWay) return
  while (depth < wanted.value) history.pushState({ depth: ++depth }, '')
  if (depth > wanted.value) {
    history.go(wanted.value - depth)
    // A plain `setTimeout`, which tests do not shorten: going back again too early would close another page.
    underWay = setTimeout(arrive, framed ? delays.historyStep : delays.slowHistoryStep)
  }
}

function arrive(): void {
  clearTimeout(underWay)
  underWay = undefined
  depth = history.state?.depth ?? 0
  followPages()
}

/** Makes the back button of the browser close the open dialog or the page in front, instead of the application. */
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
