import { columns, extensions } from '@/features/report/columns'

/** The columns for the heads of bills that several pages share. */

const { order, company } = extensions

export const saleFacts = `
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
  整单折让(%) orderRebate`

/** The head of a delivery or sales return. `owed` are the columns for the debt and its status. */
export const salesHead = (...owed: string[]) =>
  columns(
    `
    单据状态 orderStatus_dictText
    ${saleFacts}
    ${owed.join('\n')}
    备注 remark
    制单人 createName
    制单日期 createOrderDate
    附记 postscript`,
    order(),
    company(),
  )

/** The columns of a purchase bill. On receipts fewer are marked as sortable, a mark that only other programs read. */
export const purchaseFacts = (sortable: '' | 'sortable') => `
  单据日期 createTime sortable
  付款日期 payDate sortable
  单据类型 buyType_dictText
  单据编号 orderNumber sortable
  供应商 hmxCompanyId_dictText sortable
  经手人 sysUserId_dictText sortable
  补单 isReplacementOrder_dictText sortable
  仓库 hmxStorehouseId_dictText sortable
  付款账号 bankName
  付款金额 payPrice price sortable
  合计金额 allPrice price sortable
  优惠折让金额 rebatePrice price ${sortable}
  整单折让(%) discountRate
  应付金额 receivablePrice price sortable
  余款 owePrice price ${sortable}
  结算状态 closingStatus_dictText ${sortable}`

export const purchaseHead = (sortable: '' | 'sortable') =>
  columns(
    `
    单据状态 buyOrderStatus_dictText
    ${purchaseFacts(sortable)}
    备注 remark
    制单人 createName sortable
    制单日期 createTime sortable
    附记 postscript`,
    order(),
    company(),
  )

export const otherHead = () =>
  columns(
    `
    单据状态 billStatus_dictText sortable 100px
    单据编号 billNumber 170px
    单据类型 billType_dictText sortable 100px
    单据日期 billDate sortable 170px
    往来单位名称 companyId_dictText sortable 170px
    单据金额 billAccount price sortable 100px
    经手人 sysUserId_dictText sortable 100px
    审核人 verifyId_dictText sortable 100px
    制单人 createUserId_dictText sortable 100px
    制单日期 createOrderDate sortable 170px
    补单 isReplacementOrder_dictText 100px
    备注 remark 170px
    摘要 summary 170px
    附记 postscript 170px`,
    order(),
    company(),
  )

/** The columns for a line of a receivable or payable adjustment. */
export const debtChange = () =>
  columns(`
    单据编号 billNumber sortable 170px
    调整项目 billTypeText sortable 120px
    往来单位 companyName sortable 120px
    经手人 sysUserName sortable 120px
    费用名称 feeTypeName sortable 170px
    金额 feeMoney price sortable 120px
    摘要 remark sortable 170px
    调整原因 changeRemark sortable 170px
    调整人 createName sortable 120px
    调整时间 createTime sortable 170px
    单据状态 billStatusText sortable 120px`)

export const fundChange = () =>
  columns(`
    单据编号 billNumber sortable 150px
    调整项目 billType_dictText sortable 120px
    资金账户 accountId_dictText sortable 170px
    经手人 sysUserId_dictText sortable 120px
    费用名称 changeTypeName sortable 170px
    金额 changeMoney price sortable 120px
    摘要 infoRemark sortable 170px
    调整原因 mainRemark sortable 170px
    调整人 createName sortable 120px
    调整时间 commitTime sortable 170px
    单据状态 billStatus_dictText sortable 120px`)

/** The head of a picking, material return or receipt of finished goods. `fields` are the names that differ. */
export const productionHead = (fields: Record<'date' | 'status' | 'kind' | 'storehouse' | 'handler', string>) =>
  columns(
    `
    审核日期 verifyDate
    单据日期 ${fields.date}
    单据状态 ${fields.status}
    单据类型 ${fields.kind}
    单据编号 orderNumber
    仓库 ${fields.storehouse}
    经手人 ${fields.handler}
    备注 remark`,
    order(),
  )
