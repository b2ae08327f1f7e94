/*
 * Turns the money and the carrier of a trade bill into pieces of its save request, and reads the
 * carrier back from a reply. A PartsWriter gets the bill with the amount due and returns pieces
 * for the head, the payment record and the body. Orders have a fixed writer, while exchanges and
 * bills with a carrier get theirs from a factory that takes the settings of the bill type. The
 * records that readLogistics keeps in passthrough are used again by carrierParts, which is how
 * they keep their ids.
 */
import { getAccountBookId } from '@/common/utils/session'
import { readShares, writeShare } from '@/features/bill/accounts'
import { figure, withoutFields, record, text, yesIsZero, type Wire } from '@/features/bill/wire'
import { sumOfLines } from '@rules/bill/amounts'
import { carrierItems } from '@rules/bill/numbers'
import type { Logistics, Side, TradeBill } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'

/** Writes the parts of a save request that differ between orders, exchanges and bills with a carrier. */

export type PartsWriter = (
  bill: TradeBill,
  context: { orderType: string; due: number },
) => {
  /** Fields of the head, of the payment record, and of the request body beside them. */
  head?: Wire
  money: Wire
  body?: Wire
  /** The sign with which the amounts on the accounts are sent. */
  sign?: -1
}

/** An order. Its deposit does not pay the order, so it is sent as a negative debt. */
export const orderParts: PartsWriter = ({ paid }) => ({
  money: { isDeposit: 0, price: 0, receivablePrice: -paid, balance: -paid },
  sign: -1,
})

/**
 * An expressStatus of '1' is what readLogistics takes for a bill without a carrier.
 */
const noCarrier = { expressStatus: '1', expressPayStatus: '2' }

/**
 * Both amounts may be negative, which means a refund. The balance is the full amount due, not
 * reduced by what is paid: with -100 due and -50 paid, the price is -50 and the balance -100.
 */
export const exchangeParts =
  ({ isDeposit, allPrice }: { isDeposit: 0 | 1; allPrice(due: number): number }): PartsWriter =>
  ({ lines, paid }, { due }) => {
    const sum = (of: Side) => sumOfLines(lines, of)
    return {
      head: { ...noCarrier, InAllPrice: sum('in'), OutAllPrice: sum('out'), allPrice: allPrice(due) },
      money: { isDeposit, price: paid, receivablePrice: due, balance: due },
      body: { expressDetailList: [], expressCollectionPayPage: null },
    }
  }

/** How a type of bill records the money that its carrier handles. */
interface Carriage {
  /**
   * Goes into the payment record of the bill itself. The record of the carried amount always has
   * 1.
   */
  isDeposit: 0 | 1
  /** The record type for the amount that the carrier collects or pays, and its field in the logistics record. */
  carrier: { item: number; payType: 1 | 2; amount: string }
  /**
   * Goes with each account share of the freight, independently of the payType of the carried
   * amount.
   */
  freightPayType: 1 | 2
}

/**
 * A function rather than a constant, so that no two bills share the accounts array.
 */
export const noLogistics = (): Logistics => ({
  hmxExpressId: '',
  expressNumber: '',
  expressPrice: 0,
  expressPayStatus: false,
  accounts: [],
  expressPayPrice: 0,
})

/**
 * Returns null for a bill without a carrier. Otherwise, the stored records go into passthrough,
 * because writeFreight and carrierParts need their ids when the bill is saved again.
 */
export function readLogistics(head: Wire, reply: Wire): Logistics | null {
  const { hmxExpressDetail, collectionPayPage } = record(reply.hmxExpressDetailVo)
  // If the head has no expressStatus, the presence of a stored carrier record decides.
  if (text(head.expressStatus ?? (hmxExpressDetail ? '0' : '1')) === '1') return null
  // The head comes last, so its values win over those of the carrier record.
  const fields = { ...record(hmxExpressDetail), ...head }
  return {
    hmxExpressId: text(fields.hmxExpressId),
    expressNumber: text(fields.expressNumber),
    expressPrice: figure(fields.expressPrice),
    expressPayStatus: text(fields.expressPayStatus) === '1',
    accounts: readShares(collectionPayPage),
    expressPayPrice: figure(fields.expressPayPrice),
    passthrough: withoutFields({
      hmxExpressDetail,
      collectionPayPage,
      hmxExpressDetailId: record(reply.expressCollectionPayPage).id,
    }),
  }
}

