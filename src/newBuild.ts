import { confirms, showToast } from './platform/dialogs'
import { restart } from './platform/unsaved'

/** Every build gives its first script a name of its own. */
const script = document.querySelector<HTMLScriptElement>('script[type=module]')!

/** Whether the server has another build than the one that runs here; nothing when it does not answer. */
async function isReplaced(): Promise<boolean | undefined> {
  const response = await fetch('/', { cache: 'no-cache' }).catch(() => undefined)
  return response?.ok ? !(await response.text()).includes(script.getAttribute('src')!) : undefined
}

async function offerNewBuild(): Promise<void> {
  const question = { title: '版本更新', content: 'Stockbook 已有新版本，更新后可以继续使用。', confirmText: '立即更新' }
  if (await confirms(question)) await restart()
}

let told = false

/** An installed application may run for weeks. It tells the user once; what the new build has taken away tells again. */
export async function lookForNewBuild(): Promise<void> {
  if (told || !(await isReplaced()) || told) return
  told = true
  await offerNewBuild()
}

/** Pages, and what else is loaded when it is first used, fail for want of a connection, or because a new build has replaced them. */
export function explainMissingCode(): void {
  addEventListener('vite:preloadError', async () => {
    if (await isReplaced()) await offerNewBuild()
    else showToast('没有加载出来，请检查网络后重试')
  })
}
