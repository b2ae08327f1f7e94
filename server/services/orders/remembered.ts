/** Works out the answer for each text once: an order is read in many ways, which share most of their names. */
export function remembered<Answer>(answer: (text: string) => Answer): (text: string) => Answer {
  const known = new Map<string, Answer>()
  return (text) => {
    if (!known.has(text)) known.set(text, answer(text))
    return known.get(text)!
  }
}
