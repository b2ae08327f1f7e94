import { showTextTimeout } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import type { TradeBill } from '@rules/bill/types'
import { watch } from 'vue'

/**
 * Tells who changes the delivery date of an order that goods with a date of their own keep it. Only an opened line shows
 * that date, but warnings and reports go by it. A copied order has the dates of the former one.
 */
export function useDueDateChange({ bill, locked }: BillEditor<TradeBill>, title = ''): void {
  watch(
    [() => bill.value.draft, () => bill.value.dueDate],
    ([draft, chosen], [before]) => {
      if (draft !== before || locked.value) return
      const keepsOwn = bill.value.lines.some(({ dueDate }) => dueDate && dueDate !== chosen)
      if (keepsOwn) showTextTimeout(`有商品单独填写了${title}，没有随之更改，请核对`)
    },
    { flush: 'sync' },
  )
}
