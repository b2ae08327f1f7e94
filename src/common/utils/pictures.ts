/** Reduces the size of pictures before they are uploaded. */

const longestSide = 1200

export function fittedSize(width: number, height: number): { width: number; height: number } {
  const side = Math.max(width, height, longestSide)
  return { width: Math.round((width * longestSide) / side), height: Math.round((height * longestSide) / side) }
}

const kilobytes = (dataUrl: string) => Math.round((dataUrl.split(',')[1].length * 0.75) / 1024)

/** Encodes a picture with the best quality that keeps it within the size, or with the lowest quality. */
export function encodeWithin(largest: number, encode: (quality: number) => string): { path: string; size: number } {
  let quality = 0.92
  let path = encode(quality)
  while (kilobytes(path) > largest && quality > 0.1) path = encode((quality -= 0.1))
  return { path, size: kilobytes(path) * 1024 }
}

export async function loadPicture(path: string): Promise<HTMLImageElement> {
  const image = new Image()
  image.src = path
  try {
    await image.decode()
  } catch {
    throw new Error('图片加载失败')
  }
  return image
}

/** Converts a picture into a JPEG data URL. `largest` is the maximum size in kilobytes. */
export async function compressImageH5(file: { path: string }, largest = 1024) {
  const image = await loadPicture(file.path)
  const { width, height } = fittedSize(image.naturalWidth, image.naturalHeight)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const surface = canvas.getContext('2d')!
  // JPEG has no transparency. Without a background, transparent areas would become black.
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, width, height)
  surface.drawImage(image, 0, 0, width, height)
  return { ...encodeWithin(largest, (quality) => canvas.toDataURL('image/jpeg', quality)), width, height }
}

const largestUpload = 200

/** Compresses a picture that is too large for uploading. One that cannot be read is returned unchanged. */
export async function smallPicture(file: File): Promise<File> {
  if (file.size <= largestUpload * 1024) return file
  const path = URL.createObjectURL(file)
  try {
    const small = await compressImageH5({ path }, largestUpload)
    const content = await (await fetch(small.path)).blob()
    return new File([content], file.name, { type: content.type })
  } catch {
    return file
  } finally {
    URL.revokeObjectURL(path)
  }
}
