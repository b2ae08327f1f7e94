/** Provides the browser's storage and the list of pages, for tests that run without a browser. */
import { pages } from '@/pages'
import { registerPages } from '@/platform/stack'
import { beforeEach } from 'vitest'

class MemoryStorage {
  [key: string]: unknown
  getItem(key: string) {
    return Object.hasOwn(this, key) ? (this[key] as string) : null
  }
  setItem(key: string, value: string) {
    this[key] = value
  }
  removeItem(key: string) {
    delete this[key]
  }
}

registerPages(pages)
globalThis.localStorage = new MemoryStorage() as unknown as Storage
globalThis.sessionStorage = new MemoryStorage() as unknown as Storage

beforeEach(async () => {
  // Imported only here, because this module reads the storage when it is loaded.
  const { storage } = await import('@/platform/storage')
  storage.keys().forEach(storage.remove)
})
