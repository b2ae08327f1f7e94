import { billTypes, refusalCodes } from '@rules/bill/numbers'
import { billStatus, preAudited } from '@rules/bill/types'
import { accMul, accSubMoreParam, round } from '@rules/exact'
import { roundUnitPrice } from '@rules/goods/units'
import { currentBook } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { sql } from '../../core/database'
import { now } from '../../core/time'
import { field, largestFigure } from '../../core/input'
import { fromUnits } from '../../ledger/units'
import { quantityInStock } from '../../ledger/stock'
import { browse, commandRequest, load, postscript, save } from '../actions'
import { audit, voidBill, runCommand, unaudit, type Command } from '../commands'
import { doubtAboutReasons, doubtAboutSerials, doubtsAbout, type CountedLine } from '../countDoubts'
import {
  correctionsOfOthers,
  findingsOf,
  onlyCorrected,
  outdatedGoods,
  remainingFindings,
  type Finding,
  type Findings,
} from '../counting'
import { defineFamily, type CommandContext } from '../family'
import { formerLines, type GoodsLine } from '../goodsLines'
import { nameOfUser } from '../processLog'
import { stockMovements } from '../moves'
import { storeBill } from '../saving'
import { checkSerials, refuseRepeatedSerials } from '../serials'
import * as stock from '../stockBills'
import { bills, lineRowWithId, type Head, type StoredBill } from '../store'
import { loss, overflow, type Difference } from './differences'

/**
 * Stock count. The pre-audit compares the counted quantities with the books. From the differences, the count then
 * generates a loss and an overflow bill, whose postings correct the stock. It posts nothing itself.
 */

export const { count } = billTypes

export type Count = stock.StockBill<CountedLine> & Findings

const timeOfBooks = field.text('账面库存的时间')

const names = { ...stock.stockNames, date: 'checkTime', number: 'serialNumber' }

/** The first line of each goods. It shows the difference for all lines of the goods. */
function firstLines({ lines }: Count) {
  const seen = new Set<string>()
  return lines.filter(({ goodsId }) => !seen.has(goodsId) && seen.add(goodsId))
}

/** The lines of the loss or overflow bill: what is missing or surplus of each goods. */
function differingLines(bill: Count, findings: Record<string, Finding>, which: 'missing' | 'surplus') {
  return firstLines(bill)
    .filter(({ goodsId }) => findings[goodsId][which].number)
    .map((line): stock.CostedLine => {
      const difference = stock.inBasicUnit({ ...line, ...findings[line.goodsId][which] })
      return {
        ...difference,
        id: '',
        side: which === 'missing' ? 'out' : 'in',
        salePrice: roundUnitPrice(findings[line.goodsId].cost, 2),
      }
    })
}

/**
 * The difference of each line in its unit, with its value at cost. Missing goods are negative. Empty before the
 * pre-audit.
 */
export function differencesOf(bill: Count): Map<string, { number: number; value: number }> {
  const { findings } = bill
  const lines = findings ? firstLines(bill) : []
  return new Map(
    lines.map(({ id, goodsId, unitScale }) => {
      const { cost, missing, surplus } = findings![goodsId]
      const pieces = accSubMoreParam([surplus.number, missing.number])
      return [id, { number: round(pieces / unitScale, 6), value: round(accMul(cost, pieces), 2) }]
    }),
  )
}

/** Refuses serial numbers that were counted twice or are in another warehouse: they could not be booked. */
function checkCountedSerials(bill: StoredBill<Count>, findings: Record<string, Finding>): void {
  const counted = stockMovements(
    bill.lines.map((line) => ({ ...line, side: 'in' as const })),
    () => ({}),
  )
  refuseRepeatedSerials(counted.serials)
  checkSerials(stockMovements(differingLines(bill, findings, 'surplus'), () => ({})).serials, bill)
}

/** The ids of the counts of a warehouse that wait for their final confirmation. */
function waitingCounts(storehouse: string): string[] {
  const rows = sql('SELECT id FROM bill WHERE kind = ? AND status = ? AND storehouse = ?')
  return (rows.all(count, preAudited, storehouse) as { id: number }[]).map(({ id }) => String(id))
}

