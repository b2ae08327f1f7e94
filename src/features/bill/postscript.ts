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
  const updatePostScript = () => (storing = storePostScript().finally(() => (storing = undefined)))
  async function storePostScript(): Promise<void> {
    const { id, postscript } = bill.value
    const [action, key = '', from] = requests.postscript ?? []
    if (!action || !(from === 'saved' ? id : locked.value)) return
    const reply = await getAction(`${kind.path}/${action}`, { [key]: id, postscript }).catch((error: Error) => {
      if (error instanceof SignedOut) throw error
      return { code: 0, message: error.message, result: null }
    })
    const { code, message, result } = reply
    announceBillChange()
    if (bill.value.id !== id) return code === 200 ? undefined : showText(message)
    if (code === 200) {
      showText('附记修改成功！')
      return editor.markFieldsSaved({ postscript, ...(typeof result === 'number' && { revision: result }) })
    }
    if (await confirms({ title: '附记没有保存', content: message, confirmText: '重试' })) return storePostScript()
    // What is not stored must not stay on the page. If only the reply was lost, the bill is read as it is now.
    bill.value.postscript = editor.stored().postscript
    await editor.reloadUnlessEdited().catch(() => undefined)
  }

  return { updatePostScript, postscriptStored: () => storing }
}
