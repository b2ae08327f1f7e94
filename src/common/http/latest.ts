/** Ignores outdated replies: if a newer request was sent in the meantime, the older one resolves with undefined. */
export function latestOnly() {
  let latest = 0
  return async <T>(request: Promise<T>): Promise<T | undefined> => {
    const current = ++latest
    const reply = await request
    return current === latest ? reply : undefined
  }
}
