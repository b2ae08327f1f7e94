/*
 * Sets up purchase and sales orders as one family of bills. Both kinds run through the same
 * actions and differ only in the field names and the load route that orderKinds gives for them.
 * The names go to tradeFamily, and the load route becomes a key of the actions.
 */
import { billGroups, billTypes } from '@rules/bill/numbers'
import { browse, changeStatusByCode, load, postscript, save, stopOrder } from '../bill/actions'
import { defineFamily } from '../bill/family'
import { tradeFamily } from './tradeFamily'
import { paymentEntries } from './tradePosting'
import type { Trade, TradeNames } from './tradeWire'

/** Sales and purchase orders. They only post their deposit. */

const sharedNames = {
  date: 'orderTime',
  storehouse: 'hmxStorehouseId',
  due: 'purchaseOrderPrice',
  paid: 'depositPrice',
}

/**
 * Keys are the names both kinds share, values those of the kind's own fields. Beware of the
 * purchase order: its field status holds the execution, while the bill's status is in
 * purchaseOrderStatus.
 */
export const orderKinds: Record<number, { load: string; names: TradeNames }> = {
  [billTypes.purchaseOrder]: {
    load: 'getPurchaseOrderById',
    names: {
      ...sharedNames,
      head: 'purchaseOrderPage',
      lines: 'hmxPurchaseOrderInfoList',
      status: 'purchaseOrderStatus',
      execution: 'status',
      discountRate: 'discountRate',
      rebate: 'rebatePrice',
      total: 'allPrice',
      owed: 'owePrice',
      order: { dueDate: 'arrivalTime' },
      progress: { executed: 'arrivalNumber', open: 'notArrivalNumber' },
    },
  },
  [billTypes.salesOrder]: {
    load: 'getOrderById',
    names: {
      ...sharedNames,
      head: 'saleOrderPage',
      lines: 'hmxSaleOrderInfoList',
      status: 'orderState',
      execution: 'performState',
      backDated: 'isSupplement',
      creator: 'createUserName',
      discountRate: 'orderRebate',
      rebate: 'orderDiscountPrice',
      total: 'orderAllPrice',
      owed: 'arrearsPrice',
      order: { dueDate: 'deliverTime' },
      progress: { executed: 'deliverNumber', open: 'notDeliverNumber' },
    },
  },
}

export default defineFamily<Trade>({
  kinds: billGroups.orders,
  ...tradeFamily((kind) => orderKinds[kind].names),
  posting: (order) => ({ entries: paymentEntries(order) }),
  // A new order and a changed one go through the same save. The load key is built for the kind,
  // for example GET getOrderById for a sales order. A kind without an entry in orderKinds would
  // fail here and in the names above.
  actions: (kind) => ({
    'POST add': save,
    'POST edit': save,
    [`GET ${orderKinds[kind].load}`]: load,
    'GET changeStatus': changeStatusByCode,
    'GET stopOrder': stopOrder,
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),
})
