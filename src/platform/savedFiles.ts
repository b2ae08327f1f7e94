import { download } from './files'

/** Exported files that the application keeps in IndexedDB, by path. */

export interface SavedFile {
  filePath: string
  /** The time of saving, in milliseconds since 1970. */
  createTime: number
  /** The file size in bytes. */
  size: number
}

const store = 'files'

function connect(): Promise<IDBDatabase> {
  const request = indexedDB.open('savedFiles')
  request.onupgradeneeded = () => request.result.createObjectStore(store)
  return new Promise((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
}

async function query<T>(operation: (files: IDBObjectStore) => IDBRequest<T>): Promise<T> {
  const database = await connect()
  const transaction = database.transaction(store, 'readwrite')
  const request = operation(transaction.objectStore(store))
  database.close()
  return new Promise((resolve, reject) => {
    transaction.oncomplete = () => resolve(request.result)
    transaction.onabort = () => reject(transaction.error)
  })
}

export async function saveFile(file: File): Promise<SavedFile> {
  const createTime = Date.now()
  const filePath = `saved/${createTime}/${file.name}`
  await query((files) => files.put(file, filePath))
  return { filePath, createTime, size: file.size }
}

export const savedPaths = () => query((files) => files.getAllKeys()) as Promise<string[]>
export const removeSavedFile = (filePath: string) => query((files) => files.delete(filePath))

/** Saves a stored file to the downloads, to be opened from there. Returns false if it no longer exists. */
export async function openSavedFile(filePath: string): Promise<boolean> {
  const file = await query<File | undefined>((files) => files.get(filePath))
  if (file) download(file, file.name)
  return Boolean(file)
}
