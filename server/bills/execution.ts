import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes, carrierItems, executedBy, executedKind } from '@rules/bill/numbers'
import { getOrderStatusText } from '@rules/bill/status'
import { billStatus, execution, type BillLine, type TradeBill } from '@rules/bill/types'
import { round } from '@rules/exact'
import { Refusal } from '../core/api'
import { sql } from '../core/database'
import { memoize } from '../core/memo'
import { fromUnits, sumUnits, toUnits } from '../ledger/units'
import { debtOf, findItem } from '../ledger/items'
import { calledInQuantity, type Link } from '../ledger/links'
import { carrierName } from '../records/carriers'
import { goodsName } from './checks'
import { quantitiesMoved, type Quantities } from './countDoubts'
import { basicUnits } from './moves'
import { familyOf } from './family'
import { hasCalledPrice, sourceLine } from './prices'
import {
  bills,
  lineRowsOf,
  lineRowWithId,
  setExecuted,
  wasEndedByHand,
  type BillColumns,
  type Head,
  type StoredBill,
} from './store'

/** Links lines to the bills from which they were called in (调单), and tracks how far orders and plans are executed. */

type CallingLine = Pick<BillLine, 'id' | 'number' | 'unitScale' | 'callDocumentId' | 'callDocumentType'>

/** The links of called-in lines. Only lines from bills of `sourceKind` are linked; all others are mere copies. */
export const linksOf = (lines: CallingLine[], sourceKind?: number): Link[] =>
  lines.flatMap((line) => {
    if (!line.callDocumentId) return []
    const source = lineRowWithId(line.callDocumentId)
    if ((source?.kind ?? Number(line.callDocumentType)) !== sourceKind) return []
    return { line: line.id, sourceBill: source?.bill ?? '', sourceLine: source?.id ?? '', number: basicUnits(line) }
  })

/** Refuses links to lines that have been deleted or changed, and to orders that cannot be executed any more. */
export function checkLinks(links: Link[], { lines }: BillColumns, { endedOrders = [] }: Head): void {
  const goodsOf = new Map(lines.map(({ id, goods }) => [id, goods]))
  const headOf = memoize((id) => bills.head(id))
  for (const { line, sourceBill, sourceLine } of links) {
    const source = headOf(sourceBill)
    if (!source) throw new Refusal('调用的单据已没有这一行商品，请删除该行后重新调单')
    const refuse = (fault: string) => new Refusal(`调用的单据${source.orderNumber}${fault}`)
    if (source.status !== billStatus.audited) throw refuse('不是已审核状态')
    if (source.execution === execution.terminated && !endedOrders.includes(sourceBill)) throw refuse('已终止')
    if (lineRowWithId(sourceLine)!.goods !== goodsOf.get(line)) throw refuse('中的商品与本单不一致')
  }
}

/** The kinds of bills that make or buy the goods of a sales order. They do not execute it. */
const preparingKinds: number[] = [billTypes.plan, billTypes.purchaseOrder]

/**
 * The kind of bill whose lines this kind executes or returns, or whose goods it makes or buys, or, for a picking, takes
 * materials for.
 */
function sourceKindOf(kind: number): number | undefined {
  if (preparingKinds.includes(kind)) return billTypes.salesOrder
  return kind === billTypes.picking ? billTypes.plan : executedKind(kind)
}

/** The quantities of a line by colour and size. */
const colorsOf = ({ attributeOrderInfoRequest: cells = [] }: Partial<BillLine>) =>
  cells.map(({ colorId, sizeId, number }) => [colorId, sizeId, Number(number)].join()).sort()

/**
 * What other bills take over from this one: its partner, warehouses, goods, quantities and prices, and in trade its
 * handler, for whom sales and debts count. The costs of materials do not count, because they change by themselves.
 */
function termsOf(bill: StoredBill): string {
  const { partner, storehouse, outStorehouse, rebate, lines } = familyOf(bill.kind).columns(bill)
  const isPriced = billKinds[bill.kind].trade
  const terms = lines.map(({ goods, storehouse, number, gift, list, amount, tax }, index) => {
    const colors = colorsOf(bill.lines[index])
    return JSON.stringify([goods, storehouse, number, gift, colors, isPriced && [list, amount, tax]])
  })
  const handler = isPriced && bill.sysUserId
  return JSON.stringify([partner, handler, storehouse, outStorehouse, rebate, terms.sort()])
}

