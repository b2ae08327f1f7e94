/** What something else names cannot be removed. Whoever names records tells here which, and where he does. */

export type UsedRecord =
  'goods' | 'unit' | 'partner' | 'warehouse' | 'account' | 'carrier' | 'otherType' | 'handler' | 'department'

/** The units of a goods are only told apart with it. */
type Names = (id: string, goods: string) => boolean

const tests: { kind: UsedRecord; where: string; names: Names }[] = []

/** `where` completes the sentence "it is used in ...". */
export function keepInUse(kind: UsedRecord, where: string, names: Names): void {
  tests.push({ kind, where, names })
}

export const placeOfUse = (kind: UsedRecord, id: string, goods = '') =>
  tests.find((test) => test.kind === kind && test.names(id, goods))?.where

export const isInUse = (kind: UsedRecord, id: string) => Boolean(placeOfUse(kind, id))
