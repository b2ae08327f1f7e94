import { randomKey } from '@/platform/randomKey'
import { topPage } from '@/platform/stack'

interface Sent {
  id: string
  isAnswered?: boolean
}

/**
 * The changes without a reply, by address and content, for each open page. The server may have carried them out all the
 * same, so the same change of the same page has the same id when the user tries again, and is not carried out twice. That
 * also holds while the first reply is still to come: the loading mask stops taps, but not the Enter key.
 *
 * Once something else is sent to the same address, this ends: after 100 and 200, another 100 is a new change.
 */
const unanswered = new WeakMap<object, Map<string, Sent>>()
const noPage = {}

/** Returns the id for a change, and a function to call when its reply has come, or will not come any more. */
export function identify(address: string, content = ''): { id: string; ended(isAnswered: boolean): void } {
  const page = topPage.value ?? noPage
  const changes = unanswered.get(page) ?? new Map<string, Sent>()
  unanswered.set(page, changes)
  const key = `${address}\n${content}`
  if (!changes.has(key)) for (const other of changes.keys()) if (other.startsWith(`${address}\n`)) changes.delete(other)
  const sent: Sent = changes.get(key) ?? { id: randomKey() }
  changes.set(key, sent)

  function ended(isAnswered: boolean) {
    sent.isAnswered ||= isAnswered
    if (sent.isAnswered) changes.delete(key)
    else changes.set(key, sent)
  }
  return { id: sent.id, ended }
}
