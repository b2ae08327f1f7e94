import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus, preAudited } from '@rules/bill/types'
import { hasSerialNumbers } from '@rules/goods/record'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { daysAfter, daysAgo } from '../core/time'
import type { Posting } from '../ledger/postings'
import { quantityInStock } from '../ledger/stock'
import { toUnits } from '../ledger/units'
import { attributeName } from '../records/attributes'
import { goods, type StoredGoods } from '../records/goods'
import { warehouses } from '../records/warehouses'
import { doubtAboutZeroCost, goodsName } from './checks'
import type { Finding, Findings } from './counting'
import type { CostedLine, StockBill } from './stockBills'
import { bills, lineRowsOf, type StoredBill } from './store'

/**
 * What the user should know before the differences of a stock count are fixed: whatever else has happened to its goods
 * since they were counted, so that the counted and the book quantity may not describe the same moment or the same
 * shelves. A quantity that agrees with the books is no exception: as many pieces may have been sold as were missing.
 */

export interface CountedLine extends CostedLine {
  /** The book stock of the goods, in basic units, that was read before the quantity was entered. */
  bookStock?: number
  /** When it was read. Older versions noted neither. */
  countedSince?: string
  /** Only in requests: the user was asked about the goods before he changed the quantity. */
  isRecounted?: boolean
  /** Only in requests: the line of another count from which this one was copied. */
  copiedId?: string
  /** The count from which the line was copied, after those from which that one had been copied. */
  copiedFrom?: string[]
}

type Count = StoredBill<StockBill<CountedLine>>

const { count, loss, otherOut, overflow, purchaseReturn, serialAdjustment, transfer } = billTypes

/** SQL: whether a bill books the differences of a stock count. */
const isCorrection = `(bill.kind IN (${loss}, ${overflow}) AND bill.category <> '')`

/**
 * SQL: whether a line brings or takes goods of the warehouse in this parameter. The lines of a transfer name only the
 * warehouse that the goods leave.
 */
const movesIn = (storehouse: string) =>
  `(side <> 'none' AND (line.storehouse = ${storehouse} OR bill.kind = ${transfer} AND bill.storehouse = ${storehouse}))`

/** Lists names, of very many only the first ones and how many there are. */
function listed(names: string[], things: string, most = 10): string {
  const all = [...new Set(names)]
  return all.slice(0, most).join('、') + (all.length > most ? `等${all.length}${things}` : '')
}
/** Nobody could look for goods that are not named, so these are many. */
const named = (ids: string[]) => listed(ids.map(goodsName), '种商品', 100)

/** Since when each goods is counted, or since `answered` if that is later. Of several lines, the earliest one decides. */
function countingTimes({ lines, createOrderDate }: Count, answered = '') {
  const times = new Map<string, string>()
  for (const { goodsId, countedSince = createOrderDate } of lines) {
    const other = times.get(goodsId)
    const time = countedSince > answered ? countedSince : answered
    if (!other || time < other) times.set(goodsId, time)
  }
  return times
}

/**
 * The goods that another count has covered since they were counted here, with its number. Two people may have counted
 * them on different shelves, but each count stands for the whole stock of its goods. One that was copied is no other count.
 * Of those that the user was asked about, nothing is said again.
 */
function countedByOthers(
  { id, hmxStorehouseId, lines }: Count,
  since: Map<string, string>,
  answered: string,
): Map<string, string> {
  const copied = new Set(lines.flatMap(({ copiedFrom = [] }) => copiedFrom))
  // Not limited by their dates: the other one may have been begun on an earlier day.
  const confirmed = answered ? "doc ->> '$.preAuditTime'" : `iif(status = ${preAudited}, '~', doc ->> '$.auditTime')`
  const counts = sql(
    `SELECT bill.id, number, ${confirmed} AS confirmed
     FROM bill JOIN bill_head ON bill_head.id = bill.id
     WHERE kind = ${count} AND storehouse = ? AND bill.id <> ? AND status IN (${preAudited}, ${billStatus.audited})
       AND confirmed > ?`,
  )
  const earliest = [...since.values()].sort()[0]
  const found = counts.all(hmxStorehouseId, id, earliest) as { id: number; number: string; confirmed: string }[]
  const others = found
    .filter((other) => !copied.has(String(other.id)))
    .flatMap((other) =>
      lineRowsOf(String(other.id)).flatMap(({ goods }) =>
        since.has(goods) && other.confirmed > since.get(goods)! ? [[goods, other.number] as const] : [],
      ),
    )
  return new Map(others)
}

/** A stock-taking, shelf by shelf, can take this many days. */
const daysOfCounting = 3

/**
 * How many pieces have come into a warehouse since a time, except by counts. A bill that was un-audited and audited again has
 * a new time, but its posting keeps its id.
 */
const arrivedSince = (goods: string, storehouse: string, time: string) =>
  (
    sql(
      `SELECT coalesce(sum(movement.number), 0) AS number
       FROM movement INDEXED BY movement_order LEFT JOIN bill ON bill.id = movement.bill
       WHERE goods = ? AND live = 1 AND movement.storehouse = ? AND movement.number > 0 AND ${isCorrection} IS NOT TRUE
         AND posting > coalesce((SELECT id FROM posting WHERE time <= ? ORDER BY id DESC LIMIT 1), 0)`,
    ).get(goods, storehouse, time) as { number: number }
  ).number

