import { seesCosts } from '@/common/utils/permissions'
import type { Source } from '@/features/bill/callIn'
import { inDocuments } from '@/features/bill/domains'
import { figure, records, text, type Wire } from '@/features/bill/wire'
import { changeLine, freshLine } from '@/features/lines/lines'
import { readLine } from '@/features/lines/wire'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import type { Callable, TradeDefinition } from './definition'
import { readTrade } from './wire'
import { tradeWires } from './wires'

/** The bills that can be called into one that buys or sells. */

/** What a sale has still to deliver, or a purchase to receive, means nothing to a bill of the other side. */
type Open = 'notDeliverNumber' | 'notArrivalNumber'
export const whatIsOpen = (open: Open) => (line: BillLine) => ({ number: figure(line.kept?.[open] ?? line.number) })
export const whatIsOpenOrAll = (open: Open) => (line: BillLine) => ({
  number: figure(line.kept?.[open]) || line.number,
})

const traded = (type: number, picker: Callable['picker']): Callable => ({
  kind: billKinds[type],
  picker,
  read: tradeWires[type].read,
  contents(reply) {
    const { orderNumber, lines, ...bill } = readTrade(type, reply)
    const { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName } = bill
    return { orderNumber, lines, head: { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName } }
  },
})

export const purchaseOrders = traded(billTypes.purchaseOrder, inDocuments('purchases', 0))
export const receipts = traded(billTypes.receipt, inDocuments('purchases', 1))
export const salesOrders = traded(billTypes.salesOrder, inDocuments('sales', 0))
export const deliveries = traded(billTypes.delivery, inDocuments('sales', 1))

/** A transfer has no partner; its goods are taken where they left. */
export const transfers: Callable = {
  kind: billKinds[billTypes.transfer],
  picker: inDocuments('stock', 0),
  read: 'getById',
  contents(reply) {
    const hmxStorehouseId = text(reply.hmxCStorehouseId)
    const asSold = (line: Wire) => ({ ...line, salePrice: line.allotPrice, baseUnit: line.basicUnit, hmxStorehouseId })
    return {
      orderNumber: text(reply.orderNumber),
      head: { hmxStorehouseId, sysUserId: text(reply.sysUserId), sysUserName: text(reply.sysUserId_dictText) },
      lines: records(reply.allotOrderInfoList).map((line) => readLine(asSold(line), 'out')),
    }
  },
}

/** What goods were bought for is no selling price for who may not see it. */
function takeRetailPrice(line: BillLine) {
  const unit = line.goodsManyNorms.find(({ id }) => id === line.unit_id)
  changeLine(line, { salePrice: figure(unit?.retailPrice), discountRate: 100 })
}

export function calledLines({ lists: [{ side, serials }], callIn }: TradeDefinition, lines: BillLine[]): BillLine[] {
  return lines.map((line) =>
    freshLine(line, Boolean(serials), { side, callDocumentId: line.id, dueDate: '', ...callIn?.take?.(line) }),
  )
}

export const sourcesOf = (definition: TradeDefinition): Source<TradeBill>[] =>
  (definition.callIn?.from ?? []).map(({ contents, ...source }) => ({
    ...source,
    bring(reply) {
      const called = contents(reply)
      const wouldShowCosts = definition.kind.trade === 'sells' && source.kind.trade !== 'sells'
      if (wouldShowCosts && !seesCosts()) called.lines.forEach(takeRetailPrice)
      return { ...called, lines: calledLines(definition, called.lines) }
    },
  }))
