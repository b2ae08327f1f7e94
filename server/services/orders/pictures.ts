import { Refusal } from '../../core/api'
import { workerThreads } from '../../core/workerThread'
import { textOf, type Piece } from './layout'

/** Text recognition in pictures, in another thread. */

const recognition = workerThreads<string, Piece[] | string>('pictureWorker', { timeout: 45_000 })
const longestQueue = 8

export async function textInPicture(path: string): Promise<string> {
  if (recognition.waiting() >= longestQueue) throw new Refusal('正在识别的图片太多，请稍后再试')
  const pieces = await recognition.ask(path).catch((error) => {
    console.error('A picture could not be read', error)
    throw new Refusal('图片识别失败，请裁剪到商品区域后再试')
  })
  if (typeof pieces === 'string') throw new Refusal(pieces)
  return textOf(pieces)
}
