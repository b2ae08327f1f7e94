/**
 * A random number generator that gives the same numbers in every run. `roll(n)` returns an integer from 0 to n - 1,
 * `pick` one of the choices.
 */
export function seededRandom(seed: number) {
  const roll = (sides: number) => (seed = (seed * 48271) % 2147483647) % sides
  const pick = <T>(choices: readonly T[]): T => choices[roll(choices.length || 1)]
  return { roll, pick }
}

export type Random = ReturnType<typeof seededRandom>
