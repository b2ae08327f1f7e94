import { confirms, showToast } from './platform/dialogs'
import { restart } from './platform/unsaved'

/** The script of the running build. Its file name contains a hash, so it differs from build to build. */
const script = document.querySelector<HTMLScriptElement>('script[type=module]')!

/** Whether the server has another build than the running one. Undefined if the server does not reply. */
async function hasNewBuild(): Promise<boolean | undefined> {
  const response = await fetch('/', { cache: 'no-cache' }).catch(() => undefined)
  return response?.ok ? !(await response.text()).includes(script.getAttribute('src')!) : undefined
}

async function offerNewBuild(): Promise<void> {
  const question = { title: '版本更新', content: 'Stockbook 已有新版本，更新后可以继续使用。', confirmText: '立即更新' }
  if (await confirms(question)) await restart()
}

let offered = false

/** Offers a new build to the user, once. Without this, an installed application could run the old one for weeks. */
export async function lookForNewBuild(): Promise<void> {
  if (offered || !(await hasNewBuild()) || offered) return
  offered = true
  await offerNewBuild()
}

/**
 * Tells the user why code that is loaded on first use, such as that of a page, is missing: either a new build has
 * replaced it, which is then offered, or there is no connection. Most browsers never ask again for code that did not come.
 * So if the same code is missing again although the server replies, the application is loaded anew.
 */
export function handleMissingCode(): void {
  const missing = new Set<string>()
  addEventListener('vite:preloadError', async ({ payload }) => {
    const isReplaced = await hasNewBuild()
    if (isReplaced) return offerNewBuild()
    if (isReplaced === false && missing.has(payload.message)) return restart()
    missing.add(payload.message)
    showToast('没有加载出来，请检查网络后重试')
  })
}
