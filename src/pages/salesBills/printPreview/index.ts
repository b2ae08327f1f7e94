/*
 * Lays out the preview page of the sales bills and links it to their paper receipt. `read` formats
 * the figures once, and `screen` and `print` both receive the result. `screen` builds the goods
 * table and leaves the rows around it to `goodsPreview`.
 */
import { twoPlaces, formatBillFields, unitPriceText } from '@/features/print/figures'
import { hasTwoLists } from '@/features/print/printedBill'
import { goodsPreview } from '@/features/print/receipt/goodsPreview'
import { goodsTable, onScreen, type Wording } from '@/features/print/receipt/goodsTable'
import { previewPage } from '@/features/print/receipt/preview'
import { divider } from '@/features/print/receipt/rows'
import { beginPrintBill } from './salePrint'

/**
 * Unit prices are kept apart from the amounts because they may need more than two places: 0.035
 * has to show as 0.0350.
 */
const prices = ['salePrice', 'discountUnitPrice', 'taxUnitPrice', 'taxPrice', 'discountPrice', 'retailPrice']
const amounts = ['allPrice', 'orderDiscountPrice', 'receivablePrice', 'purchaseOrderPrice', 'depositPrice']
const money = [...amounts, 'costPrice', 'collectionPrice', 'owePrice', 'arrearsPrice', 'orderRebatePrice']

/**
 * An empty list shows a blank instead of a sum.
 */
const wording: Wording = { ...onScreen, sum: (lines, column) => (lines.length ? onScreen.sum(lines, column) : '') }

export default previewPage({
  read: ({ params }) => params && formatBillFields(formatBillFields(params, money, twoPlaces), prices, unitPriceText),
  print: beginPrintBill,
  screen(bill, template) {
    const table = goodsTable(template, wording)
    return goodsPreview(template, { ...bill.head, companyName: bill.head.hmxCompanyId_dictText }, [
      ...table.header,
      ...(hasTwoLists(bill)
        ? [...table.twoLists(bill, ['换入明细', '换入合计'], ['换出明细', '换出合计']), divider]
        : table.oneList(bill)),
    ])
  },
})
