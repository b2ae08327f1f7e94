import { showToast } from './dialogs'
import { after, delays } from './timing'

/** Opens the file picker. Resolves with an empty list if the user cancels. */
async function chooseFiles(options: Partial<Pick<HTMLInputElement, 'accept' | 'multiple' | 'capture'>>) {
  const input = Object.assign(document.createElement('input'), { type: 'file', hidden: true, ...options })
  // Some phones report no files for an input that is not in the document.
  document.body.append(input)
  const files = await new Promise<File[]>((resolve) => {
    input.onchange = () => resolve([...input.files!])
    input.oncancel = () => resolve([])
    input.click()
  })
  input.remove()
  return files
}

export const chooseFile = async (): Promise<File | undefined> => (await chooseFiles({}))[0]

/** Lets the user pick pictures from album or camera, at most the given number. An empty list if the user cancels. */
export async function choosePictures(max: number): Promise<File[]> {
  const files = await chooseFiles({ accept: 'image/*', multiple: max > 1 })
  const pictures = files.filter((file) => file.type.startsWith('image/'))
  if (pictures.length < files.length) showToast('请选择图片文件')
  else if (pictures.length > max) showToast(`最多还能选择${max}张图片`)
  return pictures.slice(0, max)
}

export const choosePicture = async (): Promise<File | undefined> => (await choosePictures(1))[0]

/** Takes a photo with the rear camera. */
export const takePicture = async (): Promise<File | undefined> =>
  (await chooseFiles({ accept: 'image/*', capture: 'environment' }))[0]

export const asDataAddress = (content: Blob) =>
  new Promise<string>((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(reader.result as string)
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(content)
  })

/** Saves a file to the downloads of the phone. */
export function download(content: Blob, name: string): void {
  const link = document.createElement('a')
  link.href = URL.createObjectURL(content)
  link.download = name
  link.click()
  after(delays.fileSaving, () => URL.revokeObjectURL(link.href))
}

/** Saves a picture to the downloads of the phone. Returns false if it cannot be loaded. */
export async function savePicture(address: string, name: string): Promise<boolean> {
  const response = await fetch(address).catch(() => undefined)
  if (response?.ok) download(await response.blob(), name)
  return Boolean(response?.ok)
}
