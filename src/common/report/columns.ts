import type { Column, ColumnGroup } from '@/common/columns/column'
import type { Format } from './figures'

/**
 * The columns with which a page shows one record. They are stored for the account book, so that order, number
 * and marks of the default ones must stay as they are. Each line names a title, a field, and what is special:
 * a format, `off` for a column that is hidden at first, or a mark that is kept for other programs.
 */

export interface DetailColumns {
  /** Columns, or groups of them. */
  list: Column[] | ColumnGroup[]
  formats: Record<string, Format>
}

const marks: Record<string, Partial<Column>> = {
  off: { morenState: false, zidingyiState: false },
  sortable: { sortable: true },
  custom: { sortable: 'custom' },
  fixed: { noModify: true },
}
const formats = ['price', 'unitPrice', 'number']

const numbered = (props: string, owner: string): Column[] =>
  ['一', '二', '三', '四', '五'].map((number, index) => ({
    ...column(`${owner}扩展属性${number}`, `${props}${index + 1}`),
    noCustom: true,
  }))

const column = (morenName: string, props: string): Column => ({
  props,
  morenName,
  zidingyiName: '',
  morenState: true,
  zidingyiState: true,
  noModify: false,
})

/** The fields that the account book itself has added to a record. */
export const extensions = {
  goods: () => numbered('goodsExtendField', '商品'),
  order: () => numbered('orderExtendField', '单据'),
  line: () => numbered('orderInfoExtendField', '明细'),
  company: () => numbered('companyExtendField', '往来单位'),
  storehouse: () => numbered('storehouseExtendField', '仓库'),
}

const rowsOf = (text: string) =>
  text
    .trim()
    .split('\n')
    .map((row) => row.trim().split(/\s+/))

function markedColumn([title, props, ...given]: string[]): Column {
  const special = given.map((mark) => marks[mark] ?? (mark.endsWith('px') ? { cellWidth: mark } : {}))
  return Object.assign(column(title, props), ...special)
}

const formatsOf = (text: string) =>
  Object.fromEntries(
    rowsOf(text).flatMap(([, props, ...given]) => {
      const format = given.find((mark) => formats.includes(mark))
      return format ? [[props, format as Format]] : []
    }),
  )

export const columns = (text: string, ...added: Column[][]): DetailColumns => ({
  list: [...rowsOf(text).map(markedColumn), ...added.flat()],
  formats: formatsOf(text),
})
