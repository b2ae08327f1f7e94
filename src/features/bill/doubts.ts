import type { BillKind } from '@rules/bill/kinds'
import { executedBy } from '@rules/bill/numbers'
import type { WithPartner } from '@rules/bill/types'
import { figure, text, type Wire } from './wire'

/** Questions before lines are called in, where the result may not be what the user expects. */

type Line = { callDocumentId: string; goodsName?: string }
type CurrentBill = Partial<WithPartner> & { orderNumber: string; lines: Line[] }

/** What is about to be called in from one source bill. */
export interface CallInSource {
  /** The number of the source bill, which is added to the remark. */
  orderNumber?: string
  head: Partial<WithPartner>
  lines: Line[]
  /** The numbers of saved bills that already call in the same lines. */
  waiting?: string[]
  /** The status of a source bill that can no longer be executed or returned, as 已终止. */
  ended?: string
  /** The names of goods that other bills have already called in, and that come with their full quantity again. */
  done?: string[]
  /** The lines of products that have a picking already, but are not finished. They come again, too. */
  picked?: Line[]
  /**
   * The names of ordered goods that were delivered already, or planned or purchased for the order. Their full quantity
   * comes again.
   */
  planned?: string[]
  /** The names of returned goods that another loss writes off already. They come again, too. */
  lost?: string[]
  /** The names of goods that are in another warehouse than the one from which the bill will take them. */
  elsewhere?: string[]
  /** The rebate of the whole source bill, which is not part of its lines. */
  rebate?: number
  /** What the bills that execute or return the source bill have left of its rebate. */
  rebateLeft?: number
}

/**
 * Names a rebate that the user may have to enter. That of a supplier does not concern a customer. A production plan
 * neither buys nor sells, but has the customer of its order.
 */
export function rebateNotCalledIn(
  { type, trade }: Partial<BillKind>,
  source: BillKind,
  { orderNumber = '', rebate, rebateLeft = rebate }: CallInSource,
): string[] {
  const isExecuted = executedBy[source.type] === type
  const amount = isExecuted ? rebateLeft : rebate
  if (!amount || (trade && source.trade !== trade)) return []
  return [`${source.name}${orderNumber}${isExecuted ? `还有${amount}元优惠` : `优惠${amount}元`}`]
}

/** What the server tells about earlier returns of these lines. Their full quantity is called in again. */
export const earlierReturns = (lines: Wire[]) => ({
  waiting: lines.map(({ waitingNumber }) => text(waitingNumber)),
  done: lines.flatMap(({ returnedNumber, goodsName }) => (figure(returnedNumber) ? text(goodsName) : [])),
})

const listed = (names: string[]) => [...new Set(names)].filter(Boolean).join('、')

export const namesOf = (lines: Line[]) => listed(lines.map(({ goodsName }) => goodsName ?? ''))

/** Warns of goods that would be delivered or received twice, and of those that the audit would refuse. */
function doubtsAboutLines(
  bill: CurrentBill,
  { name, type }: Partial<BillKind>,
  source: BillKind,
  taken: CallInSource,
): string[] {
  const {
    orderNumber = '',
    waiting = [],
    ended,
    done = [],
    picked = [],
    planned = [],
    lost = [],
    elsewhere = [],
  } = taken
  const others = waiting.filter((number) => number !== bill.orderNumber)
  const existing = new Set(bill.lines.map(({ callDocumentId }) => callDocumentId))
  const isExecuted = executedBy[source.type] === type
  if (isExecuted && ended) return [`${source.name}${orderNumber}${ended}，调入后本单不能审核。`]
  const [saved, goods] = isExecuted ? [listed(others), listed(done)] : []
  return [
    taken.lines.some(({ callDocumentId }) => existing.has(callDocumentId)) &&
      `${source.name}${orderNumber}已调入本单，商品会重复。`,
    saved && `待审核的${name}${saved}已有这些商品，会重复。`,
    goods && `${goods}已调用过，会按原数量再次调入。`,
    picked.length > 0 && `${namesOf(picked)}已有领料单但还未完工，会按全部未完工数量再次领料。`,
    planned.length > 0 && `${listed(planned)}已有生产计划、采购订单或已出库，会按订购数量再次调入。`,
    lost.length > 0 && `${listed(lost)}已有报损单，会按退货数量再次报损。`,
    elsewhere.length > 0 && `${listed(elsewhere)}在其他仓库，但会从${source.name}${orderNumber}的仓库报损。`,
  ].flatMap((doubt) => doubt || [])
}

/** Returns the questions. A changed partner only matters on purchase and sales bills, which book a debt. */
export function doubtsAbout(
  bill: CurrentBill,
  kind: Partial<BillKind>,
  source: BillKind,
  taken: CallInSource[],
): string[] {
  const { hmxCompanyId, hmxCompanyName, lines } = bill
  const [other] = taken.map(({ head }) => head).filter((head) => head.hmxCompanyId !== hmxCompanyId)
  const changesPartner = kind.trade && lines.length && hmxCompanyId && other?.hmxCompanyId
  const moved = `往来单位会由${hmxCompanyName}改为${other?.hmxCompanyName}，本单已有的商品也记在其名下。`
  return [...(changesPartner ? [moved] : []), ...taken.flatMap((one) => doubtsAboutLines(bill, kind, source, one))]
}
