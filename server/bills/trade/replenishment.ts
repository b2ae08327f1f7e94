import { billGroups, billTypes, executedBy } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { accMul, round } from '@rules/exact'
import { collection } from '../../core/collection'
import { moveIfLong } from '../../core/longWork'
import { fromUnits, toUnits } from '../../ledger/units'
import { queryByGoods } from '../../ledger/rows'
import { inPlaces, placesInSql, stockByGoods } from '../../ledger/stock'
import { basicUnitPrices, goods, type StoredGoods } from '../../records/goods'
import { goodsWithLimits, limitsIn, type GoodsWithLimits } from '../../records/stockLimits'
import { lastLineOfEach } from '../prices/lastLine'
import { proposedCost } from '../prices/pricePriorities'

/** Suggests which goods to buy or produce, from which supplier and at what price. All quantities are in basic units. */

interface Conditions {
  /** How much stock there should be: 1 the lower limit, 2 the upper limit, 3 anything above zero. */
  replenishmentType: 1 | 2 | 3
  isConsiderPending: boolean
  isConsiderPendingOrder: boolean
  purchasePriceStart: string
  purchasePriceEnd: string
  /** The warehouses whose stock is looked at together. Missing for the whole business. */
  places?: string[]
  /** The warehouses whose cost is proposed for goods that never were in the former. */
  allPlaces?: string[]
  /** Limits the goods to those that this supplier has delivered. */
  companyId: string
}

const { purchaseOrder, receipt, salesOrder, transfer, plan, finishedGoods } = billTypes
/** The kinds of bills whose incoming lines count as pending stock while they are saved. */
const incomingKinds = [
  billTypes.receipt,
  billTypes.purchaseExchange,
  billTypes.salesReturn,
  billTypes.salesExchange,
  billTypes.overflow,
  billTypes.otherIn,
  billTypes.disassembly,
  billTypes.materialReturn,
  billTypes.finishedGoods,
]

const ofGoods = `AND ${inPlaces()} GROUP BY goods`
const isOpen = `status = ${billStatus.audited} AND execution = ${execution.open}`
const openPieces = 'sum(max(0, number - executed))'
const openQuantity = (kind: number) =>
  `SELECT goods, ${openPieces} AS number FROM line WHERE kind = ${kind} AND ${isOpen} ${ofGoods}`

const executingKinds = billGroups.executed.map((kind) => `(${kind}, ${executedBy[kind]})`)

/** Quantities by goods, in ledger units. */
const queries = {
  reserved: `SELECT goods, sum(number) AS number FROM hold WHERE true ${ofGoods}`,
  bought: openQuantity(purchaseOrder),
  planned: openQuantity(plan),
  sold: openQuantity(salesOrder),
  /** What saved bills will bring in. */
  arriving: `SELECT goods, sum(number) AS number FROM line
    WHERE kind IN (${incomingKinds}) AND status = ${billStatus.saved} AND side = 'in' ${ofGoods}`,
  /** What saved transfers will bring in. Their lines name the warehouse that the goods leave. */
  transferred: `SELECT goods, sum(line.number) AS number FROM line JOIN bill ON bill.id = line.bill
    WHERE line.kind = ${transfer} AND line.status = ${billStatus.saved} AND ${inPlaces('bill.storehouse')}
    GROUP BY goods`,
  /**
   * The open quantity of orders that saved bills will execute. It is part of both the pending and the ordered quantity.
   * Several bills can bring more than their order has left.
   */
  countedTwice: `SELECT goods, sum(iif(side = 'out', -1, 1) * min(pending, open)) AS number FROM (
      SELECT pending.goods, pending.side, sum(pending.number) AS pending,
        max(0, ordered.number - ordered.executed) AS open
      FROM line AS pending INDEXED BY line_source CROSS JOIN line AS ordered ON ordered.id = pending.source
      WHERE pending.source > 0 AND pending.status = ${billStatus.saved}
        AND (ordered.kind, pending.kind) IN (VALUES ${executingKinds})
        AND ordered.status = ${billStatus.audited} AND ordered.execution = ${execution.open}
        AND ${inPlaces('pending.storehouse')} AND ${inPlaces('ordered.storehouse')}
      GROUP BY ordered.id)
    GROUP BY goods`,
}

