/*
 * Defines the detail page of the sales line query, giving lineColumns just the leading bill
 * columns and leaving the rest of the set to that helper.
 */
import { detailPage } from '@/features/report/detail'
import { lineColumns } from '@/features/report/families/lineQueries'

export default detailPage({
  table: '销售明细查询',
  heading: '详情',
  columns: lineColumns({
    head: `
      单据日期 orderTime custom
      单据类型 orderType_dictText custom
      单据编号 orderNumber custom
      客户 hmxCompanyId_dictText custom
      经手人 sysUserId_dictText custom
      仓库 hmxStorehouseId_dictText custom`,
  }),
})
