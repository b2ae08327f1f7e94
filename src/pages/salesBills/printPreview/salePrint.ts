/*
 * Builds the paper receipt of the sales bills. `tradeRows` combines head lines, goods table and
 * money fields, and `receiptWriter` prints the result.
 */
import { hasTwoLists, type PrintData } from '@/features/print/printedBill'
import { labelledLine, handler } from '@/features/print/receipt/receiptParts'
import { goodsTable, onPaper } from '@/features/print/receipt/goodsTable'
import { receiptWriter } from '@/features/print/receipt/paper'
import { divider } from '@/features/print/receipt/rows'
import { tradeRows } from '@/features/print/receipt/tradeReceipt'
import type { Template } from '@/features/print/template/template'

/**
 * Delivery, return and outgoing exchange labels all read `hmxOutStorehouseId_dictText`; only the
 * incoming side of an exchange reads `hmxStorehouseId_dictText`.
 */
const head = [
  labelledLine('客户名称', 'hmxCompanyId_dictText'),
  labelledLine('出货仓库', 'hmxOutStorehouseId_dictText'),
  labelledLine('退货仓库', 'hmxOutStorehouseId_dictText'),
  labelledLine('换入仓库', 'hmxStorehouseId_dictText'),
  labelledLine('换出仓库', 'hmxOutStorehouseId_dictText'),
  handler,
]

function goods(bill: PrintData, template: Template) {
  const table = goodsTable(template, onPaper)
  return hasTwoLists(bill)
    ? [...table.header, ...table.twoLists(bill, ['换入明细：', '换入合计'], ['换出明细：', '换出合计']), divider]
    : [...table.header, ...table.oneList(bill)]
}

/**
 * Payments and refunds alike are read from this field; only a deposit has its own.
 */
const paid = 'collectionPrice'

export const beginPrintBill = receiptWriter(
  tradeRows({
    head,
    goods,
    rebate: 'orderDiscountPrice',
    // Unlike on purchase receipts, the type of bill makes no difference to the due amount.
    due: () => 'receivablePrice',
    paid: { 预收定金: 'depositPrice', 本次付款: paid, 本次收款: paid, 本次退款: paid },
  }),
)
