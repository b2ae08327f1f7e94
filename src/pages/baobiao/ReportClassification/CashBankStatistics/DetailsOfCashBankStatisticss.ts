/*
 * Shows one line of the cash and bank statement and offers a button to the bill behind it. The
 * button finds the kind of bill by its displayed name and stays disabled if none fits or the user
 * may not view it.
 */
import { mayView, openBill } from '@/features/bill/open'
import { columns, extensions } from '@/features/report/columns'
import type { ReportRow } from '@/features/report/definition'
import { closeButton, detailPage } from '@/features/report/detail'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'

/**
 * Bill types that `billButton` passes over, even when their name matches the row.
 */
const withoutMoney = [
  billTypes.disassembly,
  billTypes.picking,
  billTypes.materialReturn,
  billTypes.finishedGoods,
  billTypes.serialAdjustment,
]

/** The button that opens the bill of a row. The row has only the name of its type. An opening balance has no bill. */
function billButton({ orderType_dictText, documentOrderId }: ReportRow) {
  const kind = Object.values(billKinds).find(
    ({ name, type }) => name === orderType_dictText && !withoutMoney.includes(type),
  )
  // `!kind` is tested first, so `mayView` never gets undefined. The `kind!` in `run` relies on the
  // same test: with no kind the button is disabled.
  return {
    text: '查看单据',
    disabled: !kind || !mayView(kind),
    run: () => openBill(kind!.type, documentOrderId),
  }
}

export default detailPage({
  table: '现金银行统计表明细',
  heading: '明细详情',
  columns: columns(
    `
    单据类型 orderType_dictText 1/1
    单据编号 orderNumber 2/1
    单据日期 createOrderDate 3/2
    制单人 createName 4/3
    摘要 abstractMark 5/4
    此前金额 initialBalance price 6/5
    借方金额(增加) addCapital price 7/6
    贷方金额(减少) reduceCapital price 8/7
    余额 balance price 9/8
    状态 orderStatus_dictText 10/9
    备注 remark 11/10
    往来单位 hmxCompanyName 12/11
    物流公司 hmxExpressId_dictText 13/12
    物流单号 expressNumber 14/13`,
    extensions.order(),
    extensions.company(),
  ),
  buttons: (record, page) => [closeButton(page), billButton(record)],
})
