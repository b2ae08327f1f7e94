import { billKinds } from '@rules/bill/kinds'
import { billTypes, refusalCodes } from '@rules/bill/numbers'
import { billStatus, preAudited, type Consent } from '@rules/bill/types'
import { accMul, accSubMoreParam, round } from '@rules/exact'
import { hasSerialNumbers } from '@rules/goods/record'
import { roundUnitPrice } from '@rules/goods/units'
import { currentBook } from '../../access/books'
import { Refusal, type Call } from '../../core/api'
import { sql } from '../../core/database'
import { field } from '../../core/input'
import { now } from '../../core/time'
import { fromUnits } from '../../ledger/units'
import { quantityInStock } from '../../ledger/stock'
import { browse, commandRequest, load, postscript, save } from '../bill/actions'
import { checkDate, goodsNames } from '../bill/checks'
import { audit, voidBill, runCommand, type Command } from '../bill/commands'
import { findingsOf, presentFinding, withoutDifference, type Finding } from './counting'
import { defineFamily, type CommandContext } from '../bill/family'
import { nameOfUser } from '../bill/processLog'
import { stockMovements } from '../lines/moves'
import { storeBill } from '../bill/saving'
import { checkSerials, refuseRepeatedSerials } from '../bill/serials'
import * as stock from './stockBills'
import { bills, type Head, type StoredBill } from '../bill/store'
import { loss, overflow, type Difference } from './differences'

/**
 * Stock count. The pre-audit compares the counted quantities with the books. From the differences, the count then
 * generates a loss and an overflow bill, whose postings correct the stock. It posts nothing itself.
 */

export const { count } = billTypes

interface CountedLine extends stock.CostedLine {
  /** Since when the goods have been counted. Older versions have not noted it. */
  countedTime?: string
}

export interface Count extends stock.StockBill<CountedLine> {
  /** When the count was pre-audited. Older versions have noted before that when it was begun. */
  checkTime?: string
  /** The differences by goods id, as the pre-audit has found them. */
  findings?: Record<string, Finding>
  /** The loss and overflow bills that were generated from the differences, also those that the user has voided. */
  generated?: { id: string; kind: number }[]
  /** The counts that waited for their confirmation at the pre-audit of this one. Only older versions have noted them. */
  earlier?: string[]
}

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
 * The difference of each line in its unit, with its value at cost. Missing goods are negative. `missing` is what is
 * missing, though others may be surplus. Empty before the pre-audit.
 */
