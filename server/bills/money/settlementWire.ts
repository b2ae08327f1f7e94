/*
 * Turns the settlement requests of the page and the phone into bills, and bills and open items
 * into replies. A settlement that is read carries just the identity and amount of each line; the
 * remaining figures are filled in from the ledger by the settlement family before it is saved.
 * Replies go the other way, through the head, the lines with their handler names, and the payment
 * rows. The two list actions first derive the kind of settlement from the requested settlement
 * type, then share one path that checks the view right and reads the ledger.
 */
import { withoutMinusZero } from '@rules/exact'
import {
  cashDirection,
  isPrepayment,
  moneyOf,
  amountToSettle,
  settlementTypeTexts,
  typesOf,
  writtenOff,
  type Settlement,
} from '@rules/bill/settlement'
import { billStatus, type TradeBill } from '@rules/bill/types'
import { staffName } from '../../access/books'
import { Refusal, text, type Call } from '../../core/api'
import { field, read } from '../../core/input'
import { carrierName, carriers } from '../../records/carriers'
import { partnerName, partners } from '../../records/partners'
import { requireBillRight } from '../bill/access'
import type { Action, Entered } from '../bill/family'
import { withDictText, nestedRecord, readHead, commonHeadToReply } from '../bill/head'
import { readAccountRows, sharesToReply } from './payments'
import { findOpenBill, openBills, settlementKinds, type OpenBill } from './openBills'
import { bills, type Head, type StoredBill } from '../bill/store'

/** Reads settlements from requests, and converts settlements and open items for replies. */

type SettledBill = Settlement['lines'][number] & OpenBill & { type?: string }
/**
 * The lines combine what the request sends with the ledger's figures. Straight after
 * `readSettlement` the ledger part is still absent, despite the type.
 */
export type SettlementBill = Settlement<SettledBill>

/**
 * Reading and replying share these names, so a head goes out under the same field names under
 * which it comes in.
 */
const names = { date: 'collectionTime', status: 'orderStatus' }

/**
 * `id` resolves the sent value to a record of the right register, so a carrier's id cannot stand
 * for a partner.
 */
const parties = {
  partner: { companyType: 2, id: field.found('往来单位', partners), nameOf: partnerName },
  carrier: {
    companyType: 1,
    id: field.found('物流公司', carriers),
    nameOf: carrierName,
  },
}
const partyOf = (kind: number) => parties[settlementKinds[kind].party]

/** The fields of a line that are read from the request. All others come from the ledger. */
const lineFields = {
  id: field.text('核销明细'),
  documentOrderId: field.text('核销的单据'),
  orderType: field.figure('核销的单据类型', { places: 0 }),
  type: field.text('核销的单据类型'),
  thisPrice: field.money('本次核销金额'),
}

/**
 * A partner settlement gets a service charge of 0 whatever the request says, because the fee is
 * read for carriers alone. The cast of the lines anticipates `withOpenBills`, which adds the
 * figures or refuses the bill.
 */
export function readSettlement(data: Call['data'], kind: number): Entered<SettlementBill> {
  const head = nestedRecord(data.hmxSettlementOrderPage)
  const { party } = settlementKinds[kind]
  const lines = field.list('核销明细', field.record('核销明细', lineFields))(head.hmxSettlementOrderInfoList)
  return {
    ...readHead(head, data, names),
    ...read({ settlementTypeId: field.oneOf('结算类型', typesOf(kind)), discountPrice: field.money('整单优惠') }, head),
    hmxCompanyId: partyOf(kind).id(head.hmxCompanyId).id,
    hmxCompanyName: '',
    serviceCharge: party === 'carrier' ? field.money('手续费')(head.serviceCharge) : 0,
    accounts: readAccountRows(data.collectionPayPage),
    lines: lines as SettledBill[],
  }
}

/** Adds the names of the handlers. Each is looked up only once, since a partner may have thousands of open items. */
function openBillsToReply<Open extends OpenBill>(open: Open[]) {
  const handlers = new Set(open.map(({ sysUserId }) => sysUserId))
  const handlerNames = new Map([...handlers].map((id) => [id, staffName(id)]))
  return open.map((item) => ({ ...item, sysUserId_dictText: handlerNames.get(item.sysUserId) }))
}

