import { billKinds } from '@rules/bill/kinds'
import { billButton, closeButton, detailPage } from '@/features/report/detail'
import { lineColumns } from '@/features/report/lineQueries'
import { billTypes } from '@rules/bill/numbers'

export default detailPage({
  table: '销售订单明细查询',
  heading: '详情',
  read: ({ item }) => ({ ...item, performState: item.performState_dictText, orderType: item.orderType_dictText }),
  columns: lineColumns({
    head: `
      单据日期 createOrderDate custom
      执行状态 performState custom
      单据类型 orderType_dictText custom
      单据编号 orderNumber custom
      客户 hmxCompanyId_dictText
      经手人 sysUserId_dictText
      仓库 hmxStorehouseId_dictText`,
    goodsName: 'goodsName',
    taxedPrice: '税后单价',
  }),
  buttons({ id, saleOrderInfoId, notDeliverAmount, performState_dictText, orderStatus_dictText }, page) {
    const deliver = () =>
      page.open(billKinds[billTypes.delivery].page, {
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
