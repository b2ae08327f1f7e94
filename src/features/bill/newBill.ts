import { getTodayDate } from '@/common/utils/dateFormatter'
import { randomName } from '@/platform/names'
import { blankTradeBill } from '@rules/bill/blank'
import { changeLine, hasSerials } from './lines'
import type { TradeBill, BillLine } from '@rules/bill/types'

/** Bills that the server does not know yet. */

export const newBill = (given: Partial<TradeBill> = {}): TradeBill => ({
  ...blankTradeBill(),
  draft: randomName(),
  date: getTodayDate(),
  ...given,
})

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** The line as one of another bill: nothing of its own past comes along, and a serial number leaves only once. */
export function freshLine(line: BillLine, given: Partial<BillLine> = {}): BillLine {
  const fresh = { ...copy(line), id: '', callDocumentId: '', callDocumentType: '', compulsory: false, ...given }
  fresh.attributeOrderInfoRequest.forEach((cell) => (cell.id = ''))
  changeLine(fresh, hasSerials(line) ? { number: 0, serialNumberList: [] } : {})
  return fresh
}

export function copyOf(bill: TradeBill): TradeBill {
  const { id, draft, revision, orderNumber, status, execution, date, createName, createOrderDate } = newBill()
  const past = { id, draft, revision, orderNumber, status, execution, date, createName, createOrderDate }
  return { ...copy(bill), ...past, lines: bill.lines.map((line) => freshLine(line)) }
}
