import { sharedColumns, sharedFoot, sharedRows, type SharedBill, type SharedLine } from '@rules/bill/shared'
import type { CellObject, Row } from 'write-excel-file/node'

/** A shared bill as a spreadsheet. The libraries are loaded when the first one is written. */

const pixelsPerSign = 7
const logoBox = { width: 120, height: 50 }
const ruled = { borderStyle: 'thin', borderColor: '#999999', wrap: true } as const

/** Marked as text, a barcode keeps its zeros and a name such as =1+1 is never worked out. */
const text = (value: string | number, style: CellObject = {}): CellObject => ({
  value: String(value).replace(/\p{Cc}/gu, ' '),
  type: String,
  format: '@',
  alignVertical: 'center',
  ...style,
})

/** A figure looks as the phone wrote it, and can be reckoned with. */
function figure(written: string | number): CellObject {
  const [, whole, fraction = ''] = /^(-?\d[\d,]*)(\.\d+)?$/.exec(String(written)) ?? []
  if (!whole) return text(written, { ...ruled, align: 'right' })
  const format = (whole.includes(',') ? '#,##0' : '0') + fraction.replace(/\d/g, '0')
  return { ...ruled, value: Number(whole.replaceAll(',', '') + fraction), format, alignVertical: 'center' }
}

/** A row of texts, each over so many columns. */
const across = (texts: string[], spans: number[], style?: CellObject): Row =>
  spans.flatMap((columnSpan, index) => [
    text(texts[index], { columnSpan, ...style }),
    ...Array(columnSpan - 1).fill(null),
  ])

const lineRow = (line: SharedLine): Row =>
  sharedColumns.map((column) => ('figure' in column ? figure(line[column.field]) : text(line[column.field], ruled)))

/** A merged cell does not grow with its text. */
const heightFor = (content: string) => 6 + 15 * Math.max(1, Math.ceil(content.length / 55))

const rowsOf = (bill: SharedBill, isExchange: boolean): Row[] => [
  across([bill.companyName], [9], { fontSize: 18, fontWeight: 'bold', align: 'center', height: 42 }),
  across([bill.clientText, bill.clientPhone, bill.orderNumber], [3, 3, 3]),
  across([bill.clientAddress, `单据日期：${bill.billDate}`], [6, 3]),
  sharedColumns.map(({ title }) => text(title, { ...ruled, fontWeight: 'bold', align: 'center' })),
  ...sharedRows(bill, isExchange).map((row) =>
    'line' in row ? lineRow(row.line) : across(row.total, [3, 6], { ...ruled, fontWeight: 'bold' }),
  ),
  across([`备注：${bill.remark}`], [9], { ...ruled, height: heightFor(bill.remark) }),
  ...sharedFoot(bill).map((sides) => across(sides, [6, 3])),
]

/** The bill goes without a logo that cannot be read. */
async function logoImages(file: string) {
  const { default: sharp } = await import('sharp')
  const fitted = sharp(file).resize({ ...logoBox, fit: 'inside' })
  const logo = await fitted
    .png()
    .toBuffer({ resolveWithObject: true })
    .catch(() => undefined)
  if (!logo) return []
  const { width, height } = logo.info
  return [{ content: logo.data, contentType: 'image/png', width, height, dpi: 96, anchor: { row: 1, column: 1 } }]
}

export async function writeBillWorkbook(bill: SharedBill, isExchange: boolean, logoFile?: string): Promise<Buffer> {
  const { default: write } = await import('write-excel-file/node')
  const columns = sharedColumns.map(({ width }) => ({ width: width / pixelsPerSign }))
  const images = logoFile ? await logoImages(logoFile) : []
  return write(rowsOf(bill, isExchange), { columns, images, orientation: 'landscape' }).toBuffer()
}
