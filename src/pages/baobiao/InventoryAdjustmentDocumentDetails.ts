/*
 * Builds the record page for stock adjustments, listing quantity and cost price after the change
 * beside the earlier stock.
 */
import { stockRecord } from '@/features/documents/fixedRecords'

export default stockRecord(
  '/pages/kuCunTiaoZhengDan/kuCunTiaoZhengDan',
  `
  单据状态 billStatus_dictText
  单据编号 billNumber off
  单据日期 billDate
  调整仓库 storehouseId_dictText
  经手人 sysUserId_dictText
  调整后库存 number
  调整后成本价 costPrice
  原库存数 stockNumber
  调整后差额 sumPrice
  调整原因 remark`,
)
