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

export async function timeOf(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Sends requests one after the other while a long one is being answered. Returns the longest time that one took. */
export async function longestWait(longRequest: Promise<unknown>, sendOther: () => Promise<unknown>): Promise<number> {
  let [isDone, longest] = [false, 0]
  const done = longRequest.finally(() => (isDone = true))
  while (!isDone) longest = Math.max(longest, await timeOf(sendOther))
  await done
  return longest
}