/** How much of which goods a bill has: all that matters to those who make or buy them for an order. */
function quantitiesOf(bill: StoredBill): string {
  const { lines } = familyOf(bill.kind).columns(bill)
  return JSON.stringify(
    lines.map(({ goods, number }, index) => JSON.stringify([goods, number, colorsOf(bill.lines[index])])).sort(),
  )
}

const rebateOf = (bill: StoredBill) => familyOf(bill.kind).columns(bill).rebate

/**
 * The revisions of a bill in which its terms, its quantities and its rebate were changed last; 0 if they never were.
 * `stored` is the former version.
 */
export function revisionsOf(bill: StoredBill, stored?: StoredBill) {
  const { termsRevision = 0, quantityRevision = 0, rebateRevision = 0 } = stored ?? {}
  const former = { termsRevision, quantityRevision, rebateRevision }
  if (!stored || !executedBy[bill.kind] || termsOf(stored) === termsOf(bill)) return former
  return {
    termsRevision: bill.revision,
    quantityRevision: quantitiesOf(stored) === quantitiesOf(bill) ? quantityRevision : bill.revision,
    rebateRevision: rebateOf(stored) === rebateOf(bill) ? rebateRevision : bill.revision,
  }
}

const presentRevision = (id: string) => bills.head(id)!.termsRevision ?? 0

/** The present revisions of the bills from which lines were called in, so that the next audit does not ask again. */
export const presentSources = ({ sources = {} }: Head): Record<string, number> =>
  Object.fromEntries(Object.keys(sources).map((id) => [id, presentRevision(id)]))

/**
 * The bills from which lines were called in, each with its `termsRevision` when that was done. Lines that the `stored`
 * version already has keep theirs. If the lines of a bill came at different times, the first counts.
 */
export function sourcesOf(
  kind: number,
  { lines }: BillColumns,
  sent: (Partial<SentCall> & { id: string })[],
  stored?: StoredBill,
): Record<string, number> {
  const storedLines = new Set(stored?.lines.map(({ id }) => id))
  const read = new Map(sent.map(({ callDocumentId, calledRevision }) => [callDocumentId, calledRevision]))
  const present = memoize(presentRevision)
  // Nothing tells any more from which bill a line came that has been deleted there.
  const isDeleted = lines.some(({ id, source }) => source && storedLines.has(id) && !lineRowWithId(source))
  const sources: Record<string, number> = { ...(isDeleted && stored?.sources) }
  for (const { id, source } of lines) {
    const called = source ? lineRowWithId(source) : undefined
    if (!called || called.kind !== sourceKindOf(kind)) continue
    const { bill } = called
    const former = storedLines.has(id) ? stored?.sources?.[bill] : undefined
    sources[bill] = Math.min(sources[bill] ?? Infinity, former ?? read.get(source) ?? present(bill))
  }
  return sources
}

/**
 * The question before the audit of a bill if any from which it was called in has other terms now: it still has the former
 * partner, quantities and prices. So does a purchase return if its receipt does not count any more, as when that was
 * voided and entered anew, and a purchase order or plan if its sales order does not; all other bills are refused then.
 */
export function doubtAboutSources({ kind: ownKind, sources = {} }: Head): string | undefined {
  const isPreparing = preparingKinds.includes(ownKind)
  const changes = Object.keys(sources).flatMap((id) => {
    const source = bills.head(id)!
    const { kind, orderNumber, termsRevision = 0, quantityRevision = 0 } = source
    const isEnded = isPreparing && source.execution === execution.terminated
    const status = isEnded ? billStatus.terminated : source.status
    // Goods can be bought or made for an order before its audit. Selling prices do not matter to that.
    const counts = status === billStatus.audited || (isPreparing && status === billStatus.saved)
    const changed = isPreparing ? quantityRevision : termsRevision
    const change = counts ? sources[id] < changed && '在调用后有修改' : `现在${getOrderStatusText(status)}`
    return change ? billKinds[kind].name + orderNumber + change : []
  })
  return changes.length ? `${changes.join('、')}，请核对本单是否也要更改。` : undefined
}

const lineTerms = ['discountRate', 'taxRate', 'isGive'] as const

const hasCalledTerms = (line: BillLine): boolean => {
  const source = sourceLine(line)
  return !source || (hasCalledPrice(line) && lineTerms.every((term) => source[term] === line[term]))
}

/**
 * The kinds whose goods others return or write off without keeping them from being taken back. Lent goods that come back at
 * a typed cost are among these. So are the goods that are bought or made for a sales order.
 */
const followerKinds: Record<number, number[]> = {
  [billTypes.receipt]: [billTypes.purchaseReturn],
  [billTypes.salesReturn]: [billTypes.loss],
  [billTypes.otherOut]: [billTypes.otherIn],
  [billTypes.salesOrder]: preparingKinds,
}

