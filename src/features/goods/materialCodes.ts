/*
 * Ties a partner's own name and number for a goods to the goods record. A record is read by its
 * id, a picked goods or unit is turned into record fields, and the result is checked for rights
 * and required names before saving. The check returns only the first fault it meets, and nothing
 * here writes to the server.
 */
import { getAction } from '@/common/http/interface'
import { showText } from '@/common/utils/toast'
import { handlePermissions } from '@/common/utils/permissions'
import type { Goods, GoodsUnit } from '@rules/goods/types'

/** The name and number that a partner uses for one of the goods (客户物料编码). */
export interface MaterialCode {
  id?: string
  companyId?: string
  companyName?: string
  companyNumber?: string
  outerGoodsName?: string
  outerGoodsNumber?: string
  outerGoodsSpecs?: string
  outerGoodsUnit?: string
  goodsId?: string
  goodsName?: string
  goodsNumber?: string
  goodsUnit?: string
  goodsUnitId?: string
  goodsSpecs?: string
  goodsManyNorms?: GoodsUnit[] | null
}

export const materialCodePath = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode'
export const materialCodeRights = () => handlePermissions('客户物料编码')

export const outerFields = [
  { key: 'outerGoodsName', label: '外部商品名称' },
  { key: 'outerGoodsNumber', label: '外部商品编码' },
  { key: 'outerGoodsSpecs', label: '外部商品规格' },
  { key: 'outerGoodsUnit', label: '外部单位' },
] as const

/** Reads a record. If the server refuses, shows its message and returns undefined. */
export async function readMaterialCode(id: string): Promise<MaterialCode | undefined> {
  const { success, message, result } = await getAction<MaterialCode>(`${materialCodePath}/queryById`, { id })
  if (success) return result
  showText(message)
}

/**
 * Without a row, or where a value is missing, the fields become empty strings.
 */
export const unitFields = (row?: GoodsUnit) => ({
  goodsUnit: row?.unit ?? '',
  goodsUnitId: row?.id ?? '',
  goodsSpecs: row?.specs ?? '',
})

/**
 * The first unit in the list is taken, not the goods' default unit. A missing or empty list gives
 * empty unit fields.
 */
export const goodsFields = ({ id, goodsName, goodsNumber, goodsManyNorms }: Goods) => ({
  goodsId: id,
  goodsName,
  goodsNumber,
  goodsManyNorms,
  ...unitFields(goodsManyNorms?.[0]),
})

/** Returns a message if the record cannot be saved. */
export function materialCodeFault({ id, companyName, outerGoodsName, goodsName }: MaterialCode): string | undefined {
  const may = materialCodeRights()
  // A record with an id is an edit, one without is new, and each needs its own right.
  if (!(id ? may.XiuGai : may.XinZeng)) return id ? '没有编辑权限！' : '没有新增权限！'
  if (!companyName) return '往来单位名称不能为空'
  // A name of spaces only counts as empty here.
  if (!outerGoodsName?.trim()) return '外部商品名称不能为空'
  if (!goodsName) return '商品名称不能为空'
}
