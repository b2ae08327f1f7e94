import { reasonOr, RequestFailed, SignedOut, type Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { confirms, type Modal } from '@/platform/dialogs'
import type { Consent } from '@rules/bill/types'

/** The consent with which the request is repeated, or undefined to give up. */
export type Answer = Partial<Consent> | undefined | void
export type Refusals = Record<number, (message: string) => Promise<Answer> | Answer>

/** Asks the user, and returns the consent if he agrees. */
export async function askForConsent(consent: Partial<Consent>, question: Modal): Promise<Answer> {
  return (await confirms(question)) ? consent : undefined
}

/**
 * Sends a request, and repeats it with the user's consent for each refusal that he can override, such as a sale below
 * cost. The consent is valid for this request only.
 */
export async function sendWithConfirmations<T>(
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

/** Adds a message to a refusal that has none. */
export const withDefaultMessage =
  (refused: string) =>
  <T>(reply: Reply<T>): Reply<T> => ({ ...reply, message: reasonOr(reply.message, refused) })

/** Replaces the message of a failed request by that of the bill's definition, if it has one. */
export const withOwnMessage =
  ({ failed }: { failed?: (doing: string) => string }, doing: string) =>
  (error: unknown): never => {
    const isOurs = failed && error instanceof RequestFailed && !(error instanceof SignedOut)
    throw isOurs ? new RequestFailed(failed(doing)) : error
  }
