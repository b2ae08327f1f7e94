/** The little of a browser that plain modules touch, for tests that run without one. */
import { pages } from '@/pages'
import { knowPages } from '@/platform/stack'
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

  clear() {
    Object.keys(this).forEach((key) => this.removeItem(key))
  }
}

knowPages(pages)
globalThis.localStorage = new MemoryStorage() as unknown as Storage

beforeEach(async () => {
  // It reads the browser's storage as soon as it is loaded.
  const { storage } = await import('@/platform/storage')
  storage.keys().forEach(storage.remove)
})
