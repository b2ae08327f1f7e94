import { showDialog } from '@/platform/dialogs'
import { guardPage } from '@/platform/unsaved'
import type { Bill } from '@rules/bill/types'
import type { EditorPart } from './definition'
import type { BillState } from './state'
import { confirmation } from './statusCommands'

export const unsaved = '当前单据还未保存'

/** Asks before unsaved changes are lost. Returns the function that asks before another bill is shown. */
export function useUnsavedGuard<B extends Bill>({ isEdited }: BillState<B>, parts: EditorPart[]) {
  /** The answer of the first part that asks a question of its own. */
  const answerOfPart = () =>
    parts.reduce<Promise<boolean> | undefined>((answer, part) => answer ?? part.mayLeave?.(), undefined)

  guardPage(isEdited)
  return async (title: string) => answerOfPart() ?? (!isEdited() || showDialog(confirmation('是否继续？', title)))
}
