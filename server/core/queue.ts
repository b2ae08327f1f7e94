/** A queue whose work is done one after the other. `waiting` tells how much of it is not done yet. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  const queue = {
    waiting: 0,
    add<T>(work: () => Promise<T>): Promise<T> {
      queue.waiting++
      const result = last.then(work).finally(() => queue.waiting--)
      last = result.catch(() => undefined)
      return result
    },
  }
  return queue
}
