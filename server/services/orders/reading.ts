import type { RecognisedRow } from '@rules/order'
import { rowCollector } from './clauses'
import { figure, withLengthsWritten } from './figures'
import { masker } from './names'
import { cellsOf, columnsOf, tableRow, type Column } from './table'
import { tokenizer, unitPattern } from './tokens'

/** What the book calls its goods and counts them in. */
export interface Vocabulary {
  names: string[]
  units: string[]
}

const labels =
  '合\\s*计|总\\s*计|总金额|小计|电话|手机|联系|(?:收货|送货)?地址|.{0,2}日期|.{0,2}单号|编号|客户|供应商|收货人|制单|经手|No\\.'
/** The head and the foot of a bill, and what a chat says about its messages. */
const aboutTheOrder = new RegExp(
  String.raw`^\s*(?:${labels})|\d{4}[-/.年]\d{1,2}[-/.月]\d|(?:^|\s|午)\d{1,2}:\d\d(?::\d\d)?\s*$`,
  'i',
)
const speaker = /^[^\d:\ue000-\uf8ff]{1,10}:(?!\s*\d+\s*\p{L}?\s*$)/u
const numbering = /^\s*(?:\d{1,2}\s*(?:[、)]|\.(?!\d))|\(\d{1,2}\)|[-•·*])/
const sum = new RegExp(String.raw`(?:一共|总共|合计|共计?|金额)\s*:?¥?${figure}\s*(?:元|块钱?)`, 'g')

function clausesOf(line: string, unit: string): string[] {
  // 可乐，3箱 is one clause.
  const beforeQuantity = new RegExp(String.raw`,(?=\s*各?[要来]?${figure}\s*${unit}\s*(?:[,;。!]|$))`, 'g')
  return withLengthsWritten(line)
    .replace(numbering, '')
    .replace(speaker, (label) => (label.includes('备注') ? label : ''))
    .replace(sum, '')
    .replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')
    .replace(beforeQuantity, ' ')
    .split(/[,;。!?~](?![^(]*\))|(?<=\))(?=\s|$)(?!\s*[x*×]?\s*\d)/)
}

/** The lines of an order in a chat, a list, a table or a spoken sentence. */
export function readOrder(text: string, { names, units }: Vocabulary): RecognisedRow[] {
  const unit = unitPattern(units)
  const { hide, show } = masker(names, unit)
  const tokensOf = tokenizer(unit)
  const { rows, take } = rowCollector(show)
  let columns: Column[] | undefined

  for (const line of text.replace(/[①-⑳]/g, '\n').normalize('NFKC').split(/\r?\n/)) {
    if (aboutTheOrder.test(line) && !columnsOf(cellsOf(line))) continue
    const cells = cellsOf(line)
    columns = columnsOf(cells) ?? columns
    const row = columns && tableRow(cells, columns)
    if (row) rows.push(row)
    else
      clausesOf(hide(columns ? line.replace(/^\s*\d+\s/, '') : line), unit).forEach((clause) => take(tokensOf(clause)))
  }
  return rows
}
