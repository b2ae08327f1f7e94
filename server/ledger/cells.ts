import { db, layOut, sql } from '../database'

/** The stock of goods by colour and size. */

layOut(() =>
  db.exec(`
    CREATE TABLE IF NOT EXISTS cell (
      id INTEGER PRIMARY KEY, posting INTEGER NOT NULL,
      goods TEXT NOT NULL, storehouse TEXT NOT NULL, color TEXT NOT NULL, size TEXT NOT NULL, number INTEGER NOT NULL
    );
    CREATE INDEX IF NOT EXISTS cell_posting ON cell (posting);
    CREATE INDEX IF NOT EXISTS cell_goods ON cell (goods, storehouse, color, size, number)`),
)

export interface CellMove {
  goods: string
  storehouse: string
  color: string
  size: string
  number: number
}

export function moveCells(posting: number, cells: CellMove[]): void {
  const insert = sql('INSERT INTO cell (posting, goods, storehouse, color, size, number) VALUES (?, ?, ?, ?, ?, ?)')
  cells.forEach(({ goods, storehouse, color, size, number }) =>
    insert.run(posting, goods, storehouse, color, size, number),
  )
}

export function reverseCells(posting: number, opposite: number): void {
  sql(`INSERT INTO cell (posting, goods, storehouse, color, size, number)
       SELECT ?, goods, storehouse, color, size, -number FROM cell WHERE posting = ?`).run(opposite, posting)
}

/** How much of a colour and size lies in a warehouse, or in all together. */
export function cellStock(goods: string, storehouse: string, color: string, size: string): number {
  const sum = sql(
    `SELECT coalesce(sum(number), 0) AS number FROM cell
     WHERE goods = ? AND (? = '' OR storehouse = ?) AND color = ? AND size = ?`,
  )
  return (sum.get(goods, storehouse, storehouse, color, size) as { number: number }).number
}
