/** Numbers that look random and are the same in every run. */
export function dice(seed: number) {
  const roll = (sides: number) => (seed = (seed * 48271) % 2147483647) % sides
  const pick = <T>(choices: readonly T[]): T => choices[roll(choices.length || 1)]
  return { roll, pick }
}

export type Dice = ReturnType<typeof dice>