const followersOf = ({ kind, lines }: ExecutedBill) =>
  followerKinds[kind].flatMap((by) => executingLines({ kind, lines }, by))

/** The lines that were deleted after others had returned, written off or prepared their goods, as when these were picked anew. */
export function deletedSourcesOf({ kind, lines }: StoredBill, stored?: StoredBill): string[] | undefined {
  if (!stored || !followerKinds[kind]) return undefined
  const present = new Set(lines.map(({ id }) => id))
  const former = [...stored.lines.map(({ id }) => id), ...(stored.deletedSources ?? [])]
  const deleted = former.filter((id) => !present.has(id)).map((id) => ({ id }))
  const called = deleted.length ? followersOf({ kind, lines: deleted }) : []
  return called.length ? [...new Set(called.map(({ sourceLine }) => sourceLine))] : undefined
}

/** The lines that return, write off or prepare the goods of a bill, also those of deleted lines. */
const followingLines = ({ kind, lines, deletedSources = [] }: StoredBill) =>
  followersOf({ kind, lines: [...lines, ...deletedSources.map((id) => ({ id }))] })

/** The quantities of a line by colour and size, in ledger units. */
const cellsIn = ({ attributeOrderInfoRequest: cells = [], unitScale = 1 }: Partial<BillLine>) =>
  cells.map(({ colorId: color, sizeId: size, number }) => ({
    color,
    size,
    number: basicUnits({ number: Number(number), unitScale }),
  }))

const cellsTaken = ({ bill, line }: ExecutingLine) => cellsIn(bills.line<BillLine>(bill, line)!)

/** How much lines take from each warehouse, and also of each colour and size. */
const quantitiesTaken = (lines: ExecutingLine[]): Quantities =>
  quantitiesMoved({
    moves: lines,
    cells: lines.flatMap((taking) => cellsTaken(taking).map((cell) => ({ ...taking, ...cell }))),
  })

/**
 * Returns a function that tells whether a line returns or writes off goods from a warehouse, or of a colour and size, of
 * which their bill brings less than before it was corrected, and too little for all such `lines`.
 */
function isMisplacedIn(lines: ExecutingLine[], former: Quantities = {}, present: Quantities = {}) {
  const taken = quantitiesTaken(lines)
  const isMissing = (place: string) => {
    const left = Math.max(0, present[place] ?? 0)
    return former[place] > left && taken[place] > left
  }
  return (line: ExecutingLine) => Object.keys(quantitiesTaken([line])).some(isMissing)
}

/** In ledger units, by the ids of the lines. */
const quantitiesByLine = ({ lines }: StoredBill) =>
  new Map((lines as BillLine[]).map((line) => [line.id, basicUnits(line)]))

/**
 * The question before a receipt counts again, or no longer, after some of its goods were returned. Else the supplier would
 * owe the former price of these, or more goods than he had delivered, or another supplier would, or they would be missing
 * in another warehouse. All other bills cannot be taken back then.
 */
function doubtAboutReturns(receipt: StoredBill, former?: Quantities, present?: Quantities): string | undefined {
  const isCancelled = !present
  const { id, kind, termsRevision = 0, rebateRevision = 0 } = receipt
  if (kind !== billTypes.receipt || !(termsRevision || isCancelled)) return undefined
  const { partner, rebate } = familyOf(kind).columns(receipt)
  const audited = followingLines(receipt).filter(({ status }) => status === billStatus.audited)
  const [received, sentBack] = [quantitiesByLine(receipt), quantitiesBySource(audited)]
  const isExceeded = ({ callDocumentId: id }: BillLine) => sentBack.get(id)! > (received.get(id) ?? 0)
  const misplaced = new Set(audited.filter(isMisplacedIn(audited, former, present)).map(({ bill }) => bill))
  const outdated = [...new Set(audited.map(({ bill }) => bill))].flatMap((returnId) => {
    const { orderNumber, sources = {}, lines, ...head } = bills.get<TradeBill>(returnId)!
    const { [id]: seen = 0 } = sources
    const returned = lines.filter(({ callDocumentId }) => sentBack.has(callDocumentId))
    const hasSameTerms =
      head.hmxCompanyId === partner && returned.every((line) => hasCalledTerms(line) && !isExceeded(line))
    const hasOldRebate = seen < rebateRevision && Boolean(head.rebate || rebate)
    const isOutdated = hasOldRebate || misplaced.has(returnId) || (seen < termsRevision && !hasSameTerms)
    return isCancelled || isOutdated ? orderNumber : []
  })
  const fault = isCancelled ? '仍然有效' : '供应商、仓库、颜色尺码、数量、价格或优惠没有随本单更改'
  return outdated.length ? `采购退货单${outdated.join('、')}退回了本单的商品，${fault}，请核对。` : undefined
}

