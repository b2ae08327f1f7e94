import type { Column } from '@/common/columns/column'

/** A column of a sample page, as this device keeps it. */
export interface SampleColumn {
  id: string
  name: string
  newName: string
  isShow: boolean
  /** It cannot be hidden. */
  isdisabled: boolean
}

export const asColumn = ({ id, name, newName, isShow, isdisabled }: SampleColumn): Column => ({
  ...{ props: id, morenName: name, zidingyiName: newName },
  ...{ morenState: true, zidingyiState: isShow, noModify: isdisabled },
})

export const asSampleColumn = ({ props, morenName, zidingyiName, zidingyiState, noModify }: Column): SampleColumn => ({
  id: props,
  name: morenName,
  newName: zidingyiName,
  isShow: zidingyiState,
  isdisabled: Boolean(noModify),
})
