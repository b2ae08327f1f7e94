import { shallowReactive } from 'vue'
import { randomName } from './names'

/**
 * Small values kept on the phone: synchronous, structured, listed by their keys. What is drawn from one follows it.
 *
 * Each browser tab works on a copy of its own, taken when the application starts. So a second tab that signs in as
 * somebody else or chooses another account book changes nothing under the pages of the first.
 */
const values = new Map<string, string>(Object.entries(localStorage))

/** How often each key was written; reading it tells Vue what a page depends on. */
const versions = shallowReactive(new Map<string, number>())
const changed = (key: string) => versions.set(key, (versions.get(key) ?? 0) + 1)

/** Names the session whose values the browser keeps for the next start. */
const keeper = 'keptSession'
const isKept = () => (localStorage.getItem(keeper) ?? undefined) === values.get(keeper)

/** What the browser has no room for lives as long as the application runs. */
function keep(key: string, text: string) {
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
    if (isKept()) keep(key, text)
    changed(key)
  },

  remove(key: string): void {
    values.delete(key)
    if (isKept()) localStorage.removeItem(key)
    changed(key)
  },

  keys: (): string[] => [...values.keys()].filter((key) => key !== keeper),

  /** Takes what another tab has written under the key since, unless it has gone over to another session. */
  renew(key: string): void {
    const text = localStorage.getItem(key)
    if (text === null || !isKept()) return
    values.set(key, text)
    changed(key)
  },

  /** False once another tab has signed in or chosen an account book. */
  isKept,

  /** The next start of the application finds the values of this tab, whatever others have kept. */
  keepThis(): void {
    values.set(keeper, randomName())
    localStorage.clear()
    values.forEach((text, key) => keep(key, text))
  },
}
