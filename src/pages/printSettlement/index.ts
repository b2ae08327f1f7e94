/*
 * Previews settlements, invoices and fee bills on the screen and picks the function that prints
 * them. The type of the bill decides which blocks appear: the payment table on all but invoices,
 * the line blocks on all but the money types.
 */
import { asText } from '@/features/print/figures'
import type { PrintData } from '@/features/print/printedBill'
import {
  receiptEnd,
  inHeadFont,
  logo,
  receiptStart,
  selectedEntryLines,
  selectedRemark,
} from '@/features/print/receipt/receiptParts'
import { previewPage } from '@/features/print/receipt/preview'
import { bold, cells, divider, text, when } from '@/features/print/receipt/rows'
import { selectedOf } from '@/features/print/template/template'
import { storage } from '@/platform/storage'
import { among, moneyTypes } from '@rules/print/types'
import { beginPrintAccountBill, beginPrintMoneyBill, isInvoice, lineBlocks, payments } from './settlementPrint'

const isMoneyBill = ({ billType }: PrintData) => among(moneyTypes, billType)

const paymentTable = (bill: PrintData) => [
  divider,
  ...bold(cells([isMoneyBill(bill) ? '费用名称' : '账户名称', '金额'])),
  ...payments(bill).map((payment) => cells(payment.map(asText))),
]

export default previewPage({
  // The bill is handed over through storage and removed once read, so a second read finds nothing
  // until a bill is stored again.
  read() {
    const bill = storage.get<PrintData>('printData')
    storage.remove('printData')
    return bill
  },
  // Mind the names: the bills of `moneyTypes` go to `beginPrintAccountBill`, the others to
  // `beginPrintMoneyBill`.
  print: (bill, ...rest) => (isMoneyBill(bill) ? beginPrintAccountBill : beginPrintMoneyBill)(bill, ...rest),
  screen: (bill, template) => [
    ...when(template[1].logo.selected, ...logo(template)),
    ...receiptStart(template),
    ...inHeadFont(template, selectedEntryLines(template[2], bill.head)),
    ...when(!isInvoice(bill), ...paymentTable(bill)),
    divider,
    ...when(!isMoneyBill(bill), ...lineBlocks(bill, template, asText)),
    ...selectedOf(template[5]).map(({ name, props }) => {
      const parts = [`${name}： `, asText(bill.head[props])]
      // The total of a money bill is split into cells like the payment rows above it; other
      // entries stay one text.
      return isMoneyBill(bill) && name === '合计金额' ? cells(parts) : text(parts.join(''))
    }),
    divider,
    ...selectedRemark(template),
    ...receiptEnd(template),
  ],
})
