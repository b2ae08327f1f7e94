import { plainColumn, type Column, type ColumnGroup } from '@/common/columns/column'
import { findFormat, refuseUnknown, wordsOfLines, type Format } from './figures'

/**
 * The columns of the pages that show one record, written as text. Each line has a title, a field, and optional marks:
 *
 * - a format from `figures.ts`, such as `price`;
 * - `off` for a column that is hidden at first;
 * - `fixed` for one that the user cannot show or hide;
 * - the other `marks`, a width such as `120px`, or an id and a position such as `5/4`. Only other programs of the same
 *   account book read these.
 *
 * The account book stores these columns, so their order, number and marks must not change.
 */

export interface DetailColumns<T = Column | ColumnGroup> {
  list: T[]
  /** The format of each field that has one. */
  formats: Record<string, Format>
}

const marks: Record<string, Partial<Column>> = {
  off: { morenState: false, zidingyiState: false },
  /** Marked as hidden by default for other programs, but visible here. */
  shown: { morenState: false },
  sortable: { sortable: true },
  custom: { sortable: 'custom' },
  fixed: { noModify: true },
  sum: { isSum: true },
}

/** The five extension fields of a record. `owner` is its name in their titles. */
const fiveFields = (props: string, owner: string): Column[] =>
  ['一', '二', '三', '四', '五'].map((number, index) => ({
    ...plainColumn(`${props}${index + 1}`, `${owner}扩展属性${number}`),
    noCustom: true,
  }))

/** The columns for the extension fields that an account book can define. */
export const extensions = {
  goods: () => fiveFields('goodsExtendField', '商品'),
  order: () => fiveFields('orderExtendField', '单据'),
  line: () => fiveFields('orderInfoExtendField', '明细'),
  company: () => fiveFields('companyExtendField', '往来单位'),
  storehouse: () => fiveFields('storehouseExtendField', '仓库'),
}

/** All extension fields of a bill line: of goods, bill, line, partner and warehouse. */
export const allExtensions = () => Object.values(extensions).flatMap((columns) => columns())

/** Reads a width such as "120px", or an id and a position such as "5/4". */
function widthOrPosition(mark: string): Partial<Column> {
  if (mark.endsWith('px')) return { cellWidth: mark }
  const [id, position] = mark.split('/')
  return position ? { id, morenSort: Number(position), zidingyiSort: Number(position) } : {}
}

const isKnown = (mark: string) => mark in marks || /^\d+px$|^\d+\/\d+$/.test(mark) || Boolean(findFormat([mark]))

/** The column for a line of the text. */
function columnOf(line: string[]): Column {
  const [title, props, ...lineMarks] = line
  refuseUnknown(lineMarks, isKnown, line)
  const properties = lineMarks.map((mark) => marks[mark] ?? widthOrPosition(mark))
  return Object.assign(plainColumn(props, title), ...properties)
}

const formatsOf = (text: string) =>
  Object.fromEntries(
    wordsOfLines(text).flatMap(([, props, ...lineMarks]) => {
      const format = findFormat(lineMarks)
      return format ? [[props, format]] : []
    }),
  )

/** The columns in the text, followed by those in `more`, such as `extensions.goods()`. */
export const columns = (text: string, ...more: Column[][]): DetailColumns<Column> => ({
  list: [...wordsOfLines(text).map(columnOf), ...more.flat()],
  formats: formatsOf(text),
})

/**
 * Columns that also have their position in their group, by default that in the text. `userPositions` differ from it in
 * some stored layouts.
 */
export function placed(text: string, userPositions?: (number | undefined)[]): DetailColumns<Column> {
  const { list, formats } = columns(text)
  const withPosition = (column: Column, index: number) => ({
    ...column,
    id: String(index + 1),
    morenSort: index,
    zidingyiSort: userPositions ? userPositions[index] : index,
  })
  return { list: list.map(withPosition), formats }
}

type Group = Omit<ColumnGroup, 'subset'> & { columns: DetailColumns<Column> }

/** Columns in groups with a title. */
export const groups = (...definitions: Group[]): DetailColumns<ColumnGroup> => ({
  list: definitions.map(({ columns, ...group }) => ({ ...group, subset: columns.list })),
  formats: Object.assign({}, ...definitions.map(({ columns }) => columns.formats)),
})
