import { showToast } from './dialogs'

/** Copies a text to the clipboard. On failure it tells the user why, and returns false. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text)
    return true
  } catch {
    showToast(isSecureContext ? '浏览器不允许复制' : '复制需要通过 https 打开本应用')
    return false
  }
}
