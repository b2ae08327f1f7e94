/*
 * Previews a production bill on the screen and prints it with `beginPrintBill`. The page
 * parameters themselves are the bill.
 */
import { formatPrice } from '@/common/utils/numbers'
import { hasTwoLists } from '@/features/print/printedBill'
import { goodsPreview } from '@/features/print/receipt/goodsPreview'
import { goodsTable, onScreen, summing } from '@/features/print/receipt/goodsTable'
import { previewPage } from '@/features/print/receipt/preview'
import { divider } from '@/features/print/receipt/rows'
import { beginPrintBill } from './productionPrint'

export default previewPage({
  read: ({ params }) => params,
  print: beginPrintBill,
  screen(bill, template) {
    const table = goodsTable(template, { ...onScreen, sum: summing(formatPrice) })
    // A bill with two lists shows finished goods and picked materials under separate titles and
    // totals, and any other bill shows one list.
    return goodsPreview(template, bill.head, [
      ...table.header,
      ...(hasTwoLists(bill)
        ? [...table.twoLists(bill, ['生产成品明细', '成品合计'], ['领料明细', '领料合计']), divider]
        : table.oneList(bill)),
    ])
  },
})
