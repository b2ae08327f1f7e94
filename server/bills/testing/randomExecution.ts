import { billGroups, billTypes, executedBy } from '@rules/bill/numbers'
import { unitFields, openPart, toBasicUnits, pricesInUnit } from '@rules/bill/lineQuantities'
import { billStatus, execution, type BillLine, type Side, type TradeBill } from '@rules/bill/types'
import { hasColorSize, hasSerialNumbers } from '@rules/goods/record'
import { toUnits } from '../../ledger/units'
import { goods, type StoredGoods } from '../../records/goods'
import { progressIn, waitingBills } from '../bill/execution'
import type { RandomChoices } from './randomFamily'
import { bills, type StoredBill } from '../bill/store'

/** For the tests with random bills: calls in the open lines of orders and plans, and checks what has been executed. */

/** A random part of a line, in a random unit of its goods, at the agreed price. */
function inAnyUnit(line: BillLine, { pick, roll }: RandomChoices): BillLine {
  const unit = pick(line.goodsManyNorms)
  const most = Math.floor((toBasicUnits(line.number, line.unitScale) / Number(unit.scale)) * 100)
  if (!most) return line
  return { ...line, ...unitFields(unit), ...pricesInUnit(line, unit), number: (1 + roll(most)) / 100 }
}

/** The part of a line that has one of its colours and sizes, or only some pieces of it. */
function ofOneCell(line: BillLine, { pick, roll }: RandomChoices): BillLine {
  const cell = pick(line.attributeOrderInfoRequest)
  if (roll(2)) return { ...line, number: Number(cell.number), attributeOrderInfoRequest: [cell] }
  const [piece] = line.goodsManyNorms
  const number = 1 + roll(toBasicUnits(Number(cell.number), line.unitScale))
  const inPieces = { ...unitFields(piece), ...pricesInUnit(line, piece), number }
  return { ...line, ...inPieces, attributeOrderInfoRequest: [{ ...cell, number }] }
}

function randomPart(line: BillLine, random: RandomChoices): BillLine {
  if (hasSerialNumbers(line) || random.roll(2)) return line
  return hasColorSize(line) ? ofOneCell(line, random) : inAnyUnit(line, random)
}

/**
 * The open lines of an order or plan, called in as on the phone, and of each a random part. There are none while a
 * saved bill is waiting to execute them.
 */
export function openLines(
  source: StoredBill<TradeBill>,
  side: Side,
  random: RandomChoices,
  takePart = randomPart,
): BillLine[] {
  if (waitingBills(source).length) return []
  const progressOf = progressIn(source)
  return source.lines.flatMap((line) => {
    const { open, cells } = progressOf(line)
    if (!open) return []
    const { goodsManyNorms } = goods.get(line.goodsId) as StoredGoods
    const whole = { ...line, goodsManyNorms, attributeOrderInfoRequest: cells }
    const calledIn = { ...whole, ...openPart(whole, open), side }
    return {
      ...takePart(calledIn, random),
      ...(hasSerialNumbers(line) && random.pieces(line.goodsId, side, line.hmxStorehouseId)),
      id: '',
      callDocumentId: line.id,
      callDocumentType: String(source.kind),
      // Production bills have no gifts.
      isGive: line.isGive && source.kind !== billTypes.plan,
    }
  })
}

const basicUnitsIn = (lines: BillLine[]) =>
  lines.reduce((sum, { number, unitScale }) => sum + toUnits(number * unitScale), 0)

const cellsIn = (lines: BillLine[]) => {
  const cells: Record<string, number> = {}
  for (const { attributeOrderInfoRequest, unitScale } of lines)
    for (const { colorId, sizeId, number } of attributeOrderInfoRequest) {
      const name = `${colorId}/${sizeId}`
      cells[name] = (cells[name] ?? 0) + toUnits(Number(number) * unitScale)
    }
  return JSON.stringify(Object.entries(cells).sort())
}

const amountOf = (lines: BillLine[]) => lines.reduce((sum, { allPrice }) => sum + allPrice, 0)

/** The lines of completed orders and plans whose executed quantity or amount differs from the ordered one. */
export function inexactlyExecuted(): object[] {
  const ordered = bills.find<TradeBill>({ kinds: billGroups.executed, status: [billStatus.audited] })
  return ordered.flatMap((order) => {
    if (order.execution !== execution.completed || order.completedByHand) return []
    const executors = bills.find<TradeBill>({ kinds: [executedBy[order.kind]], status: [billStatus.audited] })
    const executingLines = executors.flatMap(({ lines }) => lines)
    return order.lines.flatMap((line) => {
      const executing = executingLines.filter(({ callDocumentId }) => callDocumentId === line.id)
      const isExact = basicUnitsIn(executing) === basicUnitsIn([line]) && cellsIn(executing) === cellsIn([line])
      // Finished goods come in at cost, not at the price of the plan.
      const isPlan = !billGroups.orders.includes(order.kind)
      const roundingError = 0.005 * (executing.length + 1) + 1e-6
      const hasSameAmount = isPlan || Math.abs(amountOf(executing) - line.allPrice) <= roundingError
      return isExact && hasSameAmount ? [] : { order: order.orderNumber, line, executing }
    })
  })
}