/**
 * The question before a sales return counts with fewer goods than losses write off, or in another warehouse, or no longer.
 * Else goods that never came back, or not there, would be missing in stock. Likewise for a loan of which more has come back:
 * these goods would be in stock twice.
 */
function doubtAboutLossesAndLoans(bill: StoredBill, former?: Quantities, present?: Quantities): string | undefined {
  const isLoan = bill.kind === billTypes.otherOut
  if (!isLoan && bill.kind !== billTypes.salesReturn) return undefined
  const following = followingLines(bill)
  const taken = quantitiesBySource(following)
  const moved = quantitiesByLine(bill)
  const isExceeded = ({ sourceLine: id }: ExecutingLine) => taken.get(id)! > (moved.get(id) ?? 0)
  // Lent goods can come back to any warehouse.
  const isMisplaced = isLoan ? () => false : isMisplacedIn(following, former, present)
  const outdated = following.filter((line) => !present || isExceeded(line) || isMisplaced(line))
  const numbers = [...new Set(outdated.map(({ orderNumber }) => orderNumber))].join('、')
  const what = isLoan ? `其他入库单${numbers}收回了本单的商品` : `报损单${numbers}报损了本单退回的商品`
  const fault = present ? `${isLoan ? '' : '仓库、颜色尺码或'}数量没有随本单更改` : '仍然有效'
  return numbers ? `${what}，${fault}，请核对。` : undefined
}

/**
 * The question before a sales order is changed or ended for which goods are still to be bought or made. While their bills
 * are only saved, these ask themselves.
 */
function doubtAboutPreparations(order: StoredBill, isEnded: boolean): string | undefined {
  if (order.kind !== billTypes.salesOrder) return undefined
  const { id, quantityRevision = 0 } = order
  const audited = followingLines(order).filter(({ status }) => status === billStatus.audited)
  const expected = audited.filter((line) => line.execution === execution.open)
  const [ordered, prepared] = [new Map(order.lines.map((line) => [line.id, line])), quantitiesBySource(audited)]
  /** Whether as much was prepared as is ordered now. Which colours these are, is not compared. */
  const isEnough = ({ sourceLine }: ExecutingLine) => {
    const line = ordered.get(sourceLine) as BillLine | undefined
    return line && !line.attributeOrderInfoRequest.length && basicUnits(line) === prepared.get(sourceLine)
  }
  const isOutdated = (line: ExecutingLine) =>
    isEnded || ((bills.head(line.bill)!.sources?.[id] ?? 0) < quantityRevision && !isEnough(line))
  const numbers = [...new Set(expected.filter(isOutdated).map(({ orderNumber }) => orderNumber))].join('、')
  const fault = isEnded ? '仍然有效' : '没有随本单更改'
  return numbers ? `${numbers}是为本单采购或生产的，${fault}，请核对。` : undefined
}

/** The question before an order is terminated for which others still have saved bills: these can't be audited then. */
export function doubtAboutWaiting(order: StoredBill): string | undefined {
  const pickings = order.kind === billTypes.plan ? executingLines(order, billTypes.picking) : []
  const waiting = [...pickings, ...executingLines(order)].filter(({ status }) => status === billStatus.saved)
  const numbers = [...new Set(waiting.map(({ orderNumber }) => orderNumber))].join('、')
  return numbers ? `${numbers}还未审核，终止后不能再审核。如果还要用，请先审核。` : doubtAboutPreparations(order, true)
}

/** The question before a picking is cancelled whose products have come in. */
export function doubtAboutMade({ kind, lines }: StoredBill): string | undefined {
  if (kind !== billTypes.picking) return undefined
  const planned = linksOf(lines as BillLine[], billTypes.plan).map(({ sourceLine }) => ({ id: sourceLine }))
  const made = executingLines({ kind: billTypes.plan, lines: planned }).filter(
    ({ status }) => status === billStatus.audited,
  )
  const numbers = [...new Set(made.map(({ orderNumber }) => orderNumber))].join('、')
  return numbers
    ? `成品入库单${numbers}的成品已入库。如果只是要更正本单，请反审核后修改，因为已完成的计划不能再次领料。`
    : undefined
}

/**
 * The question about the bills that returned or wrote off the goods of a bill which is corrected or cancelled.
 * `former` is what it has moved, and `present` what it moves now; undefined if it is cancelled.
 */
