import type { PrintedBill } from '@/features/print/printedBill'
import type { Bill } from '@rules/bill/types'

/** The data of a saved bill for printing and sharing. */
export type BillPrintData = PrintedBill & {
  /** The amount that a shared bill asks the partner to pay. */
  orderMoney?: number
}

/** The head fields that every bill prints. */
export const commonHead = (bill: Bill) => ({
  orderNumber: bill.orderNumber,
  sysUserId_dictText: bill.sysUserName,
  remark: bill.remark,
  postscript: bill.postscript,
  createName: bill.createName,
  createOrderDate: bill.createOrderDate,
  // Without it, papers name the day on which the bill was entered.
  ...(bill.isSupplement && { outTime: bill.date }),
})

/** The common head fields, together with all others of the server's reply. */
export const printedHead = (bill: Bill) => ({
  ...(bill.passthrough?.head ?? bill.passthrough ?? {}),
  ...commonHead(bill),
})
