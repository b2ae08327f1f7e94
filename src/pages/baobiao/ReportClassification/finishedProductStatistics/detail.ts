/*
 * Defines the detail page of the finished goods receipt statistics, with one quantity and one
 * amount for a warehouse and goods.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '成品入库单统计',
  heading: '详情',
  columns: columns(
    `
    仓库 hmxStorehouseId_dictText
    商品编码 goodsNumber sortable
    商品名称 goodsId_dictText
    规格 specs
    商品条码 barCode
    单位 unit sortable
    入库数量 number number custom
    入库金额 price price`,
    extensions.goods(),
  ),
})
