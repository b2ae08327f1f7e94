import { selectColumn } from '@/common/utils/setColumn'
import { savingRefusals, type Guarded } from '@/features/record/rights'
import { extensionsOf, type ExtensionColumn } from './extension'

/** Where goods are kept and written, and who may do so. */

export const goodsPath = '/hmxGoods/hmxGoods'
export const goodsEditor = '/pages/goods_info/goods_add'

export const goodsRights: Guarded = { menu: '商品信息' }
export const goodsWriting: Guarded = { ...goodsRights, refusals: savingRefusals }

/** The account book's own fields of a goods; nothing while it has named none. */
export async function readExtensions(): Promise<ExtensionColumn[] | undefined> {
  const stored = await selectColumn('商品信息')
  return stored.code === 200 ? extensionsOf(stored.columnData) : undefined
}
