/*
 * Turns loss and overflow requests into stock bills whose kind alone decides the direction, the
 * warehouse label and the counter account. read builds the bill from the sent data, compute puts
 * its lines into the warehouse of the head and fills in their costs, and posting makes stock
 * movements from those lines. A bill that stems from a count differs in two ways: it may take
 * reserved goods, and its lines are costed with a flag of their own. Replies are worked out from
 * the booked values.
 */
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Call } from '../../core/api'
import { field } from '../../core/input'
import { accounts } from '../../ledger/entries'
import { load } from '../bill/actions'
import { linksOf } from '../bill/execution'
import { defineFamily } from '../bill/family'
import { checkGoodsLines } from '../lines/goodsLines'
import { withDictText, readConsent } from '../bill/head'
import { stockMovements } from '../lines/moves'
import { atBookedValue } from '../lines/bookedValues'
import * as stock from './stockBills'
import type { Head } from '../bill/store'

/** Loss and overflow bills. Both move goods at the average cost of their warehouse. */

export const { loss, overflow } = billTypes

export interface Difference extends stock.StockBill {
  callType?: string
  /** The stock count that has generated the bill. */
  count?: string
}

const kinds = {
  [loss]: { side: 'out', warehouse: '报损仓库', counterAccount: accounts.loss },
  [overflow]: { side: 'in', warehouse: '报溢仓库', counterAccount: accounts.overflow },
} as const

const headToReply = (head: Head<Difference>, call: Call) => ({
  ...stock.stockHeadToReply(head, call),
  ...withDictText('billOrderType', String(head.kind), billKinds[head.kind].name),
  callType: head.callType,
})

export default defineFamily<Difference>({
  kinds: [loss, overflow],
  actions: () => ({ ...stock.stockActions, 'GET getById': load }),

  requestedType: (data) => data.billOrderType,
  read(data, kind) {
    const { side, warehouse } = kinds[kind]
    const list = 'hmxHmxProfitLossOrderInfoList'
    const bill = {
      ...stock.readStockHead(data, warehouse),
      callType: field.optional(field.text('调用的单据类型'))(data.callType),
      lines: stock.readLines(data, { kind, list }, (sent) => stock.readCostedLine(sent, side)),
    }
    return { bill, consent: readConsent(data) }
  },
  // read sets no count, so an edit sent by a user takes it over from the stored bill. The flag for
  // costedLines looks at bill.count alone and stays false for such an edit.
  compute: (bill, context) => ({
    ...bill,
    count: bill.count ?? context.stored?.count,
    // Only the server writes the count into a bill, when it generates it.
    lines: stock.costedLines(stock.allInWarehouse(bill.hmxStorehouseId, bill.lines), context, Boolean(bill.count)),
  }),
  columns: (bill) => ({ ...stock.stockBillColumns(bill), category: bill.count }),
  takesReserved: ({ count }) => Boolean(count),
  checkSave: ({ lines }) => checkGoodsLines(lines),
  // Only a loss can call lines of a sales return; an overflow books no links.
  posting: ({ kind, lines }) => ({
    ...stockMovements(lines, () => ({ counterAccount: kinds[kind].counterAccount })),
    links: kind === loss ? linksOf(lines, billTypes.salesReturn) : [],
  }),

  headToReply,
  // The total is summed again from the lines at booked value, so head and lines of a reply agree.
  toReply(bill, call) {
    const lines = atBookedValue(bill)
    const total = sumOfLines(lines)
    return {
      ...headToReply({ ...bill, total }, call),
      infoList: lines.map(stock.costedLineConverter(bill.id, call)),
      extendFields: bill.extendFields,
    }
  },
})