export const preAudit: Command<Count> = {
  right: 'pre-verify',
  name: '预审核',
  allows: ({ status }) => status === billStatus.saved,
  run(bill, { call, consent, time }) {
    if (!currentBook().opened) throw new Refusal('账套还没有开账，不能审核单据')
    const findings = findingsOf(bill.lines, correctionsOfOthers(bill.hmxStorehouseId, bill.id))
    checkCountedSerials(bill, findings)
    const answered = consent.compulsory ? timeOfBooks(call.data.preTime) || time : undefined
    const doubts = doubtsAbout(bill, findings, answered)
    if (doubts.length) throw new Refusal([...doubts, '是否继续预审核？'].join('\n'), refusalCodes.doubtfulCount)
    return { status: preAudited, findings, earlier: waitingCounts(bill.hmxStorehouseId), preAuditTime: time }
  },
}

type Generated = StoredBill<Difference>[]

const generatedBills = ({ generated = [] }: Count): Generated => generated.map(({ id }) => bills.get<Difference>(id)!)

const goodsOf = (differences: Generated) =>
  new Set(differences.flatMap(({ lines }) => lines.map((line) => line.goodsId)))

/**
 * Un-audits a loss or overflow bill that other counts have overtaken. If its serial numbers have left or come back since,
 * the refusal names the newest correction by another count, without which the bill could stay.
 */
function unauditOvertaken(one: StoredBill<Difference>, context: CommandContext): void {
  try {
    runCommand(unaudit, one, { ...context, consent: { ...context.consent, negativeInventory: true } })
  } catch (error) {
    if (!(error instanceof Refusal) || error.code !== refusalCodes.serialsTaken) throw error
    const newest = sql(
      `SELECT bill.number FROM bill JOIN line ON line.bill = bill.id
       WHERE bill.kind IN (${loss}, ${overflow}) AND bill.status = ${billStatus.audited} AND bill.storehouse = ?
         AND bill.category NOT IN ('', ?) AND line.goods IN (SELECT value FROM json_each(?)) ORDER BY bill.id DESC LIMIT 1`,
    ).get(one.hmxStorehouseId, one.count!, JSON.stringify([...goodsOf([one])])) as { number: string } | undefined
    if (!newest) throw error
    throw new Refusal(`${one.orderNumber}的序列号在其他盘点后已有变动，请先反审${newest.number}，再最终确认`)
  }
}

/** Without the draft name of the page that has saved the bill last, since that would no longer count as outdated. */
const storeLines: typeof storeBill<Difference> = (kind, entered, ...rest) =>
  storeBill<Difference>(kind, { ...entered, draft: '' }, ...rest)

/**
 * Brings the loss and overflow bills up to date with the differences that other counts have left, and writes those that
 * are missing. Bills that the user has already audited are un-audited for that. Lines that the user has changed stay as
 * they are, unless another count has corrected the same goods.
 */
function updateGenerated(bill: StoredBill<Count>, context: CommandContext): NonNullable<Findings['generated']> {
  const { id, hmxStorehouseId, sysUserId, orderNumber } = bill
  const findings = remainingFindings(bill)
  const former = generatedBills(bill)
  const isChanged = ({ goodsId }: GoodsLine) => findings[goodsId] !== bill.findings![goodsId]
  const differences = new Map<number, stock.CostedLine[]>([
    [loss, differingLines(bill, findings, 'missing')],
    [overflow, differingLines(bill, findings, 'surplus')],
  ])
  /** The user has corrected the other side of these goods by hand, before a later count has set all of them right. */
  const isIncluded = ({ kind, status }: StoredBill<Difference>, { goodsId }: GoodsLine) =>
    status === billStatus.saved &&
    Boolean(findings[goodsId]?.includedIn) &&
    !differences.get(kind)!.some((line) => line.goodsId === goodsId)
  const needsUpdate = (one: StoredBill<Difference>) =>
    [...one.lines, ...differences.get(one.kind)!].some(isChanged) || one.lines.some((line) => isIncluded(one, line))

  const overtaken = former.filter((one) => one.status === billStatus.audited && needsUpdate(one))
  if (overtaken.length) {
    overtaken.forEach((one) => unauditOvertaken(one, context))
    return updateGenerated(bill, context)
  }

  function write(kind: number, lines: stock.CostedLine[], stored?: StoredBill<Difference>) {
    const entered = stored ?? { hmxStorehouseId, sysUserId, remark: `由盘点单${orderNumber}生成`, count: id }
    return { kind, id: storeLines(kind, { ...entered, lines }, context, stored).id }
  }
  const generated = [...differences].flatMap(([kind, differing]) => {
    const stored = former.find((one) => one.kind === kind)
    if (!stored) return differing.length ? write(kind, differing) : []
    const known = { kind, id: stored.id }
    if (!needsUpdate(stored)) return known
    if (stored.status !== billStatus.saved) {
      // The user has rejected the goods in this bill, but not those that differ since another count was confirmed.
      const rejected = goodsOf([stored])
      const others = differing.filter((line) => isChanged(line) && !rejected.has(line.goodsId))
      return others.length ? [write(kind, others), known] : known
    }
    const unchanged = stored.lines.filter((line) => !isChanged(line) && !isIncluded(stored, line))
    const lines = [...unchanged, ...differing.filter(isChanged)]
    if (lines.length) return write(kind, lines, stored)
    runCommand(voidBill, stored, context)
    return []
  })
  // At once, since the audit of the generated bills looks at it.
  bills.change<Count>(id, { findings, generated })
  return generated
}

