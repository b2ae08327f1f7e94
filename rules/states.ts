/** Whether a master record is in use or disabled. Each type of record has its own field and codes for it. */

export interface State {
  field: string
  on: string
  off: string
}

export const partnerState = { field: 'status', on: '0', off: '1' } as const
/** The state of employees. Those who have left cannot be selected as handlers of new bills. */
export const employeeState = { field: 'isResign', on: '0', off: '1' } as const
export const accountState = partnerState
export const carrierState = { field: 'expressStatus', on: '0', off: '1' } as const
export const warehouseState = { field: 'disableStatus', on: '1', off: '2' } as const
export const goodsState = { field: 'disabledStatus', on: '1', off: '2' } as const
export const templateState = { field: 'status', on: '1', off: '2' } as const

/** Whether a record is disabled. A missing record, or one without a state, counts as disabled. */
export const isStopped = ({ field, on }: State, record: object = {}) =>
  String((record as Record<string, unknown>)[field]) !== on

/** Whether a record can be selected in new entries. One without a state can. */
export const isOffered = ({ field, off }: State, record: object) =>
  String((record as Record<string, unknown>)[field]) !== off

/** The state field of records in use with its value, to create such a record or to filter by it. */
export const inUse = <S extends State>({ field, on }: S) => ({ [field]: on }) as Record<S['field'], S['on']>
