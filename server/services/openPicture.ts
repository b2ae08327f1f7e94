import sharp, { type Sharp } from 'sharp'
import { Refusal } from '../core/api'

// The cache would keep pictures that have been decoded as a whole.
sharp.cache(false)

const mostMegapixels = 120
/** GIF, progressive JPEG and interlaced PNG need up to 5 bytes for each pixel, however small they are to become. */
const mostMegapixelsAsWhole = 25

/** Opens an uploaded picture to make it smaller. Refuses one that would take much memory; throws if it is none. */
export async function openPicture(file: string): Promise<Sharp> {
  const { width, height, isProgressive, format } = await sharp(file, { limitInputPixels: false }).metadata()
  const most = isProgressive || format === 'gif' ? mostMegapixelsAsWhole : mostMegapixels
  if (width * height > most * 1e6) throw new Refusal(`图片太大，不能超过${most}00万像素，请缩小后重新上传`)
  return sharp(file)
}
