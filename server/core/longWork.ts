/**
 * All requests share one thread, so those that take long are moved to another one, which answers them from the
 * beginning. Without another thread, as in tests, and in that thread itself, they simply go on.
 */

/** Answers a request whose body has already been received. */
export type Responder = (request: Request, body: Buffer<ArrayBuffer> | undefined, address: string) => Promise<Response>

/** The number of milliseconds after which work that may be moved is moved. */
const longestTurn = 300

let otherThread: Responder | undefined
let deadline = Infinity

/** Thrown by a request that is to be moved. `respond` answers it in the other thread. */
export class Moved extends Error {
  constructor(readonly respond: Responder) {
    super('The request goes on in another thread')
  }
}

export function moveLongWorkTo(responder: Responder): void {
  otherThread = responder
}

export function moveToOtherThread(): void {
  if (otherThread) throw new Moved(otherThread)
}

export function withTimeLimit<T>(work: () => T): T {
  deadline = performance.now() + longestTurn
  try {
    return work()
  } finally {
    deadline = Infinity
  }
}

/** Call this between the steps of work whose duration grows with the data. Moves the request if it has taken long. */
export function moveIfLong(): void {
  if (performance.now() > deadline) moveToOtherThread()
}
