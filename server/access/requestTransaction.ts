import type { Call } from '../core/api'
import { isBusy, whenFree } from '../core/busyBooks'
import { afterCommit, changedScope, transaction, withinBook } from '../core/database'
import { now } from '../core/time'
import type { Scope } from '../core/versions'
import { books, isReadable, membership } from './books'
import { logOperation } from './operations'
import { signedInUser } from './users'

declare module '../core/api' {
  interface Call {
    /** What the request has changed. Its reply is stored there, in case that the phone sends it again. */
    changed?: Scope
  }
}

/**
 * Logs an operation in its account book or, if it has none, as when signing in, in the last book of the user. Nobody
 * waits for this: if another thread changes the book, the entry is written later.
 */
function log(call: Call): void {
  const member = call.member ?? (call.operation && membership(call.user.id, call.user.accountBookId))
  const bookId = member?.hmxAccountBookId
  if (!bookId || !books.get(bookId) || !isReadable(bookId)) return
  const time = now()
  const write = () => withinBook(bookId, () => transaction(() => logOperation({ ...call, member }, time)))
  if (isBusy(bookId)) afterCommit(() => whenFree(bookId, write))
  else write()
}

/**
 * Runs a synchronous function in the account book of a request and in one transaction, and logs it if it changed data.
 * Request handlers start this way, but after an `await` they need `inRequestTransaction` again. It also checks that the
 * user is still signed in.
 */
export function inRequestTransaction<T>(call: Call, work: () => T): T {
  if (call.token) signedInUser(call.token)
  return withinBook(call.member?.hmxAccountBookId, () =>
    transaction(() => {
      const result = work()
      call.changed = changedScope()
      if (call.changed) log(call)
      return result
    }),
  )
}
