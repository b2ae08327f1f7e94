/** So many tries for each key within a time, counted from its first. */
export function rateLimit(most: number, time: number) {
  const tries = new Map<string, { count: number; ends: number }>()
  return {
    /** Counts a try, and answers whether it is allowed. */
    take(key: string): boolean {
      for (const [known, { ends }] of tries) {
        if (ends > Date.now()) break
        tries.delete(known)
      }
      if (!tries.has(key)) tries.set(key, { count: 0, ends: Date.now() + time })
      return ++tries.get(key)!.count <= most
    },
    renew: (key: string) => void tries.delete(key),
  }
}
