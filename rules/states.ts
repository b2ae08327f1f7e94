/** Whether a master record is in use. Each kind says so in a field of its own, with codes of its own. */

export interface State {
  field: string
  on: string
  off: string
}

export const partnerState = { field: 'status', on: '0', off: '1' } as const
/** Of the staff: whoever has left handles no new bills. */
export const serviceState = { field: 'isResign', on: '0', off: '1' } as const
export const accountState = partnerState
export const carrierState = { field: 'expressStatus', on: '0', off: '1' } as const
export const warehouseState = { field: 'disableStatus', on: '1', off: '2' } as const
export const goodsState = { field: 'disabledStatus', on: '1', off: '2' } as const
export const templateState = { field: 'status', on: '1', off: '2' } as const

/** A record that says nothing counts as stopped, and so does a missing one. */
export const isStopped = ({ field, on }: State, record: object = {}) =>
  String((record as Record<string, unknown>)[field]) !== on

/** Whether a record is offered for something new, as one is whose server does not tell its state. */
export const isOffered = ({ field, off }: State, record: object) =>
  String((record as Record<string, unknown>)[field]) !== off

/** What the records in use have in common: for a new one, or to find them all. */
export const inUse = <S extends State>({ field, on }: S) => ({ [field]: on }) as Record<S['field'], S['on']>