export const doubtAboutFollowers = (bill: StoredBill, former?: Quantities, present?: Quantities) =>
  doubtAboutReturns(bill, former, present) ??
  doubtAboutLossesAndLoans(bill, former, present) ??
  doubtAboutPreparations(bill, !present)

/**
 * Materials that were picked for a plan lower the cost of its products only if their return calls in the picking. Returns a
 * question that names the latest picking of each other material for an open plan, or for any if none was picked since.
 */
export function doubtAboutReturned({ kind, lines }: StoredBill): string | undefined {
  if (kind !== billTypes.materialReturn) return undefined
  const latestPicking = sql(
    `SELECT bill.number FROM line AS material INDEXED BY line_goods
     JOIN line AS product ON product.kind = material.kind AND product.date = material.date AND product.bill = material.bill
     JOIN line AS planned ON planned.id = product.source AND planned.kind = ${billTypes.plan}
     JOIN bill ON bill.id = material.bill
     WHERE material.goods = ?1 AND material.kind = ${billTypes.picking} AND material.side = 'out'
       AND material.status = ${billStatus.audited} AND (planned.execution = ${execution.open} OR material.bill = (
         SELECT bill FROM line INDEXED BY line_goods
         WHERE goods = ?1 AND kind = ${billTypes.picking} AND side = 'out' AND status = ${billStatus.audited}
         ORDER BY date DESC, bill DESC LIMIT 1))
     ORDER BY material.date DESC, material.bill DESC LIMIT 1`,
  )
  const uncalled = (lines as BillLine[]).filter((line) => !linksOf([line], billTypes.picking).length)
  const doubts = [...new Set(uncalled.map(({ goodsId }) => goodsId))].flatMap((id) => {
    const picking = latestPicking.get(id) as { number: string } | undefined
    return picking ? `${goodsName(id)}（${picking.number}）` : []
  })
  return doubts.length
    ? `${doubts.join('、')}已领用于生产计划。如果是该计划的余料，请用“调单”调用领料单退料，否则仍会计入成品成本。`
    : undefined
}

/**
 * Materials and products belong to a plan only if their bills call it in. Returns a question that names the open plan of each
 * product for which somebody has chosen the goods himself.
 */
export function doubtAboutUncalledPlans({ kind, lines }: StoredBill): string | undefined {
  if (kind !== billTypes.picking && kind !== billTypes.finishedGoods) return undefined
  const openPlan = sql(
    `SELECT bill.number FROM line INDEXED BY line_goods JOIN bill ON bill.id = line.bill
     WHERE line.goods = ? AND line.kind = ${billTypes.plan} AND line.status = ${billStatus.audited}
       AND line.storehouse = ? AND line.execution = ${execution.open} AND line.executed < line.number ORDER BY line.date DESC, line.bill DESC LIMIT 1`,
  )
  const products = (lines as BillLine[]).filter(({ side }) => side === (kind === billTypes.picking ? 'none' : 'in'))
  const uncalled = products.filter((line) => !linksOf([line], billTypes.plan).length)
  const doubts = uncalled.flatMap(({ goodsId, hmxStorehouseId }) => {
    const found = openPlan.get(goodsId, hmxStorehouseId) as { number: string } | undefined
    return found ? `${goodsName(goodsId)}（${found.number}）` : []
  })
  return doubts.length
    ? `${[...new Set(doubts)].join('、')}有未完工的生产计划。如果本单用于该计划，请用“调单”调用该计划，否则领用的材料不会计入成品成本。`
    : undefined
}

/**
 * A customer who refuses a delivery has not paid the carrier, but his return would give him credit for it. Returns a question that
 * names the deliveries for which a carrier still has to hand over the money, unless the return only lowers what is owed on them.
 */
export function doubtAboutCollected(bill: StoredBill): string | undefined {
  if (bill.kind !== billTypes.salesReturn) return undefined
  const deliveries = [...new Set(linksOf(bill.lines as BillLine[], billTypes.delivery).map((link) => link.sourceBill))]
  const owed = sumUnits(deliveries, (id) => Math.max(debtOf(id)?.rest ?? 0, 0))
  if (toUnits(familyOf(bill.kind).columns(bill).owed ?? 0) <= owed) return undefined
  const doubts = deliveries.flatMap((id) => {
    const { orderNumber, logistics } = bills.head<TradeBill>(id)!
    const carrier = logistics?.hmxExpressId ?? ''
    const { rest = 0 } = findItem('carrierReceivable', carrier, { bill: id, type: carrierItems.collects }) ?? {}
    return rest > 0 ? `${orderNumber}（${carrierName(carrier)}代收${fromUnits(rest)}元）` : []
  })
  return doubts.length
    ? `${doubts.join('、')}的代收款还没有结算。如果客户拒收、没有付款，请在本单的物流信息中选择该物流公司并填写物流代付，否则会多记欠客户的钱。`
    : undefined
}

