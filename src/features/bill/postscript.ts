import { getAction, SignedOut } from '@/common/http/interface'
import { announceBillChange } from '@/common/utils/billChanges'
import { showText } from '@/common/utils/toast'
import { confirms } from '@/platform/dialogs'
import type { Bill } from '@rules/bill/types'
import type { EditorCore } from './commandRunner'
import type { BillDefinition } from './definition'

/** Stores the postscript of a locked bill as soon as it is entered. Other commands wait until it is stored. */
export function usePostscript<B extends Bill>({ kind, requests }: BillDefinition<B>, editor: EditorCore<B>) {
  const { bill, locked } = editor
  let storing: Promise<unknown> | undefined
  /** One after the other, since each needs the revision that the one before has replied. */
  function updatePostScript() {
    const { id, postscript } = bill.value
    const [action, , from] = requests.postscript ?? []
    if (!action || !(from === 'saved' ? id : locked.value)) return
    const latest = Promise.resolve(storing)
      .then(() => storePostScript(id, postscript))
      .finally(() => storing === latest && (storing = undefined))
    return (storing = latest)
  }

  async function storePostScript(id: string, postscript: string): Promise<void> {
    const [action, key = ''] = requests.postscript!
    const { revision, draft } = bill.value.id === id ? bill.value : {}
    const reply = await getAction(`${kind.path}/${action}`, { [key]: id, postscript, revision, draft }).catch(
      (error: Error) => {
        if (error instanceof SignedOut) throw error
        return { code: 0, message: error.message, result: null }
      },
    )
    const { code, message, result } = reply
    announceBillChange()
    if (bill.value.id !== id) return code === 200 ? undefined : showText(message)
    if (code === 200) {
      showText('附记修改成功！')
      const typed = bill.value.postscript
      editor.markFieldsSaved({ postscript, ...(typeof result === 'number' && { revision: result }) })
      // What the user has typed meanwhile stays. It is stored when he leaves the field.
      bill.value.postscript = typed
      return
    }
    const isRetried = await confirms({ title: '附记没有保存', content: message, confirmText: '重试' })
    // What is not stored must not stay on the page. If only the reply was lost, or somebody else has changed the bill,
    // it is read as it is now.
    const { postscript: before } = editor.stored()
    bill.value.postscript = before
    await editor.reloadUnlessEdited().catch(() => undefined)
    if (!isRetried || bill.value.id !== id) return
    const { postscript: present } = editor.stored()
    const isReplaced = present && ![before, postscript].includes(present)
    const question = { title: '附记已有修改', content: `现在的附记是“${present}”，是否改为“${postscript}”？` }
    if (isReplaced && !(await confirms(question))) return
    bill.value.postscript = postscript
    return storePostScript(id, postscript)
  }

  return { updatePostScript, postscriptStored: () => storing }
}