/** Undoes all pre-audits when the opening of the account book is taken back, since the stock that they used is gone. */
export function withdrawPreAudits(context: CommandContext): void {
  for (const bill of bills.find<Count>({ kinds: [count], status: [preAudited] })) {
    const waiting = generatedBills(bill).filter(({ status }) => status === billStatus.saved)
    waiting.forEach((one) => runCommand(voidBill, one, context))
    bills.change<Count>(bill.id, {
      status: billStatus.saved,
      findings: undefined,
      generated: undefined,
      earlier: undefined,
      preAuditTime: undefined,
    })
  }
}

export const generate: Command<Count> = {
  right: 'profitloss',
  name: '生成损溢单',
  allows: ({ status, generated }) => status === preAudited && !generated?.length,
  run(bill, context) {
    const doubt = !context.consent.compulsory && doubtAboutSerials(bill)
    if (doubt) throw new Refusal(`${doubt}\n是否继续生成损溢单？`, refusalCodes.doubtfulCount)
    return { generated: updateGenerated(bill, context) }
  },
}

/**
 * Takes goods that this count has set right out of the loss and overflow bills of confirmed counts that were un-audited
 * since. Their audit would correct the same pieces again.
 */
function withdrawUnaudited(
  { id, hmxStorehouseId }: Count,
  isRight: (goods: string) => boolean,
  context: CommandContext,
) {
  const consent = { ...context.consent, compulsory: true }
  const rows = sql(
    `SELECT id FROM bill WHERE kind IN (${loss}, ${overflow}) AND status = ${billStatus.saved} AND storehouse = ?
     AND category NOT IN ('', ?)`,
  ).all(hmxStorehouseId, id) as { id: number }[]
  for (const row of rows) {
    const one = bills.get<Difference>(row.id)!
    const lines = one.lines.filter(({ goodsId }) => !isRight(goodsId))
    if (bills.head(one.count)?.status !== billStatus.audited || lines.length === one.lines.length) continue
    if (lines.length) storeLines(one.kind, { ...one, lines }, context, one)
    else runCommand(voidBill, one, { ...context, consent })
  }
}

/**
 * The findings of a count that waits for its confirmation, after a later one of these goods has been confirmed. What the
 * user has already corrected by hand stays, since it is a part of the stock that the later count has set right.
 */
function overtakenFindings(
  { id, hmxStorehouseId, findings = {} }: Count,
  former: Generated,
  later: { id: string; goods: Set<string> },
) {
  const correctedBy = (kind: number) =>
    goodsOf(former.filter((one) => one.kind === kind && one.status === billStatus.audited))
  const [lost, found] = [correctedBy(loss), correctedBy(overflow)]
  const corrections = correctionsOfOthers(hmxStorehouseId, id)
  function overtaken(goodsId: string, finding: Finding): Finding {
    const [missing, surplus] = [lost.has(goodsId), found.has(goodsId)]
    if (missing || surplus)
      return {
        ...finding,
        ...onlyCorrected(finding, { missing, surplus }),
        corrected: corrections.get(goodsId),
        overruled: finding,
        includedIn: later.id,
      }
    return { ...finding, outdated: finding.outdated === true || [...(finding.outdated ?? []), later.id] }
  }
  return Object.fromEntries(
    Object.entries(findings).map(([goodsId, finding]) => [
      goodsId,
      later.goods.has(goodsId) ? overtaken(goodsId, finding) : finding,
    ]),
  )
}

