/*
 * Builds bills and lines that start without a past, either blank or from existing ones. Copying a
 * bill takes its identity and state from a blank bill and passes each line through freshLine,
 * which reprices it. The source bill stays unchanged, because the copies are deep.
 */
import { getTodayDate } from '@/common/utils/dateFormatter'
import { randomName } from '@/platform/names'
import { changeLine, hasSerials } from './lines'
import { billStatus, type Bill, type BillLine } from './types'

/** Bills that the server does not know yet. */

export const newBill = (given: Partial<Bill> = {}): Bill => ({
  id: '',
  draft: randomName(),
  revision: 0,
  orderNumber: '',
  status: billStatus.fresh,
  execution: 0,
  date: getTodayDate(),
  dueDate: '',
  isSupplement: false,
  hmxCompanyId: '',
  hmxCompanyName: '',
  hmxStorehouseId: '',
  hmxOutStorehouseId: '',
  sysUserId: '',
  sysUserName: '',
  discountRate: 100,
  rebate: 0,
  paid: 0,
  accounts: [],
  logistics: null,
  lines: [],
  extendFields: [],
  remark: '',
  postscript: '',
  attachments: [],
  createName: '',
  createOrderDate: '',
  ...given,
})

/**
 * Going through JSON drops fields that are undefined and turns dates into text, so this suits
 * plain data only.
 */
const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value))

/** The line as one of another bill: nothing of its own past comes along, and a serial number leaves only once. */
export function freshLine(line: BillLine, given: Partial<BillLine> = {}): BillLine {
  // The given fields come last and so win over the cleared ones, but the quantity of goods with
  // serial numbers is still set to 0 below.
  const fresh = { ...copy(line), id: '', callDocumentId: '', callDocumentType: '', compulsory: false, ...given }
  fresh.attributeOrderInfoRequest.forEach((cell) => (cell.id = ''))
  // Even with no changes this call is needed, as it works out the prices and the formula again for
  // the given fields.
  changeLine(fresh, hasSerials(line) ? { number: 0, serialNumberList: [] } : {})
  return fresh
}

/**
 * The date becomes today and the draft name is new, while fields outside the past, such as
 * dueDate, remark and accounts, are kept.
 */
export function copyOf(bill: Bill): Bill {
  const { id, draft, revision, orderNumber, status, execution, date, createName, createOrderDate } = newBill()
  const past = { id, draft, revision, orderNumber, status, execution, date, createName, createOrderDate }
  return { ...copy(bill), ...past, lines: bill.lines.map((line) => freshLine(line)) }
}
