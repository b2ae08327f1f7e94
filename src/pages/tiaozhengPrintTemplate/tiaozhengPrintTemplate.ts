import { asText } from '@/features/print/figures'
import { closing, codes, inHeadFont, opening, remark, tickedEntries } from '@/features/print/receipt/blocks'
import { previewPage } from '@/features/print/receipt/preview'
import { bold, cells, rule, text, when } from '@/features/print/receipt/rows'
import { selectedOf, shownColumns } from '@/features/print/template/template'
import { amountOf, beginPrintMoneyBill } from './tiaozhengPrint'

export default previewPage({
  read: ({ queryData }) => queryData,
  print: beginPrintMoneyBill,
  screen({ head, lines }, template) {
    const columns = shownColumns(template)
    const { remark: hasRemark, showTime, bottomGreeting } = template[7]
    return [
      ...opening(template),
      ...inHeadFont(template, tickedEntries(template[2], head)),
      ...when(columns.length, rule),
      ...bold(cells(columns.map(({ morenName }) => morenName))),
      ...lines.map((line) => cells(columns.map(({ props }) => asText(line[props])))),
      rule,
      ...selectedOf(template[5]).map((entry) => text(`${entry.name}: ${amountOf(entry, head)}`)),
      ...when(hasRemark || showTime || bottomGreeting || codes(template).length, rule),
      ...remark(template),
      ...closing(template),
    ]
  },
})
