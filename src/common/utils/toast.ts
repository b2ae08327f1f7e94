import { showDialog, showToast, type ToastIcon } from '@/platform/dialogs'
import { after, delays } from '@/platform/timing'

/** Toasts and dialogs with the default colours. */

/** Shows a short message, then calls the callback. An empty text does neither. */
export function showText(text: string, callback?: ((shown: true) => void) | null, duration = delays.toast): void {
  if (!text) return
  showToast(text, duration)
  if (callback) after(duration, () => callback(true))
}

/** Shows a message after a delay, so that it is visible after a picker has closed. */
export function showTextTimeout(text: string, delay = delays.afterPicker): void {
  if (text) after(delay, () => showToast(text, delays.longToast))
}

export function textAndIcon(text: string, icon: ToastIcon): void {
  showToast(text, delays.toast, icon)
}

const colors = { confirmColor: '#333333' }

export async function showModal(title: string, content: string, onConfirm?: () => void, onCancel?: () => void) {
  const confirmed = await showDialog({ title, content, showCancel: true, ...colors })
  if (confirmed) onConfirm?.()
  else onCancel?.()
}

export const showModalCancel = showModal

interface SingleModal {
  title?: string
  content?: string
  confirmText?: string
  confirmColor?: string
}

export async function showModalSingle(options: SingleModal, callback?: () => void) {
  await showDialog({ ...colors, ...options })
  callback?.()
}

export async function showModalNegative(
  title: string,
  content: string,
  cancelText: string,
  showCancel: boolean,
  confirmText: string,
  onConfirm?: () => void,
) {
  if (await showDialog({ title, content, cancelText, showCancel, confirmText, ...colors })) onConfirm?.()
}
