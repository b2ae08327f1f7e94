import type { CategoryKind } from './categoryKind'

/** The categories of goods. Lists of goods that lie over each other are told apart by their `tip`. */
export const goodsCategories = (tip?: string): CategoryKind => ({
  title: '商品类别',
  search: '请输入类别名称\\编码\\拼音码',
  path: '/hmxGoodsType/hmxGoodsType',
  list: 'typeList',
  edit: 'PUT',
  remove: 'DELETE',
  fields: { parent: 'pid', name: 'goodsTypeName', code: 'typeCode', pinyin: 'pinYinCode', sort: 'indexCode' },
  labels: { question: '确定要删除此商品类别吗？' },
  tapAnswers: true,
  all: { id: '', name: '商品类别' },
  answer(from = '', goodsTypeId, goodsTypeName) {
    const toList = tip ? `selectGoodsType-${tip}` : 'selectGoodsType'
    const events: Record<string, string> = {
      goodslist: toList,
      goodslistByMove: toList,
      goodsadd: 'selectGoodsTypeByAdd',
    }
    return { event: events[from] ?? from, payload: { from, goodsTypeId, goodsTypeName } }
  },
})
