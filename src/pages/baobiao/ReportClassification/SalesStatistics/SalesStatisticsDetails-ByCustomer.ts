/*
 * Defines the detail page of the sales statistics by customer. It writes out its own figure lines
 * instead of using the shared sales figures, and adds the contact's name and phone and the company
 * extension columns.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '销售统计(按客户)',
  heading: '详情',
  columns: columns(
    `
    往来单位编号 companyNumber custom
    往来单位名称 companyName
    销售数量 saleNum number custom
    销售均价 saleAveragePrice unitPrice custom
    销售金额 salePrice unitPrice custom
    优惠金额 discountAmount custom
    折后均价 discountAveragePrice unitPrice custom
    折后金额 discountPrice price custom
    含税均价 taxAveragePrice unitPrice custom
    含税金额 taxPrice price custom
    税额 taxAmount price
    成本金额 costPrice price
    赠品数量 giftNumber number
    赠品金额 giftPrice price
    毛利 grossProfit price
    毛利率(%) grossProfitRate
    联系人 realname
    联系电话 phone`,
    extensions.company(),
  ),
})
