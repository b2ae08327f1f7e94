import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { createQueue } from './queue'

const idleTime = 5 * 60_000

/** A thread that answers one message at a time. */
function workerThread<Question, Answer>(file: URL) {
  let worker: Worker | undefined
  let idleTimer: NodeJS.Timeout | undefined
  const queue = createQueue()

  function stop() {
    worker?.terminate()
    worker = undefined
  }

  async function exchange(question: Question): Promise<Answer> {
    clearTimeout(idleTimer)
    worker ??= new Worker(file, { execArgv: [] }).on('error', stop)
    worker.postMessage(question)
    try {
      const [answer] = await once(worker, 'message')
      idleTimer = setTimeout(stop, idleTime)
      return answer
    } catch (error) {
      stop()
      throw error
    }
  }

  return { queue, ask: (question: Question) => queue.add(() => exchange(question)) }
}

/**
 * Returns a function that has a message answered by one of several threads. They start when they are needed, and stop
 * when idle or after an error. The build places their file beside the server.
 */
export function workerThreads<Question, Answer>(name: string, count: number) {
  const file = new URL(/* @vite-ignore */ `./${name}.js`, import.meta.url)
  const threads = Array.from({ length: count }, () => workerThread<Question, Answer>(file))
  return (question: Question): Promise<Answer> =>
    threads.reduce((best, other) => (other.queue.waiting < best.queue.waiting ? other : best)).ask(question)
}
