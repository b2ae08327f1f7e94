import { BASE_URL } from '@/common/http/config'
import { checkSession, RequestFailed, type Reply } from '@/common/http/interface'
import { showToast } from './dialogs'
import { storage } from './storage'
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

/** Resolves with the server's envelope, refusals included; rejects when there is none. */
async function upload<T>(path: string, files: [name: string, file: File][]): Promise<Reply<T>> {
  const body = new FormData()
  files.forEach(([name, file]) => body.append(name, file))
  const response = await fetch(BASE_URL + path, {
    method: 'POST',
    body,
    headers: { 'X-Access-Token': storage.get<string>('userToken') ?? '' },
    signal: AbortSignal.timeout(delays.requestTimeout),
  }).catch(() => undefined)
  const reply = await response?.json().catch(() => undefined)
  if (response?.status === 200 && reply) return reply
  if (response) checkSession(response.status, reply)
  throw new RequestFailed(reply?.message || '上传失败，请检查网络后重试', response?.status, reply)
}

export const uploadFile = <T = unknown>(path: string, file: File) => upload<T>(path, [['file', file]])

/** Each file travels under its own name, without the ending. */
export const uploadFiles = <T = unknown>(path: string, files: File[]) =>
  upload<T>(
    path,
    files.map((file) => [file.name.split('.')[0], file]),
  )

/** Keeps a picture among the phone's downloads. */
export async function savePicture(address: string, name: string): Promise<void> {
  const response = await fetch(address).catch(() => undefined)
  if (!response?.ok) throw new RequestFailed('图片保存失败，请长按图片保存', response?.status)
  const link = document.createElement('a')
  link.href = URL.createObjectURL(await response.blob())
  link.download = name
  link.click()
  after(delays.fileSaving, () => URL.revokeObjectURL(link.href))
}