/**
 * Updates the executed quantities of an order or plan. It is completed once all its lines are executed, and reopened
 * when they no longer are, unless the user has completed or terminated it himself. If a bill that was un-audited
 * completes it `again`, the order keeps the day on which it had been completed.
 */
export function updateExecution(id: string, today: string, again = false): void {
  const order = bills.head(id)!
  if (!billGroups.executed.includes(order.kind)) return
  const lines = lineRowsOf(id).map((line) => ({
    ...line,
    executed: calledInQuantity(id, line.id, executedBy[order.kind]),
  }))
  lines.forEach((line) => setExecuted(line.id, line.executed))
  if (wasEndedByHand(order)) return
  const done = lines.every(({ number, executed }) => executed >= number)
  if (done === (order.execution === execution.completed)) return
  const { finished, formerlyFinished } = order
  const day = (again && formerlyFinished) || today
  bills.change(
    id,
    done
      ? { execution: execution.completed, finished: day, formerlyFinished: undefined }
      : { execution: execution.open, finished: '', formerlyFinished: finished },
  )
}

/** With enough decimals to get back exactly the same basic units, also from yards to metres. */
const quantityInUnit = (units: number, { unitScale }: Pick<BillLine, 'unitScale'>) =>
  round(fromUnits(units) / unitScale, 9)

/**
 * Converts the called-in quantity of a line from ledger units into the unit of the line, and adds the open quantity.
 */
export const calledInAndOpen = (line: Pick<BillLine, 'number' | 'unitScale'>, calledIn: number) => ({
  calledIn: quantityInUnit(calledIn, line),
  open: quantityInUnit(Math.max(0, basicUnits(line) - calledIn), line),
})

/** A line of a saved or audited bill that executes or returns the line of another. */
export interface ExecutingLine {
  line: string
  sourceLine: string
  bill: string
  orderNumber: string
  status: number
  execution: number
  goods: string
  storehouse: string
  /** In ledger units. */
  number: number
}

type ExecutedBill = Pick<StoredBill, 'kind'> & { lines: { id: string }[] }

const idsOf = (lines: { id: string }[]) => JSON.stringify(lines.map(({ id }) => Number(id)))

/** The lines of saved and audited bills that execute or return the lines of this one. `by` is the kind of these bills. */
export const executingLines = ({ kind, lines }: ExecutedBill, by = executedBy[kind]) =>
  sql(
    `SELECT CAST(line.id AS TEXT) AS line, CAST(source AS TEXT) AS sourceLine, CAST(bill.id AS TEXT) AS bill,
       bill.number AS orderNumber, bill.status, bill.execution, line.goods, line.storehouse, line.number
     FROM line INDEXED BY line_source JOIN bill ON bill.id = line.bill
     WHERE bill.kind = ? AND bill.status IN (${billStatus.saved}, ${billStatus.audited})
       AND source > 0 AND source IN (SELECT value FROM json_each(?))`,
  ).all(by, idsOf(lines)) as ExecutingLine[]

/** The quantities by source line, colour and size of audited bills. */
const calledInCells = (billIds: string[]) =>
  sql(
    `SELECT source || '/' || color || '/' || size AS cell, sum(abs(cell.number)) AS number
     FROM posting CROSS JOIN cell ON cell.posting = posting.id CROSS JOIN line ON line.id = cell.line
     WHERE live AND posting.bill IN (SELECT value FROM json_each(?)) AND source > 0 GROUP BY 1`,
  ).all(JSON.stringify(billIds.map(Number))) as { cell: string; number: number }[]

/** The sums of the quantities by source line, in ledger units. */
export function quantitiesBySource(lines: Pick<ExecutingLine, 'sourceLine' | 'number'>[]): Map<string, number> {
  const quantities = new Map<string, number>()
  for (const { sourceLine, number } of lines) quantities.set(sourceLine, (quantities.get(sourceLine) ?? 0) + number)
  return quantities
}

/**
 * Returns a function for the progress of a line: how much of it other bills have executed, and how much is open, in the
 * unit of the line and by colour and size. The progress of a delivery or receipt is how much has been returned.
 * `calledNumber` also counts saved bills, and is in basic units. `waitingNumber` is the number of one of these.
 */
