/*
 * Shows one production plan. The plan is fetched by id and gets a readable text for its
 * replacement column before the columns are filled.
 */
import { fetchHead } from '@/features/documents/readHeads'
import { columns, extensions } from '@/features/report/columns'
import { detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

export default detailPage({
  table: '生产计划单查询详情',
  heading: '详情',
  async read({ id }) {
    const plan = await fetchHead(billTypes.plan, 'getOrderById', 'productionPlanOrderPage', id)
    // A missing plan is passed on as it is, so the page never gets a record holding only the added
    // text. `String` lets the number 1 and the text "1" count alike.
    return plan && { ...plan, isReplacement_dictText: String(plan.isSupplement) === '1' ? '否' : '是' }
  },
  columns: columns(
    `
    单据日期 orderTime sortable
    单据类型 orderType_dictText
    单据编号 orderNumber
    客户 hmxCompanyName
    业务员 sysUserName
    仓库 hmxStorehouseName
    合计金额 orderAllPrice price
    优惠金额 orderDiscountPrice price
    执行状态 performState_dictText
    单据状态 orderState_dictText
    完成日期 finishTime
    补单 isReplacement_dictText
    摘要 summary
    制单人 createUserName
    制单日期 createOrderDate
    备注 remark
    附记 postscript`,
    extensions.order(),
  ),
})
