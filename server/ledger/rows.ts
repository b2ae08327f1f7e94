import { sql } from '../core/database'

/** The fields of a posting that are repeated in all its ledger rows, so that a report reads a single table. */
export interface PostingHead {
  posting: number
  kind: number
  /** Empty where the posting belongs to no bill. */
  bill: string
  date: string
  partner: string
  handler: string
}

/** Inserts a row and returns its id. */
export function insert(table: string, row: Record<string, string | number | null>): number {
  const columns = Object.keys(row)
  const statement = sql(`INSERT INTO ${table} (${columns}) VALUES (${columns.map(() => '?')})`)
  return Number(statement.run(Object.values(row)).lastInsertRowid)
}

/** Runs a query that selects a single number; 0 if it finds no row. */
export function queryNumber(query: string, ...values: (string | number)[]): number {
  return (sql(`SELECT coalesce((${query}), 0) AS figure`).get(values) as { figure: number }).figure
}

/**
 * Returns a function for a figure of any goods; 0 if it has none. The query selects `goods` and `number`. One query for
 * all goods is many times faster than one for each.
 */
export function queryByGoods(query: string, values: Record<string, string>): (goods: string) => number {
  const { numbers } = sql(`SELECT json_group_object(goods, number) AS numbers FROM (${query})`).get(values) as {
    numbers: string
  }
  const numberOf = new Map(Object.entries(JSON.parse(numbers) as Record<string, number>))
  return (goods) => numberOf.get(goods) ?? 0
}

/** Runs a query that selects bills for a posting, and returns the bill number of the first one. */
export const queryBillNumber = (query: string, posting: number) =>
  (sql(query).get(posting) as { number: string } | undefined)?.number
