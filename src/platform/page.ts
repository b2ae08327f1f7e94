import { computed, inject, onMounted, onUnmounted, ref, watch, type InjectionKey, type Ref } from 'vue'
import * as events from './events'
import { navigateBack, navigateTo, openPages, topPage, type OpenPage, type Params } from './stack'
import { after } from './timing'

export const currentPage: InjectionKey<OpenPage> = Symbol('page')

/** How often the application has come back to the foreground. */
const returns = ref(0)
export const showAgain = () => void returns.value++

/** The open page that a component belongs to: its parameters, its hooks and its way to other pages. */
export function usePage<P = Params>() {
  const page = inject(currentPage)!
  const alive = () => openPages.value.includes(page)
  const inFront = computed(() => topPage.value === page)

  /** Runs each time the page comes to the front, the first time included, and when the application does with it. */
  function onShow(action: () => void) {
    const runIfInFront = () => inFront.value && action()
    onMounted(runIfInFront)
    watch([inFront, returns], runIfInFront, { flush: 'post' })
  }

  /** Runs each time another page covers this one, or another tab is chosen. */
  const onHide = (action: () => void) => watch(inFront, (shown) => shown || action(), { flush: 'post' })

  /** The back key asks here first; true means that the page has dealt with it. */
  function onBack(handle: () => boolean) {
    page.backHandlers.push(handle)
    onUnmounted(() => page.backHandlers.splice(page.backHandlers.indexOf(handle), 1))
  }

  return {
    params: page.params as P,
    style: page.style,
    inFront,
    /** Not so for a tab that waits behind another one. */
    isOpen: alive,
    onShow,
    onHide,
    onBack,

    /** The back key closes this layer before it closes the page. */
    closesOnBack: (shown: Ref<boolean>) =>
      onBack(() => {
        const open = shown.value
        shown.value = false
        return open
      }),

    on(name: string, handler: (...payload: never[]) => void) {
      onUnmounted(events.on(name, handler, page))
    },

    /** Answers the nearest page below that asked; returns the way back to it for `back`. */
    answer: (name: string, ...payload: unknown[]) => events.answer(page, name, ...payload),

    open: (target: string, params?: Params) => navigateTo(target, params),

    /** Tells the page that was opened from this one. */
    tellOpened(name: string, ...payload: unknown[]) {
      const opened = openPages.value[openPages.value.indexOf(page) + 1]
      if (opened) events.emitTo(opened, name, ...payload)
    },

    /** Opens a page that answers with this event; nothing comes back when the user leaves it without an answer. */
    ask: <Answer extends unknown[]>(target: string, params: Params, name: string) =>
      new Promise<Answer | undefined>((resolve) => {
        const finish = (given?: Answer) => {
          stopListening()
          stopWatching()
          resolve(given)
        }
        const stopListening = events.on(name, (...given: never[]) => finish(given as unknown as Answer), page)
        const stopWatching = watch(inFront, (shown) => shown && finish(), { flush: 'post' })
        navigateTo(target, params)
      }),

    /** Goes back from this page, and does nothing when the user has left it already. */
    back: (delta = 1) => {
      if (inFront.value) navigateBack(delta)
    },

    /** Runs later, unless the page is closed by then. */
    later: (delay: number, action: () => void) => after(delay, () => alive() && action()),
  }
}
