import { onScopeDispose } from 'vue'

const askers = new Set<() => boolean>()

function askBeforeLeaving(event: BeforeUnloadEvent) {
  if ([...askers].some((wouldLose) => wouldLose())) event.preventDefault()
}

/** The browser asks before a reload or a closed tab drops what the user has entered, on pages below the top too. */
export function guardWork(wouldLose: () => boolean): void {
  askers.add(wouldLose)
  addEventListener('beforeunload', askBeforeLeaving)
  onScopeDispose(() => askers.delete(wouldLose))
}

/** Guards what a form holds. Call the answer whenever the form is as the server has it, or empty again. */
export function guardForm(held: () => unknown): () => void {
  let stored = JSON.stringify(held())
  guardWork(() => JSON.stringify(held()) !== stored)
  return () => void (stored = JSON.stringify(held()))
}
