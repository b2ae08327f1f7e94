import { showDialog } from '@/platform/dialogs'
import { guardPage } from '@/platform/unsaved'
import type { Bill } from '@rules/bill/types'
import type { EditorPart } from './definition'
import type { BillState } from './state'
import { onScopeDispose, watch } from 'vue'
import { confirmation } from './statusCommands'
import { mayBeStored, noteAnswered, whereToLook } from './unanswered'

export const unsaved = '当前单据还未保存'

const inDoubt = '单据可能已经保存'
const noReply = '刚才保存时没有收到回复。'
const adviceForNew = `${noReply}可以再点一次“保存”，不会重复。否则${whereToLook}，以免重复录入。`
const adviceForStored = `${noReply}请再点一次“保存”，否则单据可能是当时的内容。`

/**
 * Asks before unsaved changes are lost. `mayLeave` asks before another bill is shown. `doubt` tells what the user must know
 * first if the last reply was lost, and is empty otherwise.
 */
export function useUnsavedGuard<B extends Bill>(
  { bill, isEdited, isReplacedUnanswered }: BillState<B>,
  parts: EditorPart[],
) {
  /** The answer of the first part that asks a question of its own. */
  const answerOfPart = () =>
    parts.reduce<Promise<boolean> | undefined>((answer, part) => answer ?? part.mayLeave?.(), undefined)

  /** The server may have stored something else than the user thinks. */
  function doubt(): string {
    if (bill.value.id) return isReplacedUnanswered() ? adviceForStored : ''
    return mayBeStored(bill.value.draft) ? adviceForNew : ''
  }
  // Whoever leaves the bill has been told.
  watch(
    () => bill.value.draft,
    (_, before) => noteAnswered(before),
    { flush: 'sync' },
  )
  onScopeDispose(() => noteAnswered(bill.value.draft))

  guardPage(isEdited, () => (doubt() ? { title: inDoubt, content: `${doubt()}是否离开？` } : {}))
  const question = (title: string) =>
    doubt() ? confirmation(`${doubt()}是否继续？`, inDoubt) : confirmation('是否继续？', title)
  const mayLeave = async (title: string) => answerOfPart() ?? (!isEdited() || showDialog(question(title)))
  return { mayLeave, doubt }
}