/** Returns a function for the quantities of a goods in basic units, with the one that is missing. */
function quantityReader(conditions: Conditions) {
  const { places = '', replenishmentType, isConsiderPending, isConsiderPendingOrder } = conditions
  const stocked = stockByGoods(places)
  const figures = Object.fromEntries(
    Object.entries(queries).map(([name, query]) => [name, queryByGoods(query, { places: placesInSql(places) })]),
  ) as Record<keyof typeof queries, typeof stocked>

  return (record: GoodsWithLimits) => {
    const { id } = record
    const limits = limitsIn(record, places)
    const stock = stocked(id)
    const reserved = figures.reserved(id)
    const pending = figures.arriving(id) + figures.transferred(id) - reserved
    const ordered = figures.bought(id) + figures.planned(id) - figures.sold(id)
    const twice = isConsiderPending && isConsiderPendingOrder ? figures.countedTwice(id) : 0
    const expected = stock + (isConsiderPending ? pending : 0) + (isConsiderPendingOrder ? ordered : 0) - twice
    // For "above zero", goods that are sold out need one piece, and any remainder is enough.
    const target = { 1: limits.miniStock, 2: limits.highStock, 3: expected > 0 ? 0 : 1 }[replenishmentType]
    return {
      ...limits,
      opNumber: fromUnits(stock),
      userNumber: fromUnits(stock - reserved),
      pending: fromUnits(pending),
      purchaseOrder: fromUnits(figures.bought(id)),
      productionOrder: fromUnits(figures.planned(id)),
      salesOrder: fromUnits(figures.sold(id)),
      planNumber: fromUnits(ordered),
      missing: fromUnits(toUnits(target) - expected),
    }
  }
}

/** The known cost per basic unit. Without it, goods from the opening stock would be bought for nothing. */
function costOf(goodsId: string, { places, allPlaces }: Conditions): number {
  const record = goods.get(goodsId) as StoredGoods
  return proposedCost({ goods: record, unit: record.goodsManyNorms[0], places, allPlaces })
}

/**
 * The suggestions for those of the goods of which there is not enough. Goods that have been produced but never bought
 * are suggested for production.
 */
export function suggest(goodsIds: string[], conditions: Conditions) {
  const quantitiesOf = quantityReader(conditions)
  const { companyId: partner, purchasePriceStart: from, purchasePriceEnd: to } = conditions
  const bought = lastLineOfEach({ kind: receipt, partner })
  const boughtWithPrice = lastLineOfEach({ kind: receipt, partner, priced: true, from, to })
  const produced = lastLineOfEach({ kind: finishedGoods })
  const presetPrices = basicUnitPrices(goodsIds, 'presetBidPrice')
  return goodsWithLimits(goodsIds).flatMap((record) => {
    moveIfLong()
    const { missing, ...figures } = quantitiesOf(record)
    const last = bought.get(record.id)
    if (missing <= 0 || (partner && !last)) return []
    const isProduced = !last && produced.has(record.id)
    const lastPriced = boughtWithPrice.get(record.id)
    const priceWithoutPurchase = () => presetPrices.get(record.id) || costOf(record.id, conditions)
    return {
      ...figures,
      goodsId: record.id,
      companyId: (lastPriced ?? last)?.partner ?? '',
      purchasePrice: lastPriced ? round(lastPriced.net / lastPriced.number, 8) : priceWithoutPurchase(),
      suggestPurchaseNumber: isProduced ? 0 : missing,
      suggestPlanProductionNumber: isProduced ? missing : 0,
      purchaseNumber: 0,
    }
  })
}

/** What was suggested for a warehouse or, without one, for all that the user may use together. */
export type Suggestion = ReturnType<typeof suggest>[number] & { storehouseId: string }

/** The suggestions of each user's last analysis. */
export const suggestions = collection<Suggestion & { userId: string }>('suggestion', ['userId,companyId,goodsId'])

/** The price, per unit of the line, with which a line was suggested to the user; 0 if it was not. */
export function suggestedPrice({ suggestionId, goodsId, unitScale }: BillLine, userId: string): number {
  const suggestion = suggestions.get(suggestionId ?? '')
  const isOwn = suggestion?.userId === userId && suggestion.goodsId === goodsId
  return isOwn ? accMul(suggestion.purchasePrice, unitScale) : 0
}
