/** Pictures are made small before they travel. */

const longestSide = 1200

export function fittedSize(width: number, height: number): { width: number; height: number } {
  const side = Math.max(width, height, longestSide)
  return { width: Math.round((width * longestSide) / side), height: Math.round((height * longestSide) / side) }
}

const kilobytes = (dataUrl: string) => Math.round((dataUrl.split(',')[1].length * 0.75) / 1024)

/** The best quality whose picture is no larger than allowed, or the lowest one. */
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

/** A JPEG of the picture as a data address; the largest size is given in kilobytes. */
export async function compressImageH5(file: { path: string }, largest = 1024) {
  const image = await loadPicture(file.path)
  const { width, height } = fittedSize(image.naturalWidth, image.naturalHeight)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width, height })
  const surface = canvas.getContext('2d')!
  // JPEG knows no transparency and would turn it black.
  surface.fillStyle = 'white'
  surface.fillRect(0, 0, width, height)
  surface.drawImage(image, 0, 0, width, height)
  return { ...encodeWithin(largest, (quality) => canvas.toDataURL('image/jpeg', quality)), width, height }
}

const largestUpload = 200

/** A large picture is made smaller for its way; one that cannot be read travels as it is. */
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
