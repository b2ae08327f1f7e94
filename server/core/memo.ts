/** Caches the results of a function by its arguments. Use it only while the results cannot change. */
export function memoize<Question extends string[], Answer>(ask: (...question: Question) => Answer) {
  const known = new Map<string, Answer>()
  return (...question: Question): Answer => {
    const key = question.join('\n')
    if (!known.has(key)) known.set(key, ask(...question))
    return known.get(key)!
  }
}
