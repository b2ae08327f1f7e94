import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { Refusal } from '../../core/api'
import { textOf, type Piece } from './layout'

/** Text recognition in pictures, one at a time, in a worker thread. It starts on first use and stops when idle. */

/** The build places this file beside the server. */
const workerFile = new URL(/* @vite-ignore */ './pictureWorker.js', import.meta.url)
const timeout = 45_000
const idleTime = 5 * 60_000
const longestQueue = 8

let worker: Worker | undefined
let idleTimer: NodeJS.Timeout | undefined
let queue: Promise<unknown> = Promise.resolve()
let queueLength = 0

function stop() {
  worker?.terminate()
  worker = undefined
}

async function piecesIn(path: string): Promise<Piece[] | null> {
  clearTimeout(idleTimer)
  worker ??= new Worker(workerFile, { execArgv: [] }).on('error', stop)
  worker.postMessage(path)
  try {
    const [pieces] = await once(worker, 'message', { signal: AbortSignal.timeout(timeout) })
    idleTimer = setTimeout(stop, idleTime)
    return pieces
  } catch (error) {
    console.error('A picture could not be read', error)
    stop()
    throw new Refusal('图片识别失败，请裁剪到商品区域后再试')
  }
}

export async function textInPicture(path: string): Promise<string> {
  if (queueLength >= longestQueue) throw new Refusal('正在识别的图片太多，请稍后再试')
  queueLength++
  const reading = queue.then(() => piecesIn(path)).finally(() => queueLength--)
  queue = reading.catch(() => undefined)
  const pieces = await reading
  if (!pieces) throw new Refusal('这张图片无法打开，请换一张')
  return textOf(pieces)
}
