import { seesCosts } from '@/common/utils/permissions'
import { getAppPriorityValue } from '@/common/utils/priceTracking'
import { getAccountBookId } from '@/common/utils/session'
import type { Source } from '@/features/bill/callIn'
import { inDocuments } from '@/features/bill/domains'
import { figure, withoutFields, records, text, type Wire } from '@/features/bill/wire'
import { asPrice, listPrice } from '@/features/goods/pickedLine'
import { changeLine, copyLine } from '@/features/lines/billLine'
import { readLine } from '@/features/lines/wire'
import { openQuantity } from '@rules/bill/amounts'
import { areOppositeTrades, billKinds, type BillKind } from '@rules/bill/kinds'
import { billTypes, executedBy } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { accAddMoreParam, accMul } from '@rules/exact'
import { priceOfUnit } from '@rules/goods/units'
import { bidOf, type CallInSource, type TradeDefinition } from './definition'
import { readTrade } from './wire'
import { tradeFormats } from './formats'

/** The kinds of bills whose lines can be called into purchase and sales bills (调单). */

/** The field with the open quantity: not yet delivered on sales bills, not yet received on purchase bills. */
type OpenField = 'notDeliverNumber' | 'notArrivalNumber'
/** Calls in the open quantity of a line, even if it is 0. */
export const openQuantityOnly = (field: OpenField) => (line: BillLine) => ({
  number: figure(line.passthrough?.[field] ?? line.number),
})
/** Calls in the open quantity of a line, or its full quantity if nothing is open. */
export const openOrFullQuantity = (field: OpenField) => (line: BillLine) => ({
  number: figure(line.passthrough?.[field]) || line.number,
})

const tradeSource = (type: number, picker: CallInSource['picker']): CallInSource => ({
  kind: billKinds[type],
  picker,
  read: tradeFormats[type].read,
  contents(reply) {
    const { orderNumber, lines, ...bill } = readTrade(type, reply)
    const { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName } = bill
    const head = { hmxCompanyId, hmxCompanyName, hmxStorehouseId, sysUserId, sysUserName }
    return { orderNumber, lines, head }
  },
})

export const purchaseOrders = tradeSource(billTypes.purchaseOrder, inDocuments('purchases', 0))
export const receipts = tradeSource(billTypes.receipt, inDocuments('purchases', 1))
export const salesOrders = tradeSource(billTypes.salesOrder, inDocuments('sales', 0))
export const deliveries = tradeSource(billTypes.delivery, inDocuments('sales', 1))

/** Transfers. They have no partner, and the warehouse is the one that the goods have left. */
export const transfers: CallInSource = {
  kind: billKinds[billTypes.transfer],
  picker: inDocuments('stock', 0),
  read: 'getById',
  contents(reply) {
    const hmxStorehouseId = text(reply.hmxCStorehouseId)
    // Other prices of the transfer are dropped, because they are not selling prices.
    const asSold = (line: Wire) => ({
      ...withoutFields(line, 'discountRate', 'discountUnitPrice', 'taxRate', 'taxUnitPrice', 'taxPrice', 'allPrice'),
      salePrice: line.allotPrice,
      baseUnit: line.basicUnit,
      hmxStorehouseId,
    })
    return {
      orderNumber: text(reply.orderNumber),
      head: { hmxStorehouseId, sysUserId: text(reply.sysUserId), sysUserName: text(reply.sysUserId_dictText) },
      lines: records(reply.allotOrderInfoList).map((line) => readLine(asSold(line), 'out')),
    }
  },
}

/** The other side of trade has agreed to none of the terms: gifts have to be paid again. */
const newTerms = { discountRate: 100, taxRate: 0, isGive: false }

/** Replaces a cost by the retail price, and drops the discount, the tax and the gifts of the supplier. */
export function takeRetailPrice(line: BillLine) {
  const unit = line.goodsManyNorms.find(({ id }) => id === line.unit_id)
  changeLine(line, { ...newTerms, salePrice: unit ? priceOfUnit(line.goodsManyNorms, unit) : 0 })
}

/** Replaces what was agreed with the other side of trade by the terms that goods have when they are picked. */
async function takeProposedTerms(line: BillLine, kind: BillKind, hmxStorehouseId = '', hmxCompanyId = '') {
  const { goodsId, goodsManyNorms, unit, unitScale } = line
  const tracked = await getAppPriorityValue({
    hmxAccountBookId: getAccountBookId(),
    hmxCompanyId,
    hmxGoodsId: goodsId,
    hmxStorehouseId,
    unit,
    unitScale,
    bid: bidOf(kind),
  })
  const row = goodsManyNorms.find(({ id }) => id === line.unit_id)
  const listed = row ? listPrice(goodsManyNorms, row, kind.trade === 'buys' ? 'presetBidPrice' : 'retailPrice') : 0
  const discountRate = Number(tracked?.discountRate ?? 100)
  changeLine(line, { ...newTerms, salePrice: tracked?.salePrice || listed, discountRate })
}

/** Converts the lines of a bill of this kind for the one that calls them in. */
export function asCalledIn(definition: TradeDefinition, { type }: BillKind, lines: BillLine[]): BillLine[] {
  const [{ side }] = definition.lists
  const isExecuted = executedBy[type] === definition.kind.type
  return lines.map((line) =>
    copyLine(line, false, {
      side,
      callDocumentId: line.id,
      calledRebate: isExecuted ? (line.passthrough?.rebateLeft as BillLine['calledRebate']) : undefined,
      dueDate: '',
      ...definition.callIn?.changedFields?.(line),
    }),
  )
}

/** The amount of the open quantities of these lines. */
export const openAmount = (lines: BillLine[]) =>
  accAddMoreParam(lines.map((line) => (line.isGive ? 0 : asPrice(accMul(line.taxUnitPrice, openQuantity(line))))))

export const sourcesOf = (definition: TradeDefinition): Source<TradeBill>[] =>
  (definition.callIn?.from ?? []).map(({ contents, ...source }) => {
    const isOpposite = areOppositeTrades(source.kind, definition.kind)
    return {
      ...source,
      bring(reply, { hmxCompanyId, hmxCompanyName }) {
        const { lines, head, ...called } = contents(reply)
        // The price of a transfer can be the cost.
        if (!source.kind.trade && !seesCosts()) lines.forEach(takeRetailPrice)
        const unfinished = executedBy[source.kind.type] === definition.kind.type ? lines.filter(openQuantity) : []
        return {
          ...called,
          // Else a customer would become a supplier.
          head: isOpposite ? { ...head, hmxCompanyId, hmxCompanyName } : head,
          lines: asCalledIn(definition, source.kind, unfinished.length ? unfinished : lines),
        }
      },
      ...(isOpposite && {
        reprice: ({ head, lines }, { hmxCompanyId }) =>
          Promise.all(
            lines.map((line) => takeProposedTerms(line, definition.kind, head.hmxStorehouseId, hmxCompanyId)),
          ),
      }),
    }
  })
