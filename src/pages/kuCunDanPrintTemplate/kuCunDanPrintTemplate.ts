import { total, twoPlaces } from '@/features/print/figures'
import { closing, inHeadFont, opening, remark, tickedEntries } from '@/features/print/receipt/blocks'
import { goodsTable, onScreen, type Wording } from '@/features/print/receipt/goodsTable'
import { previewPage } from '@/features/print/receipt/preview'
import { rule } from '@/features/print/receipt/rows'
import { beginPrintBill, stockLists, withTotal } from './kuCunPrint'

const notSummed = ['商品单价', '单价', '入货仓库', '出货仓库', '调整单价']

const wording: Wording = {
  ...onScreen,
  sum: (lines, { props, morenName }) => (notSummed.includes(morenName) ? undefined : twoPlaces(total(lines, props))),
}

export default previewPage({
  // The receipt shows the name of the template as the kind of transfer.
  read: ({ queryData: bill }) => bill && { ...bill, head: { ...bill.head, commitTypeName: bill.billType } },
  print: beginPrintBill,
  screen(bill, template) {
    const table = goodsTable(template, wording)
    const { head } = withTotal(bill)
    return [
      ...opening(template),
      ...inHeadFont(template, tickedEntries(template[2], head)),
      rule,
      ...table.header,
      ...stockLists(bill, table, table.columns.length ? '合计' : ''),
      ...tickedEntries(template[5], head, ': '),
      rule,
      ...remark(template),
      ...closing(template),
    ]
  },
})
