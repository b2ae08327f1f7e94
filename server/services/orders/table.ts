import type { RecognisedRow } from '@rules/order'
import { valueOf } from './figures'

/** Orders that come as a table under a row of headings. */

const headings = {
  other: /^(?:序号|行号|no\.?|.*编[码号]|货号|条形?码|金额.*|小计|折扣.*)$/i,
  name: /^(?:.*名称.*|品名.*|商品|货品|产品|物料)$/,
  size: /^(?:规格|型号|颜色|尺码).*$/,
  quantity: /^.{0,2}数量$/,
  unit: /^单位$/,
  price: /^(?:.{0,2}单价|价格).*$/,
  remark: /^(?:备注|说明)$/,
}
export type Column = keyof typeof headings

const columnOf = (cell: string) =>
  (Object.keys(headings) as Column[]).find((column) => headings[column].test(cell.replace(/\s/g, ''))) ?? 'other'

/** What each cell heads, or nothing when the cells are no headings. */
export function columnsOf(cells: string[]): Column[] | undefined {
  const columns = cells.map(columnOf)
  return columns.includes('name') && columns.includes('quantity') ? columns : undefined
}

export const cellsOf = (line: string) => (line.includes('\t') ? line.split('\t') : line.trim().split(/[\s|]+/))

/** Nothing when the line does not fit the columns. */
export function tableRow(cells: string[], columns: Column[]): RecognisedRow | undefined {
  const under = (...wanted: Column[]) =>
    cells
      .filter((_, index) => wanted.includes(columns[index]))
      .join(' ')
      .replace(/\s+/g, ' ')
      .trim()
  const [, count, unit] = /^(\d+(?:\.\d+)?)\s*(\p{L}{0,2})$/u.exec(under('quantity').replaceAll(',', '')) ?? []
  if (!count || !under('name') || cells.length > columns.length) return undefined
  const price = /\d+(?:\.\d+)?/.exec(under('price').replaceAll(',', ''))
  return {
    goodsName: under('name', 'size'),
    quantity: valueOf(count),
    unit: under('unit') || unit,
    price: price ? valueOf(price[0]) : '',
    remark: under('remark'),
  }
}
