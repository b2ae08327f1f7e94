import { delays, wait } from './timing'

/**
 * Waits until the user has left the number field in which he is typing, since its figure reaches the page only then.
 * Returns whether there was one.
 */
export async function typingEnded(): Promise<boolean> {
  const isTyping = () => Boolean(globalThis.document?.activeElement?.matches('[data-typed]'))
  const wasTyping = isTyping()
  while (isTyping()) await wait(delays.frame)
  return wasTyping
}
