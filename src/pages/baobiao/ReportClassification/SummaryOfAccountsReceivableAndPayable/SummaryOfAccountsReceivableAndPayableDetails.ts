/*
 * Defines the two detail views of the receivable and payable summary, by company and by
 * salesperson. The company view has the full amounts and contact data, the other just the
 * balances.
 */
import { columns, extensions } from '@/features/report/columns'
import { detailViews } from '@/features/report/detail'

/**
 * The number pairs rise by one per line and restart in each view, ending at 15/14 and 6/5, so a
 * line inserted in the middle shifts the pairs after it.
 */
export default detailViews([
  {
    table: '应收应付款汇总-按往来单位',
    heading: '详情',
    columns: columns(
      `
      序号 xh 1/0 fixed
      往来单位编号 companyNumber 2/1
      往来单位 companyId_dictText 3/2
      拼音码 companyPinyinCode 4/3
      累计应收款 totalReceivablePrice price 5/4 sum
      已结销应收款 totalSettlementPrice price 6/5 sum
      应收款余额 receivableBalance price 7/6 sum
      累计应付款 totalPayPrice price 8/7 sum
      已结销应付款 totalPaySettlementPrice price 9/8 sum
      应付款余额 payBalance price 10/9 sum
      核销后余额 afterSettlementPrice price 11/10 sum
      联系人 companyUserName 12/11
      联系电话 companyLandline 13/12
      手机 companyPhone 14/13
      联系地址 address 15/14`,
      extensions.company(),
    ),
  },
  {
    table: '应收应付款汇总-按业务员',
    heading: '详情',
    columns: columns(`
      序号 xh 1/0 fixed
      部门 deptId_dictText 2/1
      业务员 sysUserId_dictText 3/2
      应收款余额 receivableBalance price 4/3 sum
      应付款余额 payBalance price 5/4 sum
      核销后余额 afterSettlementPrice price 6/5 sum`),
  },
])
