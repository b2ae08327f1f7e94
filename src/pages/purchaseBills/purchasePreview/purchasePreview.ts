/*
 * Lays out the preview page of the purchase bills and links it to the paper receipt. `read`
 * formats the figures first, and both `screen` and `print` then work on that formatted bill. The
 * rows on screen follow the sections of the template, with wording of their own for names and
 * cells.
 */
import { asText, isHidden, twoPlaces, formatBillFields, unitPriceText } from '@/features/print/figures'
import { hasTwoLists, linesOf, type PrintData } from '@/features/print/printedBill'
import {
  codes,
  greeting,
  inHeadFont,
  logo,
  receiptStart,
  textOr,
  printTime,
  selectedEntryLines,
  selectedRemark,
} from '@/features/print/receipt/receiptParts'
import { goodsTable, onScreen, type GoodsTable, type Wording } from '@/features/print/receipt/goodsTable'
import { previewPage } from '@/features/print/receipt/preview'
import { divider, styled, text, when } from '@/features/print/receipt/rows'
import { selectedOf } from '@/features/print/template/template'
import type { Fields } from '@rules/print/cloudTemplate'
import { beginPrintBill } from './print'

const amounts = ['allPrice', 'receivablePrice', 'purchaseOrderPrice', 'depositPrice', 'payPrice', 'owePrice']

/**
 * Prices and amounts arrive already formatted by `read`, so a cell only turns its value into text.
 */
const wording: Wording = {
  ...onScreen,
  // Two ticked fields with the values A and B give " A, B"; a missing value shows as " - ".
  name: (line, ticked) => ticked.map(({ props }) => ` ${textOr(line[props], ' - ')}`).join(','),
  cell: (line, { props }) => asText(line[props]),
}

function goods(bill: PrintData, { rows, sums }: GoodsTable) {
  const list = (name: string, lines: Fields[]) => [text(`${name}明细：`), ...rows(lines), sums(`${name}合计： `, lines)]
  return hasTwoLists(bill)
    ? [...list('换入', linesOf(bill, 'in')), ...list('换出', linesOf(bill, 'out'))]
    : [...rows(bill.lines), sums('合计: ', bill.lines)]
}

/**
 * Returns a copy with five stars for each hidden value, so the head passed in keeps its markers.
 */
const starred = (head: Fields) =>
  Object.fromEntries(Object.entries(head).map(([field, value]) => [field, isHidden(value) ? '*****' : value]))

export default previewPage({
  // Missing params are returned unformatted. Unit prices get a formatter of their own, as two
  // places would lose the end of a price such as 0.035.
  read: ({ params }) =>
    params &&
    formatBillFields(
      formatBillFields(params, amounts, twoPlaces),
      ['goodsPrice', 'salePrice', 'taxUnitPrice'],
      unitPriceText,
    ),
  print: beginPrintBill,
  screen(bill, template) {
    const table = goodsTable(template, wording)
    const { bold, underline } = template[1].tableBody
    // The logistics section needs both its switch and a selected entry. Without the second
    // condition an empty section would leave two dividers in a row.
    const logistics = template[6]
    return [
      ...logo(template),
      ...receiptStart(template),
      ...inHeadFont(template, selectedEntryLines(template[2], bill.head, ': ')),
      divider,
      ...styled({ bold, underline }, [
        table.row('商品名称', ({ morenName }) => morenName),
        divider,
        ...goods(bill, table),
        ...selectedEntryLines(template[5], starred(bill.head), ': '),
        divider,
        ...when(
          logistics.showExpress && selectedOf(logistics).length,
          ...selectedEntryLines(logistics, bill.head),
          divider,
        ),
        ...selectedRemark(template),
        ...printTime(template),
        ...greeting(template),
        ...when(codes(template).length, divider, ...codes(template)),
      ]),
    ]
  },
})
