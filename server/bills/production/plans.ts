/*
 * Builds the production plan from the trade family with the field names of a sales order, some of
 * them replaced. The overrides keep it from touching stock: it posts payment entries, and its save
 * waives the price check. Replies join two kinds of progress, what receipts have finished and what
 * pickings have called in.
 */
import { billTypes } from '@rules/bill/numbers'
import { staff } from '../../access/books'
import type { Call } from '../../core/api'
import { calledInQuantity } from '../../ledger/links'
import { partnerName } from '../../records/partners'
import { warehouseName } from '../../records/warehouses'
import { browse, changeStatusByCode, load, postscript, save, stopOrder } from '../bill/actions'
import { calledInAndOpen } from '../bill/execution'
import { defineFamily } from '../bill/family'
import { masking } from '../bill/head'
import type { Head, StoredBill } from '../bill/store'
import { tradeFamily } from '../trade/tradeFamily'
import { paymentEntries } from '../trade/tradePosting'
import { paymentToReply, tradeLinesToReply, type Trade, type TradeNames } from '../trade/tradeWire'
import { orderKinds } from '../trade/orders'

/** Production plan. Pickings take materials for it, and finished goods receipts execute it. */

const { plan, picking } = billTypes

/**
 * The spread is shallow, so `order` and `progress` replace the sales order's whole objects; a key
 * left out here is not inherited.
 */
const names: TradeNames = {
  ...orderKinds[billTypes.salesOrder].names,
  head: 'productionPlanPage',
  lines: 'hmxProductionPlanInfoList',
  order: { dueDate: 'arrivalTime' },
  progress: { executed: 'finishedCount', open: 'unfinishCount' },
}
const shared = tradeFamily(() => names)

const headToReply = (head: Head<Trade>, call: Call) => ({
  ...shared.headToReply(head, call),
  hmxCompanyName: partnerName(head.hmxCompanyId),
  hmxStorehouseName: warehouseName(head.hmxStorehouseId),
  sysUserName: staff.get(head.sysUserId)?.realname,
})

/** The lines for a reply. Each also has the quantity for which materials have been picked. */
function linesToReply(bill: StoredBill<Trade>, call: Call) {
  return tradeLinesToReply(bill, call, names).map((lineReply, index) => {
    // The index pairs a reply with its stored line, so tradeLinesToReply must keep the number and
    // order of the lines.
    const line = bill.lines[index]
    // Counted in the unit of the line: for 4 boxes of 3 tables, a picking that names 9 single
    // tables gives 3 called in and 1 open.
    const { calledIn, open } = calledInAndOpen(line, calledInQuantity(bill.id, line.id, picking))
    return {
      ...lineReply,
      orderedCount: calledIn,
      unorderCount: open,
    }
  })
}

export default defineFamily<Trade>({
  kinds: [plan],
  ...shared,
  // A plan sells nothing, so its prices are not checked against the cost.
  checkSave: (bill, context) =>
    shared.checkSave(bill, { ...context, consent: { ...context.consent, compulsory: true } }),
  // No moves are returned, so auditing a plan leaves the stock as it is.
  posting: (bill) => ({ entries: paymentEntries(bill) }),
  headToReply,
  toReply: (bill, call) => ({
    productionPlanOrderPage: { ...headToReply(bill, call), [names.lines]: linesToReply(bill, call) },
    collectionPayPage: paymentToReply(bill, names, masking(false)),
    extendFields: bill.extendFields,
  }),
  actions: () => ({
    'POST add': save,
    'POST edit': save,
    'GET getOrderById': load,
    'GET changeStatus': changeStatusByCode,
    'GET stopOrder': stopOrder,
    'GET preOrNextOrder': browse,
    'GET addPostScript': postscript,
  }),
})
