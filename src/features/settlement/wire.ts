/*
 * Turns server records into the settlement that the form edits, and that settlement back into one
 * request body. Reading keeps the server's records as passthrough on the bill, its accounts and
 * its lines. Writing spreads these first and lays the current values over them, so fields the form
 * doesn't know survive a save. The body has a money part and a head part, both computed from the
 * same accounts and ticked lines.
 */
import { formatPrice } from '@/common/utils/numbers'
import { getAccountBookId } from '@/common/utils/session'
import { writeShare } from '@/features/bill/accounts'
import { hasAbbreviation } from '@/features/bill/open'
import { figure, withoutFields, readHead, record, records, text, writeHead, type Wire } from '@/features/bill/wire'
import { cashDirection, isPrepayment, moneyOf, amountToSettle, writtenOff } from '@rules/bill/settlement'
import { ticked, type OpenBill, type SettlementBill, type SettlementDefinition } from './definition'

/** Reads settlements and open bills from replies, and writes settlements into requests. */

const names = { status: 'orderStatus', date: 'collectionTime' }

export function readOpenBill({ openBills }: SettlementDefinition, row: Wire): OpenBill {
  const number = text(row.settlementOrderNumber)
  // Takes the first entry whose abbreviation fits the number, so CGRKD1 gives the text under
  // cgrkd. A number that fits none gets an empty type.
  const [, type = ''] =
    Object.entries(openBills.kindTexts).find(([abbreviation]) => hasAbbreviation(number, abbreviation)) ?? []
  return {
    id: text(row.id),
    documentOrderId: text(row.documentOrderId),
    orderType: figure(row.orderType),
    settlementOrderNumber: number,
    startTime: text(row.startTime),
    allPrice: figure(row.allPrice),
    offPrice: figure(row.offPrice),
    surplusPrice: figure(row.surplusPrice),
    handlerName: text(row.sysUserId_dictText),
    type,
    thisPrice: 0,
    check: false,
    passthrough: withoutFields(row),
  }
}

export function readSettlement(definition: SettlementDefinition, reply: Wire): SettlementBill {
  const [head, money] = [record(reply.hmxSettlementOrderPage), record(reply.collectionPayPage)]
  // The definition's own reader is spread last and may replace any field read here.
  return {
    ...readHead(head, names, reply.extendFields),
    hmxCompanyId: text(head.hmxCompanyId),
    hmxCompanyName: text(head[definition.party.nameField]),
    settlementTypeId: text(head.settlementTypeId),
    discountPrice: figure(head.discountPrice),
    serviceCharge: figure(head.serviceCharge),
    accounts: records(money.hmxCollectionPayInfoList).map((row) => ({
      bankId: text(row.bankId),
      bankName: text(row.bankName ?? row.bankId_dictText),
      price: figure(row.price),
      remark: text(row.remark),
      passthrough: withoutFields(row),
    })),
    lines: records(head.hmxSettlementOrderInfoList).map((row) => {
      // A saved line counts as ticked and keeps its amount, whereas a fresh open bill starts
      // unticked at 0. Its stored type wins, and an empty one falls back to the text found from
      // the number.
      const open = readOpenBill(definition, row)
      return { ...open, type: text(row.type) || open.type, thisPrice: figure(row.thisPrice), check: true }
    }),
    passthrough: { head: withoutFields(head, 'hmxSettlementOrderInfoList'), money: withoutFields(money) },
    ...definition.read?.(head),
  }
}

function writeMoney({ kind, party, prepaidHead }: SettlementDefinition, bill: SettlementBill): Wire {
  const { companyType } = party
  // These fields go into the money part and again into each account row, so the two can't
  // disagree. The company type is added separately, because the rows take it as a number and the
  // money part as text.
  const shared = {
    payType: cashDirection(kind.type) > 0 ? 1 : 2,
    companyId: bill.hmxCompanyId,
    hmxAccountBookId: getAccountBookId(),
  }
  // For a payment with 400 on its accounts and a discount of 20, this is 420.
  const amount = amountToSettle(kind.type, bill)
  return {
    ...record(bill.passthrough?.money),
    ...shared,
    hmxCollectionPayInfoList: bill.accounts.map((share) => writeShare(share, { ...shared, companyType, open: false })),
    isBegin: 1,
    isDeposit: 0,
    orderType: String(kind.type),
    companyType: String(companyType),
    settlementStatus: '0',
    settlementType: bill.settlementTypeId,
    ...(prepaidHead && isPrepayment(bill)
      ? { status: 0, price: -amount, receivablePrice: -amount, balance: -amount }
      : { status: 2, price: amount, receivablePrice: writtenOff(ticked(bill)), balance: 0 }),
  }
}

export function writeSettlement(definition: SettlementDefinition, bill: SettlementBill): Wire {
  const { kind, party, prepaidHead } = definition
  const { hmxCompanyId, hmxCompanyName, settlementTypeId, discountPrice, accounts, extendFields } = bill
  const hmxAccountBookId = getAccountBookId()
  const lines = ticked(bill)
  // The order of the spreads in the head matters. The zeros for rebatePrice and receivablePrice
  // hold only if the loaded head has no such fields. The definition's head comes after the common
  // fields, and the prepaid head after that, so a partner prepayment sends an empty list even if
  // lines are ticked.
  return {
    collectionPayPage: writeMoney(definition, bill),
    hmxSettlementOrderPage: {
      rebatePrice: 0,
      receivablePrice: 0,
      ...record(bill.passthrough?.head),
      ...writeHead(bill, names),
      hmxCompanyId,
      hmxCompanyName,
      settlementTypeId,
      discountPrice,
      orderType: kind.type,
      companyType: party.companyType,
      balance: 0,
      allPrice: moneyOf(bill),
      thisPrice: formatPrice(writtenOff(lines)),
      summary: accounts.map(({ bankName, price }) => `[${bankName},${formatPrice(price)}]`).join(';'),
      hmxSettlementOrderInfoList: lines.map(({ passthrough, thisPrice, check, type }) => ({
        ...passthrough,
        thisPrice,
        check,
        type,
        hmxAccountBookId,
      })),
      ...definition.head?.(bill),
      ...(isPrepayment(bill) && prepaidHead),
    },
    extendFields,
  }
}
