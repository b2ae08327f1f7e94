import type { Reply } from './core/longWork'

/**
 * If the connection is lost before the reply, a browser sends the request again by itself, with the same id. It must not
 * be carried out twice, so the repetition gets the reply of the first request.
 */

const keptFor = 10_000

const replies = new Map<string, Promise<Reply>>()

export function answerOnce(key: string, answer: () => Promise<Reply>): Promise<Reply> {
  const known = replies.get(key)
  if (known) return known
  const reply = answer()
  replies.set(key, reply)
  reply.then(({ isRepeatable }) => setTimeout(() => replies.delete(key), isRepeatable ? 0 : keptFor).unref())
  return reply
}
