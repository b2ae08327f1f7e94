import { accAddMoreParam } from '../exact'
import { sumOfShares } from './amounts'
import { billTypes } from './numbers'
import type { AccountShare, Bill, Kept, WithPartner } from './types'

/** A settlement takes money in or pays it out, and writes it off against what a partner or a carrier has open. */

/** An open bill, as it stood before this settlement. */
export interface WriteOff extends Kept {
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

const prepayments = ['2', '5', '10']
const refunds = ['3', '6']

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
