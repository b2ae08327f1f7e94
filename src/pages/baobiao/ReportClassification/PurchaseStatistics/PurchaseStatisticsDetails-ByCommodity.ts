/*
 * Defines the detail page of the purchase statistics grouped by goods. Each template line gives a
 * heading, then the row field it reads, then optional format words; the goods extension columns go
 * to columns as a separate argument.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '采购统计(按商品)',
  heading: '详情',
  columns: columns(
    `
    商品编码 goodsNumber custom
    商品条形码 barCode
    商品名称 goodsName
    规格 specs custom
    单位 defaultUnit custom
    采购数量 allNumber number custom
    进货均价 purchaseAveragePrice unitPrice custom
    进货金额 allPrice price custom
    折后均价 discountAveragePrice unitPrice custom
    折后金额 discountPrice price custom
    含税均价 taxAveragePrice unitPrice
    含税金额 taxPrice price custom
    税额 taxAmount price
    赠品数量 giftNumber number
    赠品金额 giftPrice price`,
    extensions.goods(),
  ),
})
