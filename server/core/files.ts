import { randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { Refusal } from './api'
import { dataFolder } from './database'

/** Uploaded pictures lie in the data folder under names of our own, apart for each account book. */

export function filesFolder(bookId = ''): string {
  const folder = join(dataFolder(), 'files', bookId)
  mkdirSync(folder, { recursive: true })
  return folder
}

const kinds: [extension: string, start: RegExp][] = [
  ['jpg', /^\xff\xd8\xff/],
  ['png', /^\x89PNG/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF....WEBP/s],
]

/** Answers the address of the kept picture. */
export function keepPicture(content: Buffer | undefined, bookId = ''): string {
  const start = content?.toString('latin1', 0, 12) ?? ''
  const kind = kinds.find(([, pattern]) => pattern.test(start))
  if (!content || !kind) throw new Refusal('请上传图片文件')
  const name = `${randomBytes(16).toString('hex')}.${kind[0]}`
  const file = join(filesFolder(bookId), name)
  try {
    writeFileSync(file, content)
  } catch (error) {
    // A full disk leaves the beginning of it.
    rmSync(file, { force: true })
    throw error
  }
  return ['/api/files', bookId, name].filter(Boolean).join('/')
}

export const removePictures = (bookId: string) => rmSync(filesFolder(bookId), { recursive: true })

/** Where a picture that was kept here lies; no other address is opened. */
export function findPicture(address: string): string | undefined {
  const name = /^\/api\/files\/((?:\d+\/)?[\da-f]{32}\.[a-z]+)$/.exec(address)?.[1]
  return name && existsSync(join(filesFolder(), name)) ? join(filesFolder(), name) : undefined
}

/** A picture that another book holds would go when that book is deleted: this one gets a copy of its own. */
export function adoptPicture(address: string, bookId: string): string {
  const file = findPicture(address)
  return file && dirname(file) !== filesFolder(bookId) ? keepPicture(readFileSync(file), bookId) : address
}

export function keptPicture(address: string): string {
  const file = findPicture(address)
  if (!file) throw new Refusal('图片不存在，请重新上传')
  return file
}
