/*
 * Reads, values, posts and shows other inbound and outbound bills. Both kinds run through the same
 * functions, and the table kinds supplies the field names, the direction and the wording for each.
 * They part over value: an outbound bill leaves the cost to the stock movements, while an inbound
 * one has to bring a cost along, either typed, proposed from purchase prices or taken from the
 * outbound line it calls. That is why compute and posting branch on the kind, and why prices are
 * masked on inbound bills only.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Bill } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { seesCosts } from '../../access/books'
import { departmentName, departments } from '../../access/departments'
import { Refusal, text, type Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { toUnits } from '../../ledger/units'
import type { Posting } from '../../ledger/postings'
import { otherTypes } from '../../records/otherTypes'
import { partnerName, partners } from '../../records/partners'
import { warehouseName } from '../../records/warehouses'
import { browse, changeStatusByCode, load, postscript, save } from '../bill/actions'
import { callersIn } from '../lines/callers'
import { linksOf } from '../bill/execution'
import { defineFamily } from '../bill/family'
import { checkGoodsLines, linesField, summaryOf } from '../lines/goodsLines'
import { withDictText, masking, nestedRecord, readConsent, readHead, commonHeadToReply } from '../bill/head'
import type { RequestRecord } from '../bill/head'
import { stockMovements } from '../lines/moves'
import { proposedPurchasePrice } from '../prices/pricePriorities'
import {
  pricedLineColumns,
  pricedLines,
  pricedLineConverter,
  readPricedLine,
  type PricedLine,
} from '../lines/pricedLines'
import { namedWarehouse } from './stockBills'
import type { Head, StoredBill } from '../bill/store'
import { checkPrices } from '../trade/tradeFamily'
import { isUnpriced, linesWithCosts, typedMark, typedValue } from '../lines/typedCosts'
import { purchaseNames, saleNames } from '../trade/deliveries'

/**
 * Other inbound and outbound bills. Their requests look like those of receipts and deliveries, but they book no debt.
 */

export const { otherIn, otherOut } = billTypes

export interface OtherMove extends Bill {
  hmxCompanyId: string
  hmxStorehouseId: string
  typeId: string
  departmentId: string
  discountRate: number
  callType?: string
  lines: PricedLine[]
}

/**
 * The code does two jobs: it must equal the type of the chosen reason, and each line of a reply
 * carries it as text in the field named by side.
 */
const kinds = {
  [otherIn]: { ...purchaseNames, way: 'in', code: 1, word: '入', reason: 'hmxInType', department: 'hmxInDeptId' },
  [otherOut]: { ...saleNames, way: 'out', code: 2, word: '出', reason: 'hmxOutType', department: 'hmxOutDeptId' },
} as const

/** On an inbound bill the price is the cost, so it is hidden from users who may not see costs. */
const hidesPrices = ({ member }: Call, kind: number) => kind === otherIn && !seesCosts(member)

/**
 * Head fields are looked up under the names of the kind, so a bill sent under the head name of the
 * other kind is not found. Messages are built from the word of the kind in the same way.
 */
function read(body: RequestRecord, kind: number) {
  const names = kinds[kind]
  const head = nestedRecord(body[names.head])
  const hmxStorehouseId = namedWarehouse(`${names.word}货仓库`)(head[names.storehouse])
  const reason = field.found(`${names.word}库类型`, otherTypes)(head[names.reason])
  // Both kinds share one table of reasons, so an id that exists can still belong to the other
  // direction.
  if (reason.type !== names.code) throw new Refusal(`${names.word}库类型不正确`)
  const lines = linesField((sent) => readPricedLine(sent, names.way))(head[names.lines])
  const bill = {
    ...readHead(head, body, names),
    hmxStorehouseId,
    typeId: reason.id,
    hmxCompanyId: field.found('往来单位', partners)(head.hmxCompanyId).id,
    departmentId: field.id('部门', departments)(head[names.department]),
    discountRate: field.optional(field.figure('整单折扣'))(head[names.discountRate]) ?? 100,
    callType: field.optional(field.text('调用的单据类型'))(head.callType),
    lines: lines.map((line) => ({ ...line, hmxStorehouseId: line.hmxStorehouseId || hmxStorehouseId })),
  }
  // The consent combines two sources: what the head says, and compulsory, which is true as soon as
  // one line carries it.
  return { bill, consent: { ...readConsent(head), compulsory: lines.some((line) => line.compulsory) } }
}

