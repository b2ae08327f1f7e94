/** Asks for each answer once: for a short piece of work, during which the answers stay the same. */
export function memoize<Question extends string[], Answer>(ask: (...question: Question) => Answer) {
  const known = new Map<string, Answer>()
  return (...question: Question): Answer => {
    const key = question.join('\n')
    if (!known.has(key)) known.set(key, ask(...question))
    return known.get(key)!
  }
}
