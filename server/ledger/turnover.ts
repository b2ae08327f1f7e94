import type { BillLine } from '../../src/common/bill/types'
import type { StoredBill } from '../bills/store'
import { db, layOut, sql } from '../database'
import { share, toUnits } from './figures'
import { movesOf } from './stock'

/**
 * What was bought and sold, line by line, of the bills that are audited now. Reports sum it up.
 * What comes back counts below zero. The key keeps the lines of a time together.
 */
layOut(() =>
  db.exec(`
    CREATE TABLE IF NOT EXISTS turnover (
      book TEXT NOT NULL, date TEXT NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL, line TEXT NOT NULL,
      goods TEXT NOT NULL, storehouse TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
      number INTEGER NOT NULL, list INTEGER NOT NULL, net INTEGER NOT NULL, tax INTEGER NOT NULL,
      gross INTEGER NOT NULL, rebate INTEGER NOT NULL, cost INTEGER NOT NULL,
      given INTEGER NOT NULL, giftPrice INTEGER NOT NULL,
      PRIMARY KEY (book, date, kind, bill, line)
    ) WITHOUT ROWID;
    CREATE INDEX IF NOT EXISTS turnover_bill ON turnover (bill);
    CREATE INDEX IF NOT EXISTS turnover_goods ON turnover (goods, partner, kind, date, bill)`),
)

/** In basic units and, for the amounts, in millionths. */
export interface Turnover {
  number: number
  /** At the price before the discount. */
  list: number
  /** After the discount, without the tax. */
  net: number
  tax: number
  /** With the tax. */
  gross: number
  /** The line's part of what was taken off the whole bill. */
  rebate: number
  cost: number
  given: number
  giftPrice: number
}
const figures = 'number list net tax gross rebate cost given giftPrice'.split(' ') as (keyof Turnover)[]

function figuresOf(line: BillLine, rebate: number, cost: number): Turnover {
  const number = toUnits(line.number * line.unitScale)
  const [list, net] = [line.salePrice, line.discountUnitPrice].map((price) => toUnits(price * line.number))
  const none = { number: 0, list: 0, net: 0, tax: 0, gross: 0 }
  if (line.isGive) return { ...none, rebate, cost, given: number, giftPrice: list }
  return {
    number,
    list,
    net,
    tax: toUnits(line.taxPrice),
    gross: toUnits(line.allPrice),
    rebate,
    cost,
    given: 0,
    giftPrice: 0,
  }
}

/** Divides what was taken off the bill among its lines, to the last cent. */
function rebates({ lines, rebate, total }: StoredBill): number[] {
  let [left, amount] = [toUnits(rebate), toUnits(total)]
  return lines.map(({ allPrice }) => {
    const own = toUnits(allPrice)
    const part = amount ? share(left, own, amount) : 0
    left -= part
    amount -= own
    return part
  })
}

/** Sales count what leaves, purchases what comes in. */
const sells = (kind: number) => kind >= 5 && kind <= 8

export function enterTurnover(posting: number, bill: StoredBill & { id: string }): void {
  const costs = new Map(movesOf(posting).map(({ line, value }) => [line, Math.abs(value)]))
  const parts = rebates(bill)
  const names = ['book', 'date', 'kind', 'bill', 'line', 'goods', 'storehouse', 'partner', 'handler', ...figures]
  const insert = sql(`INSERT INTO turnover (${names}) VALUES (${names.map(() => '?')})`)
  bill.lines.forEach((line, index) => {
    const sign = sells(bill.kind) === (line.side === 'out') ? 1 : -1
    const own = figuresOf(line, parts[index], costs.get(line.id) ?? 0)
    insert.run(
      bill.hmxAccountBookId,
      bill.date,
      bill.kind,
      bill.id,
      line.id,
      line.goodsId,
      line.hmxStorehouseId,
      bill.hmxCompanyId,
      bill.sysUserId,
      ...figures.map((figure) => sign * own[figure]),
    )
  })
}

export function dropTurnover(bill: string): void {
  sql('DELETE FROM turnover WHERE bill = ?').run(bill)
}

export interface TurnoverFilter {
  book: string
  kinds: number[]
  from?: string
  to?: string
  goods?: string[]
  partners?: string[]
  handler?: string
  storehouse?: string
  bills?: string[]
}

function where({ book, kinds, from = '', to = '9999', ...filter }: TurnoverFilter): [string, string[]] {
  const conditions = ['book = ?', 'date BETWEEN ? AND ?', `kind IN (${kinds.map(Number)})`]
  const values = [book, from, to]
  const lists = {
    goods: filter.goods,
    partner: filter.partners,
    handler: filter.handler,
    storehouse: filter.storehouse,
    bill: filter.bills,
  }
  for (const [column, wanted] of Object.entries(lists)) {
    if (!wanted) continue
    const given = [wanted].flat()
    conditions.push(`${column} IN (${given.map(() => '?')})`)
    values.push(...given)
  }
  return [conditions.join(' AND '), values]
}

export type TurnoverKey = 'goods' | 'partner' | 'handler' | 'storehouse' | 'bill' | 'date' | 'kind'

/** The sums of a time, one row for each value of the key, or for each pair of values. */
export function turnoverBy<Key extends TurnoverKey>(
  keys: Key[],
  filter: TurnoverFilter,
): (Turnover & Record<Key, string>)[] {
  const [condition, values] = where(filter)
  const sums = figures.map((figure) => `sum(${figure}) AS ${figure}`)
  const rows = sql(`SELECT ${[...keys, ...sums]} FROM turnover WHERE ${condition} GROUP BY ${keys}`)
  return rows.all(...values) as (Turnover & Record<Key, string>)[]
}

/** The one gross profit of every report. */
export const profitOf = ({ net, rebate, cost }: Pick<Turnover, 'net' | 'rebate' | 'cost'>) => net - rebate - cost

/** The bill in which the partner last bought or sold the goods. */
export const lastBill = (goods: string, partner: string, kinds: number[]): string | undefined => {
  const last = sql(
    `SELECT bill FROM turnover WHERE goods = ? AND partner = ? AND kind IN (${kinds.map(Number)})
     ORDER BY date DESC, bill DESC LIMIT 1`,
  ).get(goods, partner) as { bill: number } | undefined
  return last && String(last.bill)
}
