import { computed, shallowReactive, shallowRef } from 'vue'
import { after, delays } from './timing'

/** State of toasts, loading mask and modal dialogs, which `Dialogs.vue` renders. */

export type ToastIcon = 'success' | 'error'
export const toast = shallowRef<{ text: string; icon?: ToastIcon }>()

/** A longer text, such as the names of forty goods, would cover the page for minutes. A dialog scrolls, and closes. */
const longestToast = 120

/** Shows a toast, for longer if the text takes longer to read. It replaces the previous one. */
export function showToast(text: string, duration = delays.longToast, icon?: ToastIcon): void {
  if (!text) return
  if (text.length > longestToast) return void showDialog({ content: text })
  const shown = { text, icon }
  toast.value = shown
  after(Math.max(duration, text.length * delays.readingOneCharacter), () => {
    if (toast.value === shown) toast.value = undefined
  })
}

interface CoveredWork {
  text: string
  /** Nothing is lost if the user leaves. */
  isReading: boolean
}

/** The work that the loading mask covers. */
const coveredWork = shallowRef<CoveredWork[]>([])

/** The text of the loading mask, which blocks all input; empty while there is no mask. */
export const loading = computed(() => coveredWork.value.at(-1)?.text ?? '')
/** Whether everything under the mask is only being read, so that the user may leave. */
export const mayLeave = computed(() => coveredWork.value.every(({ isReading }) => isReading))

/**
 * Shows the loading mask until the returned function is called, and longer if other work needs it, too. With a delay, it
 * stays that much longer, but the user may leave at once, since the work is done.
 */
export function holdLoading(text = '加载中...', isReading = false): (delay?: number) => void {
  const work = shallowReactive({ text, isReading })
  coveredWork.value = [...coveredWork.value, work]
  const release = () => void (coveredWork.value = coveredWork.value.filter((other) => other !== work))
  return (delay) => {
    if (!delay) return release()
    work.isReading = true
    after(delay, release)
  }
}

/** Shows the loading mask until the promise is settled. */
export async function withLoading<T>(work: Promise<T>, text?: string, isReading?: boolean): Promise<T> {
  const release = holdLoading(text, isReading)
  try {
    return await work
  } finally {
    release()
  }
}

/** The same while a page reads what it shows. The user need not wait for it: the back key leaves the page. */
export const whileReading = <T>(work: Promise<T>) => withLoading(work, undefined, true)

/** Removes the mask when the user leaves the page instead of waiting for it. */
export const stopWaiting = () => void (coveredWork.value = coveredWork.value.filter(({ isReading }) => !isReading))

/** Removes the mask from the sign-in page, which the user needs before the work can go on. */
export const uncover = () => void (coveredWork.value = [])

export interface Modal {
  title?: string
  content?: string
  confirmText?: string
  confirmColor?: string
  cancelText?: string
  showCancel?: boolean
}

const modals = shallowRef<(Modal & { key: number; answer: (confirmed?: boolean) => void })[]>([])
let lastKey = 0
export const modal = computed(() => modals.value[0])

/**
 * Shows a modal dialog, after any that is still open. Resolves with true if the user confirms, with false if he taps the
 * other button, and with undefined if the back key closes the dialog.
 */
export function ask(options: Modal): Promise<boolean | undefined> {
  return new Promise((resolve) => {
    const dialog = {
      ...options,
      key: ++lastKey,
      answer(confirmed?: boolean) {
        modals.value = modals.value.filter((other) => other !== dialog)
        resolve(confirmed)
      },
    }
    modals.value = [...modals.value, dialog]
  })
}

/** The same where the back key means the other button. */
export const showDialog = async (options: Modal): Promise<boolean> => Boolean(await ask(options))

/** Shows a dialog with a cancel button. Resolves with true if the user confirms. */
export const confirms = (question: Omit<Modal, 'showCancel'>) => showDialog({ ...question, showCancel: true })

/**
 * Closes the open dialog when the user presses back. Returns false if the page may be left: neither a dialog nor work
 * that must be finished is in front.
 */
export function dismissDialog(): boolean {
  const open = modal.value
  open?.answer()
  return Boolean(open || !mayLeave.value)
}
