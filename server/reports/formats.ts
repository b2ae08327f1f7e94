import { round, withoutMinusZero } from '@rules/exact'
import { fromUnits } from '../ledger/units'

/** Converts ledger units into the amounts and quantities that reports show, so that all reports round alike. */

export const amount = (units: number) => withoutMinusZero(round(fromUnits(units), 2))
/** An amount as a text with two decimals, for fields that the pages show as they come. */
export const amountText = (units: number) => amount(units).toFixed(2)
export const quantity = (units: number) => withoutMinusZero(fromUnits(units))
export const average = (units: number, number: number) => (number ? withoutMinusZero(round(units / number, 4)) : 0)
export const percent = (part: number, whole: number) => (whole ? withoutMinusZero(round((part / whole) * 100, 2)) : 0)

/** SQL expressions for sums of columns, each with the name of its column. */
export const sumColumns = <const Name extends string>(...names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, name])) as Record<string, string> as Record<Name, string>