export function progressIn(bill: ExecutedBill & Pick<Head, 'execution' | 'status'>) {
  const calling = executingLines(bill)
  const waiting = waitingIn(bill, calling)
  const audited = calling.filter(({ status }) => status === billStatus.audited)
  const [calledByLine, executedByLine] = [calling, audited].map(quantitiesBySource)
  const executingBills = [...new Set(audited.map((line) => line.bill))]
  const executedByCell = new Map(calledInCells(executingBills).map(({ cell, number }) => [cell, number]))
  const isTerminated = bill.execution === execution.terminated

  return (line: BillLine) => {
    const { calledIn: executed, open: notExecuted } = calledInAndOpen(line, executedByLine.get(line.id) ?? 0)
    const open = isTerminated ? 0 : notExecuted
    // In ledger units, since rounded parts of a box would not add up to the open quantity.
    let rest = open ? basicUnits(line) - (executedByLine.get(line.id) ?? 0) : 0
    const cells = line.attributeOrderInfoRequest.map((cell) => {
      const executedInCell = executedByCell.get(`${line.id}/${cell.colorId}/${cell.sizeId}`) ?? 0
      const missing = basicUnits({ ...line, number: Number(cell.number) }) - executedInCell
      const openInCell = Math.min(rest, Math.max(0, missing))
      rest -= openInCell
      return { ...cell, openNumber: quantityInUnit(openInCell, line) }
    })
    const calledNumber = fromUnits(calledByLine.get(line.id) ?? 0)
    const terminated = isTerminated ? notExecuted : 0
    return { executed, terminated, open, cells, calledNumber, waitingNumber: waiting.get(line.id) }
  }
}

/**
 * Of the lines that call in an audited bill, those of saved bills: the numbers of these bills by the id of the called-in
 * line. If another bill called in the same line, the goods would be moved twice.
 */
export const waitingIn = ({ status }: Pick<Head, 'status'>, calling: ExecutingLine[]): Map<string, string> =>
  new Map(
    calling
      .filter((line) => status === billStatus.audited && line.status === billStatus.saved)
      .map(({ sourceLine, orderNumber }) => [sourceLine, orderNumber]),
  )

/** The numbers of saved bills that will execute or return the lines of a bill once they are audited, by these lines. */
export const waitingBills = (bill: ExecutedBill & Pick<Head, 'status'>) => waitingIn(bill, executingLines(bill))

/** The lines of bills of such a kind into which the lines of a sales order were called in. */
const preparingLines = (order: ExecutedBill, kind: number) =>
  executingLines(order, kind).filter((line) => line.execution !== execution.terminated)

/**
 * Returns a function for what is planned and purchased for a line of a sales order: the number of such a plan and purchase
 * order, and the quantity of both in basic units.
 */
export function preparationsOf(order: ExecutedBill) {
  const [plans, purchases] = preparingKinds.map((kind) => {
    const lines = preparingLines(order, kind)
    const numbers = new Map(lines.map(({ sourceLine, orderNumber }) => [sourceLine, orderNumber]))
    return { numbers, quantities: quantitiesBySource(lines) }
  })
  return function ({ id }: { id: string }) {
    const prepared = sumUnits([plans, purchases], ({ quantities }) => quantities.get(id) ?? 0)
    return {
      planNumber: plans.numbers.get(id),
      purchaseNumber: purchases.numbers.get(id),
      preparedQuantity: fromUnits(prepared),
    }
  }
}

/** Returns a function for what losses write off of a line of a sales return, and the number of one of them. */
export function lossesOf(salesReturn: ExecutedBill) {
  const lines = executingLines(salesReturn, billTypes.loss)
  const numbers = new Map(lines.map(({ sourceLine, orderNumber }) => [sourceLine, orderNumber]))
  const quantities = quantitiesBySource(lines)
  return ({ id }: { id: string }) => ({
    lossNumber: numbers.get(id),
    calledNumber: fromUnits(quantities.get(id) ?? 0),
  })
}

/**
 * Returns a function for the fields of a line that was called in before. Other bills take over its full quantity again,
 * so the phone asks the user first.
 */
export function returnsIn(bill: StoredBill) {
  const progressOf = progressIn(bill)
  return function (line: BillLine) {
    const { executed: returnedNumber, calledNumber, waitingNumber } = progressOf(line)
    return { returnedNumber, calledNumber, waitingNumber }
  }
}

