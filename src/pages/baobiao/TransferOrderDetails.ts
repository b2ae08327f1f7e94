/*
 * Shows a stock transfer as a fixed record. The page and the read path both come from the transfer
 * entry of `billKinds`, and the shared goods rows sit between the warehouses and the totals.
 */
import { billKinds } from '@rules/bill/kinds'
import { goodsRows, stockRecord } from '@/features/documents/fixedRecords'
import { billTypes } from '@rules/bill/numbers'

const { page, path } = billKinds[billTypes.transfer]

export default stockRecord(
  page,
  `
  调拨类型 commitType_dictText
  调入仓库 hmxRStorehouseId_dictText
  调出仓库 hmxCStorehouseId_dictText
  ${goodsRows}
  调拨金额 sumPrice price
  调拨数量 sumNumber number
  调拨均价 sumCostPrice unitPrice
  调拨差价 sumAllotAllprice price`,
  { read: `${path}/getById`, section: '基本信息' },
)
