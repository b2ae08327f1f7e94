import { shallowReactive } from 'vue'
import { randomKey } from './randomKey'

/**
 * Key-value storage on the phone (localStorage) for JSON values. It is reactive: components follow changed values.
 *
 * Each browser tab has its own copy, loaded when the application starts. So a second tab can sign in as another user or
 * choose another account book without affecting the first.
 */
const values = new Map<string, string>(Object.entries(localStorage))

/** Counts the writes of each key. `get` reads the count, so that Vue tracks the dependency. */
const versions = shallowReactive(new Map<string, number>())
const markChanged = (key: string) => versions.set(key, (versions.get(key) ?? 0) + 1)

/** The key for the id of the session that owns localStorage. Only tabs of that session write to it. */
const ownerKey = 'keptSession'
const ownsStorage = () => (localStorage.getItem(ownerKey) ?? undefined) === values.get(ownerKey)

/** Writes to localStorage. A value that exceeds its quota is kept in memory only. */
function write(key: string, text: string) {
  try {
    localStorage.setItem(key, text)
  } catch {
    localStorage.removeItem(key)
  }
}

export const storage = {
  get<T>(key: string): T | undefined {
    versions.get(key)
    const text = values.get(key)
    if (text == null) return undefined
    try {
      return JSON.parse(text) as T
    } catch {
      return undefined
    }
  },

  set(key: string, value: unknown): void {
    if (value === undefined) return storage.remove(key)
    const text = JSON.stringify(value)
    values.set(key, text)
    if (ownsStorage()) write(key, text)
    markChanged(key)
  },

  remove(key: string): void {
    values.delete(key)
    if (ownsStorage()) localStorage.removeItem(key)
    markChanged(key)
  },

  keys: (): string[] => [...values.keys()].filter((key) => key !== ownerKey),

  /** Loads a value that another tab may have written, if that tab belongs to the same session. */
  reload(key: string): void {
    const text = localStorage.getItem(key)
    if (text === null || !ownsStorage()) return
    values.set(key, text)
    markChanged(key)
  },

  /** Whether this tab still owns localStorage: false once another has signed in or chosen an account book. */
  isOwner: ownsStorage,

  /** Makes this tab the owner of localStorage: its values replace those of other tabs, also for the next start. */
  takeOwnership(): void {
    values.set(ownerKey, randomKey())
    localStorage.clear()
    values.forEach((text, key) => write(key, text))
  },
}
