import { accAddMoreParam } from '../exact'
import { sumOfShares } from './amounts'
import { billTypes } from './numbers'
import type { AccountShare, Bill, Passthrough, WithPartner } from './types'

/** Settlements: collections and payments that are written off against the open bills of a partner or carrier. */

/** A line of a settlement: an open bill with its amounts before the settlement, and the amount written off now. */
export interface WriteOff extends Passthrough {
  id: string
  /** The id of the open bill; empty for an opening balance. */
  documentOrderId: string
  /** The type of the open bill (`billTypes`) or of the open item of a carrier (`carrierItems`). */
  orderType: number
  settlementOrderNumber: string
  startTime: string
  allPrice: number
  offPrice: number
  /** The amount still open; negative for a credit. */
  surplusPrice: number
  thisPrice: number
}

/** A settlement. When it is with a carrier, the partner fields hold the carrier. */
export interface Settlement<Line = WriteOff> extends Bill, WithPartner {
  settlementTypeId: string
  accounts: (AccountShare & { remark?: string })[]
  discountPrice: number
  /** The fee of the carrier. */
  serviceCharge: number
  lines: Line[]
}

/** The direction of the money for a type of settlement: 1 comes in, -1 goes out. */
export const cashDirection = (kind: number) =>
  kind === billTypes.collection || kind === billTypes.carrierCollection ? 1 : -1

/** The values of `settlementTypeId` for each type of settlement bill. `usual` is an ordinary settlement. */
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
/** Whether a settlement is a prepayment. It writes off no bill, and stays open as a credit. */
export const isPrepayment = ({ settlementTypeId }: Typed) => prepayments.includes(settlementTypeId)
/** Whether a settlement is a refund, whose money may go in the opposite direction. */
export const isRefund = ({ settlementTypeId }: Typed) => refunds.includes(settlementTypeId)

type Money = Pick<Settlement, 'accounts' | 'discountPrice' | 'serviceCharge'>

/** The amount that goes through the accounts. */
export const moneyOf = ({ accounts }: Pick<Money, 'accounts'>) => sumOfShares(accounts)

/**
 * The amount that a settlement has to write off: money plus discount and, with a carrier, its fee. The carrier deducts
 * the fee from money that it hands over, and adds it to money that it is paid.
 */
export const amountToSettle = (kind: number, bill: Money) =>
  accAddMoreParam([moneyOf(bill), bill.discountPrice, cashDirection(kind) * bill.serviceCharge])

/** The message for a refund without its minus sign, which would book the money in the wrong direction. */
export const refundFault = (bill: Typed & Pick<Money, 'accounts'>) =>
  isRefund(bill) && moneyOf(bill) > 0 && '退款请输入负数'

/** The sum of the amounts that the lines write off. */
export const writtenOff = (lines: Pick<WriteOff, 'thisPrice'>[]) =>
  accAddMoreParam(lines.map(({ thisPrice }) => thisPrice))
