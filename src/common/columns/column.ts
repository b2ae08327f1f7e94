/** A column of a table, as it is stored for the account book. Some fields are only read by other programs. */
export interface Column {
  /** The field of the record that the column shows. */
  props: string
  morenName: string
  /** The title that the user has chosen, or an empty text. */
  zidingyiName: string
  /** Whether the column is visible by default. */
  morenState: boolean
  /** Whether the column is visible. */
  zidingyiState: boolean
  /** False if the column is not listed in the column settings. */
  isShow?: boolean
  /** The user cannot show or hide the column. */
  noModify?: boolean
  isRequired?: boolean
  /** The user cannot change the title here, because it comes from another setting. */
  noCustom?: boolean
  cellWidth?: string
  showType?: 'input' | 'table' | 'selectDw' | 'selectCk' | 'check' | 'date'
  isSum?: boolean
  sumValue?: 0 | '0.00' | '0.0000'
  showLength?: boolean
  editHeader?: boolean
  morenSort?: number
  zidingyiSort?: number
  id?: string
  sortable?: boolean | 'custom'
}

/** A visible column with its default title. */
export const plainColumn = (props: string, morenName: string): Column => ({
  props,
  morenName,
  zidingyiName: '',
  morenState: true,
  zidingyiState: true,
  noModify: false,
})

/** Columns under a common heading. */
export interface ColumnGroup {
  props?: string
  label: string
  /** Whether at least one column of the group is visible. Undefined means yes. */
  show?: boolean
  subset: Column[]
}

/** The default layouts by table name. Each call creates a new layout, so that a page can change it. */
export type Layouts<T = Column> = Record<string, () => T[]>
