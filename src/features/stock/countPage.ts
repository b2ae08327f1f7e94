import { getAction } from '@/common/http/interface'
import { useRetry } from '@/common/http/retry'
import { formatDateHMS, readDate } from '@/common/utils/dateFormatter'
import { showText } from '@/common/utils/toast'
import type { Answer } from '@/features/bill/confirmations'
import type { BillEditor } from '@/features/bill/editor'
import { figure, text } from '@/features/bill/wire'
import { confirms } from '@/platform/dialogs'
import { refusalCodes } from '@rules/bill/numbers'
import { computed, shallowRef, watch, watchEffect } from 'vue'
import { compareWithBooks, outcomes, type Count, type CountedLine, type PreAuditConsent } from './count'
import { continueDialog } from './refusals'

/** The book stock and the filter on the page of a stock count. */

type BookStock = Record<string, { opNumber?: unknown; time?: unknown } | null>

/**
 * The server's time when the page has asked for the books. In a store without reception, the reply can come much later. It
 * applies also to goods that the books do not know yet.
 */
function beginning(books: BookStock, asked: number): string {
  const time = text(Object.values(books).find((row) => row?.time)?.time)
  const secondsWaited = Math.floor((Date.now() - asked) / 1000)
  return time && formatDateHMS(new Date(readDate(time).getTime() - secondsWaited * 1000))
}

/** Keeps the current book stock in the lines, while the count can be changed. */
export function useBookQuantities({ bill, locked, join }: BillEditor<Count>): void {
  const inventoryData = shallowRef<{ books: BookStock; time: string }>()
  // Without the time of the books, what moves until the count is saved would seem to be counted. They are also read after
  // each save, so a failure would replace the message that the count has been saved.
  const withRetry = useRetry({ silent: true })

  async function getByGoods() {
    const asked = Date.now()
    // If the reply is late or lost, the figures of another warehouse would look like movements during the count.
    inventoryData.value = undefined
    const storehouseId = bill.value.hmxStorehouseId
    if (!storehouseId) return
    const path = '/hmxStorehouseGoods/hmxStorehouseGoods/getByMap'
    const { code, result } = await withRetry(() => getAction<BookStock | null>(path, { storehouseId }))
    const books = result ?? {}
    if (code === 200 && storehouseId === bill.value.hmxStorehouseId)
      inventoryData.value = { books, time: beginning(books, asked) }
  }
  watch([() => bill.value.draft, () => bill.value.revision, () => bill.value.hmxStorehouseId], getByGoods, {
    immediate: true,
  })

  /**
   * Asks if the count may describe another moment than the books. Who declines corrects it by what lies there now. The user
   * may look at the shelves before he answers, so the answer applies to the time of the question.
   */
  async function acceptDoubts(message: string): Promise<Answer> {
    void getByGoods()
    if (await confirms(continueDialog(message))) {
      const consent: PreAuditConsent = { compulsory: true, preTime: inventoryData.value?.time }
      return consent
    }
    for (const line of bill.value.lines) line.isRecounted = true
  }
  join({
    derivedFields: ['preNumber', 'preTime', 'isRecounted'],
    refusals: () => ({ [refusalCodes.doubtfulCount]: acceptDoubts }),
  })

  watch([inventoryData, bill, () => bill.value.lines.length], ([known]) => {
    if (!known || locked.value) return
    for (const line of bill.value.lines) {
      // The quantity was entered with these, and the server does not know them yet.
      if (!line.id && line.preTime) continue
      line.preNumber = figure(known.books[line.goodsId]?.opNumber)
      line.preTime = known.time
    }
  })
}

const controlData = [
  { id: '1', text: '显示盘盈', outcome: outcomes.surplus },
  { id: '2', text: '显示盘亏', outcome: outcomes.missing },
  { id: '3', text: '已盘商品' },
]

/**
 * Filters the lines by their difference. Only choosing a filter hides lines, so none disappears while it is edited. A scan
 * brings its line back, since nobody would see else that it has been counted.
 */
export function useCountFilter({ bill }: BillEditor<Count>) {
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
    const { outcome } = controlData.find((filter) => filter.id === id)!
    const comparisonOf = compareWithBooks(lines)
    const others = outcome ? lines.filter((line) => comparisonOf(line).status !== outcome) : []
    hidden.value = new Map(others.map((line) => [line, line.number]))
  }

  return {
    controlData,
    controlChange,
    shown: computed(() => bill.value.lines.filter((line) => !hidden.value.has(line))),
  }
}
