import { billGroups, billTypes, executedBy } from '@rules/bill/numbers'
import { billStatus, execution } from '@rules/bill/types'
import { round } from '@rules/exact'
import { sql } from '../core/database'
import { fromUnits, toUnits } from '../ledger/units'
import { queryNumber } from '../ledger/rows'
import { stockOf } from '../ledger/stock'
import type { StoredGoods } from '../records/goods'
import { limitsOf } from '../records/stockLimits'
import { findLastLine } from './lastLine'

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

/** The quantities that saved bills will bring in, and the open ones of orders and plans. In ledger units. */
function expectedQuantities(goods: string, storehouse: string) {
  const open = (kind: number) =>
    `total(max(0, number - executed)) FILTER (WHERE kind = ${kind} AND status = ${billStatus.audited} AND execution = ${execution.open})`
  const sums = sql(
    `SELECT ${open(purchaseOrder)} AS bought, ${open(plan)} AS planned, ${open(salesOrder)} AS sold,
       total(number) FILTER (WHERE status = ${billStatus.saved} AND side = 'in' AND kind IN (${incomingKinds})) AS arriving
     FROM line WHERE goods = ? AND ? IN ('', storehouse)`,
  )
  return sums.get(goods, storehouse) as Record<'bought' | 'planned' | 'sold' | 'arriving', number>
}

const executingKinds = billGroups.executed.map((kind) => `(${kind}, ${executedBy[kind]})`)

/**
 * The open quantity of orders that saved bills will execute. It is part of both the pending and the ordered quantity.
 */
const countedTwice = (goods: string, storehouse: string) =>
  queryNumber(
    `SELECT sum(iif(pending.side = 'out', -1, 1) * min(pending.number, max(0, ordered.number - ordered.executed)))
     FROM line AS pending INDEXED BY line_goods CROSS JOIN line AS ordered ON ordered.id = pending.source
     WHERE pending.goods = ? AND pending.status = ${billStatus.saved}
       AND (ordered.kind, pending.kind) IN (VALUES ${executingKinds})
       AND ordered.status = ${billStatus.audited} AND ordered.execution = ${execution.open}
       AND ? IN ('', pending.storehouse) AND ? IN ('', ordered.storehouse)`,
    goods,
    storehouse,
    storehouse,
  )

/** The quantity that saved transfers will bring in. Their lines name the warehouse that the goods leave. */
const transferredTo = (goods: string, storehouse: string) =>
  queryNumber(
    `SELECT sum(line.number) FROM line INDEXED BY line_goods JOIN bill ON bill.id = line.bill
     WHERE line.goods = ? AND line.kind = ${transfer} AND line.status = ${billStatus.saved} AND ? IN ('', bill.storehouse)`,
    goods,
    storehouse,
  )

function quantitiesOf(record: StoredGoods, conditions: Conditions) {
  const { storehouseId, replenishmentType, isConsiderPending, isConsiderPendingOrder } = conditions
  const limits = limitsOf(record, storehouseId)
  const { number, useNumber } = stockOf(record.id, storehouseId)
  const { bought, planned, sold, arriving } = expectedQuantities(record.id, storehouseId)
  const pending = arriving + transferredTo(record.id, storehouseId) - (toUnits(number) - toUnits(useNumber))
  const ordered = bought + planned - sold
  const twice = isConsiderPending && isConsiderPendingOrder ? countedTwice(record.id, storehouseId) : 0
  const expected = toUnits(number) + (isConsiderPending ? pending : 0) + (isConsiderPendingOrder ? ordered : 0) - twice
  // For "above zero", goods that are sold out need one piece, and any remainder is enough.
  const target = { 1: limits.miniStock, 2: limits.highStock, 3: expected > 0 ? 0 : 1 }[replenishmentType]
  return {
    ...limits,
    opNumber: number,
    userNumber: useNumber,
    pending: fromUnits(pending),
    purchaseOrder: fromUnits(bought),
    productionOrder: fromUnits(planned),
    salesOrder: fromUnits(sold),
    planNumber: fromUnits(ordered),
    missing: fromUnits(toUnits(target) - expected),
  }
}

/**
 * The suggestion for a goods, or undefined if there is enough. Goods that have been produced but never bought are
 * suggested for production.
 */
export function suggest(record: StoredGoods, conditions: Conditions) {
  const { missing, ...quantities } = quantitiesOf(record, conditions)
  if (missing <= 0) return undefined
  const purchases = { goods: record.id, kind: receipt, partner: conditions.companyId }
  const last = findLastLine(purchases)
  if (conditions.companyId && !last) return undefined
  const lastProduced = !last && findLastLine({ goods: record.id, kind: finishedGoods })
  const lastPriced = findLastLine({
    ...purchases,
    priced: true,
    from: conditions.purchasePriceStart,
    to: conditions.purchasePriceEnd,
  })
  return {
    ...quantities,
    goodsId: record.id,
    storehouseId: conditions.storehouseId,
    companyId: (lastPriced ?? last)?.partner ?? '',
    purchasePrice: lastPriced
      ? round(lastPriced.net / lastPriced.number, 8)
      : Number(record.goodsManyNorms[0].presetBidPrice) || 0,
    suggestPurchaseNumber: lastProduced ? 0 : missing,
    suggestPlanProductionNumber: lastProduced ? missing : 0,
    purchaseNumber: 0,
  }
}

export type Suggestion = NonNullable<ReturnType<typeof suggest>>
