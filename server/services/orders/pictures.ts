import { Refusal } from '../../core/api'
import { workerThreads } from '../../core/workerThread'
import { textOf, type Piece } from './layout'

/** Text recognition in pictures, in another thread. */

const piecesIn = workerThreads<string, Piece[] | string>('pictureWorker', { timeout: 45_000 })

const longestQueue = 8
let queueLength = 0

export async function textInPicture(path: string): Promise<string> {
  if (queueLength >= longestQueue) throw new Refusal('正在识别的图片太多，请稍后再试')
  queueLength++
  try {
    const pieces = await piecesIn(path)
    if (typeof pieces === 'string') throw new Refusal(pieces)
    return textOf(pieces)
  } catch (error) {
    if (error instanceof Refusal) throw error
    console.error('A picture could not be read', error)
    throw new Refusal('图片识别失败，请裁剪到商品区域后再试')
  } finally {
    queueLength--
  }
}
