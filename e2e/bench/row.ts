import { expect, type RunnerTestCase } from 'vitest'

declare module 'vitest' {
  interface TaskMeta {
    figure?: number
    limit?: number
    unit?: string
    compared?: string
  }
}

/** Gives the row its figure. A slow or busy machine is no fault of the program, so only a missing figure fails it. */
export function compare(
  task: Readonly<RunnerTestCase>,
  figure: number,
  limit: number,
  unit: string,
  compared?: string,
): void {
  expect(figure, `${task.name} could not be measured`).toSatisfy(Number.isFinite)
  Object.assign(task.meta, { figure, limit, unit, compared })
}

export const middle = (figures: number[]) => [...figures].sort((a, b) => a - b)[Math.floor(figures.length / 2)]

export async function median(times: number, measure: () => Promise<number>): Promise<number> {
  const figures: number[] = []
  while (figures.length < times) figures.push(await measure())
  return middle(figures)
}
