import { blankTradeBill } from '@rules/bill/blank'
import { billKinds } from '@rules/bill/kinds'
import { executedBy, refusalCodes } from '@rules/bill/numbers'
import { openPart } from '@rules/bill/lineQuantities'
import { billStatus, execution, type BillLine } from '@rules/bill/types'
import { hasSerialNumbers } from '@rules/goods/record'
import { Refusal, type Call } from '../../core/api'
import { goods, type StoredGoods } from '../../records/goods'
import { billFor } from '../bill/access'
import { progressIn, waitingBills } from '../bill/execution'
import { saveBill } from '../bill/saving'
import { bills, type StoredBill } from '../bill/store'
import type { Trade } from './tradeWire'

/** Generates a delivery or receipt from the open lines of an order. */

type Order = StoredBill<Trade>

function orderNumbered(call: Call, kind: number, number: string): Order {
  const order = billFor<Trade>(call, 'view', bills.idOfNumber(kind, number), [kind])
  if (order.status !== billStatus.audited) throw new Refusal(`订单${number}不是已审核状态`)
  if (order.execution !== execution.open) throw new Refusal(`订单${number}的执行状态不是未完成`)
  return order
}

/** Refuses an order for which a saved bill already waits for its audit. */
function refuseIfBillWaits(order: Order): void {
  const [waiting] = waitingBills(order)
  if (waiting)
    throw new Refusal(`订单${order.orderNumber}已有待审核的${billKinds[executedBy[order.kind]].name}${waiting}`)
}

function openLines(order: Order, kind: number): BillLine[] {
  const progressOf = progressIn(order)
  return order.lines.flatMap((line) => {
    const { open, cells } = progressOf(line)
    if (!open) return []
    const { goodsManyNorms } = goods.get(line.goodsId) as StoredGoods
    return {
      ...line,
      ...openPart({ ...line, goodsManyNorms, attributeOrderInfoRequest: cells }, open),
      id: '',
      dueDate: undefined,
      callDocumentId: line.id,
      callDocumentType: String(order.kind),
      awaitsSerials: hasSerialNumbers(line) || undefined,
      side: billKinds[kind].trade === 'buys' ? 'in' : 'out',
    }
  })
}

/** Prices below cost have already been accepted with the order. Negative stock will be checked at the audit. */
const consent = { compulsory: true, negativeInventory: true }

export function generateFrom(call: Call, orderKind: number, number: string): StoredBill {
  const order = orderNumbered(call, orderKind, number)
  const kind = executedBy[orderKind]
  refuseIfBillWaits(order)
  const { hmxCompanyId, hmxStorehouseId, sysUserId, discountRate } = order
  const lines = openLines(order, kind)
  const bill = {
    ...blankTradeBill(),
    hmxCompanyId,
    hmxStorehouseId,
    sysUserId,
    discountRate,
    lines,
    remark: `调${billKinds[orderKind].name}${number};`,
    isGenerated: true,
  }
  try {
    return saveBill<Trade>(call, kind, bill, consent)
  } catch (error) {
    // The pages that edit bills add words or a question to these refusals. Here the server adds the words.
    const words = {
      [refusalCodes.shortStock]: '库存不足',
      [refusalCodes.overCredit]: `，如需继续，请新增${billKinds[kind].name}并调用该订单`,
    }
    throw error instanceof Refusal && words[error.code] ? new Refusal(error.message + words[error.code]) : error
  }
}
