import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '销售统计(按商品)',
  heading: '详情',
  columns: columns(
    `
    商品编码 goodsNumber custom
    商品条形码 barCode
    商品名称 goodsName
    规格 specs custom
    单位 defaultUnit custom
    销售数量 saleNum number custom
    销售均价 saleAveragePrice unitPrice custom
    销售金额 salePrice unitPrice custom
    折后均价 discountAveragePrice unitPrice custom
    折后金额 discountPrice price custom
    含税均价 taxAveragePrice unitPrice
    含税金额 taxPrice price custom
    税额 taxAmount price
    成本均价 costAveragePrice unitPrice
    成本金额 costPrice price
    赠品数量 giftNumber number
    赠品金额 giftPrice price
    毛利 grossProfit price
    毛利率(%) grossProfitRate`,
    extensions.goods(),
  ),
})
