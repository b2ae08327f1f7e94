import { billTypes } from '@rules/bill/numbers'
import type { SerialNumber } from '@rules/goods/types'
import { defineSchema, sql } from '../core/database'

/**
 * The serial numbers in each warehouse, with the postings with which they came in (`came`) and left (`gone`). A piece
 * can have two numbers. Each stands for it, but here it is always named by the first.
 */

defineSchema(`
  CREATE TABLE IF NOT EXISTS serial (
    id INTEGER PRIMARY KEY AUTOINCREMENT, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
    first TEXT NOT NULL, second TEXT NOT NULL, remark TEXT NOT NULL,
    came INTEGER NOT NULL, gone INTEGER
  );
  CREATE INDEX IF NOT EXISTS serial_number ON serial (goods, first);
  CREATE INDEX IF NOT EXISTS serial_second ON serial (goods, second) WHERE second <> '';
  CREATE INDEX IF NOT EXISTS serial_present ON serial (goods, storehouse, first) WHERE gone IS NULL;
  CREATE INDEX IF NOT EXISTS serial_came ON serial (came);
  CREATE INDEX IF NOT EXISTS serial_gone ON serial (gone);
  CREATE TABLE IF NOT EXISTS serial_hold (
    goods TEXT NOT NULL, first TEXT NOT NULL, bill TEXT NOT NULL, PRIMARY KEY (goods, first)
  ) WITHOUT ROWID;
  CREATE INDEX IF NOT EXISTS serial_hold_bill ON serial_hold (bill)`)

export interface SerialMove {
  /** Missing in an opening. */
  line?: string
  goods: string
  storehouse: string
  leaves: boolean
  first: string
  second: string
  remark: string
}

/** A serial number that is in stock. */
export interface StockedSerial {
  id: string
  first: string
  storehouse: string
  /** The saved bill that has reserved it. */
  holder: string | null
}

const holder = '(SELECT bill FROM serial_hold h WHERE h.goods = serial.goods AND h.first = serial.first) AS holder'

/** The id of the newest entry that has a number as its first, else of the newest that has it as its second one. */
const idOfNumber = (condition = '') =>
  `coalesce((SELECT max(id) FROM serial WHERE goods = ?1 AND first = ?2 ${condition}),
     (SELECT max(id) FROM serial WHERE goods = ?1 AND second = ?2 AND second <> '' ${condition}))`

/** Finds the piece with this number, its first or its second, if it is in stock. */
export const findSerialInStock = (goods: string, number: string) =>
  sql(
    `SELECT CAST(id AS TEXT) AS id, first, storehouse, ${holder} FROM serial
     WHERE id = ${idOfNumber('AND gone IS NULL')}`,
  ).get(goods, number) as StockedSerial | undefined

export function moveSerials(posting: number, moves: SerialMove[]): void {
  const remove = sql('UPDATE serial SET gone = ? WHERE goods = ? AND first = ? AND gone IS NULL')
  const add = sql('INSERT INTO serial (goods, storehouse, first, second, remark, came) VALUES (?, ?, ?, ?, ?, ?)')
  // A transferred serial number must leave the old warehouse before it can enter the new one.
  moves.filter(({ leaves }) => leaves).forEach(({ goods, first }) => remove.run(posting, goods, first))
  moves
    .filter(({ leaves }) => !leaves)
    .forEach(({ goods, storehouse, first, second, remark }) =>
      add.run(goods, storehouse, first, second, remark, posting),
    )
}

export function reverseSerials(posting: number): void {
  sql('DELETE FROM serial WHERE came = ?').run(posting)
  sql('UPDATE serial SET gone = NULL WHERE gone = ?').run(posting)
}

/**
 * The serial numbers of a posting that later postings have moved again, so that it cannot be taken back. A piece can have
 * come back with its two numbers exchanged. The goods stand beside each number, or SQLite would search all their pieces.
 */
export const serialsMovedAgain = (posting: number) =>
  sql(
    `SELECT goods, first, second FROM serial WHERE came = ? AND gone IS NOT NULL
     UNION ALL
     SELECT goods, first, second FROM serial AS taken WHERE gone = ? AND EXISTS (
       SELECT 1 FROM serial WHERE id > taken.id AND came <> taken.gone AND (
         goods = taken.goods AND first IN (taken.first, taken.second)
         OR goods = taken.goods AND second = taken.first AND second <> ''))`,
  ).all(posting, posting) as Pick<SerialMove, 'goods' | 'first' | 'second'>[]

export function releaseSerials(bill: string): void {
  sql('DELETE FROM serial_hold WHERE bill = ?').run(bill)
}

/**
 * Reserves the outgoing serial numbers of a saved bill, and releases its former reservation. A number that another bill
 * has reserved stays with that one, unless this bill `takesOver`.
 */
export function reserveSerials(bill: string, moves: SerialMove[], takesOver: boolean): void {
  releaseSerials(bill)
  const add = sql(
    `INSERT OR ${takesOver ? 'REPLACE' : 'IGNORE'} INTO serial_hold (bill, goods, first) VALUES (?, ?, ?)`,
  )
  moves.filter(({ leaves }) => leaves).forEach(({ goods, first }) => add.run(bill, goods, first))
}

/** A serial number with the field names of requests and replies. */
export type StoredSerial = Required<Omit<SerialNumber, 'hmxAccountBookId' | 'orderNumber'>> &
  Pick<StockedSerial, 'holder'>

const fields = `CAST(id AS TEXT) AS id, goods AS goodsId, storehouse AS hmxStorehouseId,
  first AS hmxSerialNumber1, second AS hmxSerialNumber2, remark AS hmxSerialNumberRemark, ${holder}`

export const serialsIn = (goods: string, storehouse: string) =>
  sql(`SELECT ${fields} FROM serial WHERE goods = ? AND storehouse = ? AND gone IS NULL ORDER BY first`).all(
    goods,
    storehouse,
  ) as StoredSerial[]

export const serialsInWarehouse = (storehouse: string) =>
  sql('SELECT goods, first, second FROM serial INDEXED BY serial_present WHERE storehouse = ? AND gone IS NULL').all(
    storehouse,
  ) as Pick<SerialMove, 'goods' | 'first' | 'second'>[]

/**
 * The newest entry of the piece that has been in stock with this number, its first or its second, unless it has got
 * another number since.
 */
export const lastSerial = (goods: string, number: string) =>
  sql(
    `SELECT ${fields} FROM serial WHERE id = ${idOfNumber()}
     AND NOT EXISTS (SELECT 1 FROM posting WHERE id = serial.gone AND kind = ${billTypes.serialAdjustment})`,
  ).get(goods, number) as StoredSerial | undefined

/** The goods of which a piece has, or had, this number. */
export function goodsOfSerial(number: string): string | undefined {
  const found = sql("SELECT goods FROM serial WHERE first = ?1 OR (second = ?1 AND second <> '') ORDER BY id DESC")
  return (found.get(number) as { goods: string } | undefined)?.goods
}

export const serialWithId = (id: string) =>
  (sql(`SELECT ${fields} FROM serial WHERE id = ?`).all(id) as StoredSerial[]).at(0)
