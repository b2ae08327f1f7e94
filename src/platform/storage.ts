import { shallowReactive } from 'vue'

/** Small values kept on the phone: synchronous, structured, listed by their keys. What is drawn from one follows it. */

/** How often each key was written; reading it tells Vue what a page depends on. */
const versions = shallowReactive(new Map<string, number>())
const changed = (key: string) => versions.set(key, (versions.get(key) ?? 0) + 1)

/** What the browser had no room for lives as long as the application runs. */
const overflow = new Map<string, string>()

export const storage = {
  get<T>(key: string): T | undefined {
    versions.get(key)
    const text = overflow.get(key) ?? localStorage.getItem(key)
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
    overflow.delete(key)
    try {
      localStorage.setItem(key, text)
    } catch {
      localStorage.removeItem(key)
      overflow.set(key, text)
    }
    changed(key)
  },

  remove(key: string): void {
    overflow.delete(key)
    localStorage.removeItem(key)
    changed(key)
  },

  keys(): string[] {
    return [...new Set([...Object.keys(localStorage), ...overflow.keys()])]
  },
}
