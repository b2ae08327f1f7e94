import { selectColumn } from '@/common/utils/setColumn'
import { savingRefusals, type Guarded } from '@/features/record/rights'
import { extensionsOf, type ExtensionColumn } from './extension'

/** The server path, the editor page and the rights for goods records. */

export const goodsPath = '/hmxGoods/hmxGoods'
export const goodsEditor = '/pages/goods_info/goods_add'

export const goodsRights: Guarded = { menu: '商品信息' }
export const goodsWriting: Guarded = { ...goodsRights, refusals: savingRefusals }

/** Reads the extension fields of goods. Returns undefined if none are stored. */
export async function readExtensions(): Promise<ExtensionColumn[] | undefined> {
  const stored = await selectColumn('商品信息')
  return stored.code === 200 ? extensionsOf(stored.columnData) : undefined
}
