import type { Call } from '../core/api'
import { hasWritten, transaction, withinBook } from '../core/database'
import { books, isReadable, membership } from './books'
import { logOperation } from './operations'
import { signedInUser } from './users'

/** What is done outside of every book is logged in the one that the user has in use, if it says what it is. */
function log(call: Call): void {
  const member = call.member ?? (call.operation && membership(call.user.id, call.user.accountBookId))
  const bookId = member?.hmxAccountBookId
  if (books.get(bookId) && isReadable(bookId)) withinBook(bookId, () => logOperation({ ...call, member }))
}

/**
 * Runs work in the book of a call and in one transaction, and logs it if it has written something.
 * An answer starts in both, and is in neither after an `await`. Whoever has been signed out meanwhile does no more.
 */
export function workFor<T>(call: Call, work: () => T): T {
  if (call.token) signedInUser(call.token)
  return withinBook(call.member?.hmxAccountBookId, () =>
    transaction(() => {
      const result = work()
      if (hasWritten()) log(call)
      return result
    }),
  )
}
