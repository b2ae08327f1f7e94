import { emit } from '@/platform/events'

/** The event after a bill has changed. Lists and record pages then reload their data. */
export const billsChanged = 'billsChanged'

/** Must be called after a bill was saved or has changed its status. */
export const announceBillChange = () => emit(billsChanged)

/** The event after a list was reloaded, with its old and new rows. A page that shows one of the rows updates it. */
export const rowsRenewed = 'rowsRenewed'
