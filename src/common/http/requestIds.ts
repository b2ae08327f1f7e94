import { randomKey } from '@/platform/randomKey'
import { topPage } from '@/platform/stack'

/**
 * If a request gets no reply, the server may have carried it out all the same. When the user tries again, the request has
 * the same id, so the server recognises it and only sends the missing reply. The same content on another page is another
 * request.
 */

/** The ids of requests without a reply, by their content, for each open page. */
const unanswered = new WeakMap<object, Map<string, string>>()
const noPage = {}

function unansweredHere(): Map<string, string> {
  const page = topPage.value ?? noPage
  if (!unanswered.has(page)) unanswered.set(page, new Map())
  return unanswered.get(page)!
}

const fewSeconds = 5000

/** Leaves out the time of sending, which many bills and print jobs contain. It differs with each attempt. */
function withoutPresentTime(content: string): string {
  const now = Date.now()
  const unlessPresent = (text: string, time: number) => (Math.abs(now - time) < fewSeconds ? '' : text)
  return content
    .replace(/(\d\d)(:|%3A)(\d\d)\2(\d\d)/g, (text, hours, _, minutes, seconds) =>
      unlessPresent(text, new Date(now).setHours(hours, minutes, seconds)),
    )
    .replace(/\d{13,}/g, (text) => unlessPresent(text, Number(text)))
}

/** The id for a request with this content. Call `ended` when its reply has come, or will not come any more. */
export function identify(...parts: unknown[]): { id: string; ended: (isAnswered: boolean) => void } {
  const ids = unansweredHere()
  const content = withoutPresentTime(parts.join('\n'))
  const id = ids.get(content) ?? randomKey()
  const ended = (isAnswered: boolean) => void (isAnswered ? ids.delete(content) : ids.set(content, id))
  return { id, ended }
}