/**
 * The goods that confirmed counts have covered on what may be another shelf, with one of these counts each. Who finishes the
 * count of one shelf before he begins with the next has lost what lies there, and new goods may have been put there since. The
 * pieces counted now are then no more than these together. Who counts the same shelf again finds the quantity of the books, or
 * more. So it is if the loss was taken back when the other shelf came to mind: the quantity of the books is then compared as if
 * it still counted.
 */
function countedElsewhere({ id, hmxStorehouseId }: Count, findings: Record<string, Finding>): [string, string][] {
  const covered = sql(
    `SELECT goods, max(sum(missing), 0) AS missing, sum(iif(isBooked, 0, missing)) AS takenBack, max(number) AS number,
       max(time) AS time
     FROM (
       SELECT goods, iif(bill.kind = ${loss}, line.number, -line.number) AS missing,
         bill.status = ${billStatus.audited} AS isBooked, other.number, '' AS time
       FROM bill INDEXED BY bill_list CROSS JOIN line
         ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
       JOIN bill AS other ON other.id = CAST(bill.category AS INTEGER)
       WHERE bill.kind IN (${loss}, ${overflow}) AND bill.date >= ?1
         AND ${billStatus.audited} IN (bill.status, other.status)
         AND bill.storehouse = ?2 AND bill.category NOT IN ('', ?3)
       UNION ALL SELECT goods, 0, 1, bill.number, doc ->> '$.preAuditTime'
       FROM bill INDEXED BY bill_list CROSS JOIN line
         ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
       JOIN bill_head ON bill_head.id = bill.id
       WHERE bill.kind = ${count} AND bill.date >= ?1 AND bill.status = ${billStatus.audited} AND bill.storehouse = ?2)
     GROUP BY goods`,
  ).all(daysAgo(daysOfCounting), hmxStorehouseId, id) as {
    goods: string
    missing: number
    takenBack: number
    number: string
    time: string
  }[]
  const others = covered.flatMap(({ goods, missing, takenBack, number, time }) => {
    if (!(goods in findings)) return []
    const { book, ...differing } = findings[goods]
    const [inBooks, surplus, short] = [book, differing.surplus.number, differing.missing.number].map(toUnits)
    const counted = inBooks + surplus - short
    const expected = inBooks - takenBack
    const isPart = expected > 0 && counted > 0 && counted - expected < missing
    if (!isPart) return []
    const differs = takenBack ? counted !== expected : surplus + short > 0
    const arrived = time ? arrivedSince(goods, hmxStorehouseId, time) : 0
    // Once the former pieces have been sold, the rest of the new ones can be all there is.
    const elsewhere = missing + (arrived < expected ? arrived : 0)
    // Pieces can have been overlooked, so it is what the quantity is nearer to than to the books, or to both shelves together.
    // As many pieces of another colour or with other serial numbers are no repetition.
    const fromBooks = takenBack ? Math.abs(counted - expected) : surplus + short
    const distance = Math.min(fromBooks, expected + missing - counted)
    const isLikely = elsewhere > 0 && differs && counted - elsewhere < distance
    return missing || isLikely ? [{ goods, number, isLikely }] : []
  })
  return others.some(({ isLikely }) => isLikely) ? others.map(({ goods, number }) => [goods, number]) : []
}

/**
 * The goods that have come or left since they were counted, also if the stock is the same again. What other counts have
 * corrected is no such movement. Un-audited bills leave no movement, but the stock shows them. A piece that has got another
 * serial number is no longer the one that was counted, either.
 */
function movedSince({ hmxStorehouseId, lines }: Count, since: Map<string, string>, bookOf: (goods: string) => number) {
  const rows = sql(
    `SELECT goods, movement.number, posting.time, ${isCorrection} AS corrects
     FROM posting CROSS JOIN movement ON movement.posting = posting.id LEFT JOIN bill ON bill.id = posting.bill
     WHERE posting.time > ?1 AND movement.storehouse = ?2 AND movement.number <> 0
     UNION ALL SELECT goods, 0, time, 0 FROM posting CROSS JOIN serial ON came = posting.id
     WHERE kind = ${serialAdjustment} AND time > ?1 AND storehouse = ?2`,
  ).all([...since.values()].sort()[0], hmxStorehouseId) as {
    goods: string
    number: number
    time: string
    corrects: number | null
  }[]
  const [moved, changes] = [new Set<string>(), new Map<string, number>()]
  for (const { goods, number, time, corrects } of rows) {
    if (!since.has(goods) || time <= since.get(goods)!) continue
    if (!corrects) moved.add(goods)
    changes.set(goods, (changes.get(goods) ?? 0) + number)
  }
  for (const { goodsId, bookStock } of lines)
    if (bookStock !== undefined && toUnits(bookStock) + (changes.get(goodsId) ?? 0) !== toUnits(bookOf(goodsId)))
      moved.add(goodsId)
  return moved
}

/**
 * The saved bills that will bring or take goods of a warehouse, with the goods; only those saved or un-audited after
 * `since`. The differences of other counts are none of them.
 */
