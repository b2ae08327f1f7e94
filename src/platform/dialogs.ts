import { computed, ref, shallowRef } from 'vue'
import { after, delays } from './timing'

/** Toasts, the loading mask and modal dialogs. `Dialogs.vue` draws what stands here. */

export type ToastIcon = 'success' | 'error'
export const toast = shallowRef<{ text: string; icon?: ToastIcon }>()

/** A new toast takes the place of the one before it, and of the loading mask. */
export function showToast(text: string, duration = delays.longToast, icon?: ToastIcon): void {
  if (!text) return
  const shown = { text, icon }
  toast.value = shown
  loading.value = ''
  after(duration, () => {
    if (toast.value === shown) toast.value = undefined
  })
}

/** The text of the loading mask, which blocks every touch while there is one. */
export const loading = ref('')
export const showLoading = (text = '加载中...') => void (loading.value = text)
export const hideLoading = () => void (loading.value = '')

/** Shows the mask while the work is under way, however it ends. */
export async function withLoading<T>(work: Promise<T>, text?: string): Promise<T> {
  showLoading(text)
  try {
    return await work
  } finally {
    hideLoading()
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

/** Asks the user, after any question that is still open. True stands for the confirm button. */
export function showDialog(options: Modal): Promise<boolean> {
  return new Promise((resolve) => {
    const asked = {
      ...options,
      answer(confirmed: boolean) {
        modals.value = modals.value.filter((other) => other !== asked)
        resolve(confirmed)
      },
    }
    modals.value = [...modals.value, asked]
  })
}

/** A question that the user can also turn down. */
export const confirms = (question: Omit<Modal, 'showCancel'>) => showDialog({ ...question, showCancel: true })

/** The back key cancels the dialog in front; false when there is none. */
export function dismissDialog(): boolean {
  const open = modal.value
  open?.answer(false)
  return Boolean(open || loading.value)
}
