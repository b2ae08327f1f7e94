import { formatHMS, getTodayDate } from '@/common/utils/dateFormatter'
import { getUserInfoName } from '@/common/utils/session'
import { withoutFields, readHead, text, writeHead, type HeadNames, type Wire } from '@/features/bill/wire'
import type { GoodsBill } from '@/features/lines/definition'
import type { StorehouseNames } from '@/features/lines/printData'
import { summaryOf, type CellBillFields } from '@/features/lines/wire'
import { sumOfLines } from '@rules/bill/amounts'
import { billStatus, type Bill } from '@rules/bill/types'
import { fixed } from '@rules/exact'

/** Reads and writes the parts that all stock bills share. */

export const stockNames: HeadNames = { date: 'commitTime', status: 'billOrderStatus' }

/** The status on the wire of a bill that has not been saved yet. */
export const unsaved = -1

export const noGoods = () => ({ hmxStorehouseId: '', hmxOutStorehouseId: '', lines: [] })

export function readStockHead(head: Wire, names = stockNames, extendFields = head.extendFields) {
  const bill = readHead(head, names, extendFields)
  return {
    ...bill,
    hmxStorehouseId: text(head.hmxStorehouseId),
    hmxOutStorehouseId: '',
    passthrough: { time: text(head[names.date]), head: withoutFields(head, 'infoList', 'orderInfoList') },
  }
}

/** The date and time of a bill. A new bill gets the time of saving, and keeps it until its date is changed. */
export function timeOf({ id, date, passthrough }: Bill): string {
  if (id) return text(passthrough?.time).startsWith(date) ? text(passthrough?.time) : date
  return date.length > 11 ? date : `${date} ${formatHMS()}`
}

export const writeStockHead = (bill: GoodsBill, names = stockNames): Wire => ({
  ...writeHead({ ...bill, createName: getUserInfoName() }, names),
  [names.date]: timeOf(bill),
  [names.status]: bill.status === billStatus.fresh ? unsaved : bill.status,
  isReplacementOrder: bill.isSupplement ? 0 : 1,
  createOrderDate: bill.createOrderDate || getTodayDate(),
  attachment: undefined,
  summary: summaryOf(bill.lines),
  extendFields: bill.extendFields,
})

/** The fields for the warehouse, on bills with only one. */
export const writeStorehouse = ({ hmxStorehouseId, sysUserName }: GoodsBill, nameOf: StorehouseNames): Wire => ({
  hmxStorehouseId,
  hmxStorehouseId_dictText: nameOf(hmxStorehouseId),
  sysUserId_dictText: sysUserName,
})

export const writeTotal = ({ lines }: GoodsBill) => ({ allPrice: fixed(sumOfLines(lines), 2) })

export const cellBillFields = (type: number, bill: GoodsBill, side: CellBillFields['side']) => ({
  orderType: String(type),
  mainId: bill.id,
  side,
  storehouseId: bill.hmxOutStorehouseId || bill.hmxStorehouseId,
})
