/** All requests share one thread, so one that takes long must not go on in it. */

let deadline = Infinity

/** The time limit is exceeded. Another thread should do the work from the beginning. */
export class TakesLong extends Error {}

export function withTimeLimit<T>(milliseconds: number, work: () => T): T {
  deadline = performance.now() + milliseconds
  try {
    return work()
  } finally {
    deadline = Infinity
  }
}

/** Call this between the steps of work whose duration grows with the data. */
export function checkTimeLimit(): void {
  if (performance.now() > deadline) throw new TakesLong()
}
