import { execFile } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { promisify } from 'node:util'
import { Refusal } from '../../core/api'
import { createQueue } from '../../core/queue'
import { textOf, type Piece } from './layout'

/** Text recognition in pictures. Each is read by a process of its own, whose memory is free again afterwards. */

/** The build places the program beside the server. */
const program = fileURLToPath(new URL(/* @vite-ignore */ './pictureReader.js', import.meta.url))
const longestTime = 45_000
const longestQueue = 8

/**
 * These keep the memory of a reading below 300 MB; without them it takes 450 MB. The program can collect its garbage, and
 * freed memory is returned at once.
 */
const flags = ['--max-semi-space-size=1', '--expose-gc']
const variables = { MALLOC_ARENA_MAX: '1', MALLOC_TRIM_THRESHOLD_: '65536' }

const queue = createQueue()

async function read(path: string): Promise<Piece[] | string> {
  const { stdout } = await promisify(execFile)(process.execPath, [...flags, program, path], {
    env: { ...process.env, ...variables },
    timeout: longestTime,
    killSignal: 'SIGKILL',
    maxBuffer: 10e6,
  })
  return JSON.parse(stdout)
}

export async function textInPicture(path: string): Promise<string> {
  if (queue.waiting >= longestQueue) throw new Refusal('正在识别的图片太多，请稍后再试')
  const pieces = await queue
    .add(() => read(path))
    .catch((error) => {
      console.error('A picture could not be read', error)
      throw new Refusal('图片识别失败，请裁剪到商品区域后再试')
    })
  if (typeof pieces === 'string') throw new Refusal(pieces)
  return textOf(pieces)
}
