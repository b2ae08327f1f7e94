import { plainColumn, type Column, type ColumnGroup } from '@/common/columns/column'
import { formatAmong, refuseUnknown, wordsOfLines, type Format } from './figures'

/**
 * The columns of the pages that show one record, written as text. Each line has a title, a field, and optional marks:
 * a format, `off` for a column that is hidden at first, or a mark that only other programs read. The account book
 * stores these columns, so their order, number and marks must not change.
 */

export interface DetailColumns<T = Column | ColumnGroup> {
  list: T[]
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

const numbered = (props: string, owner: string): Column[] =>
  ['一', '二', '三', '四', '五'].map((number, index) => ({
    ...plainColumn(`${props}${index + 1}`, `${owner}扩展属性${number}`),
    noCustom: true,
  }))

/** The columns for the extension fields that an account book can define. */
export const extensions = {
  goods: () => numbered('goodsExtendField', '商品'),
  order: () => numbered('orderExtendField', '单据'),
  line: () => numbered('orderInfoExtendField', '明细'),
  company: () => numbered('companyExtendField', '往来单位'),
  storehouse: () => numbered('storehouseExtendField', '仓库'),
}

/** All extension fields of a bill line: of goods, bill, line, partner and warehouse. */
export const allExtensions = () => Object.values(extensions).flatMap((columns) => columns())

/** A width such as "120px", or an id with a place such as "5/4". */
function measured(mark: string): Partial<Column> {
  if (mark.endsWith('px')) return { cellWidth: mark }
  const [id, place] = mark.split('/')
  return place ? { id, morenSort: Number(place), zidingyiSort: Number(place) } : {}
}

const isKnown = (mark: string) => mark in marks || /^\d+px$|^\d+\/\d+$/.test(mark) || Boolean(formatAmong([mark]))

function markedColumn(line: string[]): Column {
  const [title, props, ...given] = line
  refuseUnknown(given, isKnown, line)
  const special = given.map((mark) => marks[mark] ?? measured(mark))
  return Object.assign(plainColumn(props, title), ...special)
}

const formatsOf = (text: string) =>
  Object.fromEntries(
    wordsOfLines(text).flatMap(([, props, ...given]) => {
      const format = formatAmong(given)
      return format ? [[props, format]] : []
    }),
  )

export const columns = (text: string, ...added: Column[][]): DetailColumns<Column> => ({
  list: [...wordsOfLines(text).map(markedColumn), ...added.flat()],
  formats: formatsOf(text),
})

/** Columns with their default position in a group. `own` are the user's positions, if they differ. */
export function placed(text: string, own?: (number | undefined)[]): DetailColumns<Column> {
  const { list, formats } = columns(text)
  const place = (column: Column, index: number) => ({
    ...column,
    id: String(index + 1),
    morenSort: index,
    zidingyiSort: own ? own[index] : index,
  })
  return { list: list.map(place), formats }
}

type Group = Omit<ColumnGroup, 'subset'> & { columns: DetailColumns<Column> }

export const groups = (...given: Group[]): DetailColumns<ColumnGroup> => ({
  list: given.map(({ columns, ...group }) => ({ ...group, subset: columns.list })),
  formats: Object.assign({}, ...given.map(({ columns }) => columns.formats)),
})
