/*
 * Builds three settlement definitions from shared parts. `withCarrier` joins the party, the first
 * settlement type, the request for open items, the checks and the head fields of one bill kind,
 * and each exported definition spreads it and overrides what differs. A spread replaces nested
 * objects whole, so an override of `openBills` must spread the shared one again or lose its
 * request and texts.
 */
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes } from '@rules/bill/numbers'
import { isPrepayment, moneyOf, settlementTypes, typeOptions, writtenOff } from '@rules/bill/settlement'
import { messages, sectionWords, ticked, type SettlementBill, type SettlementDefinition, type Way } from './definition'

/** The settlements with carriers: for money that they have collected or paid for the business, and for freight. */

export interface CarrierDefinition extends SettlementDefinition {
  /** The settlement types, if the user can choose one. */
  types?: { value: string; text: string }[]
  /** Ignores a minus that is typed in the discount or the fee. */
  unsigned?: boolean
}

/**
 * Compared with the whole message of a refusal, so it must match the server's text exactly.
 */
const noCarrier = '提示信息:快递id不能为空'
const nothingWrittenOff = '明细中收款金额不能全为0'

const defaultTypeOf = (kind: number) => settlementTypes[kind].usual

/**
 * `settlementTypeId` follows the bill, while `type` stays the usual type of the kind. An empty
 * carrier id is sent as undefined.
 */
const openBillsOf = (kind: number): SettlementDefinition['openBills'] => ({
  request: ({ settlementTypeId, hmxCompanyId, sysUserId }) => [
    'queryExpressDsDfInfo',
    { settlementTypeId, companyType: '1', expressId: hmxCompanyId || undefined, sysUserId, type: defaultTypeOf(kind) },
  ],
  refusal: (message) => (message === noCarrier ? '请选择物流公司！' : message),
  kindTexts: { xsckd: '物流代收款', xsthd: '物流代付款', cgrkd: '物流代付款', cgthd: '物流代收款' },
  viewed: [billTypes.delivery, billTypes.salesReturn, ...billGroups.purchases, billTypes.salesExchange],
})

const headOf = (kind: number, bill: SettlementBill) => ({
  type: Number(defaultTypeOf(kind)),
  price: moneyOf(bill),
  serviceCharge: bill.serviceCharge,
})

const withCarrier = (kind: number, way: Way): CarrierDefinition => ({
  kind: billKinds[kind],
  party: { title: '物流公司', companyType: 1, nameField: 'hmxExpressId_dictText' },
  start: { settlementTypeId: defaultTypeOf(kind) },
  openBills: openBillsOf(kind),
  checks: [(bill) => !writtenOff(ticked(bill)) && nothingWrittenOff],
  head: (bill) => headOf(kind, bill),
  words: { ...sectionWords(way), ...messages('收') },
})

export const carrierCollection: CarrierDefinition = {
  ...withCarrier(billTypes.carrierCollection, '收'),
  unsigned: true,
}

export const carrierPayment: CarrierDefinition = {
  ...withCarrier(billTypes.carrierPayment, '付'),
  openBills: { ...openBillsOf(billTypes.carrierPayment), keepsActiveLine: true },
}

/**
 * Kept under a name so that the `request` of `freight` can call the shared one.
 */
const unpaidFreight = openBillsOf(billTypes.freight)

export const freight: CarrierDefinition = {
  ...withCarrier(billTypes.freight, '付'),
  types: typeOptions(billTypes.freight),
  openBills: {
    ...unpaidFreight,
    // A prepayment settles no open items. Without a request the reader leaves the lines alone and
    // does not report them as unread.
    request: (bill) => (isPrepayment(bill) ? undefined : unpaidFreight.request(bill)),
    // No message without a carrier: a changed type reads the open items again, even if no carrier is chosen yet.
    refusal: (message) => (message === noCarrier ? '' : message),
    kindTexts: {
      xsckd: '运费应付款',
      xsthd: '运费应付款',
      cgrkd: '运费应付款',
      cgthd: '运费应付款',
      wlyfjsd: '运费预付款',
    },
  },
  checks: [(bill) => !isPrepayment(bill) && bill.lines.every(({ thisPrice }) => !thisPrice) && nothingWrittenOff],
  // `type` stays the usual type from `headOf`, so the type that the user chose travels as
  // `fklxStatus`.
  head: (bill) => ({ ...headOf(billTypes.freight, bill), fklxStatus: bill.settlementTypeId }),
  // A 0 in `isReplacementOrder` marks a supplement; a missing field becomes NaN and does not. An
  // empty settlement type falls back to the usual one.
  read: (head) => ({
    isSupplement: Number(head.isReplacementOrder) === 0,
    settlementTypeId: String(head.settlementTypeId || defaultTypeOf(billTypes.freight)),
  }),
  prepaidHead: { hmxSettlementOrderInfoList: undefined },
}
