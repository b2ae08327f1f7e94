/*
 * Defines the detail page of a stock movement line, with a button that opens the bill behind it.
 */
import { billKinds } from '@rules/bill/kinds'
import { openBill } from '@/features/bill/open'
import { allExtensions, columns } from '@/features/report/columns'
import { closeButton, detailPage } from '@/features/report/detail'
import { stockMovingTypes } from '@/features/report/families/stockCard'

export default detailPage({
  table: '出入库明细查询',
  heading: '详情',
  columns: columns(
    `
    序号 xh fixed 70px
    单据日期 orderTime sortable 170px
    单据类型 orderType_dictText 100px
    单据编号 orderNumber sortable 170px
    仓库 storehouseId_dictText sortable 100px
    商品编码 goodsNumber sortable 100px
    商品名称 goodsId_dictText 100px
    规格 norms 100px
    单位 unit 100px
    数量 number number sortable 100px
    税后单价 taxPrice unitPrice sortable 100px
    金额小计 amount price sortable 100px
    基本单位 baseUnit_dictText 100px
    折算数量 conversionNumber number sortable 100px
    备注 remark 170px
    单据状态 orderStatus_dictText 100px
    制单人 createName 100px
    制单日期 createOrderDate sortable 170px
    单位名称 companyName 100px
    经手人 sysUserId_dictText 100px
    单价 price unitPrice sortable 100px
    税额 taxAmount price 100px`,
    allExtensions(),
  ),
  buttons({ orderType_dictText, orderId }, page) {
    // The bill type is found by its display name: the row's text is compared with the name of each
    // stock moving type. The texts must therefore match exactly, and a renamed kind breaks the
    // link.
    const type = stockMovingTypes.find((candidate) => billKinds[candidate].name === orderType_dictText)
    // When no name matched, type is undefined and the button stays visible but does nothing when
    // pressed.
    return [closeButton(page), { text: '查看单据', run: () => type && openBill(type, orderId) }]
  },
})
