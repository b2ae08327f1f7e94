import type { LocalColumn } from '@/features/columns/localColumn'

/** The columns of a line in the sample stock adjustment. */

export const adjustmentColumnsKey = 'kuCunTiaoZhengDanLiePeiZhi'

const names = ['条码', '编码', '规格', '库存', '仓库', '数量', '单位', '单价', '成本价', '备注']
const fixed = ['条码', '编码', '规格', '数量', '单价']

export const adjustmentColumns = names.map((name, index): LocalColumn => ({
  id: String(11 + index),
  name,
  newName: '',
  isShow: true,
  isdisabled: fixed.includes(name),
}))
