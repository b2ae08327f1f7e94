import { getAction, reasonOr } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import type { Bill } from '@rules/bill/types'
import type { Ref } from 'vue'
import { withOwnMessage } from './confirmations'
import type { BillRequests, billWords } from './definition'
import { records, type Wire } from './wire'

const start = { orderFlag: 0, pageNo: 0, total: 1 }

/**
 * Previous and next bill (上一单, 下一单). The server pages through the bills in the direction of the first step, with
 * one bill on each page. A step in the other direction goes back a page.
 */
export function billBrowser(path: string, [action, params]: BillRequests['browse'], words: typeof billWords) {
  let place = start

  /** Reads the previous (1) or the next (2) bill. If there is none, tells the user and returns undefined. */
  async function step(direction: 1 | 2, current: Bill): Promise<Wire | undefined> {
    const orderFlag = place.orderFlag || direction
    const onwards = direction === orderFlag
    const atEnd = () => void showText(direction === 1 ? words.first : words.last)
    if (place.pageNo === (onwards ? place.total : 1)) return atEnd()
    const pageNo = place.pageNo + (onwards ? 1 : -1)
    const { code, message, result } = await getAction<{ records?: Wire[]; total?: number; pages?: number } | null>(
      `${path}/${action}`,
      { ...(typeof params === 'function' ? params(current) : params), orderFlag, pageSize: 1, pageNo },
      true,
    )
    if (code !== 200) return void showText(reasonOr(message, '获取单据数据失败'))
    const [found] = records(result?.records)
    if (!found) return atEnd()
    const total = result!.total || result!.pages || 1
    // Bills that others have saved since the last step lie before the newest one, and have moved the pages.
    const added = orderFlag === 1 && place.pageNo && isFinite(place.total) ? total - place.total : 0
    place = { orderFlag, pageNo: added > 0 ? place.pageNo + added : pageNo, total }
    return added > 0 ? step(direction, current) : found
  }

  return {
    step,
    /** Shows the previous (1) or the next (2) bill on the page. */
    async show(direction: 1 | 2, bill: Ref<Bill>, handleData: (reply: Wire) => void) {
      const { id } = bill.value
      async function showNext() {
        const reply = await step(direction, bill.value).catch(withOwnMessage(words, '获取单据数据'))
        if (reply) handleData(reply)
        return reply
      }
      // The first step leads to the newest or the oldest bill, which may be on the page already.
      if ((await showNext()) && id && bill.value.id === id) await showNext()
    },
    /** Starts again at the newest bill. */
    restart: () => void (place = start),
    /** Treats the bill on the page as the newest one, because it has just been saved. */
    fromNewest: () => void (place.pageNo || (place = { orderFlag: 1, pageNo: 1, total: Infinity })),
  }
}
