import { once } from 'node:events'
import { Worker } from 'node:worker_threads'

const idleTime = 5 * 60_000

/**
 * A thread that answers one message at a time. It starts on first use and stops when idle, after an error, or if an
 * answer takes longer than `timeout`. The build places its file beside the server.
 */
export function workerThread<Question, Answer>(name: string, timeout?: number) {
  const file = new URL(/* @vite-ignore */ `./${name}.js`, import.meta.url)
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

  return function ask(question: Question): Promise<Answer> {
    const answer = queue.then(() => exchange(question))
    queue = answer.catch(() => undefined)
    return answer
  }
}
