import { BASE_URL } from '@/common/http/config'
import { RequestFailed, type Reply } from '@/common/http/interface'
import { showToast } from './dialogs'
import { storage } from './storage'
import { after, delays } from './timing'

/** One picture from the album or the camera; nothing when the user chooses none. */
export async function choosePicture(): Promise<File | undefined> {
  const input = document.createElement('input')
  input.type = 'file'
  input.accept = 'image/*'
  input.hidden = true
  // Some phones forget an input that is not part of the document.
  document.body.append(input)
  const file = await new Promise<File | undefined>((resolve) => {
    input.onchange = () => resolve(input.files?.[0])
    input.oncancel = () => resolve(undefined)
    input.click()
  })
  input.remove()
  if (!file || file.type.startsWith('image/')) return file
  showToast('请选择图片文件')
}

/** Resolves with the server's envelope, refusals included; rejects when there is none. */
export async function uploadFile<T = unknown>(path: string, file: File): Promise<Reply<T>> {
  const body = new FormData()
  body.append('file', file)
  const response = await fetch(BASE_URL + path, {
    method: 'POST',
    body,
    headers: { 'X-Access-Token': storage.get<string>('userToken') ?? '' },
    signal: AbortSignal.timeout(delays.requestTimeout),
  }).catch(() => undefined)
  const reply = await response?.json().catch(() => undefined)
  if (response?.status === 200 && reply) return reply
  throw new RequestFailed(reply?.message || '上传失败，请检查网络后重试', response?.status, reply)
}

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
