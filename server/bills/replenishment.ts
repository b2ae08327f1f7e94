import { billGroups, billTypes, executedBy } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { round } from '@rules/exact'
import { sql } from '../core/database'
import { moveIfLong } from '../core/longWork'
import { fromUnits, toUnits } from '../ledger/units'
import type { StoredGoods } from '../records/goods'
import { limitsOf } from '../records/stockLimits'
import { lastLineOfEach } from './lastLine'

/** Suggests which goods to buy or produce, from which supplier and at what price. All quantities are in basic units. */

interface Conditions {
  /** How much stock there should be: 1 the lower limit, 2 the upper limit, 3 anything above zero. */
  replenishmentType: 1 | 2 | 3
  isConsiderPending: boolean
  isConsiderPendingOrder: boolean
  purchasePriceStart: string
  purchasePriceEnd: string
  /** Empty for all warehouses together. */
  storehouseId: string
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

type FigureOf = (goods: string) => number

/**
 * Returns a function for a quantity of any goods, in ledger units. The query has the columns `goods` and `number`, and
 * `:storehouse` is empty for all warehouses. One query for all goods is many times faster than one for each.
 */
function quantities(query: string, storehouse: string): FigureOf {
  const { numbers } = sql(`SELECT json_group_object(goods, number) AS numbers FROM (${query})`).get({ storehouse }) as {
    numbers: string
  }
  const numberOf = new Map(Object.entries(JSON.parse(numbers) as Record<string, number>))
  return (goods) => numberOf.get(goods) ?? 0
}

const inStorehouse = "AND :storehouse IN ('', storehouse) GROUP BY goods"
const isOpen = `status = ${billStatus.audited} AND execution = ${execution.open}`
const openQuantity = (kind: number) =>
  `SELECT goods, sum(max(0, number - executed)) AS number FROM line WHERE kind = ${kind} AND ${isOpen} ${inStorehouse}`

const executingKinds = billGroups.executed.map((kind) => `(${kind}, ${executedBy[kind]})`)

const queries = {
  stocked: `SELECT goods, sum(number) AS number FROM stock WHERE true ${inStorehouse}`,
  reserved: `SELECT goods, sum(number) AS number FROM hold WHERE true ${inStorehouse}`,
  bought: openQuantity(purchaseOrder),
  planned: openQuantity(plan),
  sold: openQuantity(salesOrder),
  /** What saved bills will bring in. */
  arriving: `SELECT goods, sum(number) AS number FROM line
    WHERE kind IN (${incomingKinds}) AND status = ${billStatus.saved} AND side = 'in' ${inStorehouse}`,
  /** What saved transfers will bring in. Their lines name the warehouse that the goods leave. */
  transferred: `SELECT goods, sum(line.number) AS number FROM line JOIN bill ON bill.id = line.bill
    WHERE line.kind = ${transfer} AND line.status = ${billStatus.saved} AND :storehouse IN ('', bill.storehouse)
    GROUP BY goods`,
  /**
   * The open quantity of orders that saved bills will execute. It is part of both the pending and the ordered quantity.
   */
  countedTwice: `SELECT pending.goods,
      sum(iif(pending.side = 'out', -1, 1) * min(pending.number, max(0, ordered.number - ordered.executed))) AS number
    FROM line AS pending INDEXED BY line_source CROSS JOIN line AS ordered ON ordered.id = pending.source
    WHERE pending.source > 0 AND pending.status = ${billStatus.saved}
      AND (ordered.kind, pending.kind) IN (VALUES ${executingKinds})
      AND ordered.status = ${billStatus.audited} AND ordered.execution = ${execution.open}
      AND :storehouse IN ('', pending.storehouse) AND :storehouse IN ('', ordered.storehouse)
    GROUP BY pending.goods`,
}

/** Returns a function for the quantities of a goods in basic units, with the one that is missing. */
function quantityReader(conditions: Conditions) {
  const { storehouseId, replenishmentType, isConsiderPending, isConsiderPendingOrder } = conditions
  const figures = Object.fromEntries(
    Object.entries(queries).map(([name, query]) => [name, quantities(query, storehouseId)]),
  ) as Record<keyof typeof queries, FigureOf>

  return (record: StoredGoods) => {
    const { id } = record
    const limits = limitsOf(record, storehouseId)
    const stock = figures.stocked(id)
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

/** Goods with the few fields that are needed, since reading thousands of whole records would be slow. */
function goodsWithLimits(ids: string[]): StoredGoods[] {
  const { records } = sql(
    `SELECT json_group_array(json_object(
       'id', CAST(id AS TEXT), 'goodsWarnings', doc -> '$.goodsWarnings',
       'stockWarningStatus', doc -> '$.stockWarningStatus', 'multiStockWarningStatus', doc -> '$.multiStockWarningStatus',
       'goodsManyNorms', json_array(json_object('presetBidPrice', doc -> '$.goodsManyNorms[0].presetBidPrice'))
     )) AS records
     FROM (SELECT id, doc FROM goods WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id)`,
  ).get(JSON.stringify(ids)) as { records: string }
  return JSON.parse(records)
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
  return goodsWithLimits(goodsIds).flatMap((record) => {
    moveIfLong()
    const { missing, ...figures } = quantitiesOf(record)
    const last = bought.get(record.id)
    if (missing <= 0 || (partner && !last)) return []
    const isProduced = !last && produced.has(record.id)
    const lastPriced = boughtWithPrice.get(record.id)
    return {
      ...figures,
      goodsId: record.id,
      storehouseId: conditions.storehouseId,
      companyId: (lastPriced ?? last)?.partner ?? '',
      purchasePrice: lastPriced
        ? round(lastPriced.net / lastPriced.number, 8)
        : Number(record.goodsManyNorms[0].presetBidPrice) || 0,
      suggestPurchaseNumber: isProduced ? 0 : missing,
      suggestPlanProductionNumber: isProduced ? missing : 0,
      purchaseNumber: 0,
    }
  })
}

export type Suggestion = ReturnType<typeof suggest>[number]
