import { onScopeDispose } from 'vue'
import { confirms } from './dialogs'
import { usePage } from './page'

/** Each of these functions tells whether a form has unsaved input. */
const unsavedChecks = new Set<() => boolean>()

/** Whether any open page has unsaved input. */
export const hasUnsavedInput = () => [...unsavedChecks].some((hasUnsaved) => hasUnsaved())

function askBeforeLeaving(event: BeforeUnloadEvent) {
  if (!hasUnsavedInput()) return
  event.preventDefault()
  // Chrome before version 119 ignores `preventDefault` here.
  event.returnValue = true
}

/** Reloads the application, after a warning if there is unsaved input. */
export async function restart(): Promise<void> {
  if (hasUnsavedInput() && !(await confirms({ title: '有内容还未保存', content: '重新加载后将会丢失，是否继续？' })))
    return
  // Without this, the browser would ask the user a second time.
  removeEventListener('beforeunload', askBeforeLeaving)
  location.reload()
}

/** Lets the browser warn before a reload or a closed tab loses unsaved input, also on covered pages. */
export function guardUnsavedInput(hasUnsaved: () => boolean): void {
  unsavedChecks.add(hasUnsaved)
  addEventListener('beforeunload', askBeforeLeaving)
  onScopeDispose(() => unsavedChecks.delete(hasUnsaved))
}

/** The buttons say what they do, since "取消" could also mean to cancel the input. */
const leaving = {
  title: '有内容还未保存',
  content: '离开后将会丢失，是否离开？',
  cancelText: '继续编辑',
  confirmText: '离开',
}

/** Warns like the function above, and also asks the user before the back key closes the page. */
export function guardPage(hasUnsaved: () => boolean): void {
  const page = usePage()
  guardUnsavedInput(hasUnsaved)
  page.onBack(() => {
    if (!hasUnsaved()) return false
    confirms(leaving).then((leaves) => leaves && page.back())
    return true
  })
}

/** Warns before a form loses unsaved input. Call the returned function when the form is loaded, saved or cleared. */
export function guardForm(currentInput: () => unknown): () => void {
  let stored = JSON.stringify(currentInput())
  guardUnsavedInput(() => JSON.stringify(currentInput()) !== stored)
  return () => void (stored = JSON.stringify(currentInput()))
}
