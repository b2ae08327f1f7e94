import { emit } from '@/platform/events'
import type { usePage } from '@/platform/page'

/** The event after a bill has changed. Lists and record pages then reload their data. */
export const billsChanged = 'billsChanged'

/** Must be called after a bill was saved or has changed its status. */
export const announceBillChange = () => emit(billsChanged)

/** Runs the action when the user comes back to the page from others on which bills were changed. */
export function afterChangesAbove(page: ReturnType<typeof usePage>, action: () => void): void {
  let isOutdated = false
  page.on(billsChanged, () => void (isOutdated ||= !page.inFront.value))
  page.onShow(() => {
    if (isOutdated) action()
    isOutdated = false
  })
}

/** The event after a list was reloaded, with its old and new rows. A page that shows one of the rows updates it. */
export const rowsRenewed = 'rowsRenewed'