const waitingMoves = (storehouse: string, since: string) =>
  sql(
    `SELECT DISTINCT goods, bill.number
     FROM bill INDEXED BY bill_list CROSS JOIN line
       ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
     WHERE bill.kind IN (${Object.keys(billKinds)}) AND bill.status = ${billStatus.saved}
       AND NOT ${isCorrection} AND ${movesIn('?1')}
       AND EXISTS (SELECT 1 FROM bill_step WHERE orderId = CAST(bill.id AS TEXT) AND doc ->> '$.createTime' > ?2)`,
  ).all(storehouse, since) as { goods: string; number: string }[]

/**
 * Goods, colours or sizes of which nothing was entered, and serial numbers that the books do not know. Lines of a prepared
 * list, colours on another shelf and single sizes can be forgotten, copies have no serial numbers, and scans enter neither
 * these nor colours. With a mistyped serial number the quantity still agrees, so the page would show no difference.
 */
function doubtsAboutEntry({ lines }: Count, findings: Record<string, Finding>): string[] {
  const doubts: string[] = []
  const counted = new Set(lines.filter(({ number }) => number).map(({ goodsId }) => goodsId))
  const empty = Object.keys(findings).filter((id) => findings[id].book > 0 && !counted.has(id))
  if (empty.length)
    doubts.push(
      `${named(empty)}的盘点数量为0，账面库存将全部记为报损。如果还没有盘点，请先录入数量或序列号，或者删除该商品。`,
    )

  const entered = new Set(
    lines.flatMap(({ goodsId, attributeOrderInfoRequest }) =>
      attributeOrderInfoRequest.flatMap(({ colorId, sizeId, number }) =>
        Number(number) ? [`${goodsId}/${colorId}`, `${goodsId}/${colorId}/${sizeId}`] : [],
      ),
    ),
  )
  const partlyEmpty = [...counted].flatMap((id) => {
    const cells = findings[id].missing.attributeOrderInfoRequest
      .filter(({ colorId, sizeId }) => !entered.has(`${id}/${colorId}/${sizeId}`))
      .map(({ colorId, sizeId }) => {
        const size = entered.has(`${id}/${colorId}`) ? ` ${attributeName(sizeId)}` : ''
        return attributeName(colorId) + size
      })
    return cells.length ? `${goodsName(id)}（${listed(cells, '种颜色尺码', 100)}）` : []
  })
  if (partlyEmpty.length)
    doubts.push(
      `${listed(partlyEmpty, '种商品', 100)}的盘点数量为0，账面库存将全部记为报损。如果还没有盘点，请先录入数量。`,
    )

  // Goods that are in stock without a cost have a receipt whose price may follow.
  const found = Object.keys(findings).filter((id) => {
    const { book, cost, missing, surplus } = findings[id]
    return book <= 0 && surplus.number > missing.number && toUnits(cost) <= 0
  })
  const unpriced = doubtAboutZeroCost(found, named)
  if (unpriced) doubts.push(unpriced)

  const unknown = Object.entries(findings).flatMap(([id, { surplus }]) =>
    surplus.serialNumberList.map(({ hmxSerialNumber1 }) => `${goodsName(id)}（${hmxSerialNumber1}）`),
  )
  if (unknown.length)
    doubts.push(`账面库存中没有${listed(unknown, '个序列号', 100)}，将记为报溢。如果序列号录入有误，请先更正。`)
  return doubts
}

/**
 * The questions before the pre-audit. `answered` is when the user was asked, if he goes on nevertheless. He may have looked
 * at the shelves before he answered, so what has happened to the goods since then is another question.
 */
export function doubtsAbout(bill: Count, findings: Record<string, Finding>, answered = ''): string[] {
  const doubts = answered ? [] : doubtsAboutEntry(bill, findings)
  const since = countingTimes(bill, answered)
  const others = new Map([
    ...(answered ? [] : countedElsewhere(bill, findings)),
    ...countedByOthers(bill, since, answered),
  ])
  if (others.size)
    doubts.push(
      `${named([...others.keys()])}在${listed([...others.values()], '张单据')}中也盘点过。数量不会相加，以最后预审核的盘点单为准；分处存放的同一商品，请合并到一张单据。`,
    )

  // Of many goods only the first are named: rather those that differ.
  const differs = (id: string) => findings[id].missing.number > 0 || findings[id].surplus.number > 0
  const differingFirst = (ids: string[]) => [...ids.filter(differs), ...ids.filter((id) => !differs(id))]

  // The book stock in the lines is that of the count, not that of the question.
  const moved = movedSince(answered ? { ...bill, lines: [] } : bill, since, (id) => findings[id].book)
  if (moved.size)
    doubts.push(
      `${named(differingFirst([...moved]))}在盘点期间有出入库。如果盘点数量不含这些变动，请先改为现在的数量。`,
    )

  const waiting = waitingMoves(bill.hmxStorehouseId, answered).filter(({ goods }) => since.has(goods))
  if (waiting.length) {
    const [ids, numbers] = [waiting.map(({ goods }) => goods), waiting.map(({ number }) => number)]
    doubts.push(
      `${named(differingFirst(ids))}在未审核的${listed(numbers, '张单据')}中。如果货物已经出入库，请先审核该单据，否则数量会重复增减。`,
    )
  }
  return doubts
}

