/*
 * Lists the standard fields of the goods editor. The category is picked on a page of its own,
 * whose answer is translated into fields of the goods.
 */
import type { Field, Picker } from '@/features/record/recordKind'
import { natures } from '@rules/goods/choices'

const category: Picker = {
  page: '/pages/goods_info/goods_type',
  params: { from: 'goodsadd' },
  answer: 'selectGoodsTypeByAdd',
  // Sets the id together with its display text, so that the two stay in step.
  take: ({ goodsTypeId, goodsTypeName }: { goodsTypeId: string; goodsTypeName: string }) => ({
    hmxGoodsTypeId: goodsTypeId,
    hmxGoodsTypeId_dictText: goodsTypeName,
  }),
}

/** The standard fields in the card 基本信息 of the goods editor. */
export const basicFields: Field[] = [
  { key: 'goodsName', label: '商品名称', required: true },
  { key: 'goodsNumber', label: '商品编码', maxLength: 40 },
  { key: 'pinyinCode', label: '拼音码' },
  { key: 'productionAddress', label: '产地' },
  { key: 'goodsNatureId', label: '商品性质', options: natures },
  { key: 'hmxGoodsTypeId', label: '商品类别', picker: category },
]
