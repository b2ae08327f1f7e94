/** Finds out whether a record is in use, so that it is not deleted. Modules that use records register checks here. */

export type UsedRecord =
  'goods' | 'unit' | 'partner' | 'warehouse' | 'account' | 'carrier' | 'otherType' | 'handler' | 'department'

/** Whether the record is in use. `goods` is only needed for units, whose ids are unique within their goods. */
type UseCheck = (id: string, goods: string) => boolean

const checks: { kind: UsedRecord; place: string; isUsed: UseCheck }[] = []

/** Registers a check. `place` tells the user where the record is in use. */
export function registerUse(kind: UsedRecord, place: string, isUsed: UseCheck): void {
  checks.push({ kind, place, isUsed })
}

/** Where the record is in use; undefined if nowhere. */
export const placeOfUse = (kind: UsedRecord, id: string, goods = '') =>
  checks.find((check) => check.kind === kind && check.isUsed(id, goods))?.place

export const isInUse = (kind: UsedRecord, id: string) => Boolean(placeOfUse(kind, id))
