import type { Responder } from './core/longWork'
import { workerThread } from './core/workerThread'

/** Answers requests in another thread, with a copy of the server. */

export interface ForwardedRequest {
  url: string
  method: string
  headers: [string, string][]
  body?: Uint8Array<ArrayBuffer>
  /** The IP address of the client. */
  address: string
}

export interface ForwardedResponse {
  status: number
  headers: [string, string][]
  body: ArrayBuffer
}

const forward = workerThread<ForwardedRequest, ForwardedResponse>('longRequestWorker')

export const respondInOtherThread: Responder = async ({ url, method, headers }, body, address) => {
  const response = await forward({ url, method, headers: [...headers], body, address })
  return new Response(response.body, response)
}