/** What has been done with bills since the pre-audit of the count ?1. */
const stepsSincePreAudit = `WITH step AS (
  SELECT CAST(orderId AS INTEGER) AS bill, doc ->> '$.operationType' AS name, doc ->> '$.createTime' AS time
  FROM bill_step
  WHERE id > (SELECT max(id) FROM bill_step WHERE orderId = ?1 AND doc ->> '$.operationType' = '预审核'))`

/**
 * The goods that corrected bills no longer name, or name in another warehouse, with these bills. Their former lines are not
 * kept, but the stock differs from that of the pre-audit by more than the bills that were audited since.
 */
function takenOffBills({ id, hmxStorehouseId, findings = {} }: Count & Findings, differing: Set<string>) {
  const edited = sql(
    `${stepsSincePreAudit} SELECT number FROM bill WHERE id IN (SELECT bill FROM step WHERE name = '反审')
       AND id IN (SELECT bill FROM step WHERE name = '修改') AND NOT ${isCorrection}`,
  ).all(id) as { number: string }[]
  if (!edited.length) return []
  const rows = sql(
    `${stepsSincePreAudit} SELECT goods, sum(number) AS number FROM movement WHERE storehouse = ?2 AND posting IN (
       SELECT posting.id FROM step JOIN posting ON posting.bill = step.bill AND posting.live WHERE name = '审核')
     GROUP BY goods`,
  ).all(id, hmxStorehouseId) as { goods: string; number: number }[]
  const changes = new Map(rows.map(({ goods, number }) => [goods, number]))
  // The user may have added goods to the loss or overflow bill that were not counted.
  const isTakenOff = (goods: string) =>
    goods in findings &&
    toUnits(findings[goods].book) + (changes.get(goods) ?? 0) !== quantityInStock(goods, hmxStorehouseId)
  return [...differing].filter(isTakenOff).flatMap((goods) => edited.map(({ number }) => ({ goods, number })))
}

/**
 * The question before the differences in serial numbers are compared with the books again: whether a bill with some of them
 * was un-audited since the pre-audit. Such a difference seems to be gone, but comes back as soon as the bill is audited.
 */
export function doubtAboutSerials({ id, findings = {} }: Count & Findings): string | undefined {
  const differs = ({ goodsId, serialNumberList }: CountedLine) => {
    const { missing, surplus } = findings[goodsId] ?? {}
    const differing = [missing, surplus].flatMap((pieces) => pieces?.serialNumberList ?? [])
    return serialNumberList.some((one) => differing.some((other) => other.hmxSerialNumber1 === one.hmxSerialNumber1))
  }
  const unaudited = sql(
    `${stepsSincePreAudit} SELECT DISTINCT CAST(bill.id AS TEXT) AS id FROM step JOIN bill ON bill.id = step.bill
     JOIN line ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
     WHERE name = '反审' AND bill.status = ${billStatus.saved} AND NOT ${isCorrection}
       AND goods IN (SELECT value FROM json_each(?2))`,
  ).all(id, JSON.stringify(Object.keys(findings))) as { id: string }[]
  const found = unaudited.flatMap((row) => {
    const { orderNumber, lines } = bills.get<StockBill<CountedLine>>(row.id)!
    return lines.filter(differs).map(({ goodsId }) => ({ goodsId, orderNumber }))
  })
  if (!found.length) return
  const [ids, numbers] = [found.map(({ goodsId }) => goodsId), found.map(({ orderNumber }) => orderNumber)]
  return `${named(ids)}有差异的序列号在反审后未审核的${listed(numbers, '张单据')}中。请先审核，否则这些差异不会调整。`
}

const noPieces = { attributeOrderInfoRequest: [] }

/** Whether a bill has one of the colours and sizes that differ. All other goods are only compared as a whole. */
function hasDifferingCells({ id, goods }: { id: number; goods: string }, findings: Record<string, Finding>): boolean {
  const cellsOf = (pieces: Pick<CountedLine, 'attributeOrderInfoRequest'>[]) =>
    pieces.flatMap((one) => one.attributeOrderInfoRequest).map(({ colorId, sizeId }) => `${colorId}/${sizeId}`)
  const { missing = noPieces, surplus = noPieces } = findings[goods] ?? {}
  const differing = new Set(cellsOf([missing, surplus]))
  if (!differing.size) return true
  const { lines } = bills.get<StockBill>(id)!
  return cellsOf(lines.filter(({ goodsId }) => goodsId === goods)).some((cell) => differing.has(cell))
}

/**
 * The question before the differences of a count are booked: whether a bill of the same day or earlier explains one of them,
 * which would then be corrected twice. Who looks for the reasons after the pre-audit enters forgotten bills, corrects wrong
 * ones, and adds forgotten goods to saved ones. Of the bills of later days, what comes in may have lain there already: a
 * delivery that is unpacked in the evening is often entered the next morning. What leaves then is a reason only if it is just
 * the missing quantity, like that of forgotten sales, or if its bills are often entered late and seldom otherwise, like those
 * of breakages (`enteredLate`). New or changed bills of the same day that somebody else still has to audit can also explain a
 * part of it, but not more, unless they were entered later than on their day. Serial numbers are compared one by one. A bill
 * that was only un-audited and audited again explains nothing.
 */
