import { reasonOr, RequestFailed, SignedOut, type Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { confirms, type Modal } from '@/platform/dialogs'
import type { Consent } from '@rules/bill/types'

/** What a refusal leads to: a question, a notice, or something that the page lets the user do. */
export type Answer = Partial<Consent> | undefined | void
export type Refusals = Record<number, (message: string) => Promise<Answer> | Answer>

/** Asks whether the user accepts it all the same. */
export async function accept(consent: Partial<Consent>, question: Modal): Promise<Answer> {
  return (await confirms(question)) ? consent : undefined
}

/**
 * Sends the request until the server takes it or the user does not insist any more.
 * What he accepts counts for this one request and is forgotten with it.
 */
export async function insist<T>(
  send: (consent: Consent) => Promise<Reply<T>>,
  refusals: Refusals,
  given: Consent = {},
): Promise<Reply<T> | undefined> {
  let consent = given
  for (;;) {
    const reply = await send(consent)
    if (reply.code === 200) return reply
    const refused = refusals[reply.code]
    if (!refused) return void showText(reply.message)
    const accepted = await refused(reply.message)
    if (!accepted) return
    consent = { ...consent, ...accepted }
  }
}

/** A server may refuse without saying why. */
export const orSaying =
  (refused: string) =>
  <T>(reply: Reply<T>): Reply<T> => ({ ...reply, message: reasonOr(reply.message, refused) })

/** Lets a request fail in the words of its bill, where that has some. */
export const reworded =
  ({ failed }: { failed?: (doing: string) => string }, doing: string) =>
  (error: unknown): never => {
    const isOurs = failed && error instanceof RequestFailed && !(error instanceof SignedOut)
    throw isOurs ? new RequestFailed(failed(doing)) : error
  }
