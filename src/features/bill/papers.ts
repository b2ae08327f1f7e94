import type { PrintedBill } from '@/features/print/printedBill'
import type { Bill } from '@rules/bill/types'

/** A saved bill as printing and sharing take it. */
export type BillPapers = PrintedBill & {
  /** What the partner is asked to pay when the bill is shared with him. */
  orderMoney?: number
}

/** What the head of every bill prints. */
export const commonHead = ({ orderNumber, sysUserName, remark, postscript, createName, createOrderDate }: Bill) => ({
  orderNumber,
  sysUserId_dictText: sysUserName,
  remark,
  postscript,
  createName,
  createOrderDate,
})

/** The same with whatever else the server has said about the bill. */
export const printedHead = (bill: Bill) => ({ ...(bill.kept?.head ?? bill.kept ?? {}), ...commonHead(bill) })
