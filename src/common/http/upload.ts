import { storage } from '@/platform/storage'
import { delays, timeLimit } from '@/platform/timing'
import { BASE_URL } from './config'
import { checkSession, RequestFailed, withReason, type Reply } from './interface'

/** Sends a form with files. Resolves with the reply, also with a refusal, and rejects if there is no reply. */
async function upload<T>(path: string, parts: [name: string, content: File | string][]): Promise<Reply<T>> {
  const body = new FormData()
  parts.forEach(([name, content]) => body.append(name, content))
  const response = await fetch(BASE_URL + path, {
    method: 'POST',
    body,
    // Without `AccountBook-Id` the server would use the book of the session, which another tab may have changed.
    headers: {
      'X-Access-Token': storage.get<string>('userToken') ?? '',
      'AccountBook-Id': String(storage.get('account_book_id') ?? ''),
    },
    signal: timeLimit(delays.requestTimeout),
  }).catch(() => undefined)
  const reply = await response?.json().catch(() => undefined)
  if (response?.status === 200 && reply) return withReason(reply) as Reply<T>
  if (response) await checkSession(response.status, reply)
  throw new RequestFailed(reply?.message || '上传失败，请检查网络后重试', response?.status, reply)
}

export const uploadFile = <T = unknown>(path: string, file: File, fields: Record<string, string> = {}) =>
  upload<T>(path, [['file', file], ...Object.entries(fields)])

/** Uploads files. The name of each form field is the name of the file without its ending. */
export const uploadFiles = <T = unknown>(path: string, files: File[]) =>
  upload<T>(
    path,
    files.map((file) => [file.name.split('.')[0], file]),
  )
