import { sql } from '../core/database'

/** What the rows of a posting repeat of it, so that a report reads one table. */
export interface Cause {
  posting: number
  kind: number
  /** Empty for what no bill does. */
  bill: string
  date: string
  partner: string
  handler: string
}

/** Answers the id of the new row. */
export function insert(table: string, row: Record<string, string | number | null>): number {
  const columns = Object.keys(row)
  const statement = sql(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`)
  return Number(statement.run(Object.values(row)).lastInsertRowid)
}

/** The one figure that a query selects; 0 when it finds none. */
export function figure(query: string, ...values: (string | number)[]): number {
  return (sql(`SELECT coalesce((${query}), 0) AS figure`).get(values) as { figure: number }).figure
}

/** The number of the first bill that a query finds for a posting. */
export const billNumber = (query: string, posting: number) =>
  (sql(query).get(posting) as { number: string } | undefined)?.number
