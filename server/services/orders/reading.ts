import type { RecognisedRow } from '@rules/order'
import { meanings, type Matcher } from './matching'
import { figure, withLengthsWritten } from './figures'
import { masker } from './names'
import { rowReader } from './rows'
import { inSimplified } from './simplified'
import { cellsOf, columnsOf, tableRow, type Column } from './table'
import { withoutTalk } from './talk'
import { tokenizer, unitPattern } from './tokens'
import { varietiesOf } from './varieties'

/** What the book calls its goods and counts them in. */
export interface Vocabulary {
  names: string[]
  units: string[]
  meaningOf?: Matcher<{ goodsName: string }>
}

const byName = (names: string[]) => meanings(names.map((goodsName) => ({ goodsName, specs: '', codes: [] })))

const isSum = /^\s*(?:合\s*计|总\s*计|小\s*计)/
/** What numbers the items of a list, at the beginning of a line and within it. */
const numbering = new RegExp(
  [
    // 6、8的膨胀管各 is a list of sizes.
    String.raw`^\s*(?:\d{1,2}\s*(?:[、)](?!\s*\d+(?:、|的[^\n,;]*各))|\.(?!\d))|[-•·*])`,
    String.raw`(?<=^|[\s,;。:])(?:\(\d{1,2}\)|(?<!\([^()\n]*)[a-z]\)|[一二三四五六七八九十]{1,2}、)`,
    String.raw`(?<=\s)\d{1,2}[.)](?=\p{Script=Han})`,
  ].join('|'),
  'gimu',
)

const formalFigures = '壹贰叁肆伍陆柒捌玖拾佰仟'
const usualFigures = '一二三四五六七八九十百千'

/** One way to write what is written in many: 2½, 贰把, 80# and 来个热风枪. */
function normal(text: string, unit: string): string {
  const formal = new RegExp(`[${formalFigures}]+(?=\\s*${unit})`, 'gu')
  // In 来个十斤 it says nothing.
  const oneOf = new RegExp(`(?<=[要来拿加])个(?!\\s*${figure}\\s*(?:${unit}|[\\s,;。]|$))(?=[^\\s,;。])`, 'gu')
  return inSimplified(
    text
      .replace(/[①-⑳]/g, '\n')
      // Between words stands the wide comma; the cells of a table may have this one.
      .replace(/(?<=(?<![\d.,])\d{1,3}),(?=\d{3}(?!\d))/g, '')
      .replace(/(?<=\d)½/g, '.5')
      .replaceAll('½', '半')
      .replaceAll('廿', '二十')
      .normalize('NFKC'),
  )
    .replace(formal, (figures) => [...figures].map((sign) => usualFigures[formalFigures.indexOf(sign)]).join(''))
    .replace(oneOf, '一个')
    .replace(/(?<=\d)#(?!\d)/g, '的')
    .replace(/\(((?:改|换)[^()]*)\)/g, ',$1')
    .replace(/\(([^()]*)\)(?=\s*的?各)/g, ' $1 ')
    .replace(/(?<=[路街道巷弄])\s+(?=\d+\s*号)|(?<=\d)\s+(?=[号弄幢栋室楼])/g, '')
}

/** Takes the numbers 1, 2, 3 from the beginning of lines, which look like quantities, or like parts of 1.5米. */
function withoutNumbers(lines: string[]): string[] {
  const isPointed = lines.length > 2 && lines.every((line, index) => line.trim().startsWith(`${index + 1}.`))
  const numbered = lines.map((line) => (isPointed ? /^\s*(\d+)\./ : /^\s*(\d{1,3})\s+(?=\D.*\d)/).exec(line))
  const numbers = numbered.filter((found) => found !== null).map(([, number]) => Number(number))
  const isCounting = numbers.length > 1 && numbers.every((number, index) => number === index + 1)
  return isCounting ? lines.map((line, index) => line.slice(numbered[index]?.[0].length ?? 0)) : lines
}

/** The cells of a table without headings: the unit has one of its own before or after the quantity. */
function withUnitsJoined(text: string, unit: string): string {
  const cell = String.raw`(?=[^\S\n]*(?:[,\t\n]|$)|[^\S\n])`
  const [before, after] = [
    new RegExp(String.raw`(?<=[,\t ])(${unit})[,\t ]+(\d+(?:\.\d+)?)${cell}`, 'gu'),
    new RegExp(String.raw`(?<=[,\t ])(\d+(?:\.\d+)?)[,\t ]+(${unit})${cell}`, 'gu'),
  ]
  return text.replace(after, '$1$2').replace(before, '$2$1')
}

/** The lines of an order in a chat, a list, a table or a spoken sentence. */
export function readOrder(text: string, { names, units, meaningOf = byName(names) }: Vocabulary): RecognisedRow[] {
  const unit = unitPattern(units)
  const { hide, show } = masker(names, unit)
  const rowsOf = rowReader({ show, meaningOf, varieties: varietiesOf(names, meaningOf) })
  const tokensOf = tokenizer(unit, units)

  const rows: RecognisedRow[] = []
  let columns: Column[] | undefined
  let open: string[] = []
  const readOpen = () => {
    const plain = withUnitsJoined(withLengthsWritten(withoutNumbers(open).join('\n'), unit), unit).replace(
      numbering,
      '',
    )
    const hidden = plain.split('\n').map(hide).join('\n')
    rows.push(...rowsOf(tokensOf(withoutTalk(hidden, (name) => meaningOf(name).goods.length > 0))))
    open = []
  }
  for (const line of normal(text, unit).split(/\r?\n/)) {
    const cells = cellsOf(line)
    const headings = columnsOf(cells)
    columns = headings ?? columns
    const row = columns && tableRow(cells, columns)
    if (row || headings) readOpen()
    if (row && !isSum.test(row.goodsName)) rows.push(row)
    if (!row && !headings) open.push(columns ? line.replace(/^\s*\d+\s/, '') : line)
  }
  readOpen()
  return rows
}
