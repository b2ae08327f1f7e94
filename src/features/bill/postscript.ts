import { getAction } from '@/common/http/interface'
import { announceBillChange } from '@/common/utils/billChanges'
import { showText } from '@/common/utils/toast'
import type { Bill } from '@rules/bill/types'
import type { BillDefinition } from './definition'
import type { BillState } from './state'

/** Stores the postscript of a locked bill as soon as it is entered. Other commands wait until it is stored. */
export function usePostscript<B extends Bill>({ kind, requests }: BillDefinition<B>, state: BillState<B>) {
  const { bill, locked } = state
  let storing: Promise<unknown> | undefined
  const updatePostScript = () => (storing = storePostScript().finally(() => (storing = undefined)))
  async function storePostScript() {
    const { id, postscript } = bill.value
    const [action, key = '', from] = requests.postscript ?? []
    if (!action || !(from === 'saved' ? id : locked.value)) return
    const { code, message, result } = await getAction(`${kind.path}/${action}`, { [key]: id, postscript })
    showText(code === 200 ? '附记修改成功！' : message)
    if (code === 200) announceBillChange()
    if (code !== 200 || bill.value.id !== id) return
    state.markFieldsSaved({ postscript, ...(typeof result === 'number' && { revision: result }) })
  }

  return { updatePostScript, postscriptStored: () => storing }
}
