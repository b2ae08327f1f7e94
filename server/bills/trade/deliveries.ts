/*
 * Joins the purchase and sales kinds into one bill family, so that both sides share the same
 * checks, posting and request actions. They differ in the field names of their requests and
 * replies, which `namesOf` picks by kind for `tradeFamily`. Before an audit, `checkAudit` can
 * refuse the bill. For posting, the links to executed bills are derived from the lines and handed
 * over with the bill.
 */
import { billKinds } from '@rules/bill/kinds'
import { billGroups, billTypes, executedKind } from '@rules/bill/numbers'
import { Refusal } from '../../core/api'
import { browse, changeStatusByCode, load, postscript, save } from '../bill/actions'
import { linksOf } from '../bill/execution'
import { defineFamily } from '../bill/family'
import { checkTradeCredit, checkUnseenPrices, tradeFamily } from './tradeFamily'
import { tradePosting } from './tradePosting'
import type { Trade, TradeNames } from './tradeWire'

/** Purchase receipts, sales deliveries, and their returns and exchanges. */

const sharedNames = { execution: 'status', total: 'allPrice', due: 'receivablePrice', owed: 'owePrice' }

/**
 * In purchases, `status` is the name for both `execution` and `side`, while the bill's own status
 * is in `buyOrderStatus`.
 */
export const purchaseNames: TradeNames = {
  ...sharedNames,
  head: 'buyOrderPage',
  lines: 'hmxBuyOrderInfoList',
  type: 'buyType',
  status: 'buyOrderStatus',
  date: 'putTime',
  storehouse: 'hmxStorehouseId',
  discountRate: 'discountRate',
  rebate: 'rebatePrice',
  paid: 'payPrice',
  side: 'status',
}

/**
 * The names cross over here: `orderRebate` carries the discount rate, and `orderDiscountPrice`
 * carries the rebate.
 */
export const saleNames: TradeNames = {
  ...sharedNames,
  head: 'saleStorehouseOrderPage',
  lines: 'hmxSaleStorehouseOrderInfoList',
  type: 'orderType',
  status: 'orderStatus',
  date: 'outTime',
  storehouse: 'hmxOutStorehouseId',
  discountRate: 'orderRebate',
  rebate: 'orderDiscountPrice',
  paid: 'collectionPrice',
  side: 'saleOrderType',
}

const twoWarehouses = { storehouse: 'hmxStorehouseId', outStorehouse: 'hmxOutStorehouseId' }

/**
 * Later spreads win, so their order matters. A returned sale first gets `hmxOutStorehouseId` as
 * its storehouse, then `twoWarehouses` replaces that by `hmxStorehouseId` and uses the former name
 * for `outStorehouse`.
 */
function namesOf(kind: number): TradeNames {
  const { trade, returned } = billKinds[kind]
  return {
    ...(trade === 'buys' ? purchaseNames : saleNames),
    ...(returned && twoWarehouses),
    ...(kind === billTypes.delivery && { progress: { executed: 'deliverNumber', open: 'notDeliverNumber' } }),
    ...(kind === billTypes.receipt && { progress: { executed: 'arrivalNumber', open: 'notArrivalNumber' } }),
  }
}

export default defineFamily<Trade>({
  kinds: [...billGroups.purchases, ...billGroups.sales],
  ...tradeFamily(namesOf),
  checkAudit(bill, context) {
    // The search stops at the first line that still awaits serials, so the refusal names one of
    // the goods even if several lack them.
    const incomplete = bill.lines.find(({ awaitsSerials }) => awaitsSerials)
    if (incomplete) throw new Refusal(`${incomplete.goodsName}还没有序列号，请填写并保存后再审核`)
    checkUnseenPrices(bill, context)
    checkTradeCredit(bill, context)
  },
  posting: (bill) => tradePosting(bill, linksOf(bill.lines, executedKind(bill.kind))),
  actions: () => ({
    'POST add': save,
    'PUT edit': save,
    'GET getBuyOrderById': load,
    'GET changeStatus': changeStatusByCode,
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),
})
