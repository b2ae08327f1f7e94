import type { CategoryKind } from './categoryKind'

/**
 * The event that tells a list of goods which category was chosen. Lists that are open at the same time differ in `tip`.
 */
export const categoryEvent = (tip?: string) => (tip ? `selectGoodsType-${tip}` : 'selectGoodsType')

/** The categories of goods. */
export const goodsCategories = (tip?: string): CategoryKind => ({
  title: '商品类别',
  menu: '商品信息',
  search: '请输入类别名称\\编码\\拼音码',
  path: '/hmxGoodsType/hmxGoodsType',
  list: 'typeList',
  edit: 'PUT',
  remove: 'DELETE',
  fields: { parent: 'pid', name: 'goodsTypeName', code: 'typeCode', pinyin: 'pinYinCode', sort: 'indexCode' },
  labels: { removeQuestion: '确定要删除此商品类别吗？' },
  tapAnswers: true,
  all: { id: '', name: '商品类别' },
  answer(from = '', goodsTypeId, goodsTypeName) {
    const events: Record<string, string> = {
      goodslist: categoryEvent(tip),
      goodslistByMove: categoryEvent(tip),
      goodsadd: 'selectGoodsTypeByAdd',
    }
    return { event: events[from] ?? from, payload: { from, goodsTypeId, goodsTypeName } }
  },
})
