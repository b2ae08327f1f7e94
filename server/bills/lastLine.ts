import { billStatus } from '@rules/bill/types'
import { sql } from '../core/database'

/** Search conditions; missing ones match everything. */
interface LineSearch {
  goods: string
  kind: number
  /** Skip lines with a price of 0. */
  priced?: boolean
  partner?: string
  from?: string
  to?: string
}

/** Figures in ledger units, the quantity in basic units. */
interface LastLine {
  id: string
  bill: string
  partner: string
  number: number
  /** The amount after discount, without tax. */
  net: number
}

/** Finds the newest matching line of an audited bill, apart from gifts. */
export function findLastLine({
  goods,
  kind,
  priced = false,
  partner = '',
  from = '',
  to = '',
}: LineSearch): LastLine | undefined {
  const newest = sql(
    `SELECT CAST(id AS TEXT) AS id, CAST(bill AS TEXT) AS bill, partner, number, amount - tax AS net
     FROM line INDEXED BY line_goods
     WHERE goods = ? AND kind = ? AND date BETWEEN ? AND ? AND ? IN ('', partner)
       AND status = ${billStatus.audited} AND NOT gift AND number > 0 AND list >= ?
     ORDER BY date DESC, line.bill DESC, line.id DESC LIMIT 1`,
  )
  return newest.get(goods, kind, from, to || '9999', partner, Number(priced)) as LastLine | undefined
}
