/*
 * Translates other inbound and outbound bills between the server's format and the bill that the
 * editor works on. `formats` maps a side to its own bill type and to the trade type whose format
 * it borrows, and `tradeFormats` then supplies the names of the head, lines and fields. Reading
 * keeps the head without its lines as `passthrough`, and writing spreads it back, so fields that
 * the editor does not know survive a save.
 */
import { getBasicUnitId } from '@rules/goods/goodsLine'
import {
  figure,
  withoutFields,
  readHead,
  record,
  records,
  text,
  writeHead,
  yesIsOne,
  yesIsZero,
} from '@/features/bill/wire'
import type { Wire } from '@/features/bill/wire'
import type { GoodsBill } from '@/features/lines/definition'
import { summaryOf, writeGoodsLine } from '@/features/lines/wire'
import { readTradeLine } from '@/features/trade/wire'
import { tradeFormats } from '@/features/trade/formats'
import { sumOfLines } from '@rules/bill/amounts'
import { billTypes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type Consent, type WithPartner } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'
import { unsaved } from './wire'

/** Other inbound and outbound bills are sent like receipts and deliveries, but without payment and carrier. */

export interface OtherMove extends GoodsBill, WithPartner {
  typeId: string
  typeName: string
  departmentId: string
  departmentName: string
  /**
   * A percentage of the price: 100 is no discount, 90 takes a tenth off.
   */
  discountRate: number
}

/**
 * `type` is what the bill is, `similarType` only decides how it is spelled on the wire. Mixing
 * them up would save the bill as a receipt or a delivery.
 */
const formats = {
  in: {
    type: billTypes.otherIn,
    similarType: billTypes.receipt,
    typeField: 'hmxInType',
    departmentField: 'hmxInDeptId',
    typeNumber: { buyType: billTypes.otherIn },
    extraFields: { orderState: '-1' },
  },
  out: {
    type: billTypes.otherOut,
    similarType: billTypes.delivery,
    typeField: 'hmxOutType',
    departmentField: 'hmxOutDeptId',
    typeNumber: { orderType: billTypes.otherOut },
    extraFields: {},
  },
}

/**
 * Derived from the keys, so a side cannot be used without an entry in `formats`.
 */
export type MoveSide = keyof typeof formats

const noMoney = { invoiceType: '0', bankName: '', bankId: '' }
const noCarrier = {
  expressStatus: '1',
  expressPayStatus: '2',
  expressPrice: 0,
  expressPayPrice: 0,
  hmxExpressId: '',
  expressNumber: '',
  hmxExpressDetailId: '',
}

export function readOtherMove(side: MoveSide, reply: Wire): OtherMove {
  const { similarType, typeField, departmentField } = formats[side]
  const { names, ...wire } = tradeFormats[similarType]
  const head = record(reply[wire.head])
  const bill = readHead(head, names, reply.extendFields)
  // Only an absent or null discount rate falls back to 100; a stored 0 is not replaced.
  return {
    ...bill,
    hmxCompanyId: text(head.hmxCompanyId),
    hmxCompanyName: text(head.hmxCompanyId_dictText),
    hmxStorehouseId: text(head[names.storehouse]),
    hmxOutStorehouseId: '',
    typeId: text(head[typeField]),
    typeName: text(head[`${typeField}_dictText`]),
    departmentId: text(head[departmentField]),
    departmentName: text(head[`${departmentField}_dictText`]),
    discountRate: figure(head[names.discountRate] ?? 100),
    lines: records(head[wire.lines]).map((line) => readTradeLine(similarType, line)),
    passthrough: withoutFields(head, wire.lines),
  }
}

export function writeOtherMove(side: MoveSide, bill: OtherMove, consent: Consent): Wire {
  const { type, similarType, typeField, departmentField, typeNumber, extraFields } = formats[side]
  const { names, ...wire } = tradeFormats[similarType]
  // One sum serves as the total, the receivable and the owed amount, because nothing is paid on
  // these bills.
  const total = sumOfLines(bill.lines)
  // Consent may come for the whole save or from a single line, and either is enough. A stored base
  // unit wins over the one worked out from the goods' units. With a taxed price of 11.3 and a
  // discounted price of 10, `taxPrice` is 1.3.
  const write = (line: BillLine) => ({
    ...writeGoodsLine(line, { orderType: String(type), mainId: bill.id, side }),
    ...wire.line.write(line, { compulsory: consent.compulsory || line.compulsory }),
    isGive: line.isGive,
    isGift: yesIsZero(line.isGive),
    unitId: line.unit_id,
    baseUnit: line.passthrough?.baseUnit ?? getBasicUnitId(line.goodsManyNorms),
    // On these bills `taxPrice` is the tax of one unit.
    taxPrice: accSubMoreParam([line.taxUnitPrice, line.discountUnitPrice]),
  })
  // The order of the spreads decides who wins. Defaults stand before `passthrough`, so a stored
  // `bankName` replaces the empty one. Type, status, storehouse and totals stand after it, so
  // stale stored values cannot replace the current ones.
  const head = {
    ...noMoney,
    ...noCarrier,
    [names.rebate]: 0,
    [names.paid]: 0,
    ...extraFields,
    ...bill.passthrough,
    ...typeNumber,
    ...writeHead(bill, names),
    ...Object.fromEntries(wire.consentFlags.map((flag) => [flag, yesIsOne(consent[flag])])),
    ...(bill.callType && { callType: bill.callType }),
    [names.status]: bill.status === billStatus.fresh ? unsaved : bill.status,
    status: 0,
    hmxCompanyId: bill.hmxCompanyId,
    [names.storehouse]: bill.hmxStorehouseId,
    [typeField]: bill.typeId,
    [`${typeField}_dictText`]: bill.typeName,
    [departmentField]: bill.departmentId,
    [`${departmentField}_dictText`]: bill.departmentName,
    [names.discountRate]: String(bill.discountRate),
    allPrice: total,
    receivablePrice: total,
    owePrice: total,
    summary: summaryOf(bill.lines),
    [wire.lines]: bill.lines.map(write),
  }
  // The head has to stay the first key, because the print data of these bills picks it by
  // position.
  return { [wire.head]: head, extendFields: bill.extendFields }
}
