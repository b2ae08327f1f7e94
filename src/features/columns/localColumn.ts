import type { Column } from '@/common/columns/column'

/** A column of which no server hears, as the phone keeps it. */
export interface LocalColumn {
  id: string
  name: string
  newName: string
  isShow: boolean
  /** It cannot be hidden. */
  isdisabled: boolean
  /** Its place in its group, once that is saved. */
  order?: number
}

/** Columns with these titles, all of them shown. */
export const localColumns = (names: string[]): LocalColumn[] =>
  names.map((name, place) => ({ id: String(place), name, newName: '', isShow: true, isdisabled: false }))

export const asColumn = ({ id, name, newName, isShow, isdisabled }: LocalColumn): Column => ({
  props: id,
  morenName: name,
  zidingyiName: newName,
  morenState: true,
  zidingyiState: isShow,
  noModify: isdisabled,
})

export const asLocalColumn = ({ props, morenName, zidingyiName, zidingyiState, noModify }: Column): LocalColumn => ({
  id: props,
  name: morenName,
  newName: zidingyiName,
  isShow: zidingyiState,
  isdisabled: Boolean(noModify),
})
