import { accAddMoreParam, accSubMoreParam } from '@rules/exact'

/** What each open bill takes of the money, in their order. Credits are used whole, and add to the money. */
export function allocate(money: number, rests: number[]): number[] {
  let left = accSubMoreParam([money, accAddMoreParam(rests.filter((rest) => rest < 0))])
  return rests.map((rest) => {
    if (rest <= 0) return rest
    const taken = Math.min(rest, Math.max(left, 0))
    left = accSubMoreParam([left, taken])
    return taken
  })
}
