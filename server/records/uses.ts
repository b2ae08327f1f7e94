/** What bills name cannot be removed. They lie above the records, and so they tell here what they use. */

export type UsedRecord =
  'goods' | 'partner' | 'warehouse' | 'account' | 'carrier' | 'otherType' | 'handler' | 'department'

const tests: [UsedRecord, (id: string) => boolean][] = []

export function keepInUse(kind: UsedRecord, names: (id: string) => boolean): void {
  tests.push([kind, names])
}

export const isInUse = (kind: UsedRecord, id: string) => tests.some(([known, names]) => known === kind && names(id))
