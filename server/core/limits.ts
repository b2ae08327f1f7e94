import { elapsed } from './time'

/** A rate limit: at most `most` attempts per key within `time` milliseconds, counted from the first attempt. */
export function rateLimit(most: number, time: number) {
  const tries = new Map<string, { count: number; ends: number }>()
  return {
    /** Counts an attempt, and returns whether it is allowed. */
    take(key: string): boolean {
      for (const [oldKey, { ends }] of tries) {
        if (ends > elapsed()) break
        tries.delete(oldKey)
      }
      if (!tries.has(key)) tries.set(key, { count: 0, ends: elapsed() + time })
      return ++tries.get(key)!.count <= most
    },
    renew: (key: string) => void tries.delete(key),
  }
}
