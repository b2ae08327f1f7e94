import { onScopeDispose } from 'vue'
import { confirms, type Modal } from './dialogs'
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

/**
 * Asks before the back key closes a page or a popup with unsaved input. `leave` closes it. `question` can replace parts of
 * the question.
 */
export function askOnBack(hasUnsaved: () => boolean, leave: () => void, question: () => Modal = () => ({})): void {
  usePage().onBack(() => {
    if (!hasUnsaved()) return false
    confirms({ ...leaving, ...question() }).then((leaves) => leaves && leave())
    return true
  })
}

/** Warns before a reload, and also asks the user before the back key closes the page. */
export function guardPage(hasUnsaved: () => boolean, question?: () => Modal): void {
  guardUnsavedInput(hasUnsaved)
  askOnBack(hasUnsaved, usePage().back, question)
}

/** Tells whether the input differs from what it was at first, or at the last call of `settle`. */
export function trackInput(currentInput: () => unknown) {
  const content = () => JSON.stringify(currentInput())
  let stored = content()
  return { changed: () => content() !== stored, settle: () => void (stored = content()) }
}

/** Warns before a form loses unsaved input. Call the returned function when the form is loaded, saved or cleared. */
export function guardForm(currentInput: () => unknown): () => void {
  const { changed, settle } = trackInput(currentInput)
  guardUnsavedInput(changed)
  return settle
}

/**
 * Warns before a page loses what it has not yet handed to the page below, also if the user presses back. Call the returned
 * function when the page has loaded its data.
 */
export function guardAnswer(currentInput: () => unknown): () => void {
  const { changed, settle } = trackInput(currentInput)
  guardPage(changed)
  return settle
}
