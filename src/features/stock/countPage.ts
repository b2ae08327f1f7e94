import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { showText } from '@/common/utils/toast'
import type { BillEditor } from '@/features/bill/editor'
import { figure } from '@/features/bill/wire'
import { computed, shallowRef, watch, watchEffect } from 'vue'
import { compareWithBooks, differenceOf, type Count, type CountedLine, type Difference } from './count'

/** The book stock and the filter on the page of a stock count. */

type BookStock = Record<string, { opNumber?: unknown; details?: CountedLine['preDetails'] } | null>

/** Keeps the current book stock in the lines, while the count can be changed. */
export function useBookQuantities({ bill, locked, join }: BillEditor<Count>): void {
  const inventoryData = shallowRef<BookStock>()
  // The books are also read after each save. A failure would replace the message that the count has been saved.
  const withRetry = useRetry({ silent: true })
  join({ derivedFields: ['preNumber', 'preDetails'] })

  async function getByGoods() {
    const storehouseId = bill.value.hmxStorehouseId
    if (!storehouseId || locked.value) return
    const path = '/hmxStorehouseGoods/hmxStorehouseGoods/getByMap'
    const { code, result } = await withRetry(() => getAction<BookStock | null>(path, { storehouseId }))
    if (code === 200 && storehouseId === bill.value.hmxStorehouseId) inventoryData.value = result ?? {}
  }
  watch([bill, () => bill.value.hmxStorehouseId], getByGoods, { immediate: true })

  watch([inventoryData, bill, () => bill.value.lines.length], ([bookStock]) => {
    if (!bookStock || locked.value) return
    for (const line of bill.value.lines) {
      const { opNumber, details } = bookStock[line.goodsId] ?? {}
      Object.assign(line, { preNumber: figure(opNumber), preDetails: details })
    }
  })
}

const controlData: { id: string; text: string; shows?: keyof Difference }[] = [
  { id: '1', text: '显示盘盈', shows: 'surplus' },
  { id: '2', text: '显示盘亏', shows: 'missing' },
  { id: '3', text: '已盘商品' },
]

/**
 * Filters the lines by their difference. Only choosing a filter hides lines, so none disappears while it is edited. A scan
 * brings its line back, since nobody would see else that it has been counted.
 */
export function useCountFilter({ bill, locked }: BillEditor<Count>) {
  /** The hidden lines with their quantities. */
  const hidden = shallowRef(new Map<CountedLine, number>())
  watch(bill, () => (hidden.value = new Map()))
  watchEffect(() => {
    const unchanged = [...hidden.value].filter(([line, number]) => line.number === number)
    if (unchanged.length < hidden.value.size) hidden.value = new Map(unchanged)
  })

  function controlChange({ id }: { id: string }) {
    const { hmxStorehouseId, lines } = bill.value
    if (!hmxStorehouseId) return showText('请先选择盘点仓库！')
    const { shows } = controlData.find((filter) => filter.id === id)!
    const compared = locked.value ? differenceOf : compareWithBooks(lines)
    const others = shows ? lines.filter((line) => !compared(line)[shows]) : []
    hidden.value = new Map(others.map((line) => [line, line.number]))
  }

  return {
    controlData,
    controlChange,
    shown: computed(() => bill.value.lines.filter((line) => !hidden.value.has(line))),
  }
}
