/*
 * Previews a stock bill as a receipt on the screen and leaves printing to `beginPrintBill`. It
 * shares `isSummed`, `withTotal` and `stockLists` with the print, so both add up the same columns
 * and lines.
 */
import { total, twoPlaces } from '@/features/print/figures'
import { receiptEnd, inHeadFont, receiptStart, remark, selectedEntryLines } from '@/features/print/receipt/receiptParts'
import { goodsTable, onScreen, type Wording } from '@/features/print/receipt/goodsTable'
import { previewPage } from '@/features/print/receipt/preview'
import { divider } from '@/features/print/receipt/rows'
import { beginPrintBill, isSummed, stockLists, withTotal } from './kuCunPrint'

const wording: Wording = {
  ...onScreen,
  // The screen shows sums with two decimals, unlike the paper. A column outside the summed ones
  // gets no sum.
  sum: (lines, column) => (isSummed(column) ? twoPlaces(total(lines, column.props)) : undefined),
}

/**
 * Without query data, `read` hands back the missing value itself instead of failing on
 * `bill.head`.
 */
export default previewPage({
  // The receipt shows the name of the template as the kind of transfer.
  read: ({ queryData: bill }) => bill && { ...bill, head: { ...bill.head, commitTypeName: bill.billType } },
  print: beginPrintBill,
  screen(bill, template) {
    const table = goodsTable(template, wording)
    // The foot below can only show `totalMoney` because it reads this extended head.
    const { head } = withTotal(bill)
    return [
      ...receiptStart(template),
      ...inHeadFont(template, selectedEntryLines(template[2], head)),
      divider,
      ...table.header,
      ...stockLists(bill, table, table.columns.length ? '合计' : ''),
      ...selectedEntryLines(template[5], head, ': '),
      divider,
      ...remark(template),
      ...receiptEnd(template),
    ]
  },
})
