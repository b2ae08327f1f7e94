import { accAddMoreParam, accSubMoreParam } from '@rules/exact'

/**
 * Allocates money to open amounts in their order, and returns the part for each. Credits, which are negative open
 * amounts, are used in full and add to the money.
 */
export function allocate(money: number, openAmounts: number[]): number[] {
  let left = accSubMoreParam([money, accAddMoreParam(openAmounts.filter((open) => open < 0))])
  return openAmounts.map((open) => {
    if (open <= 0) return open
    const allocated = Math.min(open, Math.max(left, 0))
    left = accSubMoreParam([left, allocated])
    return allocated
  })
}
