import { columns } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'

const receipt = `
  单据状态 buyOrderStatus_dictText
  发票状态 invoiceStatus
  单据日期 createTime
  付款日期 payDate
  单据类型 buyType_dictText
  单据编号 orderNumber
  供应商 hmxCompanyId_dictText
  经手人 sysUserId_dictText
  补单 isReplacementOrder_dictText
  仓库 hmxStorehouseId_dictText
  付款账号 bankName
  付款金额 payPrice price
  合计金额 allPrice price
  优惠折让金额 rebatePrice price
  整单折让(%) discountRate
  应付金额 receivablePrice price
  余款 owePrice price
  结算状态 closingStatus_dictText
  发票类型 invoiceType_dictText
  办理人 createName
  备注 remark
  附记 postscript`

const delivery = `
  单据状态 orderStatus_dictText
  发票状态 invoiceStatus
  单据日期 outTime
  单据类型 orderType_dictText
  单据编号 orderNumber
  客户名称 hmxCompanyId_dictText
  经手人 sysUserId_dictText
  补单 isReplacementOrder_dictText
  仓库 hmxOutStorehouseId_dictText
  收款账号 bankName
  收款金额 collectionPrice price
  合计金额 allPrice price
  优惠折让金额 orderDiscountPrice price
  整单折让(%) orderRebate
  应收金额 receivablePrice price
  收款状态 collectionState_dictText
  发票类型 invoiceType_dictText
  办理人 createName
  备注 remark
  附记 postscript`

/** Here `invoiceWay` tells a receipt from a delivery. */
export default detailPage(({ invoiceWay }) => ({ columns: columns([receipt, delivery][Number(invoiceWay)] ?? '') }))