/**
 * Keeps earlier counts from correcting the same goods when they are confirmed later, as after a typing error. If the
 * user has voided the difference of some goods, the earlier count of these remains valid.
 */
function outdateEarlier(bill: StoredBill<Count>, context: CommandContext): void {
  const rejected = goodsOf(generatedBills(bill).filter(({ status }) => status !== billStatus.audited))
  const counted = new Set(bill.lines.map(({ goodsId }) => goodsId).filter((id) => !rejected.has(id)))
  const outdated = outdatedGoods(bill)
  withdrawUnaudited(bill, (goodsId) => counted.has(goodsId) && !outdated.has(goodsId), context)
  for (const id of bill.earlier ?? []) {
    const one = bills.get<Count>(id)!
    if (one.status !== preAudited) continue
    const former = generatedBills(one)
    const findings = overtakenFindings(one, former, { id: bill.id, goods: counted })
    // Otherwise they would go on reserving goods that are not missing.
    const needless = former
      .filter(({ status }) => status === billStatus.saved)
      .filter(({ lines }) => lines.every(({ goodsId }) => counted.has(goodsId)))
    needless.forEach((difference) => runCommand(voidBill, difference, context))
    const generated = one.generated?.filter(({ id }) => !needless.some((difference) => difference.id === id))
    bills.change<Count>(id, { findings, generated })
  }
}

/**
 * Final confirmation: audits the loss and the overflow bill, except those that the user has voided. If only colours,
 * sizes or serial numbers differ, the phone shows no difference and does not request the bills, so they are generated
 * here. Missing goods may leave without a known cost.
 */
export const confirm: Command<Count> = {
  right: 'final-confirm',
  name: '最终确认',
  allows: ({ status }) => status === preAudited,
  run(bill, context) {
    const generated = updateGenerated(bill, context)
    const differences = generatedBills({ ...bill, generated })
    const waiting = differences.filter(({ status }) => status === billStatus.saved)
    // The user may have audited some of them before. A later count has set right what it includes.
    const { findings = {} } = bills.head<Count>(bill.id)!
    const valid = differences.filter(({ status }) => [billStatus.saved, billStatus.audited].includes(status))
    const differing = [...goodsOf(valid)].filter((goodsId) => !findings[goodsId]?.includedIn)
    const doubts = context.consent.compulsory
      ? []
      : [doubtAboutSerials(bill), doubtAboutReasons(bill, new Set(differing))].filter(Boolean)
    if (doubts.length) throw new Refusal([...doubts, '是否继续最终确认？'].join('\n'), refusalCodes.doubtfulCount)
    const consent = { ...context.consent, allowZeroCost: true }
    waiting.forEach((difference) => runCommand(audit, difference, { ...context, consent }))
    outdateEarlier({ ...bill, generated }, context)
    return { status: billStatus.audited, generated, auditName: nameOfUser(context.call), auditTime: context.time }
  },
}

/**
 * The book stock before the goods of a line were first counted, and its time. The phone knows them, since its page may have
 * been open for hours. A quantity that is changed later keeps them: pieces may have been added to those that were counted
 * before, or a typing error corrected. It counts as new only if the user was asked about the goods before, or if it was 0,
 * as in a prepared list. The same applies to a copy, as for correcting a mistake after the pre-audit.
 */
function booksAtEntry(line: CountedLine, known?: CountedLine): Partial<CountedLine> {
  const copiedFrom = known?.copiedFrom
  if (known && line.goodsId === known.goodsId && line.hmxStorehouseId === known.hmxStorehouseId) {
    const [before, after] = [known, line].map(({ number, unitScale }) => accMul(number, unitScale))
    const { bookStock, countedSince } = known
    if (after === before || (before && !line.isRecounted)) return { bookStock, countedSince, copiedFrom }
  }
  const { bookStock = fromUnits(quantityInStock(line.goodsId, line.hmxStorehouseId)), countedSince = now() } = line
  return { bookStock, countedSince, copiedFrom }
}

