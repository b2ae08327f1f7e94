/*
 * Keeps a table of the serial numbers that bills name, and refuses bills whose numbers cannot move
 * as stated. A move either leaves or comes in, and the checks treat the two directions separately.
 * checkSerials first looks for repetitions within the bill and then compares the moves with the
 * stock; renamedTo reads the table to follow a number through adjustments.
 */
import { billTypes, refusalCodes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { Refusal } from '../core/api'
import { defineSchema, sql } from '../core/database'
import { refuseUnavailableSerials } from '../ledger/guard'
import { insert } from '../ledger/rows'
import { presentSerial, type SerialMove } from '../ledger/serials'
import { goodsName } from './checks'

/** Checks the serial numbers of a bill. Each piece has one. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS named_serial (
    id INTEGER PRIMARY KEY, bill INTEGER NOT NULL, line INTEGER NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
    leaves INTEGER NOT NULL, first TEXT NOT NULL, second TEXT NOT NULL, remark TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS named_serial_bill ON named_serial (bill)`)

/** Records which bills name a serial number, for the tracking report. */
export function storeNamedSerials(bill: string, moves: SerialMove[]): void {
  // The old rows go first, so storing a bill again replaces its numbers. An empty list of moves
  // just clears them.
  sql('DELETE FROM named_serial WHERE bill = ?').run(bill)
  for (const { line, goods, storehouse, leaves, first, second, remark } of moves)
    insert('named_serial', { bill, line: line!, goods, storehouse, leaves: Number(leaves), first, second, remark })
}

/** The serial number that replaced another one in its newest adjustment. It may have been replaced in turn. */
export function renamedTo(goods: string, first: string): string | undefined {
  // The table is joined with itself: on one line of an adjustment, the leaving row holds the old
  // number and the other row the new one. If A1 leaves and B1 comes in, asking for A1 gives B1.
  // INDEXED BY makes SQLite fail if it cannot use that index, rather than scan the table.
  const newest = sql(
    `SELECT later.first FROM bill INDEXED BY bill_kind
     JOIN named_serial AS earlier ON earlier.bill = bill.id AND earlier.leaves
     JOIN named_serial AS later ON later.bill = bill.id AND later.line = earlier.line AND NOT later.leaves
     WHERE bill.kind = ${billTypes.serialAdjustment} AND bill.status = ${billStatus.audited}
       AND earlier.goods = ? AND earlier.first = ? ORDER BY bill.id DESC LIMIT 1`,
  )
  return (newest.get(goods, first) as { first: string } | undefined)?.first
}

const { serialsRepeated } = refusalCodes

/**
 * Does nothing on an empty list, so callers can pass the result of a filter directly. Otherwise
 * one refusal carries a message for each move, as JSON.
 */
function refuseRepeated(moves: SerialMove[], where: string): void {
  if (!moves.length) return
  const list = moves.map((move) => ({ errorMessage: `商品[${goodsName(move.goods)}]序列号1[${move.first}]${where}` }))
  throw new Refusal(JSON.stringify(list), serialsRepeated)
}

/**
 * The second number and the warehouse are left out, so the same first number in two warehouses
 * counts as one.
 */
const keyOf = ({ goods, first }: SerialMove) => `${goods}/${first}`

export function refuseRepeatedSerials(moves: SerialMove[]): void {
  // There is a set for each direction, so a number that both leaves and comes in on one bill is no
  // repetition.
  const leaving = new Set<string>()
  const coming = new Set<string>()
  const repeated = moves.filter((move) => {
    const known = move.leaves ? leaving : coming
    // The left side is read before add runs. The first A1 compares 0 with 1, the second 1 with 1,
    // so the later occurrences are reported and the first is not.
    return known.size === known.add(keyOf(move)).size
  })
  refuseRepeated(repeated, '在单据中重复')
}

/** Outgoing numbers must be in the warehouse and not reserved by another bill; incoming ones must not be in stock. */
export function checkSerials(moves: SerialMove[], bill: string): void {
  refuseRepeatedSerials(moves)

  // A number that is held by this very bill passes, so the bill can be checked again. One that is
  // not in stock has no storehouse to match and fails.
  const isFree = ({ goods, storehouse, first }: SerialMove) => {
    const present = presentSerial(goods, first)
    return present?.storehouse === storehouse && [null, bill].includes(present.holder)
  }
  const taken = moves.filter((move) => move.leaves && !isFree(move))
  refuseUnavailableSerials(taken, goodsName)

  // A number in stock may come in if the same bill also takes it out; without this exception, such
  // a bill would be refused for its own number.
  const leaving = new Set(moves.filter(({ leaves }) => leaves).map(keyOf))
  const stays = (move: SerialMove) => !leaving.has(keyOf(move)) && presentSerial(move.goods, move.first)
  const alreadyInStock = moves.filter((move) => !move.leaves && stays(move))
  refuseRepeated(alreadyInStock, '已在库存中')
}