/**
 * Builds the carrier record and, if there is freight to pay, the payment record for it. A paid
 * freight of 12 gets a balance of 0 and a settlementPrice of 12, an unpaid one the reverse.
 */
function writeFreight(bill: TradeBill, logistics: Logistics, orderType: string, { carrier, freightPayType }: Carriage) {
  const { hmxExpressId, expressNumber, expressPrice, expressPayStatus: paid, expressPayPrice, accounts } = logistics
  const stored = logistics.passthrough ?? {}
  const common = {
    hmxAccountBookId: getAccountBookId(),
    orderId: bill.id,
    companyId: bill.hmxCompanyId,
    hmxExpressId,
    expressNumber,
    expressType: '2',
    receivablePrice: expressPrice,
    isPay: paid ? '1' : '2',
  }
  // The stored record comes first: its id and unknown fields survive, and the current values
  // replace the old ones.
  const hmxExpressDetail = {
    ...record(stored.hmxExpressDetail),
    ...common,
    expressPrice,
    [carrier.amount]: expressPayPrice,
    price: expressPayPrice,
    bankId: accounts.map(({ bankId }) => bankId).join(),
    payType: 2,
    status: paid ? '2' : '0',
    companyType: '1',
    orderType,
    settlementStatus: '0',
  }
  if (!expressPrice) return { hmxExpressDetail }
  // The payment record is spread from the carrier record, so it needs its own id and orderId, or
  // it would be sent with those of the carrier record. Its companyId changes from the partner to
  // the carrier, too.
  const { id, orderId } = record(stored.collectionPayPage)
  const collectionPayPage = {
    ...hmxExpressDetail,
    id: text(id),
    orderId: text(orderId),
    orderType: String(carrierItems.freight),
    companyId: hmxExpressId,
    balance: paid ? 0 : expressPrice,
    settlementPrice: paid ? expressPrice : 0,
    hmxCollectionPayInfoList: accounts.map((share) =>
      writeShare(share, { ...common, companyType: 1, expressPrice: share.price, payType: freightPayType }),
    ),
  }
  return { hmxExpressDetail, collectionPayPage }
}

/** Writes the record of the amount that the carrier collects or pays. */
const writeCarried = (id: string, { hmxExpressId, expressPayPrice: price }: Logistics, { carrier }: Carriage) => ({
  id,
  hmxAccountBookId: getAccountBookId(),
  companyId: hmxExpressId,
  companyType: 1,
  orderType: String(carrier.item),
  payType: carrier.payType,
  isBegin: 1,
  isDeposit: 1,
  price,
  receivablePrice: price,
  balance: price,
  status: 0,
  settlementStatus: '0',
})

/**
 * The balance leaves out what the carrier handles, but not what was paid: 140 due with 50 carried
 * gives 90, whatever the price is.
 */
export const carrierParts =
  (carriage: Carriage): PartsWriter =>
  (bill, { orderType, due }) => {
    const logistics = bill.logistics ?? noLogistics()
    const { hmxExpressId, expressNumber, expressPrice, expressPayPrice } = logistics
    const hmxExpressDetailId = text(logistics.passthrough?.hmxExpressDetailId)
    // A stored record is sent even when its amount has dropped to 0. Without this, the request
    // would hold null, and the stored record would not learn of the change.
    const hasRecord = hmxExpressDetailId || expressPayPrice > 0
    return {
      head: {
        expressStatus: yesIsZero(Boolean(bill.logistics)),
        expressPayStatus: logistics.expressPayStatus ? '1' : '2',
        hmxExpressId,
        expressNumber,
        expressPrice,
        expressPayPrice,
        hmxExpressDetailId,
      },
      money: {
        isDeposit: carriage.isDeposit,
        price: bill.paid,
        receivablePrice: due,
        balance: accSubMoreParam([due, expressPayPrice]),
      },
      body: {
        expressCollectionPayPage: hasRecord ? writeCarried(hmxExpressDetailId, logistics, carriage) : null,
        ...(bill.logistics && { hmxExpressDetailVo: writeFreight(bill, logistics, orderType, carriage) }),
      },
    }
  }