/** A called-in line as the phone sends it, with the unit of the request, or as it is stored. */
type SentCall = Pick<
  BillLine,
  'goodsId' | 'number' | 'unitScale' | 'callDocumentId' | 'callDocumentType' | 'attributeOrderInfoRequest'
> & {
  calledBefore?: number
  calledRevision?: number
  enteredScale?: number
}

const withEnteredScale = ({ enteredScale, unitScale = 1, ...line }: Partial<SentCall>) => ({
  ...line,
  unitScale: enteredScale ?? unitScale,
})

/** Whether a bill and others together take more of a colour and size of a line than it has. */
function exceedsCells(id: string, own: Partial<SentCall>[], others: ExecutingLine[]): boolean {
  const { bill } = lineRowWithId(id) ?? {}
  const ownCells = own.flatMap((line) => cellsIn(withEnteredScale(line)))
  const otherCells = others.filter(({ sourceLine }) => sourceLine === id).flatMap(cellsTaken)
  return cellsIn((bill && bills.line<BillLine>(bill, id)) || {}).some(({ color, size, number }) => {
    const [wanted, taken] = [ownCells, otherCells].map((cells) =>
      sumUnits(cells, (cell) => (cell.color === color && cell.size === size ? cell.number : 0)),
    )
    return wanted > 0 && taken > 0 && wanted + taken > number
  })
}

/**
 * Names the goods of lines that were deleted from their bill since the phone called them in, as when the goods of a receipt
 * were picked anew while its return was typed. No later question can find that bill.
 */
export function linesDeletedSince(kind: number, lines: (Partial<SentCall> & { id: string })[]): string[] {
  const sourceKind = sourceKindOf(kind)
  const deleted = lines.filter(
    ({ callDocumentId, callDocumentType, calledBefore }) =>
      callDocumentId &&
      calledBefore !== undefined &&
      Number(callDocumentType) === sourceKind &&
      !lineRowWithId(callDocumentId),
  )
  const names = [...new Set(deleted.map(({ goodsId }) => goodsName(goodsId!)))]
  return names.length
    ? [
        `调用的${billKinds[sourceKind!].name}在调用后有修改，其中的${names.join('、')}已被删除或重新选择，请核对本单是否也要更改。`,
      ]
    : []
}

/**
 * Names a bill that has called in the same lines since the phone read them, if too little is left for both, as when two
 * people deliver one order, or buy the goods for it. The user can save all the same: the phone then leaves `calledBefore`
 * out. Before its audit, a saved bill asks again if others have called in the lines since.
 */
export function linesCalledSince(
  kind: number,
  lines: (Partial<SentCall> & { id: string })[],
  ownBill?: string,
): string[] {
  const isPreparing = preparingKinds.includes(kind)
  // Pickings do not execute a plan, but its materials should be picked only once, too. Nor do losses execute a sales
  // return, but its goods are lost only once.
  const sourceKind = kind === billTypes.loss ? billTypes.salesReturn : sourceKindOf(kind)
  const calls = lines.filter(({ callDocumentId, calledBefore }) => callDocumentId && calledBefore !== undefined)
  if (!calls.length || !sourceKind) return []
  // Who buys the same as last time takes nothing from the former bill.
  const isUsedUp = (called?: number) => (isPreparing ? called === sourceKind : called !== kind)
  const ids = [...new Set(calls.map(({ callDocumentId }) => callDocumentId!))].filter((id) =>
    isUsedUp(lineRowWithId(id)?.kind),
  )
  const source = { kind: sourceKind, lines: ids.map((id) => ({ id })) }
  // What somebody else makes for an order need not be bought, either.
  const calling = isPreparing
    ? preparingKinds.flatMap((one) => preparingLines(source, one))
    : executingLines(source, kind)
  const others = calling.filter(({ bill }) => bill !== ownBill)
  const calledByOthers = quantitiesBySource(others)
  const isExceeded = (id: string) => {
    const own = calls.filter(({ callDocumentId }) => callDocumentId === id)
    const since = calledByOthers.get(id) ?? 0
    const wanted = sumUnits(own, (line) => basicUnits({ number: 0, ...withEnteredScale(line) }))
    if (since <= toUnits(own[0].calledBefore!)) return false
    return since + wanted > (lineRowWithId(id)?.number ?? Infinity) || exceedsCells(id, own, others)
  }
  const exceeded = new Set(ids.filter(isExceeded))
  const [last] = others
    .filter(({ sourceLine }) => exceeded.has(sourceLine))
    .sort((one, other) => Number(other.bill) - Number(one.bill))
  return last ? [`${last.orderNumber}也调用了其中的商品，合计会超过原单的数量。`] : []
}
