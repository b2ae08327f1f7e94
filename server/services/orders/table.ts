import type { RecognisedRow } from '@rules/recognisedOrder'
import { pricePer, valueOf } from './numerals'

/** Reads orders that are tables with a row of headings. */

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
  (Object.keys(headings) as Column[]).find((column) => headings[column].test(cell.replace(/\s/g, '')))

/**
 * The column that each cell is the heading of; undefined if the cells are not headings. If a copied text has lost a line
 * break, goods with their numbers follow on the same line.
 */
export function columnsOf(cells: string[]): Column[] | undefined {
  const columns = cells.map((cell) => columnOf(cell) ?? (/\d/.test(cell) ? undefined : 'other'))
  const areHeadings = columns.includes('name') && columns.includes('quantity') && !columns.includes(undefined)
  return areHeadings ? (columns as Column[]) : undefined
}

export const cellsOf = (line: string) => (line.includes('\t') ? line.split('\t') : line.trim().split(/[\s|]+/))

/** Reads one line of a table; undefined if it does not fit the columns. */
export function tableRow(cells: string[], columns: Column[]): RecognisedRow | undefined {
  const textUnder = (...wantedColumns: Column[]) =>
    cells
      .filter((_, index) => wantedColumns.includes(columns[index]))
      .join(' ')
      .replace(/\s+/g, ' ')
      .trim()
  const [, count, unit] = /^(\d+(?:\.\d+)?)\s*(\p{L}{0,2})$/u.exec(textUnder('quantity').replaceAll(',', '')) ?? []
  if (!count || !textUnder('name') || cells.length > columns.length) return undefined
  const [, price, pricedUnit] =
    /(\d+(?:\.\d+)?)[^\d/]*(?:[/每]\s*(\p{L}+))?/u.exec(textUnder('price').replaceAll(',', '')) ?? []
  return {
    goodsName: textUnder('name', 'size'),
    quantity: valueOf(count),
    unit: textUnder('unit') || unit,
    price: price ? pricePer(valueOf(price), pricedUnit) : '',
    remark: textUnder('remark'),
  }
}
