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

/** Whatever else the machine does can only add to a time: the best of several counts. */
export async function best(times: number, measure: () => Promise<number>): Promise<number> {
  const figures: number[] = []
  while (figures.length < times) figures.push(await measure())
  return Math.min(...figures)
}