export function doubtAboutReasons(bill: Count & Findings, differing: Set<string>): string | undefined {
  const { id, hmxStorehouseId, preAuditTime = '', findings = {} } = bill
  const isSurplus = ({ surplus }: Finding) => surplus.number > 0 && !surplus.serialNumberList.length
  const surplus = Object.keys(findings).filter((goods) => isSurplus(findings[goods]))
  const rows = sql(
    `${stepsSincePreAudit} SELECT goods, bill.id, bill.number, sum(iif(side = 'out' AND line.storehouse = ?3, line.number, 0)) AS taken,
       max(bill.date <= ?2 AND (isLate OR NOT waits)
         OR (side = 'in' OR line.storehouse <> ?3) AND goods IN (SELECT value FROM json_each(?4))) AS isReason,
       bill.date <= ?2 OR bill.kind IN (${String(enteredLate)}) AS canBePart
     FROM (
       SELECT bill.*, max(name = '新增' AND substr(step.time, 1, 10) > date) AS isLate,
         status = ${billStatus.saved} AND (max(name = '新增') OR NOT max(name = '反审')) AS waits
       FROM step JOIN bill ON bill.id = step.bill
       WHERE name IN ('新增', '修改', '反审', '红冲') AND NOT ${isCorrection}
       GROUP BY bill.id
       HAVING CASE status WHEN ${billStatus.audited} THEN max(name <> '反审')
         ELSE waits OR max(name = '新增') = 0 AND max(name IN ('反审', '红冲')) END) AS bill
     JOIN line ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
     WHERE ${movesIn('?3')} GROUP BY goods, bill.id`,
  ).all(id, preAuditTime.slice(0, 10), hmxStorehouseId, JSON.stringify(surplus)) as {
    goods: string
    id: number
    number: string
    taken: number
    isReason: number
    canBePart: number
  }[]
  const missingUnits = (goods: string) => {
    const { number = 0, serialNumberList = [] } = findings[goods]?.missing ?? {}
    return serialNumberList.length ? 0 : toUnits(number)
  }
  const takenTogether = new Map<string, number>()
  for (const { goods, taken } of rows) takenTogether.set(goods, (takenTogether.get(goods) ?? 0) + taken)
  function explainsMissing({ goods, taken, canBePart }: (typeof rows)[number]) {
    const missing = missingUnits(goods)
    return taken > 0 && ((canBePart ? taken <= missing : taken === missing) || takenTogether.get(goods) === missing)
  }
  const inLines = rows.filter(
    (row) => differing.has(row.goods) && (row.isReason || explainsMissing(row)) && hasDifferingCells(row, findings),
  )
  const known = new Set(inLines.map(({ goods }) => goods))
  const others = new Set([...differing].filter((goods) => !known.has(goods)))
  const found = [...inLines, ...takenOffBills(bill, others)]
  if (!found.length) return
  const [ids, numbers] = [found.map(({ goods }) => goods), found.map(({ number }) => number)]
  // If only colours or sizes differ, the page generates no bills that the user could correct.
  const remedy = bill.generated?.length ? '修改报损单或报溢单' : '重新盘点这些商品'
  return `${named(ids)}在预审核后录入或更正的${listed(numbers, '张单据')}中。如果差异由此产生，请先${remedy}，否则会重复调整。`
}

export type Quantities = Record<string, number>

/**
 * How much a bill brings (above 0) or takes (below 0), in ledger units: by goods and warehouse, and also by colour and size.
 */
export function quantitiesMoved({ moves = [], cells = [] }: Pick<Posting, 'moves' | 'cells'>): Quantities {
  const quantities: Quantities = {}
  const add = (number: number, ...place: string[]) =>
    (quantities[place.join('/')] = (quantities[place.join('/')] ?? 0) + number)
  for (const { goods, storehouse, number } of moves) add(number, goods, storehouse)
  for (const { goods, storehouse, color, size, number } of cells) add(number, goods, storehouse, color, size)
  return quantities
}
const hasCell = (place: string) => place.split('/').length > 2

const isNumbered = (goodsId: string) => hasSerialNumbers(goods.get(goodsId) as StoredGoods)

interface Correction {
  id: number
  number: string
  count: string
  /** How many pieces it has brought or taken, in ledger units. */
  pieces: number
  /** Whether the count came after the bill. Null if the bill was never audited. */
  isLater: number | null
}

/** SQL: whether a bill was audited, voided or reversed after the last step of the bill ?1. */
const isChangedSince = `bill_step.id > (SELECT max(id) FROM bill_step WHERE orderId = ?1)
  AND doc ->> '$.operationType' IN ('审核', '作废', '红冲')`

const correctionsSince = (bill: string) =>
  sql(
    `SELECT CAST(bill.id AS TEXT) AS id, bill.kind, status, storehouse, category AS count,
       max(doc ->> '$.createTime') AS time
     FROM bill INDEXED BY bill_list CROSS JOIN bill_step ON orderId = CAST(bill.id AS TEXT)
     WHERE ${isCorrection} AND ${isChangedSince} GROUP BY bill.id`,
  ).all(bill) as { id: string; kind: number; status: number; storehouse: string; count: string; time: string }[]

/**
 * The goods of other bills from before a count that were changed after its confirmation. The loss or overflow may have been
 * corrected because of them.
 */
