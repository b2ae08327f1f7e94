import { showDialog } from '@/platform/dialogs'
import { guardPage } from '@/platform/unsaved'
import type { Bill } from '@rules/bill/types'
import type { EditorPart } from './definition'
import type { BillState } from './state'
import { confirmation } from './statusCommands'

export const unsaved = '当前单据还未保存'

/** Asks before unsaved changes are lost. Returns the function that asks before another bill is shown. */
export function useLeaving<B extends Bill>({ locked, changed }: BillState<B>, parts: EditorPart[]) {
  const wouldLose = () => !locked.value && changed()
  const asked = () => parts.reduce<Promise<boolean> | undefined>((own, part) => own ?? part.mayLeave?.(), undefined)
  const mayLeave = async (title: string) => asked() ?? (!wouldLose() || showDialog(confirmation('是否继续？', title)))

  guardPage(wouldLose, () => mayLeave(`${unsaved}，`))
  return mayLeave
}
