import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus, preAudited, type Side } from '@rules/bill/types'
import { sql } from '../core/database'
import { goodsName } from './checks'
import type { Finding } from './counting'
import type { CostedLine, StockBill } from './stockBills'
import { lineRowsOf, type StoredBill } from './store'

/**
 * What the user should know before the differences of a stock count are fixed: that the counted and the book quantity
 * may not describe the same moment or the same shelves.
 */

export interface CountedLine extends CostedLine {
  /** The book stock of the goods when the quantity was entered, in basic units. Older versions did not note it. */
  bookStock?: number
}

type Count = StoredBill<StockBill<CountedLine>>

const { count, loss, overflow, transfer } = billTypes

/** Lists names, of very many only the first ones and how many there are. */
function listed(names: string[], things: string): string {
  const [all, most] = [[...new Set(names)], 10]
  return all.slice(0, most).join('、') + (all.length > most ? `等${all.length}${things}` : '')
}
const named = (ids: string[]) => listed(ids.map(goodsName), '种商品')

/**
 * The goods that another count has covered since this one was entered, with its number. Two people may have counted
 * them on different shelves, but each count stands for the whole stock of its goods.
 */
function countedByOthers({ id, hmxStorehouseId, createOrderDate, lines }: Count): Map<string, string> {
  const own = new Set(lines.map(({ goodsId }) => goodsId))
  // Not limited by their dates: the other one may have been begun on an earlier day.
  const counts = sql(
    `SELECT bill.id, number FROM bill JOIN bill_head ON bill_head.id = bill.id
     WHERE kind = ${count} AND storehouse = ? AND bill.id <> ? AND (status = ${preAudited}
       OR status = ${billStatus.audited} AND json_extract(doc, '$.auditTime') >= ?)`,
  )
  const found = counts.all(hmxStorehouseId, id, createOrderDate) as { id: number; number: string }[]
  const others = found.flatMap((other) =>
    lineRowsOf(String(other.id)).flatMap(({ goods }) => (own.has(goods) ? [[goods, other.number] as const] : [])),
  )
  return new Map(others)
}

/**
 * The numbers of the saved bills that will bring or take goods of a warehouse, by side and goods. The differences of
 * other counts are none of them. The lines of a transfer name only the warehouse that the goods leave.
 */
function waitingMoves(storehouse: string): Map<string, string> {
  const rows = sql(
    `SELECT iif(line.storehouse = ?1, side, 'in') || goods AS move, bill.number
     FROM bill INDEXED BY bill_list CROSS JOIN line
       ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
     WHERE bill.kind IN (${Object.keys(billKinds)}) AND bill.status = ${billStatus.saved}
       AND NOT (bill.kind IN (${loss}, ${overflow}) AND bill.category <> '')
       AND side <> 'none' AND (line.storehouse = ?1 OR bill.kind = ${transfer} AND bill.storehouse = ?1)`,
  ).all(storehouse) as { move: string; number: string }[]
  return new Map(rows.map(({ move, number }) => [move, number]))
}

export function doubtsAbout(bill: Count, findings: Record<string, Finding>): string[] {
  const doubts: string[] = []
  const counted = countedByOthers(bill)
  if (counted.size)
    doubts.push(
      `${named([...counted.keys()])}在${listed([...counted.values()], '张单据')}中也盘点过。数量不会相加，以最后预审核的盘点单为准；分处存放的同一商品，请合并到一张单据。`,
    )

  // Also without a difference: as many pieces may have been sold since as were missing.
  const moved = bill.lines
    .filter(({ goodsId, bookStock }) => bookStock !== undefined && bookStock !== findings[goodsId].book)
    .flatMap(({ goodsId }) => (counted.has(goodsId) ? [] : goodsId))
  if (moved.length) doubts.push(`${named(moved)}在盘点期间有出入库。如果盘点数量不含这些变动，请先改为现在的数量。`)

  const differing = Object.keys(findings).filter(
    (id) => !counted.has(id) && (findings[id].missing.number || findings[id].surplus.number),
  )
  const waiting = waitingMoves(bill.hmxStorehouseId)
  const sideOf = (id: string): Side => (findings[id].missing.number ? 'out' : 'in')
  const awaited = differing.filter((id) => waiting.has(sideOf(id) + id))
  const numbers = awaited.map((id) => waiting.get(sideOf(id) + id)!)
  if (awaited.length)
    doubts.push(
      `${named(awaited)}的差异可能来自未审核的${listed(numbers, '张单据')}。如果货物已经出入库，请先审核该单据，否则数量会重复增减。`,
    )
  return doubts
}