const otherGoodsSince = (bill: string, confirmed: string) =>
  sql(
    `SELECT DISTINCT goods FROM (
       SELECT DISTINCT bill.id, kind, date FROM bill_step CROSS JOIN bill ON bill.id = CAST(orderId AS INTEGER)
       WHERE ${isChangedSince} AND doc ->> '$.createTime' > ?2 AND date <= substr(?2, 1, 10) AND NOT ${isCorrection}
     ) AS bill
     JOIN line ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)`,
  ).all(bill, confirmed) as { goods: string }[]

/** Goods may have come in or left before a count if their bill is entered this many days later. */
const daysUntilEntry = 3

/** The outbound bills that are entered so late, and seldom enough to ask about. */
const enteredLate: number[] = [loss, otherOut, purchaseReturn]

/**
 * The bills by which goods go to another warehouse or into the workshop. These are often entered late, too, but there are so
 * many that only the exact quantity tells.
 */
const movedWithin: number[] = [transfer, billTypes.picking, billTypes.disassembly]

/** The bills with which customers bring back what was sold to them. */
const fromCustomers: number[] = [billTypes.salesReturn, billTypes.salesExchange]

/** SQL: how many pieces a movement has brought or taken, of the colour ?6 and size ?7 if they are not empty. */
const piecesMoved = `CASE ?6 WHEN '' THEN movement.number ELSE (
  SELECT sum(number) FROM cell
  WHERE cell.posting = movement.posting AND cell.goods = movement.goods AND color = ?6 AND size = ?7) END`

/**
 * The date of an audited bill that was cancelled on the day on which this one was entered in its place, such as a sale of the
 * wrong goods. The new one has the present date, but its goods left with the former.
 */
const dateOfCancelled = (bill: string) =>
  (
    sql(
      `SELECT max(former.date) AS date FROM bill JOIN bill AS former INDEXED BY bill_list
         ON former.kind = bill.kind AND former.date BETWEEN date(bill.date, '-30 days') AND bill.date
         AND former.status IN (${billStatus.voided}, ${billStatus.reversed}) AND former.partner = bill.partner
       WHERE bill.id = ?1 AND bill.partner <> '' AND EXISTS (
         SELECT 1 FROM bill_step WHERE orderId = CAST(former.id AS TEXT) AND doc ->> '$.operationType' = '审核')
       AND EXISTS (
         SELECT 1 FROM bill_step WHERE orderId = CAST(former.id AS TEXT) AND doc ->> '$.operationType' IN ('作废', '红冲')
           AND substr(doc ->> '$.createTime', 1, 10) = substr(
             (SELECT doc ->> '$.createOrderDate' FROM bill_head WHERE id = ?1), 1, 10))`,
    ).get(bill) as { date: string | null }
  ).date

/**
 * The losses and overflows by which confirmed counts have already corrected what changes the stock now: a wrong quantity in
 * a bill from before the count, or a bill that was forgotten then. The date of a new bill does not always tell: sales are
 * often entered in the evening, and deliveries days after they were unpacked. Such a bill can be the reason if it brings in
 * surplus goods, of which some may have been sold, or takes out at most the missing quantity. Sales can be it only on the day
 * of the count, since later ones would ask too often without reason.
 */
