import { onScopeDispose } from 'vue'
import { confirms } from './dialogs'
import { usePage } from './page'

const askers = new Set<() => boolean>()

/** Whether any open page has unsaved input. */
export const holdsWork = () => [...askers].some((wouldLose) => wouldLose())

function askBeforeLeaving(event: BeforeUnloadEvent) {
  if (!holdsWork()) return
  event.preventDefault()
  // Chrome before version 119 ignores `preventDefault` here.
  event.returnValue = true
}

/** Reloads the application, after a warning if there is unsaved input. */
export async function restart(): Promise<void> {
  if (holdsWork() && !(await confirms({ title: '有内容还未保存', content: '重新加载后将会丢失，是否继续？' }))) return
  // Without this, the browser would ask the user a second time.
  removeEventListener('beforeunload', askBeforeLeaving)
  location.reload()
}

/** Lets the browser warn before a reload or a closed tab loses unsaved input, also on covered pages. */
export function guardWork(wouldLose: () => boolean): void {
  askers.add(wouldLose)
  addEventListener('beforeunload', askBeforeLeaving)
  onScopeDispose(() => askers.delete(wouldLose))
}

/** Like `guardWork`, and also asks the user, with `mayLeave`, before the back key closes the page. */
export function guardPage(wouldLose: () => boolean, mayLeave: () => Promise<boolean>): void {
  const page = usePage()
  guardWork(wouldLose)
  page.onBack(() => {
    if (!wouldLose()) return false
    mayLeave().then((leaves) => leaves && page.back())
    return true
  })
}

/** Warns before a form loses unsaved input. Call the returned function when the form is loaded, saved or cleared. */
export function guardForm(held: () => unknown): () => void {
  let stored = JSON.stringify(held())
  guardWork(() => JSON.stringify(held()) !== stored)
  return () => void (stored = JSON.stringify(held()))
}
