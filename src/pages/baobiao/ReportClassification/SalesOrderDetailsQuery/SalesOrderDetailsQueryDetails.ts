import { billKinds } from '@rules/bill/kinds'
import { allExtensions, columns } from '@/features/report/columns'
import { billButton, closeButton, detailPage } from '@/features/report/detail'

export default detailPage({
  table: '销售订单明细查询',
  heading: '详情',
  read: ({ item }) => ({ ...item, performState: item.performState_dictText, orderType: item.orderType_dictText }),
  columns: columns(
    `
    单据日期 createOrderDate custom
    执行状态 performState custom
    单据类型 orderType_dictText custom
    单据编号 orderNumber custom
    客户 hmxCompanyId_dictText
    经手人 sysUserId_dictText
    仓库 hmxStorehouseId_dictText
    补单 isReplacementOrder_dictText
    商品编码 goodsNumber
    商品名称 goodsName
    规格 norms
    商品条码 goodsCode
    单位 unit custom
    数量 number number custom
    单价 goodsPrice unitPrice custom
    折扣率 discountRate
    折扣单价 discountUnitPrice unitPrice
    税率 taxRate
    税后单价 taxUnitPrice unitPrice
    税额 taxPrice price
    金额小计 allPrice price custom
    赠品 isGift_dictText
    备注 remark
    单据状态 orderStatus_dictText
    制单人 createName
    制单日期 createOrderDate
    审核日期 verifyDate
    商品类别 hmxGoodsTypeId_dictText
    联系人 companyUserName
    联系电话 companyLandline
    手机 companyPhone
    单据附记 postscript
    外部商品名称 outerGoodsName
    外部商品编码 outerGoodsNumber
    外部商品规格 outerGoodsSpecs
    外部单位 outerGoodsUnit`,
    allExtensions(),
  ),
  buttons({ id, saleOrderInfoId, notDeliverAmount, performState_dictText, orderStatus_dictText }, page) {
    const deliver = () =>
      page.open(billKinds[6].page, {
        billId: id,
        notDeliverAmount,
        billSaleOrderInfoId: saleOrderInfoId,
        billName: '销售订单',
        billPage: 'SalesOrderDetailsQueryDetails',
        triggerFrom: 'SalesOrders',
      })
    return performState_dictText === '未完成' && orderStatus_dictText === '已审核'
      ? [
          { ...billButton(5, id), tone: 'quiet' },
          { text: '生成销售单', run: deliver },
        ]
      : [billButton(5, id), closeButton(page, '取消')]
  },
})
