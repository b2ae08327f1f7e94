/*
 * Shows one movement of a serial number, with its goods, bill and states, and every extension
 * column.
 */
import { allExtensions, columns } from '@/features/report/columns'
import { billButton, closeButton, detailPage } from '@/features/report/detail'

export default detailPage({
  table: '商品序列号跟踪查询',
  heading: '详情',
  columns: columns(
    `
    序列号1 hmxSerialNumber1 sortable fixed
    序列号2 hmxSerialNumber2 shown sortable
    商品编码 goodsNumber
    商品名称 goodsName fixed
    规格 norms
    单位 unit
    条形码 goodsCode
    拼音码 pinYinCode
    单据日期 orderDate sortable
    单据类型 orderType_dictText
    单据编号 orderNumber
    仓库 hmxStorehouseId_dictText
    出入库类型 inOutType_dictText
    序列号状态 serialNumberStatus
    单据状态 orderStatus_dictText
    序列号备注 hmxSerialNumberRemark
    单据备注 orderRemark
    明细备注 orderInfoRemark
    往来单位 hmxCompanyId_dictText`,
    allExtensions(),
  ),
  // The row carries the numeric or coded `orderType` beside its text, so the button gets type and
  // id directly and needs no search by name.
  buttons: ({ orderType, orderId }, page) => [closeButton(page), billButton(orderType, orderId)],
})
