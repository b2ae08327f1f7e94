import { openPages, type OpenPage } from './stack'

/** The application-wide event bus. What a page listens to ends with the page. */

type Handler = (...payload: never[]) => void
interface Listener {
  name: string
  handler: Handler
  page?: OpenPage
}

let listeners: Listener[] = []

/** Listens until the returned function is called. */
export function on(name: string, handler: Handler, page?: OpenPage): () => void {
  const listener = { name, handler, page }
  listeners.push(listener)
  return () => void (listeners = listeners.filter((other) => other !== listener))
}

const send = (receivers: Listener[], payload: unknown[]) =>
  receivers.forEach(({ handler }) => handler(...(payload as never[])))

/** Everybody hears it. */
export function emit(name: string, ...payload: unknown[]): void {
  send(
    listeners.filter((listener) => listener.name === name),
    payload,
  )
}

/** Only this page hears it. */
export function emitTo(page: OpenPage, name: string, ...payload: unknown[]): void {
  send(
    listeners.filter((listener) => listener.name === name && listener.page === page),
    payload,
  )
}

/** Only the page in front hears it, as with a scanned code. */
export const emitToTop = (name: string, ...payload: unknown[]) => emitTo(openPages.value.at(-1)!, name, ...payload)

/**
 * The nearest page below the sender that listens takes the answer.
 * Returns how many pages to go back to reach it, 1 when nobody listened.
 */
export function answer(sender: OpenPage, name: string, ...payload: unknown[]): number {
  const pages = openPages.value
  const place = pages.indexOf(sender)
  for (let below = place - 1; below >= 0; below--) {
    const receivers = listeners.filter((listener) => listener.name === name && listener.page === pages[below])
    if (receivers.length) {
      send(receivers, payload)
      return place - below
    }
  }
  return 1
}
