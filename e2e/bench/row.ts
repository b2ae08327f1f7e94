import { expect, type RunnerTestCase } from 'vitest'

declare module 'vitest' {
  interface TaskMeta {
    figure?: number
    limit?: number
    unit?: string
    compared?: string
  }
}

/** Another machine, or a busy one, is no fault of the program: only this many times the limit is. */
const far = 2

/** Gives the row its figure, and fails it when that lies far beyond the limit. */
export function compare(
  task: Readonly<RunnerTestCase>,
  figure: number,
  limit: number,
  unit: string,
  compared?: string,
): void {
  Object.assign(task.meta, { figure, limit, unit, compared })
  expect(figure, `${task.name} is far beyond its limit`).toBeLessThan(far * limit)
}

export async function median(times: number, measure: () => Promise<number>): Promise<number> {
  const figures: number[] = []
  while (figures.length < times) figures.push(await measure())
  return figures.sort((a, b) => a - b)[Math.floor(times / 2)]
}
