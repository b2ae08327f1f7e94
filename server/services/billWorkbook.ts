import { sharedColumns, sharedFoot, sharedRows, widthOf, type SharedBill, type SharedLine } from '@rules/bill/shared'
import type { CellObject, Row } from 'write-excel-file/node'
import { Refusal } from '../core/api'

/** Writes a shared bill as a spreadsheet. The libraries are only loaded when first needed. */

const pixelsPerCharacter = 7
/** In points. Spreadsheet programs refuse more. */
const highestRow = 409
const logoBox = { width: 120, height: 50 }
const bordered = { borderStyle: 'thin', borderColor: '#999999', wrap: true } as const

/** A text cell. The format keeps the leading zeros of a barcode, and a name such as =1+1 from becoming a formula. */
const text = (value: string | number, style: CellObject = {}): CellObject => ({
  value: String(value).replace(/(?!\n)\p{Cc}/gu, ' '),
  type: String,
  format: '@',
  alignVertical: 'center',
  ...style,
})

/** A cell with a number, formatted like the text that the phone sent. Any other text stays one. */
function figure(shown: string | number, style: CellObject = {}): CellObject {
  const [, whole, fraction = ''] = /^(-?\d[\d,]*)(\.\d+)?$/.exec(String(shown)) ?? []
  if (!whole) return text(shown, { ...style, align: 'right' })
  const format = (whole.includes(',') ? '#,##0' : '0') + fraction.replace(/\d/g, '0')
  return { ...style, value: Number(whole.replaceAll(',', '') + fraction), format, alignVertical: 'center' }
}

function linesFor(text: string, width: number): number {
  const lines = widthOf(text) / width
  // Several lines are not filled to the end, because words and figures are not divided.
  return lines > 1 ? Math.ceil(lines * 1.15) : 1
}

/** The height of a row in which these texts wrap, by the widths of their cells. Not all programs work it out. */
function heightFor(texts: (string | number)[], widths: number[]): number {
  const lineCounts = texts.map((content, index) =>
    String(content)
      .split('\n')
      .reduce((sum, line) => sum + linesFor(line, widths[index]), 0),
  )
  return Math.min(highestRow, 3 + 15 * Math.max(...lineCounts))
}

/** A row of texts, each in a merged cell of the given number of columns. */
function mergedRow(texts: string[], spans: number[], style?: CellObject, cell = text): Row {
  const starts = spans.map((_, index) => spans.slice(0, index).reduce((sum, span) => sum + span, 0))
  const widths = spans.map((span, index) =>
    sharedColumns.slice(starts[index], starts[index] + span).reduce((sum, { width }) => sum + width, 0),
  )
  const height = heightFor(texts, widths)
  return spans.flatMap((columnSpan, index) => [
    cell(texts[index], { columnSpan, wrap: true, height, ...style }),
    ...Array(columnSpan - 1).fill(null),
  ])
}

/** Totals, each with its amount in a cell of its own. The second amount stands below those of the lines. */
function totalRow(totals: string[]): Row {
  const texts = totals.flatMap((total) => /^(\D+?) *(-?\d[\d,]*(?:\.\d+)?)$/.exec(total)?.slice(1) ?? [total, ''])
  return mergedRow([...texts, ''], [2, 1, 4, 1, 1], { ...bordered, fontWeight: 'bold' }, figure)
}

function lineRow(line: SharedLine): Row {
  const height = heightFor(
    sharedColumns.map(({ field }) => line[field]),
    sharedColumns.map(({ width }) => width),
  )
  const style = { ...bordered, height }
  const [, ...columns] = sharedColumns
  return [
    figure(line.bianhao, { ...style, align: 'center' }),
    ...columns.map((column) => ('figure' in column ? figure : text)(line[column.field], style)),
  ]
}

/** The rows above the lines, which are printed on each page. */
const titleRows = 4

const rowsOf = (bill: SharedBill, isExchange: boolean): Row[] => [
  mergedRow([bill.companyName], [9], { fontSize: 18, fontWeight: 'bold', align: 'center', height: 42 }),
  mergedRow([bill.clientText, bill.clientPhone, bill.orderNumber], [3, 3, 3]),
  mergedRow([bill.clientAddress, `单据日期：${bill.billDate}`], [6, 3]),
  sharedColumns.map(({ title }) => text(title, { ...bordered, fontWeight: 'bold', align: 'center' })),
  ...sharedRows(bill, isExchange).map((row) => ('line' in row ? lineRow(row.line) : totalRow(row.total))),
  mergedRow([`备注：${bill.remark}`], [9], bordered),
  ...sharedFoot(bill).map((sides) => mergedRow(sides, [6, 3])),
]

const sheet = 'Sheet1'

/** Prints the sheet one page wide, and repeats its titles. */
const pageLayout = {
  files: {
    transform: {
      'xl/worksheets/sheet{id}.xml': {
        transform: (content: string) =>
          content
            .replace(/<worksheet[^>]*>/, '$&<sheetPr><pageSetUpPr fitToPage="1"/></sheetPr>')
            .replace('<pageSetup ', '$&fitToWidth="1" fitToHeight="0" '),
      },
      'xl/workbook.xml': {
        transform: (content: string) =>
          content.replace(
            '<definedNames/>',
            `<definedNames><definedName name="_xlnm.Print_Titles" localSheetId="0">${sheet}!$$1:$$${titleRows}</definedName></definedNames>`,
          ),
      },
    },
  },
}

/** The logo as a scaled picture. One that cannot be read is omitted. */
async function logoImages(file: string) {
  const { openPicture } = await import('./openPicture')
  const logo = await openPicture(file)
    .then((picture) =>
      picture
        .resize({ ...logoBox, fit: 'inside' })
        .png()
        .toBuffer({ resolveWithObject: true }),
    )
    .catch((error) => {
      if (error instanceof Refusal) throw error
    })
  if (!logo) return []
  const { width, height } = logo.info
  return [{ content: logo.data, contentType: 'image/png', width, height, dpi: 96, anchor: { row: 1, column: 1 } }]
}

export async function writeBillWorkbook(bill: SharedBill, isExchange: boolean, logoFile?: string): Promise<Buffer> {
  const { default: write } = await import('write-excel-file/node')
  const columns = sharedColumns.map(({ width }) => ({ width: width / pixelsPerCharacter }))
  const images = logoFile ? await logoImages(logoFile) : []
  const options = { sheet, columns, images, orientation: 'landscape' } as const
  return write(rowsOf(bill, isExchange), options, { features: [pageLayout] }).toBuffer()
}
