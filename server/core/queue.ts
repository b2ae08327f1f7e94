import { Refusal } from './api'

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

/**
 * A queue in which clients take turns: whoever asks for much waits for himself, and delays others only by one piece of
 * work. At most `most` clients, and `most` pieces of work of each, can wait.
 */
export function createFairQueue(most: number) {
  const all = createQueue()
  const queues = new Map<string, ReturnType<typeof createQueue>>()
  return async function add<T>(client: string, work: () => Promise<T>): Promise<T> {
    const own = queues.get(client) ?? createQueue()
    if (own.waiting >= most || all.waiting >= most) throw new Refusal('服务器正忙，请稍后再试')
    queues.set(client, own)
    try {
      return await own.add(() => all.add(work))
    } finally {
      if (!own.waiting) queues.delete(client)
    }
  }
}