function countedDifferences(bill: StoredBill & { count?: string }, before: Quantities, after: Quantities) {
  const { id, kind: billKind, createOrderDate, addedTimes = {} } = bill
  const isNew = !Object.keys(before).length
  const date = (isNew && dateOfCancelled(id)) || bill.date
  const isForgotten = createOrderDate.slice(0, 10) > date
  const corrections = sql(
    `SELECT movement.id, bill.number, category AS count, ${piecesMoved} AS pieces, posting > coalesce(
       (SELECT posting FROM former_posting WHERE bill = ?1), (SELECT id FROM posting WHERE bill = ?1 AND live)) AS isLater
     FROM movement INDEXED BY movement_kind JOIN bill ON bill.id = movement.bill
     WHERE goods = ?2 AND live = 1 AND movement.kind = ?3 AND movement.date >= ?4 AND movement.storehouse = ?5
       AND category NOT IN ('', ?8) AND (?6 = '' OR EXISTS (
         SELECT 1 FROM cell WHERE cell.posting = movement.posting AND cell.goods = ?2 AND color = ?6 AND size = ?7))`,
  )
  // The user was asked at such a bill, and has left the correction as it is. Else each sale of goods that differed would ask.
  // A sale after the count says nothing about a return or breakage from before it.
  const formerBill = sql(
    `SELECT 1 FROM movement INDEXED BY movement_order JOIN bill ON bill.id = movement.bill
     WHERE goods = ?2 AND live = 1 AND movement.id > ?1 AND movement.storehouse = ?5 AND NOT ${isCorrection}
       AND bill.time > (SELECT time FROM posting WHERE id = (SELECT posting FROM movement WHERE id = ?1))
       AND (?3 > 0 OR movement.kind IN (${String(enteredLate)})
         OR ?8 = 0 AND movement.date <= (SELECT date FROM movement WHERE id = ?1))
       AND ${piecesMoved} BETWEEN min(?3, ?4) AND max(?3, ?4)`,
  )
  const enteredSince = sql(
    `SELECT coalesce(sum(${piecesMoved}), 0) AS number FROM movement INDEXED BY movement_order JOIN bill ON bill.id = movement.bill
     WHERE goods = ?2 AND live = 1 AND posting > coalesce((SELECT id FROM posting WHERE time <= ?1 ORDER BY id DESC LIMIT 1), 0)
       AND (movement.date <= ?4 OR movement.kind IN (${String(movedWithin)})) AND bill.time > ?1 AND movement.storehouse = ?5 AND NOT ${isCorrection}
       AND bill.id <> ?3`,
  )
  const serialsMovedBy = sql(
    'SELECT first FROM serial WHERE came = (SELECT posting FROM movement WHERE id = ?) AND goods = ?',
  )
  // A count of the whole shop is long, and has corrected many of the goods.
  const head = memoize((id: string) => bills.head<Count & Findings>(id)!)
  const corrected = memoize(() => correctionsSince(id))
  const others = memoize((confirmed: string) => new Set(otherGoodsSince(id, confirmed).map(({ goods }) => goods)))
  const linesOf = memoize((correction: string) => new Map(lineRowsOf(correction).map((row) => [row.goods, row.number])))
  /**
   * Whether the user has corrected a loss or overflow of the goods since the last step of the bill, as the question says. He
   * then knows which of several counts the bill explains.
   */
  const isAdjusted = (goodsId: string, storehouse: string, kind: number) =>
    corrected().some((one) => {
      const { status, auditTime = '' } = head(one.count)
      if (one.kind !== kind || one.storehouse !== storehouse || status !== billStatus.audited) return false
      const number = linesOf(one.id).get(goodsId) ?? 0
      const former = Math.abs(head(one.id).formerQuantities?.[`${goodsId}/${storehouse}`] ?? 0)
      const [before, now] = one.status === billStatus.audited ? [former, number] : [former || number, 0]
      return before !== now && one.time > auditTime && !others(auditTime).has(goodsId)
    })
  /** Whether an overflow has brought in a serial number that is in the bill, too. */
  const hasFound = (movement: number, goodsId: string) =>
    (serialsMovedBy.all(movement, goodsId) as { first: string }[]).some(({ first }) =>
      (bill as StoredBill<StockBill>).lines.some(
        (line) => line.goodsId === goodsId && line.serialNumberList.some((one) => one.hmxSerialNumber1 === first),
      ),
    )
  /**
   * Whether this bill and those that were entered for the day of a count after it are together just what the count has missed:
   * 3 pieces were sold, and 2 were fetched from the store room to replace them. A sale of at most the missing pieces has asked.
   */
  function completesMissing({ id: correction, count, pieces }: Correction, change: number, place: string[]): boolean {
    const [goodsId, storehouse, color, size] = place
    const { preAuditTime, findings = {} } = head(count)
    if (!isNew || pieces >= 0 || !preAuditTime || !findings[goodsId] || isNumbered(goodsId)) return false
    if (formerBill.get(correction, goodsId, -1, pieces, storehouse, color, size, 0)) return false
    const { number, attributeOrderInfoRequest: cells } = findings[goodsId].missing
    const cell = cells.find(({ colorId, sizeId }) => colorId === color && sizeId === size)
    const missing = toUnits(color ? Number(cell?.number ?? 0) : number)
    const day = preAuditTime.slice(0, 10)
    const others = enteredSince.get(preAuditTime, goodsId, Number(id), day, storehouse, color, size) as {
      number: number
    }
    return others.number !== 0 && others.number + change === -missing
  }
  function includesBill(correction: Correction, change: number, place: string[]): boolean {
    const { id, count, pieces, isLater } = correction
    const { status, preAuditTime } = head(count)
    // A count that waits for its final confirmation asks itself (`doubtAboutReasons`).
    if (status !== billStatus.audited) return false
    const key = place.filter(Boolean).join('/')
    // A forgotten bill can have been entered with the wrong goods, or too few of them, and is corrected only now.
    const isCompleted = change * (after[key] ?? 0) > 0
    if (isLater || (isLater !== null && !isCompleted) || !preAuditTime) return Boolean(isLater)
    // A bill that somebody has set aside can have got the goods only after the count.
    if (preAuditTime >= (addedTimes[key] ?? createOrderDate)) return false
    if (isForgotten && preAuditTime.slice(0, 10) >= date) return true
    const [goodsId, storehouse, color, size] = place
    // Missing serial numbers can't be sold. Found ones can come in once they have left again.
    if (isNumbered(goodsId)) return change > 0 && !fromCustomers.includes(billKind) && hasFound(id, goodsId)
    // About such bills of the day of the count, `likelyDifferences` decides.
    if (change < Math.min(pieces, 0) && date > preAuditTime.slice(0, 10)) return false
    // Cartons are of one size, so that the next one says nothing about that which came before the count.
    if (change > 0 && change === pieces && !fromCustomers.includes(billKind)) return true
    if (completesMissing(correction, change, place)) return true
    return !formerBill.get(id, goodsId, change, pieces, storehouse, color, size, Number(enteredLate.includes(billKind)))
  }
  const places = Object.keys({ ...before, ...after })
  // Who reverses a sale of too few pieces enters it again, perhaps days after the count has missed the others.
  const isTakenBack = !Object.keys(after).length && !bill.count
  // The loss of a white shirt has nothing to do with the sale of a black one.
  const divided = new Set(places.filter(hasCell).map((place) => place.split('/', 2).join('/')))
  function differencesAt(place: string, isLate: boolean) {
    const change = (after[place] ?? 0) - (before[place] ?? 0)
    if (!change || divided.has(place)) return []
    const [goodsId, storehouse, color = '', size = ''] = place.split('/')
    const isPrompt = !isNew || (change < 0 && !isLate)
    const earliest = daysAfter(date, -daysUntilEntry)
    function correctedIn(storehouse: string, kind: number, since = isPrompt ? date : earliest, moved = change) {
      const parameters = [Number(id), goodsId, kind, since, storehouse, color, size, bill.count ?? '']
      const rows = corrections.all(...parameters) as unknown as Correction[]
      const place = [goodsId, storehouse, color, size]
      const found = rows.filter((row) => includesBill(row, moved, place))
      if (!found.length || isAdjusted(goodsId, storehouse, kind)) return []
      return found.map((row) => {
        const { number, pieces, isLater } = row
        const isLast = completesMissing(row, moved, place)
        const takesMore = !isLater && !isForgotten && moved < Math.min(pieces, 0) && !isLast
        const isPart = moved * pieces > 0 && Math.abs(pieces) < Math.abs(moved)
        return { goodsId, number, kind, pieces, isLater, takesMore, isPart, isLast }
      })
    }
    if (change < 0) {
      const losses = correctedIn(storehouse, loss)
      if (losses.length || !isNew || !movedWithin.includes(billKind)) return losses
      return correctedIn(storehouse, loss, earliest).filter(({ pieces, isLast }) => pieces === change || isLast)
    }
    const [former, left] = [before[place] ?? 0, after[place] ?? 0]
    // A forgotten sale was not asked about if it was entered with more pieces than were missing.
    if (left < 0 && !isForgotten) {
      const losses = correctedIn(storehouse, loss, date, left)
      const unasked = losses.filter(({ pieces, isLater }) => !isLater && former < pieces)
      if (unasked.length) return unasked
    }
    const surplus = correctedIn(storehouse, overflow)
    if (isNew && !fromCustomers.includes(billKind))
      return [...surplus, ...correctedIn(storehouse, loss).filter(({ isLast }) => isLast)]
    if (!isTakenBack || isNumbered(goodsId)) return surplus
    // Also in the warehouses for which a sale can be entered again, if as many pieces are missing there.
    const missing = warehouses
      .find()
      .flatMap((one) => correctedIn(one.id, loss).filter(({ pieces }) => one.id === storehouse || pieces <= -change))
    return [...surplus, ...missing]
  }
  const isLate = enteredLate.includes(billKind)
  /**
   * A sale of more than was missing is seldom the reason. But one bill can have all sales of the day, from before the count
   * and after it. It then has several of the missing goods.
   */
  function likelyDifferences(isLate: boolean) {
    const all = places.flatMap((place) => differencesAt(place, isLate))
    const counts = new Map<string, number>()
    for (const { number } of all) counts.set(number, (counts.get(number) ?? 0) + 1)
    return all.filter(({ number, takesMore }) => !takesMore || counts.get(number)! > 1)
  }
  const found = likelyDifferences(isLate)
  // A forgotten transfer or exchange that explains surplus goods in one place explains the missing ones in the other, too.
  const explainsBoth = !isLate && found.some(({ kind }) => kind === overflow)
  return explainsBoth ? likelyDifferences(true) : found
}

