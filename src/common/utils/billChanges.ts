import { emit } from '@/platform/events'

/** Heard by every list and record page, which may show the bill. */
export const billsChanged = 'billsChanged'

/** A bill has been saved, or has changed its status. */
export const noteBillChange = () => emit(billsChanged)

/** Heard by the page of a row: its list has read the rows anew, and hands on what they were and what they are. */
export const rowsRenewed = 'rowsRenewed'
