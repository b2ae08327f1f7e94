import { Refusal } from '../core/api'
import { layOut, sql } from '../core/database'
import { largestFigure } from '../core/input'
import type { Lying } from './costing'
import { fromUnits, toUnits } from './figures'
import { figure, insert } from './rows'

/** What lies in each warehouse, what it cost, and what saved bills are about to take of it. */

layOut(`
  CREATE TABLE IF NOT EXISTS stock (
    goods TEXT NOT NULL, storehouse TEXT NOT NULL,
    number INTEGER NOT NULL, value INTEGER NOT NULL, cost REAL NOT NULL,
    PRIMARY KEY (goods, storehouse)
  ) WITHOUT ROWID;
  CREATE TABLE IF NOT EXISTS hold (
    bill TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL, number INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS hold_goods ON hold (goods, storehouse, number);
  CREATE INDEX IF NOT EXISTS hold_bill ON hold (bill)`)

/** Basic units that come into a warehouse or, below 0, leave it. */
export interface Quantity {
  goods: string
  storehouse: string
  number: number
}

export function lyingByWarehouse(goods: string): Map<string, Lying> {
  const rows = sql('SELECT storehouse, number, value, cost FROM stock WHERE goods = ?').all(goods)
  return new Map((rows as (Lying & { storehouse: string })[]).map(({ storehouse, ...lying }) => [storehouse, lying]))
}

export const lyingInWarehouse = (storehouse: string) =>
  sql('SELECT goods, storehouse, number FROM stock WHERE storehouse = ?').all(storehouse) as Quantity[]

export function keepStock(goods: string, storehouse: string, { number, value, cost }: Lying): void {
  const write = sql('INSERT OR REPLACE INTO stock (goods, storehouse, number, value, cost) VALUES (?, ?, ?, ?, ?)')
  write.run(goods, storehouse, number, value, cost)
}

/**
 * The database adds up whole numbers of 19 digits. Thousands of bills with figures of the largest size stay below that,
 * but a large quantity at a high cost would not.
 */
export function refuseHuge(goods: string, { number, value }: Pick<Lying, 'number' | 'value'>): void {
  if (Math.max(Math.abs(number), Math.abs(value)) <= toUnits(largestFigure)) return
  const { name } = sql("SELECT doc ->> '$.goodsName' AS name FROM goods WHERE id = ?").get(goods) as { name: string }
  throw new Refusal(`${name}的库存数量或成本金额将超过${largestFigure}，请检查数量和单价`)
}

export const inStock = (goods: string, storehouse: string) =>
  figure('SELECT number FROM stock WHERE goods = ? AND storehouse = ?', goods, storehouse)

/** The cost of one basic unit, as it would leave the warehouse now. */
export const costOf = (goods: string, storehouse: string) =>
  figure('SELECT cost FROM stock WHERE goods = ? AND storehouse = ?', goods, storehouse)

/** What is left when every saved bill but one has taken what it is about to take. */
export const usableStock = (bill: string) => (goods: string, storehouse: string) =>
  inStock(goods, storehouse) -
  figure('SELECT sum(number) FROM hold WHERE goods = ? AND storehouse = ? AND bill <> ?', goods, storehouse, bill)

export function releaseStock(bill: string): void {
  sql('DELETE FROM hold WHERE bill = ?').run(bill)
}

export function holdStock(bill: string, moves: Quantity[]): void {
  releaseStock(bill)
  for (const { goods, storehouse, number } of moves) {
    if (number < 0) insert('hold', { bill, goods, storehouse, number: -number })
  }
}

interface StockFigures {
  number: number
  /** What is there less what saved bills are about to take. */
  useNumber: number
  costPrice: number
}

/** The stock of one goods, in one warehouse, in several, or in all together. */
export function stockOf(goods: string, storehouses: string | string[] = ''): StockFigures {
  const place = "goods = :goods AND (:named = '' OR storehouse IN (SELECT value FROM json_each(nullif(:named, ''))))"
  const named = storehouses && JSON.stringify([storehouses].flat())
  const row = sql(
    `SELECT coalesce(sum(number), 0) AS number, coalesce(sum(value), 0) AS value, coalesce(max(cost), 0) AS cost,
       (SELECT coalesce(sum(number), 0) FROM hold WHERE ${place}) AS held
     FROM stock WHERE ${place}`,
  ).get({ goods, named }) as Lying & { held: number }
  return {
    number: fromUnits(row.number),
    useNumber: fromUnits(row.number - row.held),
    costPrice: row.number > 0 ? row.value / row.number : row.cost,
  }
}

/** Whether goods have ever come into the warehouse. */
export const wasUsed = (storehouse: string): boolean =>
  Boolean(figure('SELECT 1 FROM stock WHERE storehouse = ?', storehouse))
