import { Refusal } from '../core/api'
import { defineSchema, sql } from '../core/database'
import { largestFigure } from '../core/input'
import type { StockBalance } from './costing'
import { fromUnits, toUnits } from './units'
import { queryByGoods, queryNumber, insert } from './rows'

/** The stock of each warehouse: quantity, value, and the quantity that saved bills have reserved. */

defineSchema(`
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

/** A quantity in basic units. It is positive if the goods come into the warehouse, and negative if they leave it. */
export interface Quantity {
  goods: string
  storehouse: string
  number: number
}

export function balancesByWarehouse(goods: string): Map<string, StockBalance> {
  const rows = sql('SELECT storehouse, number, value, cost FROM stock WHERE goods = ?').all(goods)
  return new Map(
    (rows as (StockBalance & { storehouse: string })[]).map(({ storehouse, ...balance }) => [storehouse, balance]),
  )
}

export const quantitiesInWarehouse = (storehouse: string) =>
  sql('SELECT goods, storehouse, number FROM stock WHERE storehouse = ?').all(storehouse) as Quantity[]

export function writeBalance(goods: string, storehouse: string, { number, value, cost }: StockBalance): void {
  const write = sql('INSERT OR REPLACE INTO stock (goods, storehouse, number, value, cost) VALUES (?, ?, ?, ?, ?)')
  write.run(goods, storehouse, number, value, cost)
}

/**
 * Refuses stock whose value could overflow. SQLite sums whole numbers of up to 19 digits, which a large quantity at a
 * high cost would exceed.
 */
export function refuseTooLarge(goods: string, { number, value }: Pick<StockBalance, 'number' | 'value'>): void {
  if (Math.max(Math.abs(number), Math.abs(value)) <= toUnits(largestFigure)) return
  const { name } = sql("SELECT doc ->> '$.goodsName' AS name FROM goods WHERE id = ?").get(goods) as { name: string }
  throw new Refusal(`${name}的库存数量或成本金额将超过${largestFigure}，请检查数量和单价`)
}

export const quantityInStock = (goods: string, storehouse: string) =>
  queryNumber('SELECT number FROM stock WHERE goods = ? AND storehouse = ?', goods, storehouse)

/** One warehouse or several. The empty text stands for all together. */
export type Places = string | string[]

/** SQL condition for the rows of some warehouses, which are given to the parameter `places` by `placesInSql`. */
export const inPlaces = (column = 'storehouse') =>
  `(:places = '' OR ${column} IN (SELECT value FROM json_each(nullif(:places, ''))))`
export const placesInSql = (places: Places) => places && JSON.stringify([places].flat())

/** Returns a function for the stock of any goods in these warehouses. */
export const stockByGoods = (places: Places) =>
  queryByGoods(`SELECT goods, sum(number) AS number FROM stock WHERE ${inPlaces()} GROUP BY goods`, {
    places: placesInSql(places),
  })

/** The current cost of one basic unit in a warehouse. */
export const costOf = (goods: string, storehouse: string) =>
  queryNumber('SELECT cost FROM stock WHERE goods = ? AND storehouse = ?', goods, storehouse)

export interface Reserved {
  own: number
  others: number
}

/** SQL columns for what a bill has reserved itself, and what others have. `bill` is the parameter with its id. */
export const reservedBy = (bill: string) =>
  `coalesce(sum(number) FILTER (WHERE bill = ${bill}), 0) AS own,
   coalesce(sum(number) FILTER (WHERE bill <> ${bill}), 0) AS others`

/**
 * The stock less the reservations of all other bills. A bill keeps what it has reserved itself, though others can have
 * reserved the same: a piece that was sold, returned and sold again, after all these bills were un-audited.
 */
export const usableOf = (stock: number, { own, others }: Reserved): number =>
  own ? Math.max(stock - others, Math.min(own, stock)) : stock - others

/** Returns a function for the stock that this bill can take. */
export const usableStock = (bill: string) => (goods: string, storehouse: string) => {
  const reserved = sql(`SELECT ${reservedBy('?3')} FROM hold WHERE goods = ?1 AND storehouse = ?2`)
  return usableOf(quantityInStock(goods, storehouse), reserved.get(goods, storehouse, bill) as Reserved)
}

/** The other bills that have reserved a goods in a warehouse. */
export const holdersOf = (goods: string, storehouse: string, bill: string) =>
  sql('SELECT DISTINCT bill FROM hold WHERE goods = ? AND storehouse = ? AND bill <> ? ORDER BY bill')
    .all(goods, storehouse, bill)
    .map((row) => (row as { bill: string }).bill)

export function releaseStock(bill: string): void {
  sql('DELETE FROM hold WHERE bill = ?').run(bill)
}

/** Reserves the outgoing goods of a saved bill, and releases its former reservation. */
export function reserveStock(bill: string, moves: Quantity[]): void {
  releaseStock(bill)
  for (const { goods, storehouse, number } of moves) {
    if (number < 0) insert('hold', { bill, goods, storehouse, number: -number })
  }
}

interface StockFigures {
  number: number
  /** The stock less all reservations. */
  useNumber: number
  costPrice: number
}

/** The stock of one goods in these warehouses. Its cost is the average of those that hold some, else the highest known. */
export function stockOf(goods: string, places: Places = ''): StockFigures {
  const condition = `goods = :goods AND ${inPlaces()}`
  const row = sql(
    `SELECT coalesce(sum(number), 0) AS number,
       coalesce(1.0 * sum(value) FILTER (WHERE number > 0) / sum(number) FILTER (WHERE number > 0), max(cost), 0) AS cost,
       (SELECT coalesce(sum(number), 0) FROM hold WHERE ${condition}) AS reserved
     FROM stock WHERE ${condition}`,
  ).get({ goods, places: placesInSql(places) }) as Pick<StockBalance, 'number' | 'cost'> & { reserved: number }
  return {
    number: fromUnits(row.number),
    useNumber: fromUnits(row.number - row.reserved),
    costPrice: row.cost,
  }
}

/** Whether the warehouse has ever had stock. */
export const wasUsed = (storehouse: string): boolean =>
  Boolean(queryNumber('SELECT 1 FROM stock WHERE storehouse = ?', storehouse))
