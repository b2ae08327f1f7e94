import { hasTwoLists } from '@/features/print/printedBill'
import {
  billDate,
  billNumber,
  fact,
  factsByName,
  inHeadFont,
  opening,
  tradeClosing,
} from '@/features/print/receipt/blocks'
import { goodsTable, onPaper, summing } from '@/features/print/receipt/goodsTable'
import { receiptWriter } from '@/features/print/receipt/paper'
import { rule } from '@/features/print/receipt/rows'

const headFacts = [
  billDate,
  billNumber,
  fact('领料部门', 'hmxOutDeptId_dictText'),
  fact('退料部门', 'hmxInDeptId_dictText'),
  fact('出库仓库', 'hmxOutStorehouseId_dictText'),
  fact('入库仓库', 'hmxStorehouseName', 'hmxStorehouseId_dictText'),
  fact('入库部门', 'sysOrgName'),
  fact('经手人', 'sysUserId_dictText', 'sysUserName'),
]

export const beginPrintBill = receiptWriter((bill, template) => {
  const table = goodsTable(template, { ...onPaper, sum: summing(String) })
  return [
    ...opening(template),
    ...inHeadFont(template, [...factsByName(headFacts, bill.head, template), rule]),
    ...table.header,
    ...(hasTwoLists(bill)
      ? table.twoLists(bill, ['生产成品明细：', '成品合计'], ['领料明细：', '领料合计'])
      : table.oneList(bill)),
    ...factsByName([fact('备注', 'remark')], bill.head, template),
    ...tradeClosing(template),
  ]
})
