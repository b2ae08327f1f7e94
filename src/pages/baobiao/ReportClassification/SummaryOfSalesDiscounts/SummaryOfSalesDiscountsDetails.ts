/*
 * Defines the two detail views of the sales discount summary. They stand in the same order as the
 * list's views, whose rows pass Index 0 for customer and 1 for handler.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailViews } from '@/features/report/detail'

/**
 * Shared by both views, so a change here shows in each.
 */
const rebates = `
  含税金额 allPrice price
  优惠金额 orderDiscountPrice price
  优惠后金额 priceDifference price
  优惠率(%) priceDifferencePercent`

export default detailViews([
  {
    table: '销售优惠汇总表(按客户)',
    heading: '详情',
    columns: columns(
      `
      客户编号 companyNumber
      客户名称 hmxCompanyId_dictText
      ${rebates}`,
      extensions.company(),
    ),
  },
  {
    table: '销售优惠汇总表(按经手人)',
    heading: '详情',
    columns: columns(`
      经手人编号 personNo
      经手人名称 sysUserId_dictText
      ${rebates}`),
  },
])
