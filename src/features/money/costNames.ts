import { deleteAction, getAction, postAction, putAction, type Reply } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { Option } from '@/components/option'
import { shallowRef } from 'vue'

const path = '/costOrder/hmxGeneralCostName'

/** The names of expenses (`costNameType` 1) or of income (2) that the account book has stored. */
export function useCostNames(costNameType: string) {
  const options = shallowRef<Option[]>([])

  async function getExpenseList() {
    type Listed = { records?: { id: string; costName: string }[] | null } | null
    const { code, message, result } = await getAction<Listed>(`${path}/list`, { pageSize: 999, costNameType })
    if (code !== 200) return showText(message)
    options.value = (result?.records ?? []).map(({ id, costName }) => ({ value: id, text: costName }))
  }
  getExpenseList()

  function reloadAfter<T>(reply: Reply<T>) {
    showText(reply.message)
    if (reply.code === 200) getExpenseList()
    return reply
  }

  const idOf = (name: string) => options.value.find(({ text }) => text === name)?.value

  async function create(costName: string) {
    const { success, result } = reloadAfter(
      await postAction<{ id: string }>(`${path}/add`, { costName, costNameType }, true),
    )
    return success ? result.id : undefined
  }

  return {
    options,
    /** Returns the id of a name, and stores the name if it is new. Returns undefined if the server refuses it. */
    idFor: async (name: string) => idOf(name) ?? create(name),
    /** Returns whether the name was changed. */
    async editExpense(id: string, costName: string) {
      if (!costName || idOf(costName)) return false
      return reloadAfter(await putAction(`${path}/edit`, { costName, id, costNameType }, true)).success
    },
    /** Returns whether the name was deleted. */
    deleteExpense: async (id: string) => reloadAfter(await deleteAction(`${path}/delete`, { id }, true)).success,
  }
}

export type CostNames = ReturnType<typeof useCostNames>
