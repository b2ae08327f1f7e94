import { seesCosts } from '@/common/utils/permissions'
import { inDocuments, type Source } from '@/features/bill/callIn'
import { figure, records, text, type Wire } from '@/features/bill/wire'
import { changeLine, freshLine } from '@/features/lines/lines'
import { readLine } from '@/features/lines/wire'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import type { TradeDefinition } from './definition'
import { readTrade } from './wire'
import { tradeWires } from './wires'

/** The bills that can be called into one that buys or sells. */

/** What a sale has still to deliver, or a purchase to receive, means nothing to a bill of the other side. */
type Open = 'notDeliverNumber' | 'notArrivalNumber'
export const whatIsOpen = (open: Open) => (line: BillLine) => ({ number: figure(line.kept?.[open] ?? line.number) })
export const whatIsOpenOrAll = (open: Open) => (line: BillLine) => ({
  number: figure(line.kept?.[open]) || line.number,
})

const pickers: Record<number, Source<TradeBill>['picker']> = {
  [billTypes.purchaseOrder]: inDocuments(2, 0),
  [billTypes.receipt]: inDocuments(2, 1),
  [billTypes.salesOrder]: inDocuments(1, 0),
  [billTypes.delivery]: inDocuments(1, 1),
  [billTypes.transfer]: inDocuments(3, 0),
}

interface Read {
  orderNumber: string
  head: Partial<TradeBill>
  lines: BillLine[]
}

function readTradeSource(type: number, reply: Wire): Read {
  const { orderNumber, lines, hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName } = readTrade(
    type,
    reply,
  )
  return { orderNumber, lines, head: { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName } }
}

/** A transfer has no partner; its goods are taken where they left. */
function readTransfer(reply: Wire): Read {
  const hmxStorehouseId = text(reply.hmxCStorehouseId)
  const asSold = (line: Wire) => ({ ...line, salePrice: line.allotPrice, baseUnit: line.basicUnit, hmxStorehouseId })
  return {
    orderNumber: text(reply.orderNumber),
    head: { hmxStorehouseId, sysUserId: text(reply.sysUserId), sysUserName: text(reply.sysUserId_dictText) },
    lines: records(reply.allotOrderInfoList).map((line) => readLine(asSold(line), 'out')),
  }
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
  (definition.callIn?.types ?? []).map((type) => ({
    kind: billKinds[type],
    picker: pickers[type],
    read: type === billTypes.transfer ? 'getById' : tradeWires[type].read,
    bring(reply) {
      const read = type === billTypes.transfer ? readTransfer(reply) : readTradeSource(type, reply)
      const showsCosts = definition.kind.trade === 'sells' && billKinds[type].trade !== 'sells'
      if (showsCosts && !seesCosts()) read.lines.forEach(takeRetailPrice)
      return { ...read, lines: calledLines(definition, read.lines) }
    },
  }))
