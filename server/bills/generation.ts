import { openQuantity } from '@rules/bill/amounts'
import { blankTradeBill } from '@rules/bill/blank'
import { billKinds } from '@rules/bill/kinds'
import { refusalCodes } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { accAddMoreParam, accMul, accSubMoreParam, round } from '@rules/exact'
import { hasSerialNumbers } from '@rules/goods/record'
import { Refusal, type Call } from '../core/api'
import { sql } from '../core/database'
import { callsOf } from '../ledger/links'
import { billFor } from './access'
import { progressIn } from './calls'
import { familyOf } from './family'
import { saveBill } from './saving'
import { bills, type Kept } from './store'
import type { Trade } from './tradeWire'

/** A delivery or a receipt that the server writes for what is open of an order. It is saved, and waits for its audit. */

type Order = Kept<Trade>

function orderNumbered(call: Call, kind: number, number: string): Order {
  const found = bills.find({ kinds: [kind], number }).find(({ orderNumber }) => orderNumber === number)
  const order = billFor<Trade>(call, 'view', found?.id, [kind])
  if (order.status !== billStatus.audited) throw new Refusal(`订单${number}不是已审核状态`)
  if (order.execution !== execution.open) throw new Refusal(`订单${number}的执行状态不是未完成`)
  return order
}

/** A bill that is not audited yet has carried nothing out, and a second one would bring the same goods again. */
function refuseTwice({ orderNumber, lines }: Order, kind: number): void {
  const waiting = sql(
    `SELECT bill.number FROM bill JOIN line ON (line.kind, line.date, line.bill) = (bill.kind, bill.date, bill.id)
     WHERE bill.kind = ? AND bill.status = ? AND source IN (SELECT value FROM json_each(?))`,
  ).get(kind, billStatus.saved, JSON.stringify(lines.map(({ id }) => Number(id)))) as { number: string } | undefined
  if (waiting) throw new Refusal(`订单${orderNumber}已有待审核的${billKinds[kind].name}${waiting.number}`)
}

/** The colours and sizes that the lines in `done` have left over, as far as the open quantity goes. */
function openCells(line: BillLine, open: number, done: BillLine[]) {
  let rest = open
  return line.attributeOrderInfoRequest.map((cell) => {
    const moved = done.flatMap(({ attributeOrderInfoRequest: cells, unitScale }) =>
      cells
        .filter(({ colorId, sizeId }) => colorId === cell.colorId && sizeId === cell.sizeId)
        .map(({ number }) => round(accMul(number, unitScale) / line.unitScale, 6)),
    )
    const number = Math.min(rest, Math.max(0, accSubMoreParam([cell.number, accAddMoreParam(moved)])))
    rest = accSubMoreParam([rest, number])
    return { ...cell, number }
  })
}

function openLines(order: Order, kind: number): BillLine[] {
  const progressOf = progressIn(order)
  const callers = new Set(callsOf(order.id, kind).map(({ bill }) => bill))
  const done = [...callers].flatMap((id) => bills.get<Trade>(id)!.lines)
  return order.lines.flatMap((line) => {
    const number = openQuantity({ ...line, ...progressOf(line) })
    if (!number) return []
    const own = done.filter(({ callDocumentId }) => callDocumentId === line.id)
    return {
      ...line,
      ...{ id: '', number, dueDate: undefined, attributeOrderInfoRequest: openCells(line, number, own) },
      ...{
        callDocumentId: line.id,
        callDocumentType: String(order.kind),
        awaitsSerials: hasSerialNumbers(line) || undefined,
      },
      side: billKinds[kind].trade === 'buys' ? 'in' : 'out',
    }
  })
}

/** What was taken off the whole order is shared by its goods according to their amounts. */
function rebateOn(lines: BillLine[], { rebate, total }: Order): number {
  const amount = accAddMoreParam(
    lines.map(({ isGive, taxUnitPrice, number }) => (isGive ? 0 : round(accMul(taxUnitPrice, number), 2))),
  )
  return total && Math.min(rebate, round(accMul(rebate, amount) / total, 2))
}

/** The prices were agreed with the order; whether the stock may go below zero is asked again at the audit. */
const consent = { compulsory: true, negativeInventory: true }

export function generateFrom(call: Call, orderKind: number, number: string): Kept {
  const order = orderNumbered(call, orderKind, number)
  const kind = familyOf(orderKind).executedBy!(orderKind)
  refuseTwice(order, kind)
  const { hmxCompanyId, hmxStorehouseId, sysUserId, discountRate } = order
  const lines = openLines(order, kind)
  const bill = {
    ...blankTradeBill(),
    ...{ hmxCompanyId, hmxStorehouseId, sysUserId, discountRate, lines, rebate: rebateOn(lines, order) },
    remark: `调${billKinds[orderKind].name}${number};`,
  }
  try {
    return saveBill<Trade>(call, kind, bill, consent)
  } catch (error) {
    // That refusal only names the goods, for an editor to put into its own words.
    throw error instanceof Refusal && error.code === refusalCodes.shortStock
      ? new Refusal(`${error.message}库存不足`)
      : error
  }
}