/**
 * The questions before a bill that is audited, voided or reversed corrects the stock once more by what a count has
 * corrected. `before` is what the bill had moved until now, or until it was un-audited, and `after` what it moves now.
 */
export function doubtsAboutCounted(
  bill: StoredBill & { count?: string },
  before: Quantities = {},
  after: Quantities = {},
): (string | undefined)[] {
  // Mistyped counts have wrong differences, too, which a later count has set right. A new one asks itself.
  const isWaiting = bill.count && bills.head(bill.count)?.status !== billStatus.audited
  const found = isWaiting ? [] : countedDifferences(bill, before, after)
  function ask(differences: typeof found, remedy: string): string | undefined {
    if (!differences.length) return undefined
    const [ids, numbers] = [differences.map(({ goodsId }) => goodsId), differences.map(({ number }) => number)]
    // Something else has hidden the rest, such as a theft. A loss or overflow that is taken off whole does not show it.
    const parts = differences.filter(({ isPart }) => isPart).map(({ goodsId }) => goodsId)
    const rest = parts.length ? `本单中${named(parts)}的数量多于差异，单据录齐后请核对实物，不符请重新盘点。` : ''
    const cause = differences.some(({ isLast }) => isLast) ? '本单和盘点后录入的其他单据' : '本单'
    return `${named(ids)}盘点后已由${listed(numbers, '张单据')}调整。如果差异由${cause}产生，${remedy}，否则会重复调整。${rest}`
  }
  const losses = found.filter(({ kind }) => kind === loss)
  const overflows = found.filter(({ kind }) => kind === overflow)
  const numbered = overflows.filter(({ goodsId }) => isNumbered(goodsId))
  const plain = overflows.filter(({ goodsId }) => !isNumbered(goodsId))
  // What was found may have been sold since, and can't be taken back before this bill has brought it in. A serial number
  // that was sold can't be taken back at all.
  return [
    ask(losses, '请先反审并修改该单据'),
    ask(plain, '请继续，然后反审并修改该单据'),
    ask(numbered, '请继续，然后将实际已不在仓库的序列号报损'),
  ]
}
