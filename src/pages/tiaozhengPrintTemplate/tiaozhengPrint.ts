import { receiptEnd, inHeadFont, textOr, remark, title, wideSpacing } from '@/features/print/receipt/receiptParts'
import { receiptWriter } from '@/features/print/receipt/paper'
import { bold, cells, divider, styled, text, when, type Stops } from '@/features/print/receipt/rows'
import { entriesOf, type Template } from '@/features/print/template/template'
import type { Fields } from '@rules/print/cloudTemplate'
import type { ColumnEntry, FieldEntry } from '@rules/print/fieldTable'

/** Prints a balance adjustment. The entries of the template are selected by position, and keep their labels. */

const stops: Stops = { 58: [0, 120, 220, 320], 80: [0, 140, 280, 420], 110: [0, 160, 340, 500] }

/** The default line spacing of printers. */
const closeSpacing = { spacing: 30 }

const tickedAmongFirst = (count: number, section: Template[2]) =>
  entriesOf(section)
    .slice(0, count)
    .filter(({ selected }) => selected)

export const amountOf = ({ props, value }: FieldEntry, head: Fields) => textOr(head[props], value)

/** A row of the table. A hidden column stays empty, so that the others keep their positions. */
function tableRow(template: Template, cell: (column: ColumnEntry) => string) {
  const columns = entriesOf(template[4]).slice(0, 4)
  const texts = columns.map((column) => (column.morenState ? cell(column) : ''))
  return cells(texts.slice(0, columns.map(({ morenState }) => morenState).lastIndexOf(true) + 1), stops)
}

export const beginPrintMoneyBill = receiptWriter(({ head, lines }, template) => [
  ...styled(closeSpacing, title(template[1].titleStyle)),
  ...styled(wideSpacing, [...title(template[1].subTitleStyle), divider]),
  ...inHeadFont(
    template,
    tickedAmongFirst(4, template[2]).map(({ name, props }) => text(`${name}：${textOr(head[props])}`)),
  ),
  divider,
  ...bold(tableRow(template, ({ morenName }) => morenName)),
  ...lines.flatMap((line) => [tableRow(template, ({ props }) => textOr(line[props])), text('')]),
  ...when(lines.length, divider),
  ...tickedAmongFirst(3, template[5]).flatMap((entry) => [text(`${entry.name}：${amountOf(entry, head)}`), divider]),
  ...remark(template),
  ...receiptEnd(template),
])
