import { once } from 'node:events'
import { Worker } from 'node:worker_threads'
import { Refusal } from '../../core/api'
import { textOf, type Piece } from './layout'

/** Reads the text in pictures, one after the other, in a thread that starts on first use and rests when it has none. */

/** The build puts it beside the server. */
const program = new URL(/* @vite-ignore */ './pictureWorker.js', import.meta.url)
const longestReading = 45_000
const longestRest = 5 * 60_000
const mostWaiting = 8

let worker: Worker | undefined
let resting: NodeJS.Timeout | undefined
let queue: Promise<unknown> = Promise.resolve()
let waiting = 0

function stop() {
  worker?.terminate()
  worker = undefined
}

async function piecesIn(path: string): Promise<Piece[] | null> {
  clearTimeout(resting)
  worker ??= new Worker(program, { execArgv: [] }).on('error', stop)
  worker.postMessage(path)
  try {
    const [pieces] = await once(worker, 'message', { signal: AbortSignal.timeout(longestReading) })
    resting = setTimeout(stop, longestRest)
    return pieces
  } catch (error) {
    console.error('A picture could not be read', error)
    stop()
    throw new Refusal('图片识别失败，请裁剪到商品区域后再试')
  }
}

export async function textInPicture(path: string): Promise<string> {
  if (waiting >= mostWaiting) throw new Refusal('正在识别的图片太多，请稍后再试')
  waiting++
  const reading = queue.then(() => piecesIn(path)).finally(() => waiting--)
  queue = reading.catch(() => undefined)
  const pieces = await reading
  if (!pieces) throw new Refusal('这张图片无法打开，请换一张')
  return textOf(pieces)
}
