/*
 * Translates trade bills between the fields of the server and a TradeBill. tradeFormats[type]
 * supplies the field names and the functions that differ by bill type, so reading and writing
 * share one path, and a type without an entry there throws. What the server sent beyond the
 * modelled fields travels in passthrough: readTrade stores it, and writeTrade lays it down first
 * and puts the current values over it. Lines are left out of that store, because they are written
 * anew from the bill.
 */
import { getAccountBookId } from '@/common/utils/session'
import { getBillTypeByText } from '@/common/utils/dictionaries'
import { namesOfShares, readShares, writeShare } from '@/features/bill/accounts'
import {
  figure,
  withoutFields,
  readHead,
  record,
  records,
  text,
  writeHead,
  yesIsOne,
  type Wire,
} from '@/features/bill/wire'
import { readLine, summaryOf, writeGoodsLine } from '@/features/lines/wire'
import { billAmounts, openQuantity } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billGroups } from '@rules/bill/numbers'
import type { BillLine, Consent, TradeBill } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { readLogistics } from './requestParts'
import { tradeFormats } from './formats'

/** Reads purchase and sales bills from replies, and writes them into requests. */

const dayIn = (fields: Wire, field?: string) => (field ? text(fields[field]).slice(0, 10) : '')

export function readTradeLine(type: number, row: Wire): BillLine {
  const { line: wire, names } = tradeFormats[type]
  const line = readLine(...wire.read(row))
  const executed = figure(row[wire.executed])
  const open = row[wire.open]
  // The server sends no terminated quantity, so it is what remains of the ordered number: 10
  // ordered, 6 executed and 1 open leave 3 terminated. Without an open field nothing counts as
  // terminated; taking a missing value as 0 would wrongly give 4.
  const terminated = open == null ? 0 : accSubMoreParam([line.number, executed, open])
  const calledRebate = row.calledRebate as BillLine['calledRebate']
  return { ...line, executed, terminated, dueDate: dayIn(row, names.dueDate), calledRebate }
}

export function readTrade(type: number, reply: Wire): TradeBill {
  const wire = tradeFormats[type]
  const { names } = wire
  const head = record(reply[wire.replyHead ?? wire.head])
  const paid = figure(head[names.paid])
  return {
    ...readHead(head, names, reply.extendFields),
    execution: figure(head[names.execution]),
    dueDate: dayIn(head, names.dueDate),
    hmxCompanyId: text(head.hmxCompanyId),
    hmxCompanyName: text(head.hmxCompanyId_dictText ?? head.hmxCompanyName),
    hmxStorehouseId: text(head[names.storehouse]),
    hmxOutStorehouseId: names.outStorehouse ? text(head[names.outStorehouse]) : '',
    discountRate: figure(head[names.discountRate] ?? 100),
    rebate: figure(head[names.rebate]),
    paid,
    accounts: readShares(reply.collectionPayPage, paid < 0 ? -1 : 1),
    logistics: readLogistics(head, reply),
    lines: records(head[wire.lines]).map((line) => readTradeLine(type, line)),
    passthrough: withoutFields({ head: withoutFields(head, wire.lines), money: reply.collectionPayPage }),
  }
}

/** Incoming lines first, then the others. */
const incomingFirst = (lines: BillLine[]) => [
  ...lines.filter(({ side }) => side === 'in'),
  ...lines.filter(({ side }) => side !== 'in'),
]

/** The progress of a line. Orders always send it, other bills only if the server keeps it for them. */
function writeProgress(type: number, line: BillLine): Wire {
  const { executed, open } = tradeFormats[type].line
  // An open quantity of 0 from the server still counts as kept, hence the comparison with null
  // instead of a test for truth. Without progress both fields are left out, not sent as zeros.
  const hasProgress = billGroups.executed.includes(type) || line.passthrough?.[open] != null
  return hasProgress ? { [executed]: line.executed ?? 0, [open]: openQuantity(line) } : {}
}

function writeTradeLines(type: number, mainId: string, lines: BillLine[], consent: Consent = {}): Wire[] {
  const { cells, write } = tradeFormats[type].line
  // A side fixed by the format wins over that of the line, and a line without a side goes out. The
  // fields of the format's own write come last, so they can replace the general ones.
  return lines.map((line) => ({
    ...writeGoodsLine(line, { orderType: String(type), mainId, side: cells ?? (line.side === 'in' ? 'in' : 'out') }),
    ...writeProgress(type, line),
    ...write(line, consent),
  }))
}

export function writeTrade(type: number, bill: TradeBill, consent: Consent = {}): Wire {
  const wire = tradeFormats[type]
  const { names, payType } = wire
  const kind = billKinds[type]
  const orderType = String(type)
  const { total, due, owed, closingStatus } = billAmounts(bill, kind)
  // The amounts must be worked out first, since the parts need the amount due. With a sign of -1,
  // a share of 200 is sent as -200; without one, prices keep their sign.
  const { sign = 1, ...parts } = wire.parts(bill, { orderType, due })
  const lines = incomingFirst(bill.lines)
  const shared = { hmxAccountBookId: getAccountBookId(), companyId: bill.hmxCompanyId, payType }

  const stored = record(bill.passthrough?.head)
  // The order of the spreads decides which value wins. Fixed fields replace stored ones, except
  // that a stored invoiceType is put back. The parts of the bill type come last and can replace
  // any field, even a computed amount.
  const head = {
    ...stored,
    ...wire.fixedFields,
    invoiceType: stored.invoiceType ?? wire.fixedFields.invoiceType,
    ...writeHead(bill, names),
    ...Object.fromEntries(wire.consentFlags.map((flag) => [flag, yesIsOne(consent[flag])])),
    ...(names.dueDate && { [names.dueDate]: bill.dueDate || undefined }),
    ...(names.outStorehouse && { [names.outStorehouse]: bill.hmxOutStorehouseId }),
    ...(bill.callType && { callType: bill.callType }),
    [names.execution]: bill.execution,
    [names.storehouse]: bill.hmxStorehouseId,
    [names.discountRate]: bill.discountRate,
    [names.rebate]: bill.rebate,
    [names.paid]: bill.paid,
    [names.total]: total,
    [names.due]: due,
    [names.owed]: owed,
    closingStatus,
    hmxCompanyId: bill.hmxCompanyId,
    hmxCompanyName: bill.hmxCompanyName,
    bankName: namesOfShares(bill.accounts),
    summary: summaryOf(lines),
    [wire.lines]: writeTradeLines(type, bill.id, lines, consent),
    ...parts.head,
  }
  // The current account book and company replace those stored with the money, and parts.money can
  // replace them in turn, but not the fields from isBegin on.
  const collectionPayPage = {
    ...record(bill.passthrough?.money),
    ...shared,
    ...parts.money,
    isBegin: 1,
    orderType,
    companyType: '2',
    settlementStatus: '0',
    status: closingStatus,
    documentsName: kind.name,
    documentsType: getBillTypeByText(kind.name),
    hmxCollectionPayInfoList: bill.accounts.map((share) =>
      writeShare(share, { ...shared, companyType: 2, price: sign * share.price }),
    ),
  }
  return { [wire.head]: head, collectionPayPage, ...parts.body, extendFields: bill.extendFields }
}
