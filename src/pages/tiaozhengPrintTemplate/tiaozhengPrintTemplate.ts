/*
 * Builds the preview of a printed money bill. The query data passes through unchanged, and its
 * head and lines become receipt rows in the order they appear on paper, with the template choosing
 * the columns and head entries.
 */
import { asText } from '@/features/print/figures'
import {
  receiptEnd,
  codes,
  inHeadFont,
  receiptStart,
  remark,
  selectedEntryLines,
} from '@/features/print/receipt/receiptParts'
import { previewPage } from '@/features/print/receipt/preview'
import { bold, cells, divider, text, when } from '@/features/print/receipt/rows'
import { selectedOf, shownColumns } from '@/features/print/template/template'
import { amountOf, beginPrintMoneyBill } from './tiaozhengPrint'

export default previewPage({
  read: ({ queryData }) => queryData,
  print: beginPrintMoneyBill,
  screen({ head, lines }, template) {
    const columns = shownColumns(template)
    const { remark: hasRemark, showTime, bottomGreeting } = template[7]
    // Two dividers are conditional: the one above the table needs at least one shown column, the
    // later one a remark, time, greeting or code to follow it.
    return [
      ...receiptStart(template),
      ...inHeadFont(template, selectedEntryLines(template[2], head)),
      ...when(columns.length, divider),
      ...bold(cells(columns.map(({ morenName }) => morenName))),
      ...lines.map((line) => cells(columns.map(({ props }) => asText(line[props])))),
      divider,
      ...selectedOf(template[5]).map((entry) => text(`${entry.name}: ${amountOf(entry, head)}`)),
      ...when(hasRemark || showTime || bottomGreeting || codes(template).length, divider),
      ...remark(template),
      ...receiptEnd(template),
    ]
  },
})
