import {
  accounts,
  amount,
  billDate,
  billNumber,
  dues,
  fact,
  factsByName,
  handler,
  inHeadFont,
  notes,
  opening,
  tradeClosing,
} from '@/features/print/receipt/blocks'
import { goodsTable, onPaper } from '@/features/print/receipt/goodsTable'
import { receiptWriter } from '@/features/print/receipt/paper'
import { rule } from '@/features/print/receipt/rows'

const headFacts = [
  billDate,
  billNumber,
  fact('客户名称', 'hmxCompanyId_dictText'),
  fact('出货仓库', 'hmxOutStorehouseId_dictText'),
  fact('退货仓库', 'hmxOutStorehouseId_dictText'),
  fact('换入仓库', 'hmxStorehouseId_dictText'),
  fact('换出仓库', 'hmxOutStorehouseId_dictText'),
  handler,
]

const amounts = [
  amount('合计金额', 'allPrice'),
  amount('优惠金额', 'orderDiscountPrice'),
  amount('应付金额', 'receivablePrice'),
  ...dues,
  ...accounts,
  amount('预收定金', 'depositPrice'),
  ...['本次付款', '本次收款', '本次退款'].map((name) => amount(name, 'collectionPrice')),
  ...notes,
]

export const beginPrintBill = receiptWriter((bill, template) => {
  const table = goodsTable(template, onPaper)
  return [
    ...opening(template),
    ...inHeadFont(template, [...factsByName(headFacts, bill.head, template), rule]),
    ...table.header,
    ...(bill.billType === '销售换货单'
      ? [...table.twoLists(bill, ['换入明细：', '换入合计'], ['换出明细：', '换出合计']), rule]
      : table.oneList(bill)),
    ...factsByName(amounts, bill.head, template),
    ...tradeClosing(template),
  ]
})
