/*
 * Lists opening, inbound, outbound and closing quantities by goods or by category. The same filter
 * objects serve the bar and the panel, and the choice of grouping is passed on to the details
 * page.
 */
import { calendar } from '@/features/report/dates'
import { goodsSearch, reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import { byCategory, goodsCategory, period, withSentValue, warehouse, withAll } from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

const dates = period('startDate', 'finishDate', { ...calendar, wholeYear: false, withTime: true })
/**
 * `direct` is set on a copy of the category filter, so the object that `goodsCategory` returns is
 * left unchanged.
 */
const [category, store] = [{ ...goodsCategory('goodsTypeId'), direct: true }, withAll(warehouse('storehouseId'))]
/**
 * The switch is sent as '1' or '0' and not as a boolean. The row's `params` compare with that same
 * '1', so the two must change together.
 */
const byCategories = {
  ...withSentValue(byCategory('groupByGoodsTypeFlag', '商品'), (on) => (on ? '1' : '0')),
  direct: false,
}

export default reportList({
  title: '商品进销存表',
  request: { method: 'GET', path: '/hmxStorehouseGoods/hmxStorehouseGoods/goodsOutSaleStore' },
  search: { placeholder: goodsSearch, keys: ['keywords'], on: 'pause' },
  bar: [dates, category, store],
  panel: [dates, store, category, byCategories],
  panelKeepsChoices: true,
  card: {
    title: ['goodsId_dictText', 'goodsName_dictText'],
    figures: figures(`
      期末数量 finalNumber lead
      此前数量 beforeNumber short
      入库数量 sumInNumber short
      出库数量 sumOutNumber short`),
  },
  row: {
    page: `${reportFolder}/CommodityPurchaseSalesAndInventoryStatement/CommodityPurchaseSalesAndInventoryStatement-Details`,
    // Grouped by category, the page gets `isGroupByGoodsType: 'true'`. Otherwise the key is left
    // out, because the details page would take any non-empty text as set.
    params: (_, { groupByGoodsTypeFlag }) => (groupByGoodsTypeFlag === '1' ? { isGroupByGoodsType: 'true' } : {}),
  },
})
