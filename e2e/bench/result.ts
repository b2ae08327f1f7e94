import { expect, type RunnerTestCase } from 'vitest'

declare module 'vitest' {
  interface TaskMeta {
    figure?: number
    limit?: number
    unit?: string
    note?: string
  }
}

/**
 * Records the result of a measurement, which `scripts/bench.mjs` prints. A result above the limit does not fail the
 * test, since the machine may be slow or busy.
 */
export function recordResult(
  task: Readonly<RunnerTestCase>,
  figure: number,
  limit: number,
  unit: string,
  note?: string,
): void {
  expect(figure, `${task.name} could not be measured`).toSatisfy(Number.isFinite)
  Object.assign(task.meta, { figure, limit, unit, note })
}

export const median = (figures: number[]) => [...figures].sort((a, b) => a - b)[Math.floor(figures.length / 2)]

export async function measureMedian(times: number, measure: () => Promise<number>): Promise<number> {
  const figures: number[] = []
  while (figures.length < times) figures.push(await measure())
  return median(figures)
}
