import { billTypes, refusalCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { Refusal, text } from '../../core/api'
import { defineSchema, sql } from '../../core/database'
import { daysAgo } from '../../core/time'
import { refuseUnavailableSerials } from '../../ledger/takingBack'
import { insert } from '../../ledger/rows'
import { findSerialInStock, lastSerial, serialWithId, type SerialMove, type StoredSerial } from '../../ledger/serials'
import { warehouseName } from '../../records/warehouses'
import { goodsName } from './checks'

/** Checks the serial numbers of a bill. Each piece has one. */

defineSchema(`
  CREATE TABLE IF NOT EXISTS named_serial (
    id INTEGER PRIMARY KEY, bill INTEGER NOT NULL, line INTEGER NOT NULL, goods TEXT NOT NULL, storehouse TEXT NOT NULL,
    leaves INTEGER NOT NULL, first TEXT NOT NULL, second TEXT NOT NULL, remark TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS named_serial_bill ON named_serial (bill)`)

/** Records the serial numbers that a bill names, for the report that tracks them. */
export function storeNamedSerials(bill: string, moves: SerialMove[]): void {
  sql('DELETE FROM named_serial WHERE bill = ?').run(bill)
  for (const { line, goods, storehouse, leaves, first, second, remark } of moves)
    insert('named_serial', { bill, line: line!, goods, storehouse, leaves: Number(leaves), first, second, remark })
}

type SerialLine = { id: string } & Partial<Pick<BillLine, 'side' | 'goodsId' | 'serialNumberList'>>

/**
 * The line with the second numbers and remarks that its leaving pieces have now. Their receipt may have been corrected
 * since the bill was saved.
 */
export function withPresentSerials<Line extends SerialLine>(line: Line): Line {
  const { side, goodsId, serialNumberList = [] } = line
  if (side !== 'out' || !serialNumberList.length) return line
  const present = serialNumberList.map((serial) => {
    const { hmxSerialNumber2, hmxSerialNumberRemark } = lastSerial(goodsId!, text(serial.hmxSerialNumber1)) ?? serial
    return { ...serial, hmxSerialNumber2, hmxSerialNumberRemark }
  })
  return { ...line, serialNumberList: present }
}

const { serialsRepeated } = refusalCodes

function refuseRepeated(moves: SerialMove[], whereOf: (move: SerialMove) => string): void {
  if (!moves.length) return
  const list = moves.map((move) => ({
    errorMessage: `商品[${goodsName(move.goods)}]序列号1[${move.first}]${whereOf(move)}`,
  }))
  throw new Refusal(JSON.stringify(list), serialsRepeated)
}

const keyOf = ({ goods, first }: SerialMove) => `${goods}/${first}`

/** Refuses a bill that names a serial number twice in the same direction. */
export function refuseRepeatedSerials(moves: SerialMove[]): void {
  const leaving = new Set<string>()
  const arriving = new Set<string>()
  const repeated = moves.filter((move) => {
    const seen = move.leaves ? leaving : arriving
    return seen.size === seen.add(keyOf(move)).size
  })
  refuseRepeated(repeated, () => '在单据中重复')
}

/**
 * The overflow with which a stock count has brought in a serial number that is in stock, as if its return or receipt had
 * not been entered yet.
 */
function overflowWith(serial: string): string | undefined {
  const overflow = sql(
    `SELECT bill.number FROM serial JOIN posting ON posting.id = came JOIN bill ON bill.id = posting.bill
     WHERE serial.id = ? AND bill.kind = ${billTypes.overflow} AND category <> ''`,
  )
  return (overflow.get(serial) as { number: string } | undefined)?.number
}

/** A missing piece was probably stolen if its sale has not been entered after this many days. */
const daysUntilEntry = 30

/**
 * The serial numbers that stock counts have written off lately, each with the loss as its holder: whoever enters a
 * forgotten sale has to correct that bill first.
 */
export function serialsMissedByCounts(goods: string, storehouse: string): StoredSerial[] {
  const missed = sql(
    `SELECT CAST(serial.id AS TEXT) AS id, CAST(bill.id AS TEXT) AS holder
     FROM serial JOIN posting ON posting.id = gone JOIN bill ON bill.id = posting.bill
     WHERE goods = ? AND serial.storehouse = ? AND posting.time >= ? AND bill.kind = ${billTypes.loss} AND category <> ''
       AND NOT EXISTS (SELECT 1 FROM serial AS newer WHERE goods = serial.goods AND first = serial.first AND id > serial.id)`,
  )
  const rows = missed.all(goods, storehouse, daysAgo(daysUntilEntry)) as { id: string; holder: string }[]
  return rows.map(({ id, holder }) => ({ ...serialWithId(id)!, holder }))
}

/**
 * Outgoing serial numbers must be in their warehouse, and not be reserved by another bill unless this one takes reserved
 * goods. Incoming ones must not be in stock yet, unless the bill also takes them out. What a customer brings back for an
 * exchange cannot be the piece that he gets.
 */
export function checkSerials(
  moves: SerialMove[],
  { id, kind }: { id: string; kind: number },
  takesReserved = false,
): void {
  refuseRepeatedSerials(moves)

  const isAvailable = ({ goods, storehouse, first }: SerialMove) => {
    const serial = findSerialInStock(goods, first)
    return serial?.storehouse === storehouse && (takesReserved || [null, id].includes(serial.holder))
  }
  const unavailable = moves.filter((move) => move.leaves && !isAvailable(move))
  refuseUnavailableSerials(unavailable, goodsName)

  const leaving = new Set(moves.filter(({ leaves }) => leaves && kind !== billTypes.salesExchange).map(keyOf))
  const staysInStock = (move: SerialMove) => !leaving.has(keyOf(move)) && findSerialInStock(move.goods, move.first)
  const alreadyInStock = moves.filter((move) => !move.leaves && staysInStock(move))
  // A piece that was found in the wrong warehouse can be transferred, if one knows from where.
  refuseRepeated(alreadyInStock, ({ goods, storehouse, first }) => {
    const present = findSerialInStock(goods, first)!
    if (present.storehouse !== storehouse) return `已在${warehouseName(present.storehouse)}库存中`
    const overflow = overflowWith(present.id)
    return overflow ? `已在库存中：盘点后由${overflow}报溢。请先反审并修改该单据或报损该序列号。` : '已在库存中'
  })
}
