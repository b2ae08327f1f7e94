import { billKinds } from '@rules/bill/kinds'
import { getAction } from '@/common/http/interface'
import { announceBillChange } from '@/common/utils/billChanges'
import { showText } from '@/common/utils/toast'
import type { Action } from '@/components/ActionBar.vue'
import type { ReportRow } from '@/features/report/definition'
import { confirms } from '@/platform/dialogs'
import { usePage } from '@/platform/page'
import { computed, ref } from 'vue'

/** How the server generates a bill from the open quantities of an order. */
interface Generation {
  /** The type of the generated bill. */
  type: number
  action: string
  /** The parameter with the number of the order. */
  key: string
  /** The page that shows the generated bill. */
  donePage: string
}

/** The buttons of the page on which the user confirms that a bill is generated. They generate it only once. */
export function useGeneration({ type, action, key, donePage }: Generation) {
  const page = usePage<{ item: ReportRow }>()
  const { name, path } = billKinds[type]
  /** The bill is generated or being generated. */
  const isGenerated = ref(false)

  async function confirmZhuXiao() {
    const generating = getAction(`${path}/${action}`, { [key]: page.params.item.orderNumber }, true)
    // Also after a failure, since the bill may have been generated.
    const { success, message, result } = await generating.finally(announceBillChange)
    if (success) page.open(donePage, { item: result })
    else showText(message)
    return success
  }

  async function createDanju() {
    if (!(await confirms({ content: `您确定要生成${name}吗？`, confirmText: '确认' }))) return
    let succeeded = false
    isGenerated.value = true
    try {
      succeeded = await confirmZhuXiao()
    } finally {
      isGenerated.value = succeeded
    }
  }

  return computed<Action[]>(() => [
    { text: '关闭', tone: 'quiet', run: () => page.back() },
    { text: '确认生成', disabled: isGenerated.value, run: createDanju },
  ])
}
