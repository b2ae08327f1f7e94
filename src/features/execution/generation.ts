import { billKinds } from '@rules/bill/kinds'
import { getAction } from '@/common/http/interface'
import { noteBillChange } from '@/common/utils/billChanges'
import { showText } from '@/common/utils/toast'
import type { Action } from '@/components/ActionBar.vue'
import type { ReportRow } from '@/features/report/definition'
import { confirms } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { computed, ref } from 'vue'

/** The server makes a bill of what is open of an order. */
interface Generation {
  type: number
  action: string
  /** Under which the request names the order. */
  key: string
  /** The page that shows what was made. */
  done: string
}

/** The buttons of the page that is handed the order. It makes one bill, however often the user returns to it. */
export function useGeneration({ type, action, key, done }: Generation) {
  const page = usePage<{ item: ReportRow }>()
  const { name, path } = billKinds[type]
  const spent = ref(false)

  async function confirmZhuXiao() {
    const { success, message, result } = await getAction(`${path}/${action}`, { [key]: page.params.item.orderNumber })
    if (success) {
      noteBillChange()
      page.open(done, { item: result })
    } else showText(message)
    return success
  }

  async function createDanju() {
    if (!(await confirms({ content: `您确定要生成${name}吗？`, confirmText: '确认' }))) return
    let made = false
    spent.value = true
    try {
      made = await confirmZhuXiao()
    } finally {
      spent.value = made
    }
  }

  return computed<Action[]>(() => [
    { text: '关闭', tone: 'quiet', run: () => page.back() },
    { text: '确认生成', disabled: spent.value, run: createDanju },
  ])
}
