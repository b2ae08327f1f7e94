import { showToast } from './dialogs'
import { after, delays } from './timing'

/** Pictures from the album or the camera, no more than asked for; none when the user leaves. */
export async function choosePictures(most: number): Promise<File[]> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  input.multiple = most > 1
  input.hidden = true
  // Some phones forget an input that is not part of the document.
  document.body.append(input)
  const files = await new Promise<File[]>((resolve) => {
    input.onchange = () => resolve([...input.files!])
    input.oncancel = () => resolve([])
    input.click()
  })
  input.remove()
  const pictures = files.filter((file) => file.type.startsWith('image/'))
  if (pictures.length < files.length) showToast('请选择图片文件')
  else if (pictures.length > most) showToast(`最多还能选择${most}张图片`)
  return pictures.slice(0, most)
}

export const choosePicture = async (): Promise<File | undefined> => (await choosePictures(1))[0]

/** Keeps a picture among the phone's downloads. */
export async function savePicture(address: string, name: string): Promise<void> {
  const response = await fetch(address).catch(() => undefined)
  if (!response?.ok) return showToast('图片保存失败')
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await response.blob())
  link.download = name
  link.click()
  showToast('保存成功', delays.longToast, 'success')
  after(delays.fileSaving, () => URL.revokeObjectURL(link.href))
}
