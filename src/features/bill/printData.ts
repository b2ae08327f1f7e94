import type { PrintedBill } from '@/features/print/printedBill'
import type { Bill } from '@rules/bill/types'

/** The data of a saved bill for printing and sharing. */
export type BillPrintData = PrintedBill & {
  /** The amount that a shared bill asks the partner to pay. */
  orderMoney?: number
}

/** The head fields that every bill prints. */
export const commonHead = ({ orderNumber, sysUserName, remark, postscript, createName, createOrderDate }: Bill) => ({
  orderNumber,
  sysUserId_dictText: sysUserName,
  remark,
  postscript,
  createName,
  createOrderDate,
})

/** The common head fields, together with all others of the server's reply. */
export const printedHead = (bill: Bill) => ({
  ...(bill.passthrough?.head ?? bill.passthrough ?? {}),
  ...commonHead(bill),
})
