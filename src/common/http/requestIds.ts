import { randomKey } from '@/platform/randomKey'
import { topPage } from '@/platform/stack'

/**
 * If a request gets no reply, the server may have carried it out all the same. When the user tries again, the request has
 * the same id, so the server recognises it and only sends the missing reply. The same content on another page is another
 * request.
 *
 * Once something else was sent to the same address afterwards, the earlier request counts no longer: after 100 and 200,
 * another 100 is a new change.
 *
 * A request that is sent again while its first reply is still to come has the same id, too: the loading mask stops taps,
 * but not the Enter key.
 */

interface Sent {
  id: string
  address: string
  content: string
  time: number
  isDone?: boolean
}

/** The newest request to each address whose reply is still to come, for each open page. */
const running = new WeakMap<object, Map<string, Sent>>()

/** The requests without a reply, for each open page. */
const unanswered = new WeakMap<object, Sent[]>()
const noPage = {}

/** The ids of the requests that have stored a record or bill last, or may still do so, by its draft key. */
const newestSaves = new Map<string, string[]>()

/** The draft key in a request, by which the page names the record or bill that it stores; empty if there is none. */
export const draftIn = (body: unknown): string =>
  (typeof body === 'string' && /"draft":"([^"]+)"/.exec(body)?.[1]) || ''

/**
 * The ids of earlier requests that a new one replaces. The network can still deliver those that the phone has given up, or
 * deliver one twice, and the server must not carry them out then.
 */
export const replacedBy = (id: string, draft: string): string[] =>
  (newestSaves.get(draft) ?? []).filter((one) => one !== id)

/** Notes how a request that stores a record or bill has ended. */
export function noteOutcome(id: string, draft: string, outcome: Outcome): void {
  if (outcome !== 'refused') newestSaves.set(draft, outcome === 'done' ? [id] : [...replacedBy(id, draft), id])
}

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

/** The id for a request to this address. Call `ended` when its reply has come, or will not come any more. */
export function identify(address: string, ...parts: unknown[]): { id: string; ended: (outcome: Outcome) => void } {
  const page = topPage.value ?? noPage
  const now = { id: randomKey(), address, content: [address, ...parts].join('\n'), time: Date.now() }
  const newest = running.get(page) ?? new Map<string, Sent>()
  running.set(page, newest)
  const waiting = newest.get(address)
  const sent: Sent = waiting && isSame(waiting, now) ? waiting : now
  newest.set(address, sent)
  const before = unanswered.get(page) ?? []
  const same = before.find((one) => isSame(one, sent))
  if (same) sent.id = same.id
  function ended(outcome: Outcome) {
    if (newest.get(address) === sent) newest.delete(address)
    if (outcome === 'done') sent.isDone = true
    const isOver = (one: Sent) => one === same || (outcome !== 'refused' && one.address === address)
    const others = (unanswered.get(page) ?? []).filter((one) => one !== sent && (!before.includes(one) || !isOver(one)))
    unanswered.set(page, outcome === 'unknown' && !sent.isDone ? [...others, sent] : others)
  }
  return { id: sent.id, ended }
}
