/** Prevents the deletion of records in use. Modules that refer to records register here how to find out. */

export type UsedRecord =
  'goods' | 'unit' | 'partner' | 'warehouse' | 'account' | 'carrier' | 'otherType' | 'handler' | 'department'

/** Whether the record is in use. `goods` is only needed for units, whose ids are unique within their goods. */
type Names = (id: string, goods: string) => boolean

const tests: { kind: UsedRecord; where: string; names: Names }[] = []

/** Registers a check. `where` is the place that a refusal names. */
export function registerUse(kind: UsedRecord, where: string, names: Names): void {
  tests.push({ kind, where, names })
}

export const placeOfUse = (kind: UsedRecord, id: string, goods = '') =>
  tests.find((test) => test.kind === kind && test.names(id, goods))?.where

export const isInUse = (kind: UsedRecord, id: string) => Boolean(placeOfUse(kind, id))
