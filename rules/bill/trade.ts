import type { Side } from './types'

/** How bills that buy and sell goods name things on their way to the server and back. */
export interface TradeWire {
  /** The key of the head, and in it the key of the lines. */
  head: string
  lines: string
  read: string
  edit: 'POST' | 'PUT'
  /** The fields of the head whose names differ from kind to kind. */
  fields: {
    type: string
    status: string
    date: string
    storehouse: string
    discountRate: string
    rebate: string
    paid: string
  }
  /** The direction that each line carries. */
  sides: Partial<Record<Side, Record<string, string>>>
  /** The money part: who pays, and whether it counts as a deposit. */
  money: { payType: 1 | 2; isDeposit: 0 | 1 }
  /** The record of what the carrier collects (32) or pays (33), and the name of the amount in the logistics record. */
  carrier: { orderType: '32' | '33'; payType: 1 | 2; amount: string }
}

const delivery = {
  head: 'saleStorehouseOrderPage',
  lines: 'hmxSaleStorehouseOrderInfoList',
  read: 'getBuyOrderById',
  edit: 'PUT',
  fields: {
    type: 'orderType',
    status: 'orderStatus',
    date: 'outTime',
    storehouse: 'hmxOutStorehouseId',
    discountRate: 'orderRebate',
    rebate: 'orderDiscountPrice',
    paid: 'collectionPrice',
  },
  sides: { out: { saleOrderType: '2' } },
  money: { payType: 1, isDeposit: 1 },
  carrier: { orderType: '32', payType: 1, amount: 'collectionPrice' },
} satisfies TradeWire

const receipt = {
  head: 'buyOrderPage',
  lines: 'hmxBuyOrderInfoList',
  read: 'getBuyOrderById',
  edit: 'PUT',
  fields: {
    type: 'buyType',
    status: 'buyOrderStatus',
    date: 'putTime',
    storehouse: 'hmxStorehouseId',
    discountRate: 'discountRate',
    rebate: 'rebatePrice',
    paid: 'payPrice',
  },
  sides: { in: { status: '1' } },
  money: { payType: 2, isDeposit: 0 },
  carrier: { orderType: '33', payType: 2, amount: 'payPrice' },
} satisfies TradeWire

export const tradeWires: Record<number, TradeWire> = { 2: receipt, 6: delivery }
