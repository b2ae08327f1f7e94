import { randomKey } from '@/platform/randomKey'
import { topPage } from '@/platform/stack'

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
  address: string
  draft: string
  content: string
  time: number
  isDone?: boolean
}

/** The newest request to each address whose reply is still to come, for each open page. */
const running = new WeakMap<object, Map<string, Sent>>()

/** The requests without a reply, for each open page. */
const unanswered = new WeakMap<object, Sent[]>()
const noPage = {}

/**
 * The ids of the requests that have stored a record or bill last, or may still do so, by its draft key. The network can
 * still deliver those that the phone has given up, or deliver one twice. So each new one names those that it replaces, and
 * the server does not carry them out any more.
 */
const newestSaves = new Map<string, string[]>()

/** The draft key in a request, by which the page names the record or bill that it stores; empty if there is none. */
const draftIn = (content: string): string => /"draft":"([^"]+)"/.exec(content)?.[1] ?? ''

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
  const now = { id: randomKey(), address, draft, content, time: Date.now() }
  const newest = running.get(page) ?? new Map<string, Sent>()
  running.set(page, newest)
  const waiting = newest.get(address)
  const sent: Sent = waiting && isSame(waiting, now) ? waiting : now
  newest.set(address, sent)
  const before = unanswered.get(page) ?? []
  const same = before.find((one) => isSame(one, sent))
  if (same) sent.id = same.id
  const replaced = (newestSaves.get(draft) ?? []).filter((id) => id !== sent.id)
  function ended(outcome: Outcome) {
    if (newest.get(address) === sent) newest.delete(address)
    if (outcome === 'done') sent.isDone = true
    const isReplaced = (one: Sent) => one.address === address || (draft && one.draft === draft)
    const isOver = (one: Sent) => one === same || (outcome !== 'refused' && isReplaced(one))
    const others = (unanswered.get(page) ?? []).filter((one) => one !== sent && (!before.includes(one) || !isOver(one)))
    unanswered.set(page, outcome === 'unknown' && !sent.isDone ? [...others, sent] : others)
    if (draft && outcome !== 'refused') newestSaves.set(draft, sent.isDone ? [sent.id] : [...replaced, sent.id])
  }
  return { id: sent.id, replaced, ended }
}
