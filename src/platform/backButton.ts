import { computed, watch } from 'vue'
import { dismissDialog, modal } from './dialogs'
import { openPages, pressBack, topPage } from './stack'
import { delays } from './timing'

/** The history entries needed: one for each page above the first, or one if the first has a back handler. */
const neededEntries = computed(
  () => openPages.value.length - 1 + (openPages.value.length === 1 && topPage.value?.backHandlers.length ? 1 : 0),
)

/** The position of the browser in its history, counted from the start of the application. */
let depth = 0
/** Whether an iframe was ever open: it may have added history entries, and going back to those fires no `popstate`. */
let hadIframe = false
/** The timeout of a `history.go` in progress. */
let pendingStep: ReturnType<typeof setTimeout> | undefined

/** Adds or removes history entries to match the open pages. */
function adjustHistory(): void {
  if (pendingStep) return
  while (depth < neededEntries.value) history.pushState({ depth: ++depth }, '')
  if (depth > neededEntries.value) {
    history.go(neededEntries.value - depth)
    // A plain `setTimeout`, which tests do not shorten: going back again too early would close another page.
    pendingStep = setTimeout(finishStep, hadIframe ? delays.historyStep : delays.slowHistoryStep)
  }
}

function finishStep(): void {
  clearTimeout(pendingStep)
  pendingStep = undefined
  depth = history.state?.depth ?? 0
  adjustHistory()
}

/**
 * Leaves the field with the cursor, as a tap on the arrow of the page does. A typed figure reaches its page only then, and
 * without it the page would close unasked.
 */
const leaveField = () => document.activeElement instanceof HTMLElement && document.activeElement.blur()

/** Makes the back button of the browser close the open dialog or the page in front, instead of the application. */
export function connectBackButton(): void {
  history.replaceState({ depth: 0 }, '')
  watch(neededEntries, () => (hadIframe ||= frames.length > 0), { flush: 'sync' })
  watch(neededEntries, adjustHistory, { flush: 'post' })
  addEventListener('popstate', (event) => {
    if (pendingStep) return finishStep()
    const before = depth
    depth = event.state?.depth ?? 0
    if (depth < before && !dismissDialog()) {
      leaveField()
      // What was typed may be refused or reduced. The user sees the message first.
      if (!modal.value) pressBack()
    }
    adjustHistory()
  })
}

export function quitApplication(): void {
  window.close()
  history.go(-1 - depth)
}
