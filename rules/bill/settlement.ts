import { accAddMoreParam } from '../exact'
import { sumOfShares } from './amounts'
import { billTypes } from './numbers'
import type { AccountShare, Bill, Passthrough, WithPartner } from './types'

/** A settlement takes money in or pays it out, and writes it off against what a partner or a carrier has open. */

/** An open bill, as it stood before this settlement. */
export interface WriteOff extends Passthrough {
  id: string
  /** Empty for what was owed before the first bill. */
  documentOrderId: string
  /** The kind of that bill or, of a carrier, the kind of its debt. */
  orderType: number
  settlementOrderNumber: string
  startTime: string
  allPrice: number
  offPrice: number
  /** Below 0 for a credit. */
  surplusPrice: number
  thisPrice: number
}

/** A carrier stands in the place of the partner. */
export interface Settlement<Line = WriteOff> extends Bill, WithPartner {
  settlementTypeId: string
  accounts: (AccountShare & { remark?: string })[]
  discountPrice: number
  /** What a carrier takes for its service. */
  serviceCharge: number
  lines: Line[]
}

/** The money comes in (1), or goes out (-1). */
export const cashOf = (kind: number) => (kind === billTypes.collection || kind === billTypes.carrierCollection ? 1 : -1)

/** The codes of the types that each kind of settlement can have. */
export const settlementTypes: Record<number, { usual: string; prepayment?: string; refund?: string }> = {
  [billTypes.collection]: { usual: '1', prepayment: '2', refund: '3' },
  [billTypes.payment]: { usual: '4', prepayment: '5', refund: '6' },
  [billTypes.carrierCollection]: { usual: '7' },
  [billTypes.carrierPayment]: { usual: '8' },
  [billTypes.freight]: { usual: '9', prepayment: '10' },
}

export const settlementTypeTexts: Record<string, string> = {
  1: '收款结算',
  2: '客户预付款',
  3: '销售退款',
  4: '付款结算',
  5: '采购预付款',
  6: '采购退款',
  7: '物流代收',
  8: '物流代付',
  9: '运费结算',
  10: '运费预付款',
}

export const typesOf = (kind: number): string[] => Object.values(settlementTypes[kind])
export const typeOptions = (kind: number) => typesOf(kind).map((value) => ({ text: settlementTypeTexts[value], value }))

const prepayments = Object.values(settlementTypes).map(({ prepayment }) => prepayment)
const refunds = Object.values(settlementTypes).map(({ refund }) => refund)

type Typed = Pick<Settlement, 'settlementTypeId'>
/** It writes nothing off, and stays open as a credit. */
export const isPrepayment = ({ settlementTypeId }: Typed) => prepayments.includes(settlementTypeId)
/** Its money may go the other way. */
export const isRefund = ({ settlementTypeId }: Typed) => refunds.includes(settlementTypeId)

type Money = Pick<Settlement, 'accounts' | 'discountPrice' | 'serviceCharge'>

export const moneyOf = ({ accounts }: Pick<Money, 'accounts'>) => sumOfShares(accounts)

/** What the bill has to write off. A carrier keeps its fee from what it hands over, and adds it to what it is paid. */
export const settleable = (kind: number, bill: Money) =>
  accAddMoreParam([moneyOf(bill), bill.discountPrice, cashOf(kind) * bill.serviceCharge])

export const writtenOff = (lines: Pick<WriteOff, 'thisPrice'>[]) =>
  accAddMoreParam(lines.map(({ thisPrice }) => thisPrice))
