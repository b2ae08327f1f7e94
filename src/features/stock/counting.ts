import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { figure } from '@/features/bill/wire'
import { computed, shallowRef, watch } from 'vue'
import { compareWithBooks, outcomes, type Count, type CountedLine } from './count'

/** What the page of a count knows beside its bill. */

type BookStock = Record<string, { opNumber?: unknown } | null>

/** While a count can be changed, its lines know what the books hold now. */
export function useBookQuantities({ bill, locked, join }: BillEditor<Count>): void {
  const inventoryData = shallowRef<BookStock>()
  join({ derivedFields: ['preNumber'] })

  async function getByGoods() {
    const storehouseId = bill.value.hmxStorehouseId
    if (!storehouseId) return
    const path = '/hmxStorehouseGoods/hmxStorehouseGoods/getByMap'
    const { code, result } = await getAction<BookStock | null>(path, { storehouseId })
    if (code === 200 && storehouseId === bill.value.hmxStorehouseId) inventoryData.value = result ?? {}
  }
  watch([() => bill.value.draft, () => bill.value.hmxStorehouseId], getByGoods, { immediate: true })

  watch([inventoryData, bill, () => bill.value.lines.length], ([books]) => {
    if (!books || locked.value) return
    for (const line of bill.value.lines) line.preNumber = figure(books[line.goodsId]?.opNumber)
  })
}

const controlData = [
  { id: '1', text: '显示盘盈', outcome: outcomes.surplus },
  { id: '2', text: '显示盘亏', outcome: outcomes.missing },
  { id: '3', text: '已盘商品' },
]

/** A filter hides what does not pass it when it is chosen: no line goes away while it is being counted. */
export function useCountFilter({ bill }: BillEditor<Count>) {
  const hidden = shallowRef(new Set<CountedLine>())
  watch(bill, () => (hidden.value = new Set()))

  function controlChange({ id }: { id: string }) {
    const { hmxStorehouseId, lines } = bill.value
    if (!hmxStorehouseId) return showText('请先选择盘点仓库！')
    const { outcome } = controlData.find((filter) => filter.id === id)!
    const compared = compareWithBooks(lines)
    hidden.value = new Set(outcome ? lines.filter((line) => compared(line).status !== outcome) : [])
  }

  return {
    controlData,
    controlChange,
    shown: computed(() => bill.value.lines.filter((line) => !hidden.value.has(line))),
  }
}
