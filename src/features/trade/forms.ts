/*
 * Builds the parts of a bill request that depend on how the bill is paid and shipped, and reads
 * the carrier data back from a reply. Each `Form` gets the bill with its amount due and returns
 * extra head fields, the payment record and further records for the body. `readLogistics` keeps
 * the raw records of the reply in `passthrough`, and `carrierForm` with `writeFreight` puts them
 * into the next request, so that existing records keep their ids and their other fields.
 */
import { getAccountBookId } from '@/common/utils/session'
import { readShares, writeShare } from '@/features/bill/accounts'
import { figure, withoutFields, record, text, yesIsZero, type Wire } from '@/features/bill/wire'
import { sumOfLines } from '@rules/bill/amounts'
import { carrierItems } from '@rules/bill/numbers'
import type { Logistics, Side, TradeBill } from '@rules/bill/types'
import { accSubMoreParam } from '@rules/exact'

/** The parts of a request that differ between orders, exchanges and bills with a carrier. */

export type Form = (
  bill: TradeBill,
  given: { orderType: string; due: number },
) => { head?: Wire; money: Wire; body?: Wire; /** Of the amounts on the accounts. */ sign?: -1 }

/** An order. Its deposit does not pay the order, so it is sent as a negative debt. */
export const orderForm: Form = ({ paid }) => ({
  money: { isDeposit: 0, price: 0, receivablePrice: -paid, balance: -paid },
  sign: -1,
})

/**
 * The same codes as in `readLogistics`: status '1' means no carrier, and a pay status other than
 * '1' means unpaid freight.
 */
const noCarrier = { expressStatus: '1', expressPayStatus: '2' }

/**
 * The outer call fixes what depends on the bill type, the inner one runs for each bill. `allPrice`
 * decides what the head tells as total, for example 0 or the amount due.
 */
export const exchangeForm =
  ({ isDeposit, allPrice }: { isDeposit: 0 | 1; allPrice(due: number): number }): Form =>
  ({ lines, paid }, { due }) => {
    const sum = (of: Side) => sumOfLines(lines, of)
    return {
      head: { ...noCarrier, InAllPrice: sum('in'), OutAllPrice: sum('out'), allPrice: allPrice(due) },
      money: { isDeposit, price: paid, receivablePrice: due, balance: due },
      body: { expressDetailList: [], expressCollectionPayPage: null },
    }
  }

interface Carriage {
  isDeposit: 0 | 1
  /** The record type for the amount that the carrier collects or pays, and its field in the logistics record. */
  carrier: { item: number; payType: 1 | 2; amount: string }
  freightPayType: 1 | 2
}

/**
 * A function rather than a constant, so that bills do not share one object and its `accounts`
 * array.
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
 * Returns null for a bill without a carrier, which callers must tell apart from a carrier with
 * empty fields.
 */
export function readLogistics(head: Wire, reply: Wire): Logistics | null {
  const { hmxExpressDetail, collectionPayPage } = record(reply.hmxExpressDetailVo)
  // If the head has no status, the presence of a detail record decides.
  if (text(head.expressStatus ?? (hmxExpressDetail ? '0' : '1')) === '1') return null
  // The head wins over the detail record for each field that it has, even if its value there is
  // null.
  const told = { ...record(hmxExpressDetail), ...head }
  return {
    hmxExpressId: text(told.hmxExpressId),
    expressNumber: text(told.expressNumber),
    expressPrice: figure(told.expressPrice),
    expressPayStatus: text(told.expressPayStatus) === '1',
    accounts: readShares(collectionPayPage),
    expressPayPrice: figure(told.expressPayPrice),
    passthrough: withoutFields({
      hmxExpressDetail,
      collectionPayPage,
      hmxExpressDetailId: record(reply.expressCollectionPayPage).id,
    }),
  }
}

/**
 * Writes the shipment and, if freight is charged, its payment. `expressPrice` is the freight
 * itself; `expressPayPrice` is the amount that the carrier collects or pays for the goods.
 */
function writeFreight(bill: TradeBill, logistics: Logistics, orderType: string, { carrier, freightPayType }: Carriage) {
  const { hmxExpressId, expressNumber, expressPrice, expressPayStatus: paid, expressPayPrice, accounts } = logistics
  const kept = logistics.passthrough ?? {}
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
  // The kept record comes first, so that its unknown fields survive while the current values
  // replace the old ones.
  const hmxExpressDetail = {
    ...record(kept.hmxExpressDetail),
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
  // Without freight there is nothing to settle, but the carrier and the tracking number are still
  // sent.
  if (!expressPrice) return { hmxExpressDetail }
  const { id, orderId } = record(kept.collectionPayPage)
  // Starts from the shipment record, so `id` and `orderId` have to be replaced by those of the
  // kept payment. Freight of 50 gives a balance of 0 and a settled 50 if it is paid, and the
  // reverse if not.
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

/**
 * The debt is booked on the carrier, not on the partner, and is open in full: price, receivable
 * and balance are equal.
 */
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
 * The carrier takes over part of the debt, so the partner's balance is the amount due less that
 * part: 500 due with 200 through the carrier leaves 300.
 */
export const carrierForm =
  (carriage: Carriage): Form =>
  (bill, { orderType, due }) => {
    const logistics = bill.logistics ?? noLogistics()
    const { hmxExpressId, expressNumber, expressPrice, expressPayPrice } = logistics
    const hmxExpressDetailId = text(logistics.passthrough?.hmxExpressDetailId)
    // An existing record is sent even when its amount is now 0, so that the request carries the
    // new amount; a new one is sent only for an amount above 0.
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
