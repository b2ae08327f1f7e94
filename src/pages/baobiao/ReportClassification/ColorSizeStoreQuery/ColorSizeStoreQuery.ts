/*
 * Lists stock by colour and size, and opens the details for a row's goods and warehouse.
 */
import { colorSizeList } from '@/features/report/families/colorSize'
import { reportFolder } from '@/features/report/definition'
import { colorSizeGoods, withoutClearing, warehouse, withAll } from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

/**
 * `bar` and `row` must stay below the spread, since they replace whatever `colorSizeList` supplies
 * under those names.
 */
export default reportList({
  ...colorSizeList('store', { label: '仓库', field: 'storehouseId_dictText' }),
  bar: [withAll(warehouse('storehouseId'), '请选择'), withoutClearing(colorSizeGoods('goodsId'))],
  row: {
    page: `${reportFolder}/ColorSizeStoreQuery/ColorSizeStoreQueryDetails`,
    params: ({ goodsId, storehouseId }) => ({ goodsId, storehouseId, item: undefined, type: undefined }),
  },
})
