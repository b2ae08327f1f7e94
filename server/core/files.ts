import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { Refusal } from './api'
import { dataFolder } from './database'

/**
 * Uploaded pictures, in one folder of the data folder for each account book. They are named by their content, so that a
 * picture that is sent again is stored once.
 */

export function filesFolder(bookId = ''): string {
  const folder = join(dataFolder(), 'files', bookId)
  mkdirSync(folder, { recursive: true })
  return folder
}

const fileTypes: [extension: string, start: RegExp][] = [
  ['jpg', /^\xff\xd8\xff/],
  ['png', /^\x89PNG/],
  ['gif', /^GIF8/],
  ['webp', /^RIFF....WEBP/s],
]

/** Stores an uploaded picture and returns its URL path. The file type is determined from the content. */
export function storePicture(content: Buffer | undefined, bookId = ''): string {
  const start = content?.toString('latin1', 0, 12) ?? ''
  const fileType = fileTypes.find(([, pattern]) => pattern.test(start))
  if (!content || !fileType) throw new Refusal('请上传图片文件')
  const name = `${createHash('sha256').update(content).digest('hex').slice(0, 32)}.${fileType[0]}`
  const file = join(filesFolder(bookId), name)
  const isStored = statSync(file, { throwIfNoEntry: false })?.size === content.length
  try {
    if (!isStored) writeFileSync(file, content)
  } catch (error) {
    // On a full disk, an incomplete file is left behind.
    rmSync(file, { force: true })
    throw error
  }
  return ['/api/files', bookId, name].filter(Boolean).join('/')
}

export const removePictures = (bookId: string) => rmSync(filesFolder(bookId), { recursive: true })

/** The file of a stored picture. Any other address gives undefined, so that no other file can be read. */
export function findPicture(address: string): string | undefined {
  const name = /^\/api\/files\/((?:\d+\/)?[\da-f]{32}\.[a-z]+)$/.exec(address)?.[1]
  return name && existsSync(join(filesFolder(), name)) ? join(filesFolder(), name) : undefined
}

/** Copies a picture of another account book into this one, since deleting that book deletes its pictures. */
export function copyPictureToBook(address: string, bookId: string): string {
  const file = findPicture(address)
  return file && dirname(file) !== filesFolder(bookId) ? storePicture(readFileSync(file), bookId) : address
}

export function storedPicture(address: string): string {
  const file = findPicture(address)
  if (!file) throw new Refusal('图片不存在，请重新上传')
  return file
}
