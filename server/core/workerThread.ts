import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

const idleTime = 5 * 60_000

interface Options {
  /** The number of threads that may run at the same time. */
  count?: number
  /** The number of milliseconds after which an answer fails. */
  timeout?: number
}

/** A thread that answers one message at a time. */
function workerThread<Question, Answer>(file: URL, timeout?: number) {
  let worker: Worker | undefined
  let idleTimer: NodeJS.Timeout | undefined
  let queue: Promise<unknown> = Promise.resolve()

  function stop() {
    worker?.terminate()
    worker = undefined
  }

  async function exchange(question: Question): Promise<Answer> {
    clearTimeout(idleTimer)
    worker ??= new Worker(file, { execArgv: [] }).on('error', stop)
    worker.postMessage(question)
    try {
      const [answer] = await once(worker, 'message', { signal: timeout ? AbortSignal.timeout(timeout) : undefined })
      idleTimer = setTimeout(stop, idleTime)
      return answer
    } catch (error) {
      stop()
      throw error
    }
  }

  const thread = {
    waiting: 0,
    ask(question: Question): Promise<Answer> {
      thread.waiting++
      const answer = queue.then(() => exchange(question)).finally(() => thread.waiting--)
      queue = answer.catch(() => undefined)
      return answer
    },
  }
  return thread
}

/**
 * Threads that answer messages. `ask` resolves with the answer, and `waiting` tells how many messages have none yet. The
 * threads start when they are needed, and stop when idle or after an error. The build places their file beside the
 * server.
 */
export function workerThreads<Question, Answer>(name: string, { count = 1, timeout }: Options = {}) {
  const file = new URL(/* @vite-ignore */ `./${name}.js`, import.meta.url)
  const threads = Array.from({ length: count }, () => workerThread<Question, Answer>(file, timeout))
  return {
    ask: (question: Question): Promise<Answer> =>
      threads.reduce((best, other) => (other.waiting < best.waiting ? other : best)).ask(question),
    waiting: () => threads.reduce((sum, thread) => sum + thread.waiting, 0),
  }
}
