/** Finds out whether a record is in use, so that it is not deleted. Modules that use records register checks here. */

export type UsedRecord =
  'goods' | 'partner' | 'warehouse' | 'account' | 'carrier' | 'otherType' | 'handler' | 'department'

type UseCheck = (id: string) => boolean

const checks: { kind: UsedRecord; place: string; isUsed: UseCheck }[] = []

/** Registers a check. `place` tells the user where the record is in use. */
export function registerUse(kind: UsedRecord, place: string, isUsed: UseCheck): void {
  checks.push({ kind, place, isUsed })
}

/** Where the record is in use; undefined if nowhere. */
export const placeOfUse = (kind: UsedRecord, id: string) =>
  checks.find((check) => check.kind === kind && check.isUsed(id))?.place

export const isInUse = (kind: UsedRecord, id: string) => Boolean(placeOfUse(kind, id))

type UnitLister = (goods: string) => string[]

const unitListers: { place: string; unitsOf: UnitLister }[] = []

/** Registers a function that returns the ids of the units in which a place uses a goods. */
export function registerUnits(place: string, unitsOf: UnitLister): void {
  unitListers.push({ place, unitsOf })
}

/** The units of a goods that are in use, by their ids, each with the place. */
export const placesOfUnits = (goods: string) =>
  new Map(unitListers.flatMap(({ place, unitsOf }) => unitsOf(goods).map((id) => [id, place] as const)))
