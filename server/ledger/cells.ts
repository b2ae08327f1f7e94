import { defineSchema, sql } from '../core/database'
import { insert, type PostingHead } from './rows'
import type { Quantity } from './stock'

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

const sameCell = "goods = ? AND (? = '' OR storehouse = ?) AND color = ? AND size = ?"

/** The stock of a colour and size in one warehouse or, without a warehouse, in all of them. */
export function cellStock(goods: string, storehouse: string, color: string, size: string): number {
  const sum = sql(`SELECT coalesce(sum(number), 0) AS number FROM cell WHERE ${sameCell}`)
  return (sum.get(goods, storehouse, storehouse, color, size) as { number: number }).number
}

type Cell = Pick<CellMove, 'color' | 'size'>
const attributesIn = (cells: unknown[]) => (cells as Cell[]).flatMap(({ color, size }) => [color, size])

/** The ids of all colours and sizes in which a goods has ever been moved, by audited bills or the opening. */
export const movedAttributes = (goods: string) =>
  attributesIn(sql('SELECT DISTINCT color, size FROM cell WHERE goods = ?').all(goods))

/** The ids of the colours and sizes whose stock is not zero in a warehouse or, without a warehouse, in any of them. */
export const stockedAttributes = (goods: string, storehouse: string) =>
  attributesIn(
    sql(
      `SELECT color, size FROM cell WHERE goods = ? AND ? IN ('', storehouse)
       GROUP BY storehouse, color, size HAVING sum(number) <> 0`,
    ).all(goods, storehouse),
  )

/** Returns a function for the stock of a colour and size less the reservations of all saved bills except this one. */
export function usableCells(bill: string) {
  const reserved = sql(`SELECT coalesce(sum(number), 0) AS number FROM cell_hold WHERE ${sameCell} AND bill <> ?`)
  return (goods: string, storehouse: string, color: string, size: string): number =>
    cellStock(goods, storehouse, color, size) -
    (reserved.get(goods, storehouse, storehouse, color, size, bill) as { number: number }).number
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
