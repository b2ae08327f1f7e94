/** Ignores outdated replies: if a newer request was sent in the meantime, the older one resolves with undefined. */
export function latestOnly() {
  let newest = 0
  return async <T>(request: Promise<T>): Promise<T | undefined> => {
    const mine = ++newest
    const answer = await request
    return mine === newest ? answer : undefined
  }
}
