import { sysConfig } from '@/common/utils/session'
import { nameWithCodes, type NamedGoods } from '@rules/goods/record'

/** The name of a goods in a list that does not show its codes. */
export const nameInList = (goods: NamedGoods): string =>
  sysConfig().allow_goods_name_repeat ? nameWithCodes(goods) : goods.goodsName