/**
 * Returns a function that finds the line from which one was copied. All come from the same count. A copy corrects that
 * count if it was made after its pre-audit; else both go on, as when two people use the same list.
 */
function copiedLines(lines: CountedLine[]) {
  const row = lineRowWithId(lines.find(({ copiedId }) => copiedId)?.copiedId ?? '')
  const source = row?.kind === count ? bills.get<Count>(row.bill) : undefined
  const copiedOf = formerLines(source)
  return ({ copiedId = '', countedSince: copied = now() }: CountedLine): CountedLine | undefined => {
    const line = copiedOf({ id: copiedId })
    const { id, auditTime, preAuditTime = auditTime } = source ?? {}
    const isCorrection = id && preAuditTime && preAuditTime <= copied
    return line && isCorrection ? { ...line, copiedFrom: [...(line.copiedFrom ?? []), id] } : line
  }
}

const headToReply = (head: Head<Count>, call: Call) => ({
  ...stock.stockHeadToReply(head, call, names),
  checkTime: head.createOrderDate.startsWith(head.date) ? head.createOrderDate : head.date,
  // With those that the user has voided. Without any, the phone would ask for new ones instead of the confirmation.
  plusOrMinusList: (head.generated ?? []).map(({ id, kind }) => ({ id, billOrderType: String(kind) })),
})

/** Converts a count for a reply. The book quantity is in basic units, the difference in the unit of the line. */
function toReply(bill: StoredBill<Count>, call: Call) {
  const [lineToReply, mask] = [stock.costedLineConverter(bill.id, call), stock.costMask(call)]
  const differences = differencesOf(bill)
  function bookFields(line: stock.CostedLine) {
    if (!bill.findings) return { preNumber: fromUnits(quantityInStock(line.goodsId, line.hmxStorehouseId)) }
    const { book, cost } = bill.findings[line.goodsId]
    const { number, value } = differences.get(line.id) ?? { number: 0, value: 0 }
    return {
      preNumber: book,
      costPrice: mask(roundUnitPrice(accMul(cost, line.unitScale), 2)),
      plusOrMinusNumber: number,
      plusOrMinusPrice: mask(value),
    }
  }
  return {
    ...headToReply(bill, call),
    orderInfoList: bill.lines.map((line) => ({ ...lineToReply(line), ...bookFields(line) })),
    extendFields: bill.extendFields,
  }
}

export default defineFamily<Count>({
  kinds: [count],
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET queryById': load,
    'GET getByPage': browse,
    'GET preAudit': commandRequest(preAudit),
    'GET buildPlusOrMinus': commandRequest(generate),
    'GET audit': commandRequest(confirm),
    'GET cancel': commandRequest(voidBill),
    'GET updatePostScript': postscript,
  }),

  read: (data, kind) => ({
    bill: {
      ...stock.readStockHead(data, '盘点仓库', names),
      lines: stock.readLines<CountedLine>(data, { kind, list: 'hmxCheckOrderInfoList' }, (sent) => ({
        ...stock.readCostedLine(sent, 'in'),
        bookStock: field.optional(field.figure('账面库存', { least: -largestFigure }))(sent.preNumber),
        countedSince: timeOfBooks(sent.preTime) || undefined,
        isRecounted: sent.isRecounted === true || undefined,
        copiedId: field.optional(field.text('复制的商品行'))(sent.copiedId),
      })),
    },
  }),
  compute(bill, context) {
    // 'in' makes the check of serial numbers treat them as newly entered ones.
    const entered = stock
      .allInWarehouse(bill.hmxStorehouseId, bill.lines)
      .map((line) => ({ ...line, side: 'in' as const }))
    const formerOf = formerLines(context.stored)
    const lines = stock.costedLines<CountedLine>(entered, context)
    const copiedOf = copiedLines(lines)
    return {
      ...bill,
      lines: lines.map((line) => ({
        ...line,
        side: 'none',
        ...booksAtEntry(line, formerOf(line) ?? copiedOf(line)),
        isRecounted: undefined,
        copiedId: undefined,
      })),
    }
  },
  columns: stock.stockBillColumns,
  checkSave({ lines }) {
    if (!lines.length) throw new Refusal('商品不能为空，请选择商品！')
  },
  posting: () => ({}),
  headToReply,
  toReply,
})
