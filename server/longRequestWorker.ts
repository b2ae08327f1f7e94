import { parentPort } from 'node:worker_threads'
import { createApp } from './app'
import { openDatabase } from './core/database'
import { settings } from './core/settings'
import type { ForwardedRequest, ForwardedResponse } from './longRequests'

/** The worker thread for long requests. It receives one at a time, and replies with the response. */

openDatabase(settings.dataFolder)
const app = createApp('')

parentPort!.on('message', async ({ url, address, ...request }: ForwardedRequest) => {
  const response = await app.request(url, request, { incoming: { socket: { remoteAddress: address } } })
  const { status, headers } = response
  const reply: ForwardedResponse = { status, headers: [...headers], body: await response.arrayBuffer() }
  parentPort!.postMessage(reply)
})
