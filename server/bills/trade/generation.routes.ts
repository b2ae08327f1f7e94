/*
 * Turns a list of order numbers into receipts or deliveries, one per order, and replies with the
 * new bills. Both routes use the same handler, which needs the `enter` right for the kind to be
 * generated. It refuses an empty or too large request before `generateFrom` runs for the first
 * order.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { needs, Refusal, type Routes } from '../../core/api'
import { field } from '../../core/input'
import { billToReply } from '../bill/actions'
import { refuseManyLines } from '../bill/access'
import { generateFrom } from './generation'
import { bills } from '../bill/store'

/** A handler that generates a bill for each order in the request. If one order is refused, no bill is generated. */
const generateBills = (kind: number, orderKind: number, key: string) =>
  needs(billKinds[kind].menu, 'enter', (call) => {
    // The set drops repeated numbers, so an order listed twice gives one bill. It also keeps the
    // order of the request for the reply.
    const numbers = new Set(field.list('订单编号', field.text('订单编号'), 100)(call.data[key]))
    if (!numbers.size) throw new Refusal('请选择订单')
    refuseManyLines(
      [...numbers].map((number) => bills.idOfNumber(orderKind, number)),
      3000,
    )
    return [...numbers].map((number) => billToReply(generateFrom(call, orderKind, number), call))
  })

export default {
  [`GET ${billKinds[billTypes.delivery].path}/addSaleOrderByOrderNumbers`]: generateBills(
    billTypes.delivery,
    billTypes.salesOrder,
    'orderNumbers',
  ),
  [`GET ${billKinds[billTypes.receipt].path}/addBuyOrderByPurchaseOrderNumbers`]: generateBills(
    billTypes.receipt,
    billTypes.purchaseOrder,
    'purchaseOrderNumbers',
  ),
} satisfies Routes
