import type { Column, ColumnGroup, Layouts } from '@/common/columns/column'
import { groupedLists, lists } from '@/common/columns/lists'
import { money } from '@/common/columns/money'
import { production } from '@/common/columns/production'
import { stock } from '@/common/columns/stock'
import { trade } from '@/common/columns/trade'
import { addSetting, editSetting, readSetting, settingValue } from './fieldSettings'
import { handleArrayToObject, handleObjectToArray, showToastNoIcon } from './util'

/** Reads and stores the column layouts of tables. All users of an account book share them. */

/** The tables whose layout is stored as a record by field. All others are stored as lists. */
const storedByField: Layouts = { ...trade, ...stock, ...production, ...money }
const defaultColumnTable: Layouts<Column | ColumnGroup> = { ...storedByField, ...lists, ...groupedLists }

export interface Layout<T = Column> {
  /** The id of the stored layout. Missing if the server has refused to store it. */
  updateId?: string
  columnData: T[]
}

/** The default layout of a table. Empty if the table has none. */
export const getDefaultColumn = <T = Column>(api: string) => (defaultColumnTable[api]?.() ?? []) as T[]

const isColumn = (entry: Partial<Column & ColumnGroup> | null): boolean =>
  Array.isArray(entry?.subset) ? entry.subset.every(isColumn) : typeof entry?.props === 'string'

/**
 * Reads the stored layout of a table. Code 500 means that none is stored, and 404 that the request was refused. If the
 * stored layout is damaged, the default one is returned.
 */
export async function selectColumn<T = Column>(
  api: string,
): Promise<({ code: 200 } & Layout<T>) | { code: 500 | 404 }> {
  const { code, message, result } = await readSetting(api)
  if (code !== 200) {
    showToastNoIcon(message)
    return { code: 404 }
  }
  if (!result) return { code: 500 }
  const stored = handleObjectToArray<T>(Object(settingValue(result)))
  const isReadable = stored.length > 0 && stored.every((entry) => isColumn(entry as Partial<Column & ColumnGroup>))
  return { code: 200, updateId: result.id, columnData: isReadable ? stored : getDefaultColumn<T>(api) }
}

/** Stores the default layout and returns the id of its record. */
export async function addColumn(api: string): Promise<string | undefined> {
  const layout = getDefaultColumn(api)
  if (!layout.length) throw new Error(`${api} has no default layout`)
  const setting = api in storedByField ? handleArrayToObject(layout, 'props') : layout
  const { code, message, result } = await addSetting(api, setting)
  if (code === 200) return result
  showToastNoIcon(message)
}

export const editColumn = (api: string, columns: Column[], id?: string) =>
  editSetting(api, handleArrayToObject(columns, 'props'), id)

export const editColumn1 = (api: string, groups: (Column | ColumnGroup)[], id?: string) => editSetting(api, groups, id)

/** Stores a layout as a list, in an existing record or a new one. */
export const storeColumns = (api: string, columns: (Column | ColumnGroup)[], id?: string) =>
  id ? editColumn1(api, columns, id) : addSetting(api, columns)

/**
 * The layout for a page. Undefined if none can be read, and the page then keeps its present one. If the number of
 * columns in the default layout has changed since the layout was stored, the default one replaces it.
 */
export async function loadColumns(api: string): Promise<Layout | undefined> {
  const stored = await selectColumn(api)
  const columnData = getDefaultColumn(api)
  if (stored.code !== 200) {
    const isNew = stored.code === 500 && columnData.length > 0
    return isNew ? { updateId: await addColumn(api), columnData } : undefined
  }
  if (!columnData.length || columnData.length === stored.columnData.length) return stored
  editColumn(api, columnData, stored.updateId)
  return { updateId: stored.updateId, columnData }
}

/** Sets the titles that the user has chosen for the extension fields of goods. */
export async function applyGoodsTitles(columns: Column[]): Promise<void> {
  const fields = columns.filter(({ props }) => props.startsWith('extendField'))
  const stored = fields.length ? await selectColumn('商品信息') : undefined
  if (stored?.code !== 200) return
  const titles = new Map(stored.columnData.map(({ props, zidingyiName }) => [props, zidingyiName]))
  for (const field of fields) field.zidingyiName = titles.get(field.props) ?? field.zidingyiName
}
