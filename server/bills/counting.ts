import { isDeepStrictEqual } from 'node:util'
import { billTypes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { accAddMoreParam, accMul, accSubMoreParam } from '@rules/exact'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { list } from '../core/api'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { stockedCells, type CellStock } from '../ledger/cells'
import { fromUnits, sumUnits } from '../ledger/units'
import { lastSerial, serialsIn } from '../ledger/serials'
import { costOf, quantityInStock } from '../ledger/stock'
import { goods, type StoredGoods } from '../records/goods'
import { countDetails, refuseManyDetails, type GoodsLine } from './goodsLines'
import { basicUnits, costOnArrival } from './moves'
import { lastNamedSerial, renamedTo } from './serials'
import { bills, lineRowsOf, type AnyBill } from './store'

/** Compares the counted quantity of a goods with its book quantity, also by colour and size and by serial number. */

/** A quantity in basic units, with its colours and sizes or its serial numbers. */
type Pieces = Pick<GoodsLine, 'number' | 'attributeOrderInfoRequest' | 'serialNumberList'>

/**
 * The differences of one goods. Some pieces can be missing, while others of another colour or serial number are
 * surplus.
 */
export interface Finding {
  /** The quantity according to the books. */
  book: number
  /** The cost per basic unit at the pre-audit. */
  cost: number
  missing: Pieces
  surplus: Pieces
  /** What other counts had corrected of the goods by then. */
  corrected?: Corrections
  /**
   * The later counts of the goods that have been confirmed. While one of them is valid, this one corrects nothing. Older
   * versions did not note which ones.
   */
  outdated?: string[] | true
  /** What was found before a later count has decided otherwise. It counts again if that one is taken back. */
  overruled?: Finding
  /** The later count that has set the stock right after this one had been corrected by hand. */
  includedIn?: string
}

/**
 * By how much counts have changed the stock of a goods, in ledger units: as a whole, and by colour and size. For each
 * serial number it is 1 or -1.
 */
type Corrections = Record<string, number>

const wholeGoods = ''

const withoutDetails = (number: number): Pieces => ({ number, attributeOrderInfoRequest: [], serialNumberList: [] })

const separated = (difference: number) => ({
  missing: withoutDetails(Math.max(0, -difference)),
  surplus: withoutDetails(Math.max(0, difference)),
})

/** Of the missing and the surplus pieces, those that a bill has corrected. */
export const onlyCorrected = (finding: Finding, corrected: Record<'missing' | 'surplus', boolean>) => ({
  missing: corrected.missing ? finding.missing : withoutDetails(0),
  surplus: corrected.surplus ? finding.surplus : withoutDetails(0),
})

function byQuantity(lines: GoodsLine[], book: number) {
  const counted = accAddMoreParam(lines.map(({ number, unitScale }) => accMul(number, unitScale)))
  return separated(accSubMoreParam([counted, book]))
}

const cellsIn = ({ attributeOrderInfoRequest }: Pieces, unitScale = 1): CellStock[] =>
  attributeOrderInfoRequest.map(({ colorId: color, sizeId: size, number }) => ({
    color,
    size,
    number: basicUnits({ number: Number(number), unitScale }),
  }))

const negative = (cells: CellStock[]) => cells.map((cell) => ({ ...cell, number: 0 - cell.number }))

/** Adds up quantities by colour and size, and separates those below 0 from those above. */
function separatedCells(
  cells: CellStock[],
  { id: goodsId, specialFunctionColorId, specialFunctionSizeId }: StoredGoods,
) {
  const differences = new Map<string, CellStock>()
  for (const cell of cells) {
    const key = `${cell.color}/${cell.size}`
    differences.set(key, { ...cell, number: cell.number + (differences.get(key)?.number ?? 0) })
  }
  const order = new Map([specialFunctionColorId, specialFunctionSizeId].flatMap(list).map((id, index) => [id, index]))
  const sorted = [...differences.values()].sort(
    (one, other) => order.get(one.color)! - order.get(other.color)! || order.get(one.size)! - order.get(other.size)!,
  )
  function cellsWithSign(sign: number): Pieces {
    const cells = sorted.filter(({ number }) => sign * number > 0)
    return {
      ...withoutDetails(fromUnits(sumUnits(cells, ({ number }) => sign * number))),
      attributeOrderInfoRequest: cells.map(({ color, size, number }) => ({
        goodsId,
        colorId: color,
        sizeId: size,
        number: fromUnits(sign * number),
      })),
    }
  }
  return { missing: cellsWithSign(-1), surplus: cellsWithSign(1) }
}

const byCells = (lines: GoodsLine[], record: StoredGoods) =>
  separatedCells(
    [
      ...lines.flatMap((line) => cellsIn(line, line.unitScale)),
      ...negative(stockedCells(record.id, lines[0].hmxStorehouseId)),
    ],
    record,
  )

function bySerials(lines: GoodsLine[]) {
  const counted = lines.flatMap(({ serialNumberList }) => serialNumberList)
  const inStock = serialsIn(lines[0].goodsId, lines[0].hmxStorehouseId)
  function without(serials: Pieces['serialNumberList'], others: Pieces['serialNumberList']): Pieces {
    const excluded = new Set(others.map(({ hmxSerialNumber1 }) => hmxSerialNumber1))
    const serialNumberList = serials.filter(({ hmxSerialNumber1 }) => !excluded.has(hmxSerialNumber1))
    return { ...withoutDetails(serialNumberList.length), serialNumberList }
  }
  return { missing: without(inStock, counted), surplus: without(counted, inStock) }
}

/** For each table that a loss or overflow changes: what is corrected, and by how much. */
const correctedPieces = [
  ['movement', 'posting', `'${wholeGoods}'`, 'number'],
  ['cell', 'posting', "color || '/' || size", 'number'],
  ['serial', 'came', 'first', '1'],
  ['serial', 'gone', 'first', '-1'],
]

/** What the loss and overflow bills of all counts but one have corrected in a warehouse, by goods. */
export function correctionsOfOthers(storehouse: string, count: string): Map<string, Corrections> {
  const corrections = new Map<string, Corrections>()
  for (const [table, posting, piece, number] of correctedPieces) {
    const rows = sql(
      `SELECT goods, ${piece} AS piece, sum(${number}) AS number FROM ${table} WHERE ${posting} IN (
         SELECT posting.id FROM bill JOIN posting ON posting.bill = bill.id AND posting.live
         WHERE bill.kind IN (${billTypes.loss}, ${billTypes.overflow}) AND bill.storehouse = ?
           AND bill.category NOT IN ('', ?)
       ) GROUP BY 1, 2`,
    ).all(storehouse, count) as { goods: string; piece: string; number: number }[]
    for (const { goods, piece, number } of rows) {
      const ofGoods = corrections.get(goods) ?? {}
      corrections.set(goods, { ...ofGoods, [piece]: (ofGoods[piece] ?? 0) + number })
    }
  }
  return corrections
}

const serialsOf = ({ missing, surplus }: Pick<Finding, 'missing' | 'surplus'>) =>
  [missing, surplus].map(({ serialNumberList }) =>
    serialNumberList.map(({ hmxSerialNumber1 = '' }) => hmxSerialNumber1),
  )

const piecesWith = (serialNumberList: Pieces['serialNumberList']): Pieces => ({
  ...withoutDetails(serialNumberList.length),
  serialNumberList,
})

/**
 * Whether a serial number has come into a warehouse since a pre-audit, even if it has left again. What counts have brought
 * in does not matter here. A bill that was un-audited and audited again has a new time, but its posting keeps its id.
 */
const hasComeSince = (preAuditTime: string, storehouse: string, goodsId: string, first = '') =>
  Boolean(
    sql(
      `SELECT 1 FROM serial JOIN posting ON posting.id = came JOIN bill ON bill.id = posting.bill
       WHERE goods = ? AND first = ? AND serial.storehouse = ?
         AND NOT (bill.kind = ${billTypes.overflow} AND category <> '')
         AND came > ifnull((SELECT id FROM posting WHERE time <= ? ORDER BY id DESC LIMIT 1), 0)`,
    ).get(goodsId, first, storehouse, preAuditTime),
  )

/**
 * The differences in serial numbers that still exist, since other bills may have corrected some after the pre-audit.
 * What another count has corrected is not corrected again, even if the piece has been sold or bought since, and neither is
 * a surplus piece that was entered since. Missing serial numbers that have been adjusted are looked up by their new number.
 */
function remainingSerials(
  finding: Finding,
  goodsId: string,
  { hmxStorehouseId: storehouse, preAuditTime = '' }: StoredFindings,
  changes: Corrections,
) {
  const inStock = new Map(serialsIn(goodsId, storehouse).map((serial) => [serial.hmxSerialNumber1, serial]))
  const [missing, surplus] = serialsOf(finding)
  function findInStock(oldNumber: string) {
    const tried = new Set<string>()
    for (let first: string | undefined = oldNumber; first && !tried.has(first); first = renamedTo(goodsId, first)) {
      if (surplus.includes(first)) return
      if (inStock.has(first)) return inStock.get(first)
      tried.add(first)
    }
  }
  // Numbers that agreed with the books, until another count took them out or brought them in.
  const changedBy = (number: number, known: string[]) =>
    Object.keys(changes).filter((first) => changes[first] === number && !known.includes(first))
  return {
    missing: piecesWith(
      [...missing, ...changedBy(1, surplus)]
        .flatMap((first) => findInStock(first) ?? [])
        .filter(({ hmxSerialNumber1: first }) => changes[first] !== -1),
    ),
    surplus: piecesWith(
      [
        ...finding.surplus.serialNumberList.filter(
          ({ hmxSerialNumber1: first }) => !hasComeSince(preAuditTime, storehouse, goodsId, first),
        ),
        // The stock has forgotten a number if the bill that brought it in was un-audited.
        ...changedBy(-1, missing).map((first) => lastSerial(goodsId, first) ?? lastNamedSerial(goodsId, first)),
      ].filter(({ hmxSerialNumber1: first = '' }) => !inStock.has(first) && changes[first] !== 1),
    ),
  }
}

/** What other counts have corrected since a finding was written. */
function correctedSince({ corrected: before = {} }: Finding, corrected: Corrections = {}): Corrections {
  const pieces = Object.keys({ ...before, ...corrected })
  return Object.fromEntries(
    pieces
      .map((piece) => [piece, (corrected[piece] ?? 0) - (before[piece] ?? 0)] as const)
      .filter(([, number]) => number),
  )
}

/** The goods in those bills of a count that have one of these states. */
function goodsInBills({ generated = [] }: Findings, ...states: number[]): Set<string> {
  const found = generated.filter((one) => states.includes(bills.head(one.id)!.status))
  return new Set(found.flatMap((one) => lineRowsOf(one.id).map((line) => line.goods)))
}

/** The goods that a count has already corrected, since the user has audited its bills before the confirmation. */
const correctedGoods = (count: Findings) => goodsInBills(count, billStatus.audited)

/**
 * Returns a function that tells whether a later count decides about some goods. It does not if the user has taken its
 * correction back for good.
 */
function laterCounts() {
  const rejectedIn = memoize((count) =>
    goodsInBills(bills.head<AnyBill & Findings>(count)!, billStatus.voided, billStatus.reversed),
  )
  return (count: string, goodsId: string) => !rejectedIn(count).has(goodsId)
}

/** The goods about which a later count decides. */
export function outdatedGoods({ findings = {} }: Findings): Set<string> {
  const decides = laterCounts()
  const isOutdated = ([goodsId, { outdated = [] }]: [string, Finding]) =>
    outdated === true || outdated.some((count) => decides(count, goodsId))
  return new Set(Object.entries(findings).flatMap((entry) => (isOutdated(entry) ? entry[0] : [])))
}

/** A finding without what other counts have corrected since. It is the same object if that is nothing. */
function remainingDifferences(finding: Finding, goodsId: string, count: StoredFindings, corrected: Corrections = {}) {
  const { missing, surplus } = finding
  const changes = correctedSince(finding, corrected)
  const { [wholeGoods]: ofWhole = 0, ...ofPieces } = changes
  const hasSerials = serialsOf(finding).flat().length > 0
  if (!hasSerials && !Object.keys(changes).length) return finding
  const record = goods.get(goodsId) as StoredGoods
  if (hasSerialNumbers(record)) {
    const rest = remainingSerials(finding, goodsId, count, ofPieces)
    return isDeepStrictEqual(serialsOf(rest), serialsOf(finding)) ? finding : { ...finding, ...rest, corrected }
  }
  const changedCells = Object.entries(ofPieces).map(([cell, number]) => {
    const [color, size] = cell.split('/')
    return { color, size, number }
  })
  const rest = hasColorSize(record)
    ? separatedCells([...cellsIn(surplus), ...negative([...cellsIn(missing), ...changedCells])], record)
    : separated(accSubMoreParam([surplus.number, missing.number, fromUnits(ofWhole)]))
  return { ...finding, ...rest, corrected }
}

function findingOf(lines: GoodsLine[], corrected?: Corrections): Finding {
  const [{ goodsId, hmxStorehouseId }] = lines
  const record = goods.get(goodsId) as StoredGoods
  const book = fromUnits(quantityInStock(goodsId, hmxStorehouseId))
  const { missing, surplus } = hasColorSize(record)
    ? byCells(lines, record)
    : hasSerialNumbers(record)
      ? bySerials(lines)
      : byQuantity(lines, book)
  const cost = surplus.number > missing.number ? costOnArrival(lines[0]) : costOf(goodsId, hmxStorehouseId)
  return { book, cost, missing, surplus, corrected }
}

/** The lines by goods id. */
export function linesByGoods(lines: GoodsLine[]): Record<string, GoodsLine[]> {
  const groups: Record<string, GoodsLine[]> = {}
  for (const line of lines) (groups[line.goodsId] ??= []).push(line)
  return groups
}

/**
 * The differences by goods id. All lines of the same goods are counted together. Refuses more differences than the loss
 * and overflow bills could hold: a count that leaves out the colours, sizes or serial numbers misses all of them.
 */
export function findingsOf(lines: GoodsLine[], corrections: Map<string, Corrections>): Record<string, Finding> {
  let details = 0
  return Object.fromEntries(
    Object.entries(linesByGoods(lines)).map(([goodsId, goodsLines]) => {
      const finding = findingOf(goodsLines, corrections.get(goodsId))
      details += countDetails([finding.missing, finding.surplus])
      refuseManyDetails(details, '盘点差异')
      return [goodsId, finding]
    }),
  )
}

/** What a pre-audited count has found, and the loss and overflow bills that were generated from it. */
export interface Findings {
  /** The differences by goods id: those of the pre-audit, less what other counts had corrected when bills were written. */
  findings?: Record<string, Finding>
  generated?: { id: string; kind: number }[]
  /** The counts of the same warehouse that waited for their confirmation at the pre-audit of this one. */
  earlier?: string[]
  /** Older versions did not note it. */
  preAuditTime?: string
}

type StoredFindings = Findings & { id: string; hmxStorehouseId: string }

/**
 * The findings that are still to be corrected, without what other counts have corrected meanwhile. Those that are the
 * same objects as before have not changed. Neither do those of goods that only this count has corrected.
 */
export function remainingFindings(count: StoredFindings): Record<string, Finding> {
  const { id, hmxStorehouseId, findings = {} } = count
  const [corrected, outdated] = [correctedGoods(count), outdatedGoods(count)]
  const corrections = correctionsOfOthers(hmxStorehouseId, id)
  const decides = laterCounts()
  function validFinding(goodsId: string, finding: Finding): Finding {
    const { overruled, includedIn } = finding
    return !overruled || (includedIn && decides(includedIn, goodsId)) ? finding : validFinding(goodsId, overruled)
  }
  function remaining(goodsId: string, finding: Finding) {
    const { missing, surplus } = finding
    const byOthers = corrections.get(goodsId)
    if (outdated.has(goodsId))
      return corrected.has(goodsId) || !(missing.number || surplus.number)
        ? finding
        : { ...finding, ...separated(0), overruled: finding, includedIn: undefined }
    const valid = validFinding(goodsId, finding)
    const isDone = corrected.has(goodsId) && !Object.keys(correctedSince(valid, byOthers)).length
    return isDone ? valid : remainingDifferences(valid, goodsId, count, byOthers)
  }
  return Object.fromEntries(
    Object.entries(findings).map(([goodsId, finding]) => [goodsId, remaining(goodsId, finding)]),
  )
}
