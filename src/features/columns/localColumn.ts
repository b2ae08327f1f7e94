import type { Column } from '@/common/columns/column'

/** A column whose settings are stored only on this phone. */
export interface LocalColumn {
  id: string
  name: string
  newName: string
  isShow: boolean
  /** The user cannot hide the column. */
  isdisabled: boolean
  /** Its position in its group. Missing until the group is saved. */
  order?: number
}

/** Visible columns with these titles. */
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
