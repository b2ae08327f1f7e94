/** Small values kept on the phone: synchronous, structured, listed by their keys. */

/** What the browser had no room for lives as long as the application runs. */
const overflow = new Map<string, string>()

export const storage = {
  get<T>(key: string): T | undefined {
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
  },

  remove(key: string): void {
    overflow.delete(key)
    localStorage.removeItem(key)
  },

  keys(): string[] {
    return [...new Set([...Object.keys(localStorage), ...overflow.keys()])]
  },
}
