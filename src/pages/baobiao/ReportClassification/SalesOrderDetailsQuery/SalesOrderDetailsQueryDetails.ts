/*
 * Defines the detail page of a sales order line, with buttons to open the order and, where
 * possible, to deliver it.
 */
import { deliveryButton } from '@/features/execution/delivery'
import { billButton, closeButton, detailPage } from '@/features/report/detail'
import { lineColumns } from '@/features/report/families/lineQueries'
import { billTypes } from '@rules/bill/numbers'

export default detailPage({
  table: '销售订单明细查询',
  heading: '详情',
  // The head column reads performState, so the raw state is replaced by its display text here. The
  // spread comes first; otherwise the raw values would win.
  addFields: (item) => ({ ...item, performState: item.performState_dictText, orderType: item.orderType_dictText }),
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
  buttons(line, page) {
    const see = billButton(billTypes.salesOrder, line.id)
    // The order is identified by saleOrderInfoId here, because the row is an order line.
    const deliver = deliveryButton(line, page, {
      billPage: 'SalesOrderDetailsQueryDetails',
      billSaleOrderInfoId: line.saleOrderInfoId,
      status: line.orderStatus_dictText,
    })
    // Without a delivery button, a cancel button takes the second place.
    return deliver ? [{ ...see, tone: 'quiet' }, deliver] : [see, closeButton(page, '取消')]
  },
})
