import { billStatus, type Side } from '@rules/bill/types'
import { sql } from '../../core/database'

/** Search conditions; missing ones match everything. */
interface LineSearch {
  goods: string
  kind: number
  /** Skip lines with a price of 0. */
  priced?: boolean
  partner?: string
  side?: Side
  /** The id of the unit of the line. */
  unit?: string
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

const columns = 'CAST(id AS TEXT) AS id, CAST(bill AS TEXT) AS bill, partner, number, amount - tax AS net'
const conditions = `kind = :kind AND date BETWEEN :from AND :to AND :partner IN ('', partner)
  AND :unit IN ('', unit) AND :side IN ('', side) AND status = ${billStatus.audited} AND NOT gift AND number > 0 AND list >= :priced`

const valuesOf = ({
  kind,
  priced = false,
  partner = '',
  unit = '',
  side,
  from = '',
  to = '',
}: Omit<LineSearch, 'goods'>) => ({
  kind,
  partner,
  unit,
  side: side ?? '',
  from,
  to: to || '9999',
  priced: Number(priced),
})

/** Finds the newest matching line of an audited bill, apart from gifts. */
export function findLastLine({ goods, ...search }: LineSearch): LastLine | undefined {
  const newest = sql(
    `SELECT ${columns} FROM line INDEXED BY line_goods WHERE goods = :goods AND ${conditions}
     ORDER BY date DESC, line.bill DESC, line.id DESC LIMIT 1`,
  )
  return newest.get({ goods, ...valuesOf(search) }) as LastLine | undefined
}

/** The same for every goods that has such a line, by their ids. For thousands of goods, this is much faster. */
export function lastLineOfEach(search: Omit<LineSearch, 'goods'>): Map<string, LastLine> {
  const newest = sql(
    `SELECT goods, ${columns}, max(date || printf('%015d%015d', bill, id)) FROM line WHERE ${conditions} GROUP BY goods`,
  )
  const lines = newest.all(valuesOf(search)) as (LastLine & { goods: string })[]
  return new Map(lines.map((line) => [line.goods, line]))
}
