/*
 * Checks a whole account book in two ways and returns the broken rules as text, so an empty list
 * means that they all hold. First the SQL queries compare the stored totals with their parts:
 * postings, items, stock, cells and serial numbers. Then the live movements of each stocked goods
 * are costed again from nothing by `computeCosts`, and the results are compared with the stored
 * values. The checks only read.
 */
import { billGroups } from '@rules/bill/numbers'
import { sql } from '../core/database'
import { computeCosts, type Step } from './costing'

/** The rules that must hold between the ledgers after every command. Each query finds the rows that break its rule. */
const faults = {
  'a posting that does not balance': `
    SELECT posting FROM (
      SELECT posting, value AS amount FROM movement WHERE live
      UNION ALL SELECT posting, iif(ledger IN ('payable', 'carrierPayable', 'tax', 'capital', 'income'), -amount, amount)
        FROM entry WHERE live
      UNION ALL SELECT posting.id, cost - worth FROM turnover JOIN posting USING (bill)
        WHERE posting.live AND turnover.kind IN (${billGroups.sales})
    ) GROUP BY posting HAVING sum(amount)`,
  'a red-reversal that does not cancel the original': `
    SELECT bill FROM entry WHERE NOT live GROUP BY bill, ledger, subject HAVING sum(amount)
    UNION ALL SELECT bill FROM movement WHERE NOT live GROUP BY bill, line, storehouse HAVING sum(number) OR sum(value)`,
  'an item whose rest is not that of its entries': `
    SELECT id FROM item WHERE rest <> (SELECT sum(amount) FROM entry WHERE item = item.id) OR (rest AND NOT live)`,
  'an item that is settled beyond its rest': `
    SELECT id FROM (SELECT id, rest, (SELECT sum(amount) FROM entry WHERE item = item.id AND posting = item.posting) AS own
      FROM item WHERE live AND bill) WHERE rest NOT BETWEEN min(own, 0) AND max(own, 0)`,
  'stock that is not the sum of its movements': `
    SELECT goods, storehouse FROM stock WHERE (value AND NOT number) OR (number, value) <> (
      SELECT coalesce(sum(number), 0), coalesce(sum(value), 0) FROM movement
      WHERE live AND goods = stock.goods AND storehouse = stock.storehouse)`,
  'colours and sizes that do not add up to the stock': `
    SELECT goods, storehouse FROM stock WHERE goods IN (SELECT goods FROM cell) AND number <> (
      SELECT coalesce(sum(number), 0) FROM cell WHERE goods = stock.goods AND storehouse = stock.storehouse)`,
  'serial numbers that are not as many as the stock': `
    SELECT goods, storehouse FROM stock WHERE goods IN (SELECT goods FROM serial) AND number <> 1000000 * (
      SELECT count(*) FROM serial WHERE gone IS NULL AND goods = stock.goods AND storehouse = stock.storehouse)`,
}

/** Whether any stored value differs from the one that is computed from the first movement on. */
function differsFromFullReplay(goods: string): boolean {
  // The order decides the result, since an average cost depends on what came before. Reversed
  // movements are not live and take no part.
  const rows = sql(
    'SELECT id, storehouse, number, value, rule, basis FROM movement WHERE goods = ? AND live ORDER BY posting, id',
  ).all(goods) as Step[]
  // `computeCosts` writes into the steps it gets, so it needs copies; otherwise the comparison
  // below would compare each row with itself. `basis` must be a number, because sources are looked
  // up in a Map by their numeric id.
  const steps = rows.map((row) => ({ ...row, basis: Number(row.basis) }))
  // This runs only for a source that the replay has not computed before. As it starts at the first
  // live movement, there is nothing earlier to look up.
  computeCosts(new Map(), steps, (id) => {
    throw new Error(`Movement ${id} is a source, but not live`)
  })
  // The steps keep their order, so the index pairs each with its stored row.
  return steps.some(({ value }, index) => value !== rows[index].value)
}

/** Checks the whole account book, and returns a description of each broken rule. Used by tests. */
export function findLedgerFaults(): string[] {
  // Goods do not affect each other's cost, but warehouses do, so one replay covers one goods in
  // all warehouses.
  const goods = (sql('SELECT DISTINCT goods FROM stock').all() as { goods: string }[]).map((row) => row.goods)
  return [
    ...Object.entries(faults).flatMap(([fault, query]) =>
      sql(query)
        .all()
        .map((row) => `${fault}: ${JSON.stringify(row)}`),
    ),
    ...goods
      .filter(differsFromFullReplay)
      .map((id) => `values that a replay from the first movement would not give: goods ${id}`),
  ]
}