function headToReply(head: Head<OtherMove>, call: Call) {
  const { kind, hmxCompanyId, hmxStorehouseId, typeId, departmentId, callType } = head
  const names = kinds[kind]
  // One masked total feeds both allPrice and receivablePrice, so neither can reveal what the other
  // hides.
  const total = masking(hidesPrices(call, kind))(head.total)
  return {
    ...commonHeadToReply(head, names),
    hmxAccountBookId: call.book.id,
    callType,
    [names.discountRate]: head.discountRate,
    allPrice: total,
    receivablePrice: total,
    expressStatus: '1',
    expressPayStatus: '2',
    ...withDictText(names.type!, String(kind), billKinds[kind].name),
    ...withDictText('hmxCompanyId', hmxCompanyId, partnerName(hmxCompanyId)),
    ...withDictText(names.storehouse, hmxStorehouseId, warehouseName(hmxStorehouseId)),
    ...withDictText(names.reason, typeId, text(otherTypes.get(typeId)?.description)),
    ...withDictText(names.department, departmentId, departmentName(departmentId)),
  }
}

/** Converts a bill for a reply. Unlike other bills, these show the tax per unit. */
function toReply(bill: StoredBill<OtherMove>, call: Call) {
  const names = kinds[bill.kind]
  const lineToReply = pricedLineConverter(bill.id, call, masking(hidesPrices(call, bill.kind)))
  const callersOf = callersIn(bill)
  // The tax per unit is the taxed price less the discounted one: with 3.3 and 3 a line shows 0.3.
  const lines = bill.lines.map((line) => ({
    ...lineToReply({ ...line, taxPrice: accSubMoreParam([line.taxUnitPrice, line.discountUnitPrice]) }),
    calledIn: callersOf(line),
    ...typedMark(line),
    hmxAccountBookId: call.book.id,
    [names.side!]: String(names.code),
  }))
  return { [names.head]: { ...headToReply(bill, call), [names.lines]: lines }, extendFields: bill.extendFields }
}

/**
 * Outbound lines are priced with the help of the stored bill. Inbound lines go through
 * linesWithCosts, which gets a function that proposes a purchase price after discount for this
 * warehouse and partner.
 */
function compute(bill: OtherMove & { kind: number }, context: { call: Call; stored?: OtherMove }): OtherMove {
  if (bill.kind === otherOut) return { ...bill, lines: pricedLines(bill.lines, context.stored, false) }
  const { hmxStorehouseId, hmxCompanyId } = bill
  const propose = (line: PricedLine) =>
    proposedPurchasePrice(line, hmxStorehouseId, hmxCompanyId, context.call, { afterDiscount: true })
  return { ...bill, lines: linesWithCosts(bill.lines, context, propose) }
}

/**
 * The counter account is the adjustment account for both kinds, so no partner balance is touched.
 * An inbound line that calls an outbound one and has no typed price names that line as the source
 * of its value: if 12 pieces left for 24, 6 of them come back for 12. Other inbound lines bring
 * their own value in ledger units.
 */
function posting({ kind, lines }: OtherMove & { kind: number }): Posting {
  const counterAccount = accounts.adjustment
  if (kind === otherOut) return stockMovements(lines, () => ({ counterAccount }))
  const links = linksOf(lines, otherOut)
  const sources = new Map(links.map((link) => [link.line, { bill: link.sourceBill, line: link.sourceLine }]))
  // Goods come back at the value with which they left, unless somebody has typed another.
  const valuation = (line: PricedLine) =>
    sources.has(line.id) && isUnpriced(line) ? { source: sources.get(line.id) } : { value: toUnits(typedValue(line)) }
  return { ...stockMovements(lines, (line) => ({ counterAccount, ...valuation(line) })), links }
}

export default defineFamily<OtherMove>({
  kinds: [otherIn, otherOut],
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET getBuyOrderById': load,
    'GET changeStatus': changeStatusByCode,
    'GET preOrNextOrder': browse,
    'GET updatePostScript': postscript,
  }),

  // The kind is sent inside the nested head, under a field name that differs between the two
  // kinds.
  requestedType: (data, kind) => nestedRecord(data[kinds[kind].head])[kinds[kind].type!],
  read,
  compute,
  columns: ({ hmxCompanyId, hmxStorehouseId, typeId, departmentId, lines }) => ({
    partner: hmxCompanyId,
    storehouse: hmxStorehouseId,
    category: typeId,
    department: departmentId,
    total: sumOfLines(lines),
    summary: summaryOf(lines),
    lines: lines.map(pricedLineColumns),
  }),
  // These bills have no rebate, but checkPrices expects one, so it gets 0.
  checkSave(bill, context) {
    checkGoodsLines(bill.lines)
    checkPrices({ ...bill, rebate: 0 }, context)
  },
  posting,
  headToReply,
  toReply,
})
