import { computed, ref, shallowRef } from 'vue'
import { after, delays } from './timing'

/** State of toasts, loading mask and modal dialogs, which `Dialogs.vue` renders. */

export type ToastIcon = 'success' | 'error'
export const toast = shallowRef<{ text: string; icon?: ToastIcon }>()

/** Shows a toast, for longer if the text takes longer to read. It replaces the previous toast and the loading mask. */
export function showToast(text: string, duration = delays.longToast, icon?: ToastIcon): void {
  if (!text) return
  const shown = { text, icon }
  toast.value = shown
  loading.value = ''
  after(Math.max(duration, text.length * delays.readingOneCharacter), () => {
    if (toast.value === shown) toast.value = undefined
  })
}

/** The text of the loading mask, which blocks all input; empty while there is no mask. */
export const loading = ref('')
export const showLoading = (text = '加载中...') => void (loading.value = text)
export const hideLoading = () => void (loading.value = '')

let masked = 0

/** Shows the loading mask until the returned function is called, and longer if other work needs it, too. */
export function holdLoading(text?: string): () => void {
  masked++
  showLoading(text)
  return () => {
    masked--
    if (!masked) hideLoading()
  }
}

/** Shows the loading mask until the promise is settled. */
export async function withLoading<T>(work: Promise<T>, text?: string): Promise<T> {
  const release = holdLoading(text)
  try {
    return await work
  } finally {
    release()
  }
}

export interface Modal {
  title?: string
  content?: string
  confirmText?: string
  confirmColor?: string
  cancelText?: string
  showCancel?: boolean
}

const modals = shallowRef<(Modal & { answer: (confirmed: boolean) => void })[]>([])
export const modal = computed(() => modals.value[0])

/** Shows a modal dialog, after any that is still open. Resolves with true if the user confirms. */
export function showDialog(options: Modal): Promise<boolean> {
  return new Promise((resolve) => {
    const dialog = {
      ...options,
      answer(confirmed: boolean) {
        modals.value = modals.value.filter((other) => other !== dialog)
        resolve(confirmed)
      },
    }
    modals.value = [...modals.value, dialog]
  })
}

/** Shows a dialog with a cancel button. Resolves with true if the user confirms. */
export const confirms = (question: Omit<Modal, 'showCancel'>) => showDialog({ ...question, showCancel: true })

/** Cancels the open dialog when the user presses back. Returns false if neither a dialog nor the mask is shown. */
export function dismissDialog(): boolean {
  const open = modal.value
  open?.answer(false)
  return Boolean(open || loading.value)
}