export function differencesOf(bill: Count): Map<string, { number: number; missing: number; value: number }> {
  const { findings } = bill
  const lines = findings ? firstLines(bill) : []
  return new Map(
    lines.map(({ id, goodsId, unitScale }) => {
      const { cost, missing, surplus } = findings![goodsId]
      const pieces = accSubMoreParam([surplus.number, missing.number])
      const [number, missingNumber] = [pieces, missing.number].map((figure) => round(figure / unitScale, 6))
      return [id, { number, missing: missingNumber, value: round(accMul(cost, pieces), 2) }]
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

const lineOfBill = '(line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)'

/** The time of a quantity. The pre-audit fixes all quantities of a count, and a copy keeps their times. */
const timeOf = ({ countedTime }: CountedLine, { checkTime, createOrderDate }: Head<Count>) =>
  checkTime ?? countedTime ?? createOrderDate

/**
 * The counted goods of which nobody knows whether the quantity includes what other bills do: those that have moved, got
 * another serial number, or were fixed by another count since their quantity was entered; and those of bills that wait for
 * their audit. What a count generates moves nothing on the shelf.
 */
function goodsInOtherBills(bill: StoredBill<Count>): string[] {
  const counted = bill.lines.map((line) => [line.goodsId, timeOf(line, bill)])
  const rows = sql(
    `WITH counted AS MATERIALIZED (SELECT value ->> 0 AS goods, value ->> 1 AS entered FROM json_each(?1)),
     other AS MATERIALIZED (
       SELECT id, 'open' AS moved FROM bill INDEXED BY bill_list
       WHERE kind IN (${Object.keys(billKinds)}) AND kind <> ${count} AND status = ${billStatus.saved}
       UNION ALL SELECT bill, time FROM posting WHERE time > (SELECT min(entered) FROM counted)
       UNION ALL SELECT id, doc ->> 'checkTime' FROM bill JOIN bill_head USING (id)
       WHERE kind = ${count} AND status IN (${preAudited}, ${billStatus.audited})
     )
     SELECT DISTINCT goods FROM other JOIN bill USING (id) JOIN line ON ${lineOfBill} JOIN counted USING (goods)
     -- 'open' comes after all times.
     WHERE moved > entered
       AND (side <> 'none' OR bill.kind IN (${count}, ${billTypes.serialAdjustment}))
       AND (line.storehouse = ?2 OR bill.kind = ${billTypes.transfer} AND bill.storehouse = ?2)
       AND NOT (bill.kind IN (${loss}, ${overflow}) AND category <> '')`,
  ).all(JSON.stringify(counted), bill.hmxStorehouseId) as { goods: string }[]
  const inOthers = new Set(rows.map(({ goods }) => goods))
  return [...new Set(bill.lines.map(({ goodsId }) => goodsId))].filter((goodsId) => inOthers.has(goodsId))
}

function askAboutOtherBills(bill: StoredBill<Count>, { compulsory, canAsk }: Consent): void {
  if (compulsory || !canAsk) return
  const names = goodsNames(goodsInOtherBills(bill))
  if (names) throw new Refusal(`盘点期间有出入库或未审核的单据，库存可能重复增减：${names}`, refusalCodes.question)
}

/**
 * The count that is pre-audited last decides about its goods: they leave older counts that wait for their confirmation, and
 * all losses and overflows of counts that wait for their audit.
 */
function overtake(
  { lines }: Count,
  counts: StoredBill<Count>[],
  differences: StoredBill<Difference>[],
  context: CommandContext,
): void {
  const counted = new Set(lines.map(({ goodsId }) => goodsId))
  for (const { id, findings = {} } of counts) {
    const others = Object.entries(findings).map(([goodsId, finding]) => [
      goodsId,
      counted.has(goodsId) ? withoutDifference(finding) : finding,
    ])
    bills.change<Count>(id, { findings: Object.fromEntries(others) })
  }
  for (const one of differences) {
    const lines = one.lines.filter(({ goodsId }) => !counted.has(goodsId))
    if (!lines.length) runCommand(voidBill, one, context)
    // Without the draft name of the page that has saved the bill last, which would then overwrite it.
    else if (lines.length < one.lines.length)
      storeBill<Difference>(one.kind, { ...one, lines, draft: '' }, context, one)
  }
}

const preAuditedCounts = () => bills.find<Count>({ kinds: [count], status: [preAudited] })

export const preAudit: Command<Count> = {
  right: 'pre-verify',
  name: '预审核',
  allows: ({ status }) => status === billStatus.saved,
  run(bill, context) {
    if (!currentBook().opened) throw new Refusal('账套还没有开账，不能审核单据')
    checkDate(bill, context.call)
    const findings = findingsOf(bill.lines)
    checkCountedSerials(bill, findings)
    askAboutOtherBills(bill, context.consent)
    const inWarehouse = ({ hmxStorehouseId }: Count | Difference) => hmxStorehouseId === bill.hmxStorehouseId
    const generated = bills.find<Difference>({ kinds: [loss, overflow], status: [billStatus.saved] })
    const differences = generated.filter(({ count }) => count).filter(inWarehouse)
    overtake(bill, preAuditedCounts().filter(inWarehouse), differences, context)
    return { status: preAudited, checkTime: context.time, findings }
  },
}

/** The generated bills that wait for their audit. */
const waiting = (generated: Count['generated'] = []) =>
  generated.map(({ id }) => bills.get<Difference>(id)!).filter(({ status }) => status === billStatus.saved)

/** Writes the loss and the overflow bill, as far as there are differences. They have the date of the count. */
function generateBills(bill: StoredBill<Count>, context: CommandContext): NonNullable<Count['generated']> {
  const { id, hmxStorehouseId, sysUserId, orderNumber, date } = bill
  const isSupplement = date < context.time.slice(0, 10)
  const findings = { ...bill.findings }
  for (const line of bill.lines.filter(hasSerialNumbers))
    findings[line.goodsId] = presentFinding(findings[line.goodsId], line)
  const differences = [
    { kind: loss, lines: differingLines(bill, findings, 'missing') },
    { kind: overflow, lines: differingLines(bill, findings, 'surplus') },
  ]
  return differences
    .filter(({ lines }) => lines.length)
    .map(({ kind, lines }) => {
      const head = { hmxStorehouseId, sysUserId, date, isSupplement, remark: `由盘点单${orderNumber}生成` }
      return { kind, id: storeBill<Difference>(kind, { ...head, lines, count: id }, context).id }
    })
}

/** Undoes all pre-audits when the opening of the account book is taken back, since the stock that they used is gone. */
export function withdrawPreAudits(context: CommandContext): void {
  for (const { id, generated } of preAuditedCounts()) {
    waiting(generated).forEach((one) => runCommand(voidBill, one, context))
    bills.change<Count>(id, { status: billStatus.saved, findings: undefined, generated: undefined })
  }
}

/**
 * Older versions left goods in a count until its confirmation, though a later one decides about them. Returns the count
 * without these goods.
 */
function withoutOvertaken(bill: StoredBill<Count>, context: CommandContext): StoredBill<Count> {
  const later = bill.earlier ? bills.find<Count>({ kinds: [count] }) : []
  const overtaking = later.filter(({ earlier }) => earlier?.includes(bill.id))
  for (const one of overtaking) overtake(one, [bills.get<Count>(bill.id)!], waiting(bill.generated), context)
  return bills.get<Count>(bill.id)!
}

export const generate: Command<Count> = {
  right: 'profitloss',
  name: '生成损溢单',
  allows: ({ status, generated }) => status === preAudited && !generated?.length,
  run: (bill, context) => ({ generated: generateBills(withoutOvertaken(bill, context), context) }),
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
  run(stored, context) {
    const bill = withoutOvertaken(stored, context)
    const generated = bill.generated?.length ? bill.generated : generateBills(bill, context)
    const consent = { ...context.consent, allowZeroCost: true }
    waiting(generated).forEach((one) => runCommand(audit, one, { ...context, consent }))
    return { status: billStatus.audited, generated, auditName: nameOfUser(context.call), auditTime: context.time }
  },
}

const headToReply = (head: Head<Count>, call: Call) => ({
  ...stock.stockHeadToReply(head, call, names),
  checkTime: head.createOrderDate,
  // With those that the user has voided. Without any, the phone would ask for new ones instead of the confirmation.
  plusOrMinusList: (head.generated ?? []).map(({ id, kind }) => ({ id, billOrderType: String(kind) })),
})

/** Converts a count for a reply. The book quantity is in basic units, the difference in the unit of the line. */
function toReply(bill: StoredBill<Count>, call: Call) {
  const [lineToReply, mask] = [stock.costedLineConverter(bill.id, call), stock.costMask(call)]
  const differences = differencesOf(bill)
  function bookFields(line: stock.CostedLine) {
    const countedTime = timeOf(line, bill)
    if (!bill.findings)
      return { countedTime, preNumber: fromUnits(quantityInStock(line.goodsId, line.hmxStorehouseId)) }
    const { book, cost } = bill.findings[line.goodsId]
    const { number, missing, value } = differences.get(line.id) ?? { number: 0, missing: 0, value: 0 }
    return {
      countedTime,
      preNumber: book,
      costPrice: mask(roundUnitPrice(accMul(cost, line.unitScale), 2)),
      plusOrMinusNumber: number,
      missingNumber: missing,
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
        countedTime: field.text('盘点时间')(sent.countedTime),
      })),
    },
  }),
  compute(bill, context) {
    const [{ createOrderDate }, latest] = [bill as StoredBill<Count>, now()]
    // 'in' makes the check of serial numbers treat them as newly entered ones.
    const entered = stock
      .allInWarehouse(bill.hmxStorehouseId, bill.lines)
      .map((line) => ({ ...line, side: 'in' as const }))
    const lines = stock.costedLines<CountedLine>(entered, context).map((line): CountedLine => {
      const countedTime = line.countedTime || createOrderDate
      // The clock of the phone may be ahead.
      return { ...line, side: 'none', countedTime: countedTime < latest ? countedTime : latest }
    })
    return { ...bill, lines }
  },
  columns: stock.stockBillColumns,
  checkSave({ lines }) {
    if (!lines.length) throw new Refusal('商品不能为空，请选择商品！')
  },
  posting: () => ({}),
  headToReply,
  toReply,
})
