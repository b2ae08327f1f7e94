/*
 * Answers three GET requests about how far orders have been executed. One follows the links from
 * an order to the bills that execute it, and keeps a running total of what is still open. The
 * other two accept order ids or line ids, reduce both to orders, and share `openLines` to filter,
 * count and convert the lines. Orders are fetched through `billFor` with the `view` right before
 * their lines are used.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes, executedBy } from '@rules/bill/numbers'
import { accAdd, accAddMoreParam } from '@rules/exact'
import { anyMember, list, Refusal, text, type Call, type Routes } from '../../core/api'
import { linksTo } from '../../ledger/links'
import { longestList } from '../../core/input'
import { billFor, refuseManyLines } from '../bill/access'
import { calledInAndOpen, progressIn } from '../bill/execution'
import { orderKinds } from './orders'
import { familyOf } from '../bill/family'
import { bills, lineRowWithId, type StoredBill } from '../bill/store'
import { tradeLinesToReply, type Trade } from './tradeWire'

/** Lists the bills that execute an order, and the open lines of orders. */

const { salesOrder } = billTypes

/** The audited bills that execute an order. Each has the quantity that it executed, and the one that it left open. */
function executions(order: StoredBill<Trade>, call: Call) {
  const kind = executedBy[order.kind]
  const lines = new Map(order.lines.map((line) => [line.id, line]))
  const executedByLine = new Map<string, number>()
  // Starts as the whole ordered quantity and shrinks with each link, so the links have to be
  // handled in the order in which `linksTo` gives them.
  let noNumber = accAddMoreParam(order.lines.map((line) => line.number))
  const rows = new Map<string, { number: number; noNumber: number }>()
  for (const { bill, sourceLine, number: units } of linksTo(order.id, kind)) {
    // A link is expected to point to a line of this order, since the lookup has no fallback.
    const line = lines.get(sourceLine)!
    const before = executedByLine.get(sourceLine) ?? 0
    executedByLine.set(sourceLine, before + units)
    const number = accAdd(rows.get(bill)?.number, calledInAndOpen(line, units).calledIn)
    // Only the change of this one line is applied to the total. If 9 are open in all and the link
    // takes its line from 5 to 3, the result is 9 + 3 - 5 = 7.
    noNumber = accAddMoreParam([
      noNumber,
      calledInAndOpen(line, before + units).open,
      -calledInAndOpen(line, before).open,
    ])
    // A bill with several links keeps one row: its `number` adds up, and its `noNumber` is the one
    // after its latest link.
    rows.set(bill, { number, noNumber })
  }
  return [...rows].map(([id, quantities]) => {
    const head = bills.head(id)!
    return {
      ...familyOf(kind).headToReply(head, call),
      ...quantities,
      orderType_dictText: billKinds[kind].name,
      createTime: head.date,
    }
  })
}

/** The open lines of these orders. `isWanted` can restrict them by their ids. */
function openLines(call: Call, orderIds: string[], isWanted: (line: string) => boolean = () => true) {
  // Several lines of one order give the same order id repeatedly. Without the set, the lines of
  // that order would be returned once per repetition.
  const ids = [...new Set(orderIds)]
  refuseManyLines(ids)
  const orders = ids.map((id) => {
    const order = billFor<Trade>(call, 'view', id, [salesOrder])
    const progressOf = progressIn(order)
    return { ...order, lines: order.lines.filter((line) => isWanted(line.id) && progressOf(line).open > 0) }
  })
  const count = orders.reduce((sum, { lines }) => sum + lines.length, 0)
  // A delivery cannot have more lines, so calling them in would be in vain.
  if (count > longestList)
    throw new Refusal(`这些订单共有${count}行未出库的商品，一张单据不能超过${longestList}行，请减少订单`)
  return orders.flatMap((order) => tradeLinesToReply(order, call, orderKinds[salesOrder].names))
}

/**
 * The line may have gone since the user's list was loaded, so a missing row is refused with a
 * message.
 */
function orderOfLine(id: string): string {
  const line = lineRowWithId(id)
  if (!line) throw new Refusal('订单已没有这一行商品')
  return line.bill
}

export default {
  [`GET ${billKinds[billTypes.delivery].path}/StorehouseExecutionDetailsList`]: anyMember((call) => {
    const id = text(call.data.hmxSaleOrderId)
    // Without an id the reply is an empty list. Object keys are strings, so they are turned back
    // into numbers before they serve as the permitted kinds.
    return id ? executions(billFor<Trade>(call, 'view', id, Object.keys(orderKinds).map(Number)), call) : []
  }),
  [`GET ${billKinds[salesOrder].path}/querySaleOrderDetailByOrderIds`]: anyMember((call) =>
    openLines(call, list(call.data.ids)),
  ),
  [`GET ${billKinds[salesOrder].path}/querySaleOrderDetailByIds`]: anyMember((call) => {
    const ids = list(call.data.ids)
    // The orders are found through the lines, then `isWanted` drops their other open lines.
    return openLines(call, ids.map(orderOfLine), (line) => ids.includes(line))
  }),
} satisfies Routes
