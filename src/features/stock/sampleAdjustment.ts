/*
 * Holds the default rows of a sample adjustment line and translates them to and from the general
 * column type, so that a column editor can work on them. The result is stored under one key.
 */
import type { Column } from '@/common/columns/column'
import { storage } from '@/platform/storage'

/** The rows that a line of the sample stock adjustment shows. They are kept on this phone. */

export interface SampleField {
  id: string
  name: string
  /** The user's own title. */
  newName: string
  isShow: boolean
  isdisabled: boolean
}

const key = 'kuCunTiaoZhengDanLiePeiZhi'
const fixed = ['条码', '编码', '规格', '数量', '单价']

/**
 * The ids run from '11' for 条码 to '20' for 备注, so inserting a name shifts the ids after it.
 */
export const allFields = ['条码', '编码', '规格', '库存', '仓库', '数量', '单位', '单价', '成本价', '备注'].map(
  (name, index): SampleField => ({
    id: String(11 + index),
    name,
    newName: '',
    isShow: true,
    isdisabled: fixed.includes(name),
  }),
)

export const storedFields = () => storage.get<SampleField[]>(key)

export const asColumn = ({ id, name, newName, isShow }: SampleField): Column => ({
  ...{ props: id, morenName: name, morenState: true },
  ...{ zidingyiName: newName, zidingyiState: isShow },
})

export function storeColumns(columns: Column[]): void {
  // A column has no place for `isdisabled`, so it is worked out again from the default name.
  const fields = columns.map(({ props, morenName, zidingyiName, zidingyiState }) => ({
    ...{ id: props, name: morenName, newName: zidingyiName, isShow: zidingyiState },
    isdisabled: fixed.includes(morenName),
  }))
  storage.set(key, fields)
}
