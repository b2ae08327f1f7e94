import { onScopeDispose } from 'vue'
import { confirms } from './dialogs'
import { usePage } from './page'

const askers = new Set<() => boolean>()

/** Whether any open page holds what the user has entered and not saved. */
export const holdsWork = () => [...askers].some((wouldLose) => wouldLose())

function askBeforeLeaving(event: BeforeUnloadEvent) {
  if (!holdsWork()) return
  event.preventDefault()
  // Chrome before 119 looks here only.
  event.returnValue = true
}

/** Loads the application anew. */
export async function restart(): Promise<void> {
  if (holdsWork() && !(await confirms({ title: '有内容还未保存', content: '重新加载后将会丢失，是否继续？' }))) return
  // The browser would ask the same once more.
  removeEventListener('beforeunload', askBeforeLeaving)
  location.reload()
}

/** The browser asks before a reload or a closed tab drops what the user has entered, on pages below the top too. */
export function guardWork(wouldLose: () => boolean): void {
  askers.add(wouldLose)
  addEventListener('beforeunload', askBeforeLeaving)
  onScopeDispose(() => askers.delete(wouldLose))
}

/** The way back asks, too, in the words of the page. */
export function guardPage(wouldLose: () => boolean, mayLeave: () => Promise<boolean>): void {
  const page = usePage()
  guardWork(wouldLose)
  page.onBack(() => {
    if (!wouldLose()) return false
    mayLeave().then((leaves) => leaves && page.back())
    return true
  })
}

/** Guards what a form holds. Call the answer whenever the form is as the server has it, or empty again. */
export function guardForm(held: () => unknown): () => void {
  let stored = JSON.stringify(held())
  guardWork(() => JSON.stringify(held()) !== stored)
  return () => void (stored = JSON.stringify(held()))
}
