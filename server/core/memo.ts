/**
 * Caches the results of a function by its arguments. Use it only while the results cannot change. Arguments that the
 * function does not name, as the index that `map` passes, do not count.
 */
export function memoize<Arguments extends string[], Result>(compute: (...parameters: Arguments) => Result) {
  const results = new Map<string, Result>()
  return (...parameters: Arguments): Result => {
    const key = parameters.slice(0, compute.length).join('\n')
    if (!results.has(key)) results.set(key, compute(...parameters))
    return results.get(key)!
  }
}
