import { showDialog } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { guardWork } from '@/platform/unsaved'
import type { Bill } from '@rules/bill/types'
import type { EditorPart } from './definition'
import type { HeldBill } from './held'
import { sure } from './statusCommands'

export const unsaved = '当前单据还未保存'

/** Nobody loses what was entered without having been asked. Answers how to ask before another bill is shown. */
export function useLeaving<B extends Bill>({ locked, changed }: HeldBill<B>, parts: EditorPart[]) {
  const page = usePage()
  const wouldLose = () => !locked.value && changed()
  const asked = () => parts.reduce<Promise<boolean> | undefined>((own, part) => own ?? part.mayLeave?.(), undefined)
  const mayLeave = async (title: string) => asked() ?? (!wouldLose() || showDialog(sure('是否继续？', title)))

  guardWork(wouldLose)
  page.onBack(() => {
    if (!wouldLose()) return false
    mayLeave(`${unsaved}，`).then((leaves) => leaves && page.back())
    return true
  })

  return mayLeave
}
