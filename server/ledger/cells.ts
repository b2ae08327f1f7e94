import { defineSchema, sql } from '../core/database'
import { insert, type PostingHead } from './rows'
import { reservedBy, usableOf, type Quantity, type Reserved } from './stock'

/** The stock of goods by colour and size. A cell is one combination of the two. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS cell (
    id INTEGER PRIMARY KEY, posting INTEGER NOT NULL, kind INTEGER NOT NULL,
    bill INTEGER NOT NULL, line INTEGER NOT NULL, date TEXT NOT NULL,
    goods TEXT NOT NULL, storehouse TEXT NOT NULL, color TEXT NOT NULL, size TEXT NOT NULL, number INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS cell_posting ON cell (posting);
  CREATE INDEX IF NOT EXISTS cell_goods ON cell (goods, storehouse, color, size, number);
  CREATE TABLE IF NOT EXISTS cell_hold (
    bill TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, color TEXT NOT NULL, size TEXT NOT NULL,
    number INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS cell_hold_bill ON cell_hold (bill);
  CREATE INDEX IF NOT EXISTS cell_hold_goods ON cell_hold (goods, storehouse, color, size)`)

export interface CellMove extends Quantity {
  line: string
  color: string
  size: string
}

export function moveCells({ posting, kind, bill, date }: PostingHead, cells: CellMove[]): void {
  for (const { line, goods, storehouse, color, size, number } of cells)
    insert('cell', { posting, kind, bill: Number(bill), line, date, goods, storehouse, color, size, number })
}

export const cellsOf = (posting: number) =>
  sql('SELECT CAST(line AS TEXT) AS line, goods, storehouse, color, size, number FROM cell WHERE posting = ?').all(
    posting,
  ) as CellMove[]

/**
 * The condition for one warehouse or, without a warehouse, for all of them. With both cases in one condition, SQLite
 * would read all cells of the goods instead of using the whole index.
 */
const ofGoodsIn = (storehouse: string) => `goods = ?1 AND ${storehouse ? 'storehouse = ?2' : "?2 = ''"}`
const sameCell = (storehouse: string) => `${ofGoodsIn(storehouse)} AND color = ?3 AND size = ?4`

/** The stock of a colour and size in one warehouse or, without a warehouse, in all of them. */
export function cellStock(goods: string, storehouse: string, color: string, size: string): number {
  const sum = sql(`SELECT coalesce(sum(number), 0) AS number FROM cell WHERE ${sameCell(storehouse)}`)
  return (sum.get(goods, storehouse, color, size) as { number: number }).number
}

export type CellStock = Pick<CellMove, 'color' | 'size' | 'number'>

/**
 * The stock of all colours and sizes of a goods that is not zero, in one warehouse or, without a warehouse, in each of
 * them.
 */
export const stockedCells = (goods: string, storehouse: string) =>
  sql(
    `SELECT color, size, sum(number) AS number FROM cell WHERE ${ofGoodsIn(storehouse)}
     GROUP BY storehouse, color, size HAVING sum(number) <> 0`,
  ).all(goods, storehouse) as CellStock[]

/** The stock of all colours and sizes in a warehouse. */
export const cellsInWarehouse = (storehouse: string) =>
  sql(
    `SELECT goods, color, size, sum(number) AS number FROM cell WHERE storehouse = ?
     GROUP BY goods, color, size HAVING sum(number) <> 0`,
  ).all(storehouse) as (CellStock & Pick<CellMove, 'goods'>)[]

/** What this bill can take of each colour and size of a goods, in one warehouse or, without a warehouse, in all of them. */
export function usableCellsOf(goods: string, storehouse: string, bill: string): CellStock[] {
  const figures = sql(
    `SELECT color, size, sum(stock) AS stock, sum(own) AS own, sum(others) AS others FROM (
       SELECT color, size, number AS stock, 0 AS own, 0 AS others FROM cell WHERE ${ofGoodsIn(storehouse)}
       UNION ALL
       SELECT color, size, 0, iif(bill = ?3, number, 0), iif(bill <> ?3, number, 0) FROM cell_hold
       WHERE ${ofGoodsIn(storehouse)}
     ) GROUP BY color, size`,
  )
  const rows = figures.all(goods, storehouse, bill) as (CellStock & Reserved & { stock: number })[]
  return rows.map(({ color, size, stock, ...reserved }) => ({ color, size, number: usableOf(stock, reserved) }))
}

/** The ids of all colours and sizes in which a goods has ever been moved, by audited bills or the opening. */
export const movedAttributes = (goods: string) =>
  (sql('SELECT DISTINCT color, size FROM cell WHERE goods = ?').all(goods) as CellStock[]).flatMap(
    ({ color, size }) => [color, size],
  )

/** Returns a function for the stock of a colour and size that this bill can take. */
export const usableCells =
  (bill: string) =>
  (goods: string, storehouse: string, color: string, size: string): number => {
    const reserved = sql(`SELECT ${reservedBy('?5')} FROM cell_hold WHERE ${sameCell(storehouse)}`)
    const cell = [goods, storehouse, color, size] as const
    return usableOf(cellStock(...cell), reserved.get(...cell, bill) as Reserved)
  }

export function releaseCells(bill: string): void {
  sql('DELETE FROM cell_hold WHERE bill = ?').run(bill)
}

/** Reserves the outgoing cells of a saved bill, and releases its former reservation. */
export function reserveCells(bill: string, cells: CellMove[]): void {
  releaseCells(bill)
  const add = sql('INSERT INTO cell_hold (bill, goods, storehouse, color, size, number) VALUES (?, ?, ?, ?, ?, ?)')
  for (const { goods, storehouse, color, size, number } of cells) {
    if (number < 0) add.run(bill, goods, storehouse, color, size, -number)
  }
}
