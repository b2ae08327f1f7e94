import { openPages, type OpenPage } from './stack'

/** The event bus of the application. Listeners of a page are removed when the page is closed. */

type Handler = (...payload: never[]) => void
interface Listener {
  name: string
  handler: Handler
  page?: OpenPage
}

let listeners: Listener[] = []

/** Adds a listener, and returns a function that removes it. */
export function on(name: string, handler: Handler, page?: OpenPage): () => void {
  const listener = { name, handler, page }
  listeners.push(listener)
  return () => void (listeners = listeners.filter((other) => other !== listener))
}

/** Returns whether anybody has received the event. */
function send(receivers: Listener[], payload: unknown[]): boolean {
  receivers.forEach(({ handler }) => handler(...(payload as never[])))
  return receivers.length > 0
}

/** Sends an event to all listeners. */
export function emit(name: string, ...payload: unknown[]): void {
  send(
    listeners.filter((listener) => listener.name === name),
    payload,
  )
}

/** Sends an event to the listeners of one page. Returns whether it has any. */
export const emitTo = (page: OpenPage, name: string, ...payload: unknown[]): boolean =>
  send(
    listeners.filter((listener) => listener.name === name && listener.page === page),
    payload,
  )

/** Sends an event, such as a scanned code, to the listeners of the page in front. Returns whether it has any. */
export const emitToTop = (name: string, ...payload: unknown[]) => emitTo(openPages.value.at(-1)!, name, ...payload)

/**
 * Sends the result of a page, such as a picked record, to the nearest page below it that listens for the event.
 * Returns how many pages to go back to reach that page, or 1 if none listens.
 */
export function answer(sender: OpenPage, name: string, ...payload: unknown[]): number {
  const pages = openPages.value
  const place = pages.indexOf(sender)
  for (let below = place - 1; below >= 0; below--) {
    if (emitTo(pages[below], name, ...payload)) return place - below
  }
  return 1
}
