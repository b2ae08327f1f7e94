import { billTypes, refusalCodes } from '@rules/bill/numbers'
import type { BillLine } from '@rules/bill/types'
import { Refusal, text } from '../../core/api'
import { defineSchema, sql } from '../../core/database'
import { daysAgo } from '../../core/time'
import { refuseUnavailableSerials } from '../../ledger/takingBack'
import { insert } from '../../ledger/rows'
import {
  findSerialInStock,
  lastSerial,
  serialWithId,
  type SerialMove,
  type StockedSerial,
  type StoredSerial,
} from '../../ledger/serials'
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
 * The line with the numbers and remarks that its leaving pieces have now. Their receipt may have been corrected since the
 * bill was saved.
 */
export function withPresentSerials<Line extends SerialLine>(line: Line): Line {
  const { side, goodsId, serialNumberList = [] } = line
  if (side !== 'out' || !serialNumberList.length) return line
  const present = serialNumberList.map((serial) => {
    const piece = lastSerial(goodsId!, text(serial.hmxSerialNumber1)) ?? serial
    const { hmxSerialNumber1, hmxSerialNumber2, hmxSerialNumberRemark } = piece
    return { ...serial, hmxSerialNumber1, hmxSerialNumber2, hmxSerialNumberRemark }
  })
  return { ...line, serialNumberList: present }
}

const { serialsRepeated } = refusalCodes

function refuseRepeated(pieces: (Pick<SerialMove, 'goods' | 'first'> & { where: string })[]): void {
  if (!pieces.length) return
  const list = pieces.map(({ goods, first, where }) => ({
    errorMessage: `商品[${goodsName(goods)}]序列号1[${first}]${where}`,
  }))
  throw new Refusal(JSON.stringify(list), serialsRepeated)
}

/** The numbers of a piece, with its goods. */
const numbersOf = ({ goods, first, second }: SerialMove) =>
  [...new Set([first, second])].filter(Boolean).map((number) => [goods, number] as const)

/**
 * The numbers of an incoming piece that must not be in stock. A second number that it has always had is not checked again:
 * in older versions, others could get the same one.
 */
function checkedNumbersOf(move: SerialMove) {
  const known = lastSerial(move.goods, move.first)
  const isKept = known?.hmxSerialNumber1 === move.first && known.hmxSerialNumber2 === move.second
  return numbersOf(isKept ? { ...move, second: '' } : move)
}

const key = (goods: string, number: string) => `${goods}/${number}`

/** Refuses a bill that names a piece twice in the same direction, be it once by its first and once by its second number. */
export function refuseRepeatedSerials(moves: SerialMove[]): void {
  const repeated = [true, false].flatMap((leaves) => {
    const pieces = moves.filter((move) => move.leaves === leaves)
    const seen = new Set(pieces.flatMap((piece) => numbersOf(piece).slice(1)).map((number) => key(...number)))
    return pieces.filter(({ goods, first }) => seen.size === seen.add(key(goods, first)).size)
  })
  refuseRepeated(repeated.map((move) => ({ ...move, where: '在单据中重复' })))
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

/** Where a piece is that should come into `storehouse`. In the wrong one, it can be transferred if one knows from where. */
function whereIs({ id, storehouse: present }: StockedSerial, storehouse: string): string {
  if (present !== storehouse) return `已在${warehouseName(present)}库存中`
  const overflow = overflowWith(id)
  return overflow ? `已在库存中：盘点后由${overflow}报溢。请先反审并修改该单据或报损该序列号。` : '已在库存中'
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
 * goods. No number of an incoming piece may be in stock yet, unless the bill also takes it out. What a customer brings back
 * for an exchange cannot be the piece that he gets.
 */
export function checkSerials(
  moves: SerialMove[],
  { id, kind }: { id: string; kind: number },
  takesReserved = false,
): void {
  refuseRepeatedSerials(moves)

  const isAvailable = ({ goods, storehouse, first }: SerialMove) => {
    const serial = findSerialInStock(goods, first)
    return (
      serial?.first === first &&
      serial.storehouse === storehouse &&
      (takesReserved || [null, id].includes(serial.holder))
    )
  }
  const unavailable = moves.filter((move) => move.leaves && !isAvailable(move))
  refuseUnavailableSerials(unavailable, goodsName)

  const leavingPieces = moves.filter(({ leaves }) => leaves && kind !== billTypes.salesExchange)
  const leaving = new Set(leavingPieces.flatMap(numbersOf).map((number) => key(...number)))
  const alreadyInStock = moves.flatMap((move) => {
    const numbers = move.leaves ? [] : checkedNumbersOf(move).filter((number) => !leaving.has(key(...number)))
    const present = numbers.map((number) => findSerialInStock(...number)).find(Boolean)
    return present ? { goods: move.goods, first: present.first, where: whereIs(present, move.storehouse) } : []
  })
  refuseRepeated(alreadyInStock)
}
