import { billKinds } from '@rules/bill/kinds'
import { Refusal } from '../core/api'
import { defineSchema, sql } from '../core/database'
import { largestFigure } from '../core/input'
import { sumUnits, toUnits } from './units'
import { queryNumber, insert, type PostingHead } from './rows'

/**
 * One row for each purchased or sold line of an audited bill, with its amounts and its cost, for the reports.
 * Returns are negative. The primary key keeps the rows of a period together.
 */
defineSchema(`
  CREATE TABLE IF NOT EXISTS turnover (
    date TEXT NOT NULL, kind INTEGER NOT NULL, bill INTEGER NOT NULL, line INTEGER NOT NULL,
    goods TEXT NOT NULL, storehouse TEXT NOT NULL, partner TEXT NOT NULL, handler TEXT NOT NULL,
    number INTEGER NOT NULL, list INTEGER NOT NULL, net INTEGER NOT NULL, tax INTEGER NOT NULL,
    gross INTEGER NOT NULL, rebate INTEGER NOT NULL, worth INTEGER NOT NULL, freight INTEGER NOT NULL, cost INTEGER NOT NULL,
    given INTEGER NOT NULL, giftPrice INTEGER NOT NULL,
    PRIMARY KEY (date, kind, bill, line)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS turnover_goods ON turnover (goods, partner, kind, date, bill)`)

/** The figures of a line, in ledger units. Quantities are in basic units. */
export interface Turnover {
  number: number
  /** The amount before the discount. */
  list: number
  /** The amount after the discount, without tax. */
  net: number
  tax: number
  /** The amount after the discount, with tax. */
  gross: number
  /** The line's share of the bill's rebate. */
  rebate: number
  /** The amount after discount and rebate, without tax. */
  worth: number
  /** The line's share of the freight. */
  freight: number
  cost: number
  /** The quantity that was given for free. `number` does not include it. */
  given: number
  /** What the free goods would have cost before any discount. */
  giftPrice: number
}

export const noTurnover: Turnover = {
  number: 0,
  list: 0,
  net: 0,
  tax: 0,
  gross: 0,
  rebate: 0,
  worth: 0,
  freight: 0,
  cost: 0,
  given: 0,
  giftPrice: 0,
}

/** A row without its cost, which follows from the stock movements. */
export interface TurnoverLine extends Omit<Turnover, 'cost'> {
  line: string
  goods: string
  storehouse: string
}

const salesKinds = Object.values(billKinds).flatMap(({ type, trade }) => (trade === 'sells' ? type : []))

/** Refuses a bill whose lines add up to more than the sums of reports can hold. The figures are in ledger units. */
export function refuseLargeSum(figures: number[]): void {
  if (sumUnits(figures, Math.abs) > toUnits(largestFigure))
    throw new Refusal(`单据各行的数量或原价合计不能大于${largestFigure}，请检查数量和单价`)
}

export function insertTurnover({ date, kind, bill, partner, handler }: PostingHead, lines: TurnoverLine[]): void {
  for (const field of ['number', 'given', 'list', 'giftPrice'] as const)
    refuseLargeSum(lines.map((line) => line[field]))
  lines.forEach((line) => insert('turnover', { ...line, date, kind, bill, partner, handler, cost: 0 }))
}

export function deleteTurnover(posting: number): void {
  sql('DELETE FROM turnover WHERE (date, kind, bill) = (SELECT date, kind, bill FROM posting WHERE id = ?)').run(
    posting,
  )
}

/** Sets the cost of the lines of these stock movements (a JSON list of ids) to the movements' new values. */
export function updateTurnoverCosts(movements: string): void {
  sql(
    `UPDATE turnover SET cost = iif(m.kind IN (${salesKinds}), -m.value, m.value)
     FROM json_each(?) AS moved JOIN movement AS m ON m.id = moved.value
     WHERE (turnover.date, turnover.kind, turnover.bill, turnover.line) = (m.date, m.kind, m.bill, m.line)`,
  ).run(movements)
}

/** The gross profit of a bill; 0 unless it sells goods. */
export const profitOfBill = ({ date, kind, bill }: PostingHead): number =>
  salesKinds.includes(kind)
    ? queryNumber('SELECT sum(worth - cost) FROM turnover WHERE date = ? AND kind = ? AND bill = ?', date, kind, bill)
    : 0

/** The gross profit of a line, or of a sum of lines. */
export const profitOf = ({ worth, cost }: Pick<Turnover, 'worth' | 'cost'>) => worth - cost
