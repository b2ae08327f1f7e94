/*
 * Builds the paper receipt of a production bill. `receiptWriter` hands the function a bill and its
 * template, and gets back the rows in print order: opening rows, head lines, goods table, remark
 * and closing rows. A bill with two lists shows the finished goods before the picked materials,
 * each with its own total.
 */
import { hasTwoLists } from '@/features/print/printedBill'
import {
  billDate,
  billNumber,
  labelledLine,
  selectedLines,
  inHeadFont,
  receiptStart,
  tradeReceiptEnd,
} from '@/features/print/receipt/receiptParts'
import { goodsTable, onPaper, summing } from '@/features/print/receipt/goodsTable'
import { receiptWriter } from '@/features/print/receipt/paper'
import { divider } from '@/features/print/receipt/rows'

const headFacts = [
  billDate,
  billNumber,
  labelledLine('领料部门', 'hmxOutDeptId_dictText'),
  labelledLine('退料部门', 'hmxInDeptId_dictText'),
  labelledLine('出库仓库', 'hmxOutStorehouseId_dictText'),
  labelledLine('入库仓库', 'hmxStorehouseName', 'hmxStorehouseId_dictText'),
  labelledLine('入库部门', 'sysOrgName'),
  labelledLine('经手人', 'sysUserId_dictText', 'sysUserName'),
]

export const beginPrintBill = receiptWriter((bill, template) => {
  // `sum` stands after the spread so that it replaces the one from `onPaper`; the rest of the
  // paper wording stays.
  const table = goodsTable(template, { ...onPaper, sum: summing(String) })
  return [
    ...receiptStart(template),
    ...inHeadFont(template, [...selectedLines(headFacts, bill.head, template), divider]),
    ...table.header,
    ...(hasTwoLists(bill)
      ? table.twoLists(bill, ['生产成品明细：', '成品合计'], ['领料明细：', '领料合计'])
      : table.oneList(bill)),
    ...selectedLines([labelledLine('备注', 'remark')], bill.head, template),
    ...tradeReceiptEnd(template),
  ]
})
