/*
 * Reads and writes the stock limits that each goods keeps as rows in its own record, one per
 * warehouse and one with an empty id for the total. Reading can take just the needed fields of
 * many goods, while writing goes through the goods collection and raises the revision.
 */
import { randomUUID } from 'node:crypto'
import { accAddMoreParam } from '@rules/exact'
import { limitsOf, newStockWarning, newTotalWarning, type Limited, type Limits } from '@rules/goods/stock'
import { sql } from '../core/database'
import type { Places } from '../ledger/stock'
import { goods, type StoredGoods } from './goods'
import { withNextRevision } from './masters'

export type GoodsWithLimits = Limited & Pick<StoredGoods, 'id'>

/** Goods with the fields that `limitsOf` needs. Reading thousands of whole records would be slow. */
export function goodsWithLimits(ids: string[]): GoodsWithLimits[] {
  // The ids travel as one JSON parameter, however many there are. The result is in order of id,
  // and unknown ids are left out.
  const { records } = sql(
    `SELECT json_group_array(json_object(
       'id', CAST(id AS TEXT), 'goodsWarnings', doc -> '$.goodsWarnings',
       'stockWarningStatus', doc -> '$.stockWarningStatus', 'multiStockWarningStatus', doc -> '$.multiStockWarningStatus'
     )) AS records
     FROM (SELECT id, doc FROM goods WHERE id IN (SELECT value FROM json_each(?)) ORDER BY id)`,
  ).get(JSON.stringify(ids)) as { records: string }
  return JSON.parse(records)
}

/** The limits for the total stock or, if warehouses are given, the sums of those in each. */
export function limitsIn(record: Limited, places: Places): Limits {
  // Takes a single place or a list: limits of 5-30 and 10-40 add up to 15-70.
  const each = [places].flat().map((storehouse) => limitsOf(record, storehouse))
  const [miniStock, highStock] = (['miniStock', 'highStock'] as const).map((name) =>
    accAddMoreParam(each.map((limits) => limits[name])),
  )
  return { miniStock, highStock }
}

export function setLimits(record: StoredGoods, storehouse: string, limits: Limits): void {
  // The row for the total is created first if the goods has no rows.
  const rows = record.goodsWarnings?.length ? record.goodsWarnings : [newTotalWarning()]
  const exists = rows.some(({ hmxStorehouseId }) => hmxStorehouseId === storehouse)
  const all = exists ? rows : [...rows, { ...newStockWarning('', storehouse), id: randomUUID() }]
  const changes = {
    goodsWarnings: all.map((row) => (row.hmxStorehouseId === storehouse ? { ...row, ...limits } : row)),
    stockWarningStatus: true,
    ...(storehouse && { multiStockWarningStatus: true }),
  }
  goods.change(record.id, withNextRevision(record, changes))
}
