import { sysConfig } from '@/common/utils/session'
import { nameWithCodes, type NamedGoods } from '@rules/goods/record'

/** The name of a goods in a list that does not show its codes. */
export const nameInList = (goods: NamedGoods): string =>
  sysConfig().allow_goods_name_repeat ? nameWithCodes(goods) : goods.goodsName

const nameFields = ['goodsName', 'goodsId_dictText']

/** The row of a report with the name of its goods as `nameInList` shows it. */
export function withNameInList(row: Record<string, unknown>): Record<string, unknown> {
  const names = nameFields.flatMap((field) =>
    row[field] ? [[field, nameInList({ ...row, goodsName: String(row[field]) })]] : [],
  )
  return { ...row, ...Object.fromEntries(names) }
}
