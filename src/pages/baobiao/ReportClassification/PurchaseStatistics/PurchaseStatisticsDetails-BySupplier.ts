/*
 * Defines the detail page of the purchase statistics grouped by supplier. Its rows are identified
 * by company number and name instead of goods fields, so it takes the company extension columns
 * and ends with the contact's name and phone.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '采购统计(按供应商)',
  heading: '详情',
  columns: columns(
    `
    往来单位编号 companyNumber custom
    往来单位名称 companyName
    采购数量 allNumber number custom
    进货均价 purchaseAveragePrice unitPrice custom
    进货金额 allPrice price custom
    优惠金额 discountAmount custom
    折后均价 discountAveragePrice unitPrice custom
    折后金额 discountPrice price custom
    含税均价 taxAveragePrice unitPrice custom
    含税金额 taxPrice price custom
    税额 taxAmount price
    赠品数量 giftNumber number
    赠品金额 giftPrice price
    联系人 realname
    联系电话 phone`,
    extensions.company(),
  ),
})
