/*
 * Shows one purchase line. The shared line columns are completed with the purchase head, the field
 * of its state and the supplier category.
 */
import { detailPage } from '@/features/report/detail'
import { lineColumns } from '@/features/report/families/lineQueries'

export default detailPage({
  table: '采购明细查询',
  heading: '详情',
  columns: lineColumns({
    head: `
      单据日期 putTime custom
      单据类型 buyType_dictText custom
      单据编号 orderNumber custom
      供应商 hmxCompanyId_dictText custom
      经手人 sysUserId_dictText custom
      仓库 hmxStorehouseId_dictText custom`,
    status: 'buyOrderStatus_dictText',
    partner: '供应商类别 hmxCompanyTypeId_dictText',
  }),
})
