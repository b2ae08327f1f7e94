/*
 * Answers requests off the main thread: each message runs through this thread's own app on the
 * same data folder, and what comes back is a reply or the name of a database that had to stay
 * unchanged.
 */
import { parentPort } from 'node:worker_threads'
import { createApp, readResponse, writeRefused } from './app'
import { occupyBook } from './core/busyBooks'
import { openDatabase } from './core/database'
import { refuseWritesTo } from './core/longWork'
import { settings } from './core/settings'
import type { Scope } from './core/versions'
import type { ForwardedReply, ForwardedRequest } from './longRequests'

/** A worker thread for long requests. It receives one at a time, and posts the reply. */

openDatabase(settings.dataFolder)
const app = createApp('')

async function answer(forwarded: ForwardedRequest): Promise<ForwardedReply> {
  const { url, address, bookId, found, mayWrite, isBusy, ...request } = forwarded
  // Even a request that may change its account book may not write to the shared database.
  if (mayWrite) refuseWritesTo('shared')
  else refuseWritesTo('shared', 'book')
  const respond = async () => app.request(url, request, { found, incoming: { socket: { remoteAddress: address } } })
  const response = await (isBusy ? occupyBook(bookId, respond) : respond())
  // A bare string tells the sender that the request was refused here: on 'book' it repeats the
  // request in a thread that may write.
  if (response.status === writeRefused) return (await response.text()) as Scope
  return readResponse(response)
}

parentPort!.on('message', async (request: ForwardedRequest) => parentPort!.postMessage(await answer(request)))
