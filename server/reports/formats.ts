import { round, withoutMinusZero } from '@rules/exact'
import { fromUnits } from '../ledger/figures'

/** How the units of the ledgers are written in every report, so that no two can differ. */

export const amount = (units: number) => withoutMinusZero(round(fromUnits(units), 2))
export const quantity = (units: number) => withoutMinusZero(fromUnits(units))
export const average = (units: number, number: number) => (number ? withoutMinusZero(round(units / number, 4)) : 0)
export const percent = (part: number, whole: number) => (whole ? withoutMinusZero(round((part / whole) * 100, 2)) : 0)

/** Sums of columns under their own names. */
export const summed = <const Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as Record<string, string> as Record<Name, string>