/**
 * For a partner, `price` carries the direction of the cash: a payment of 70 is shown as -70. A
 * carrier settlement shows the plain amount. A payment of 0 would give -0 when multiplied by -1,
 * hence `withoutMinusZero`.
 */
export function settlementHeadToReply(head: Head<SettlementBill>) {
  const { kind, hmxCompanyId, settlementTypeId, discountPrice, serviceCharge } = head
  const { party } = settlementKinds[kind]
  const { companyType, nameOf } = partyOf(kind)
  const money = moneyOf(head)
  return {
    ...commonHeadToReply(head, names),
    orderType: kind,
    companyType,
    discountPrice,
    serviceCharge,
    ...withDictText('hmxCompanyId', hmxCompanyId, nameOf(hmxCompanyId)),
    ...(party === 'carrier' && withDictText('hmxExpressId', hmxCompanyId, nameOf(hmxCompanyId))),
    ...withDictText('settlementTypeId', settlementTypeId, settlementTypeTexts[settlementTypeId]),
    allPrice: money,
    price: party === 'partner' ? withoutMinusZero(cashDirection(kind) * money) : money,
    thisPrice: isPrepayment(head) ? 0 : amountToSettle(kind, head),
  }
}

/**
 * The lines with the present amounts of the bills that they settle. Other settlements may have changed them since the
 * save. A bill that is not audited any more keeps the amounts that it had then.
 */
export const withPresentAmounts = ({ kind, hmxCompanyId, lines }: StoredBill<SettlementBill>): SettledBill[] =>
  lines.map((line) => ({ ...line, ...findOpenBill(kind, hmxCompanyId, line) }))

/**
 * Only a bill in the saved status is compared with the ledger again. In any other status the
 * stored lines are shown, which the audit has fixed.
 */
export function settlementToReply(bill: StoredBill<SettlementBill>) {
  const { id, kind, accounts, extendFields } = bill
  const lines = bill.status === billStatus.saved ? withPresentAmounts(bill) : bill.lines
  // These fields go into the payment part and also into each account row, where `sharesToReply`
  // replaces `id` with one that ends in the row's position, such as "-1" for the first.
  const money = { id, orderId: id, payType: cashDirection(kind) > 0 ? 1 : 2, companyId: bill.hmxCompanyId }
  return {
    hmxSettlementOrderPage: { ...settlementHeadToReply(bill), hmxSettlementOrderInfoList: openBillsToReply(lines) },
    collectionPayPage: {
      ...money,
      price: isPrepayment(bill) ? -moneyOf(bill) : writtenOff(lines),
      hmxCollectionPayInfoList: sharesToReply(accounts, money),
    },
    extendFields,
  }
}

/**
 * An empty handler lists the items of all handlers.
 */
function listOpenBills(call: Call, kind: number, party: unknown) {
  requireBillRight(call, kind, 'view')
  const open = openBills(kind, partyOf(kind).id(party).id, field.text('经手人')(call.data.sysUserId))
  return openBillsToReply(open).map((item) => {
    // An item whose bill has no stored head gets an empty remark and express number, so it stays
    // in the list.
    const { remark = '', logistics } = bills.head<TradeBill>(item.documentOrderId) ?? {}
    return { ...item, remark, expressNumber: logistics?.expressNumber ?? '' }
  })
}

/** The kind of settlement that offers this settlement type. */
function kindWithType(party: keyof typeof parties, type: unknown): number {
  // Object keys are strings, so they become numbers before they are compared with bill kinds. The
  // party must match as well: a carrier's settlement type sent to the partner list finds nothing
  // and is refused below.
  const kind = Object.keys(settlementKinds)
    .map(Number)
    .find((candidate) => settlementKinds[candidate].party === party && typesOf(candidate).includes(text(type)))
  if (!kind) throw new Refusal('结算类型不正确')
  return kind
}

export const listOpenBillsOfPartner: Action = (call) =>
  listOpenBills(call, kindWithType('partner', call.data.settlementTypeId), call.data.hmxCompanyId)

export const listOpenBillsOfCarrier: Action = (call) => {
  // The type is resolved before the carrier is checked, so a request with both wrong is refused
  // for its type.
  const kind = kindWithType('carrier', call.data.type)
  // The phone recognises this refusal by its text.
  if (!text(call.data.expressId)) throw new Refusal('提示信息:快递id不能为空')
  return listOpenBills(call, kind, call.data.expressId)
}
