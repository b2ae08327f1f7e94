import { switchAccountBook } from '@/common/utils/accountBooks'
import { modal, toast } from '@/platform/dialogs'
import { currentPage } from '@/platform/page'
import { navigateTo, reLaunch, topPage, type Params } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'
import { createRenderer, defineComponent, h, ssrContextKey, watch, type Component } from 'vue'

/**
 * A phone without a screen: it runs the code of pages, with their requests, but draws nothing. So a test can enter bills
 * as users do, much faster than in a browser.
 */

const nothing = () => null
const { createApp } = createRenderer<object, object>({
  createElement: () => ({}),
  createText: () => ({}),
  createComment: () => ({}),
  setText: nothing,
  setElementText: nothing,
  patchProp: nothing,
  insert: nothing,
  remove: nothing,
  parentNode: nothing,
  nextSibling: nothing,
})

let pending = new Set<Promise<unknown>>()
/** Resolves when no request is running and nothing has been sent since the last reply. */
export async function settled(): Promise<void> {
  for (let quiet = 0; quiet < 3; quiet++) {
    if (pending.size) quiet = 0
    await Promise.allSettled(pending)
    await new Promise((resolve) => setTimeout(resolve))
  }
}

/** All messages and questions since the sign-in. Every question is confirmed. */
export const messages: string[] = []
watch(toast, (shown) => shown && messages.push(shown.text), { flush: 'sync' })
watch(
  modal,
  (question) => {
    if (!question) return
    messages.push([question.title, question.content].join(' '))
    queueMicrotask(() => question.answer(true))
  },
  { flush: 'sync' },
)

/** Signs a user in, and enters an account book. `send` takes the place of the network. */
export async function signIn(user: { id: string }, token: string, bookId: string, send: typeof fetch): Promise<void> {
  Object.assign(delays, { doubleTap: 0, toast: 0, longToast: 0, noticeToast: 0, maskEnd: 0, drawing: 0, repetition: 0 })
  const own = (pending = new Set())
  // What an earlier test has left running gets no reply any more.
  const unlessOver = <T>(reply: T) => (own === pending ? reply : new Promise<never>(nothing))
  globalThis.fetch = (...request) => {
    const reply = Promise.resolve(send(...request))
    own.add(reply)
    reply.finally(() => own.delete(reply)).catch(nothing)
    return reply.then(unlessOver)
  }
  Object.assign(globalThis, { addEventListener: nothing, removeEventListener: nothing })
  storage.keys().forEach(storage.remove)
  for (const [key, value] of Object.entries({ userToken: token, userId: user.id, userInfo: user }))
    storage.set(key, value)
  reLaunch('pages/home/home')
  await switchAccountBook(bookId)
  messages.length = 0
}

type Setup = (props: object, context: object) => object

/** Runs the code of a component, and of others within it, on the page in front. Returns what their templates use. */
export async function run<Bindings>(component: Component, props = {}, inner?: [Component, object]): Promise<Bindings> {
  const bindings = {}
  const withoutTemplate = (one: Component, given: object, within?: () => Component) =>
    defineComponent({
      setup() {
        Object.assign(bindings, (one as { setup: Setup }).setup(given, { expose: nothing, emit: nothing }))
        const child = within?.()
        return () => (child ? h(child) : null)
      },
    })
  const app = createApp(withoutTemplate(component, props, inner && (() => withoutTemplate(...inner))))
  app.provide(currentPage, topPage.value!)
  // Without a browser, components are compiled for server rendering, and expect this.
  app.provide(ssrContextKey, {})
  app.mount({})
  await settled()
  return bindings as Bindings
}

/** Opens a page, and runs its code or that of the component that it consists of. */
export async function open<Bindings>(path: string, params: Params, ...component: Parameters<typeof run>) {
  navigateTo(path, params)
  return run<Bindings>(...component)
}
