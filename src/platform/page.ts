import { computed, inject, onMounted, onUnmounted, ref, watch, type InjectionKey, type Ref } from 'vue'
import * as events from './events'
import { navigateBack, navigateTo, openPages, topPage, type OpenPage, type Params } from './stack'
import { ignoreTaps } from './taps'
import { after, delays } from './timing'

export const currentPage: InjectionKey<OpenPage> = Symbol('page')

/** Counts how often the application has returned to the foreground, to trigger `onShow`. */
const foregroundReturns = ref(0)
export const noteForegroundReturn = () => void foregroundReturns.value++

/** The page that a component belongs to: its parameters, lifecycle hooks and navigation. */
export function usePage<P = Params>() {
  const page = inject(currentPage)!
  const isOpen = () => openPages.value.includes(page)
  const inFront = computed(() => topPage.value === page)

  /** Runs the action whenever the page is shown: opened, uncovered, or back in the foreground with the application. */
  function onShow(action: () => void) {
    const runIfInFront = () => inFront.value && action()
    onMounted(runIfInFront)
    watch([inFront, foregroundReturns], runIfInFront, { flush: 'post' })
  }

  /** Runs the action whenever another page covers this one, or the user switches to another tab. */
  const onHide = (action: () => void) => watch(inFront, (shown) => shown || action(), { flush: 'post' })

  /** Adds a handler for the back key. If it returns true, the page is not closed. */
  function onBack(handle: () => boolean) {
    page.backHandlers.push(handle)
    onUnmounted(() => page.backHandlers.splice(page.backHandlers.indexOf(handle), 1))
  }

  /** Closes this page, unless the user has left it already. */
  function back(delta = 1) {
    if (inFront.value) navigateBack(delta)
  }

  return {
    params: page.params as P,
    style: page.style,
    inFront,
    /** Whether the page is open, in front or covered. False for inactive tabs. */
    isOpen,
    onShow,
    onHide,
    onBack,

    /** Lets the back key first close a popup, given by its `shown` ref, and only then the page. */
    closesOnBack(shown: Ref<boolean>) {
      watch(shown, (open) => open && ignoreTaps(), { flush: 'sync' })
      onBack(() => {
        const open = shown.value
        shown.value = false
        return open
      })
    },

    on(name: string, handler: (...payload: never[]) => void) {
      onUnmounted(events.on(name, handler, page))
    },

    /** Sends a result to the nearest page below that listens. Returns how many pages `back` must close to reach it. */
    answer: (name: string, ...payload: unknown[]) => events.answer(page, name, ...payload),

    open: (target: string, params?: Params) => navigateTo(target, params),

    /** Sends an event to the page that was opened from this one. */
    notifyOpenedPage(name: string, ...payload: unknown[]) {
      const opened = openPages.value[openPages.value.indexOf(page) + 1]
      if (opened) events.emitTo(opened, name, ...payload)
    },

    /** Opens a page and resolves with its result, sent as this event, or undefined if the user leaves without one. */
    openForResult: <Answer extends unknown[]>(target: string, params: Params, name: string) =>
      new Promise<Answer | undefined>((resolve) => {
        const finish = (result?: Answer) => {
          stopListening()
          stopWatching()
          resolve(result)
        }
        const stopListening = events.on(name, (...payload: never[]) => finish(payload as unknown as Answer), page)
        const stopWatching = watch(inFront, (shown) => shown && finish(), { flush: 'post' })
        navigateTo(target, params)
      }),

    back,

    /** Closes this page when the user has read that it was saved. Until then it takes no input. */
    backWhenRead() {
      page.isClosing.value = true
      after(delays.toast, () => {
        page.isClosing.value = false
        back()
      })
    },
    isClosing: page.isClosing,

    /** Runs an action after a delay, unless the page is closed by then. */
    later: (delay: number, action: () => void) => after(delay, () => isOpen() && action()),
  }
}
