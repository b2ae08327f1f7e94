/** A column that a table may show. What no page reads is kept for the other programs of the account book. */
export interface Column {
  /** The field of the record that it shows. */
  props: string
  morenName: string
  /** The user's own title; empty for none. */
  zidingyiName: string
  /** Visible before the user changed anything. */
  morenState: boolean
  /** Visible now. */
  zidingyiState: boolean
  /** False for a column that the user is never asked about. */
  isShow?: boolean
  /** Always as visible as it is. */
  noModify?: boolean
  isRequired?: boolean
  /** Its title comes from another setting. */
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

/** A column that is shown under its own title until the user changes that. */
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
  /** At least one of its columns is visible; so it is where nothing is said. */
  show?: boolean
  subset: Column[]
}

/** Default layouts by the name of their table, each made anew so that a page may change it. */
export type Layouts<T = Column> = Record<string, () => T[]>
