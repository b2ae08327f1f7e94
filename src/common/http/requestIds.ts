import { randomKey } from '@/platform/randomKey'
import { topPage, type OpenPage } from '@/platform/stack'

/**
 * If a request gets no reply, the server may have carried it out all the same. When the user tries again, the request has
 * the same id, so the server recognises it and only sends the missing reply. The same content on another page is another
 * request.
 *
 * Once something else was sent to the same address or for the same record afterwards, the earlier request counts no
 * longer: after 100 and 200, another 100 is a new change.
 *
 * A request that is sent again while its first reply is still to come has the same id, too: the loading mask stops taps,
 * but not the Enter key.
 */

interface Sent {
  id: string
  content: string
  time: number
  isDone?: boolean
  isReplaced?: boolean
}

/** The newest request to each address whose reply is still to come, for each open page. */
const running = new WeakMap<object, Map<string, Sent>>()

/** The requests without a reply, for each open page. */
const unanswered = new WeakMap<object, Sent[]>()
const noPage: Partial<OpenPage> = {}

/**
 * The requests that have stored each subject last, or may still do so. The network can still deliver those that the phone
 * has given up, or deliver one twice. So each new one names those that it replaces, and the server does not carry them out
 * any more.
 */
const newestSaves = new Map<string, Sent[]>()
/** All of them are named in a header, whose length is limited. */
const mostReplaced = 20

/** The draft key in a request, by which the page names the record or bill that it stores; empty if there is none. */
const draftIn = (content: string): string => /["?&]draft(?:":"|=)([^"&\n]+)/.exec(content)?.[1] ?? ''

const fewSeconds = 5000
const times = /(\d\d)(:|%3A)(\d\d)\2(\d\d)|\d{13,}/g

/** Whether a time in a request is that of its sending. */
function isPresent(text: string, now: number): boolean {
  const [hours, minutes, seconds] = text.split(/:|%3A/).map(Number)
  const time = seconds === undefined ? hours : new Date(now).setHours(hours, minutes, seconds)
  return Math.abs(now - time) < fewSeconds
}

/** Whether two requests differ at most in the time of sending, which many bills and print jobs contain. */
function isSame(one: Sent, other: Sent): boolean {
  if (one.content.replace(times, '') !== other.content.replace(times, '')) return false
  const otherTimes = other.content.match(times) ?? []
  return (one.content.match(times) ?? []).every(
    (text, index) =>
      text === otherTimes[index] || (isPresent(text, one.time) && isPresent(otherTimes[index], other.time)),
  )
}

export type Outcome = 'done' | 'refused' | 'unknown'

interface Identified {
  id: string
  /** The ids of earlier requests that this one replaces. */
  replaced: string[]
  /** Must be called when the reply has come, or will not come any more. */
  ended(outcome: Outcome): void
}

/** The id for a request to this address. */
export function identify(address: string, ...parts: unknown[]): Identified {
  const page = topPage.value ?? noPage
  const content = [address, ...parts].join('\n')
  const draft = draftIn(content)
  /** What is stored: the record or bill by its draft key, if the request has one, else whatever the address stands for. */
  const subject = draft || address
  const now: Sent = { id: randomKey(), content, time: Date.now() }
  const newest = running.get(page) ?? new Map<string, Sent>()
  running.set(page, newest)
  const waiting = newest.get(address)
  const sent = waiting && isSame(waiting, now) ? waiting : now
  newest.set(address, sent)
  const same = unanswered.get(page)?.find((one) => !one.isReplaced && isSame(one, sent))
  if (same) sent.id = same.id
  const earlier = (newestSaves.get(subject) ?? []).filter(({ id }) => id !== sent.id)
  function ended(outcome: Outcome) {
    if (newest.get(address) === sent) newest.delete(address)
    if (outcome === 'done') sent.isDone = true
    if (outcome !== 'refused') {
      for (const one of earlier) one.isReplaced = true
      // Almost all requests by GET only read.
      if (draft || !address.startsWith('GET '))
        newestSaves.set(subject, sent.isDone ? [sent] : [...earlier, sent].slice(-mostReplaced))
    }
    const others = (unanswered.get(page) ?? []).filter((one) => ![sent, same].includes(one) && !one.isReplaced)
    const left = outcome === 'unknown' && !sent.isDone ? [...others, sent] : others
    unanswered.set(page, left)
    page.lacksReply = left.some((one) => !one.content.startsWith('GET '))
  }
  return { id: sent.id, replaced: earlier.map(({ id }) => id), ended }
}
