import { db, layOut, sql } from '../database'

/** What lies in each warehouse, and what it cost. Figures are kept as whole numbers of `unit`, so that they add up exactly. */

export const unit = 1e8

layOut(() =>
  db.exec(`
    CREATE TABLE IF NOT EXISTS stock (
      book TEXT NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
      number INTEGER NOT NULL, value INTEGER NOT NULL,
      PRIMARY KEY (goods, storehouse)
    ) WITHOUT ROWID`),
)

export interface StockFigures {
  number: number
  /** What is there less what saved bills are about to take. */
  useNumber: number
  costPrice: number
}

/** The stock of one goods, in one warehouse or in all together. */
export function stockOf(goods: string, storehouse = ''): StockFigures {
  const row = sql(
    `SELECT coalesce(sum(number), 0) AS number, coalesce(sum(value), 0) AS value
     FROM stock WHERE goods = ? AND (? = '' OR storehouse = ?)`,
  ).get(goods, storehouse, storehouse) as { number: number; value: number }
  const number = row.number / unit
  return { number, useNumber: number, costPrice: row.number ? row.value / row.number : 0 }
}
