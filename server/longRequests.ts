import { isBusy, occupyBook } from './core/busyBooks'
import type { OtherThread, Reply } from './core/longWork'
import type { Scope } from './core/versions'
import { workerThreads } from './core/workerThread'

/** Answers requests in other threads, each with a copy of the server. */

export interface ForwardedRequest {
  url: string
  method: string
  headers: [string, string][]
  body?: Uint8Array<ArrayBuffer>
  address: string
  bookId: string
  found?: string
  /** Whether the request may change the account book. */
  mayWrite: boolean
  /** Whether yet another thread is changing the account book. */
  isBusy: boolean
}

/** A reply or, if the request would have changed data that it must not change, the name of that database. */
export type ForwardedReply = Reply | Scope

const threads = (count: number) => workerThreads<ForwardedRequest, ForwardedReply>('longRequestWorker', count)
const [read, change] = [threads(2), threads(2)]

export const answerInOtherThread: OtherThread = async ({ request, writes, ...moved }) => {
  const { url, method } = request
  const sent = { ...moved, url, method, headers: [...request.headers] as [string, string][] }
  let reply: ForwardedReply = writes ? 'book' : await read({ ...sent, mayWrite: false, isBusy: isBusy(moved.bookId) })
  if (reply === 'book') reply = await occupyBook(moved.bookId, () => change({ ...sent, mayWrite: true, isBusy: false }))
  return typeof reply === 'string' ? undefined : reply
}
