/** Caches the results of a function by its arguments. Use it only while the results cannot change. */
export function memoize<Arguments extends string[], Result>(compute: (...parameters: Arguments) => Result) {
  const results = new Map<string, Result>()
  return (...parameters: Arguments): Result => {
    const key = parameters.join('\n')
    if (!results.has(key)) results.set(key, compute(...parameters))
    return results.get(key)!
  }
}
