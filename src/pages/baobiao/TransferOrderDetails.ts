import { goodsRows, stockRecord } from '@/features/documents/fixedRecords'

export default stockRecord(
  12,
  `
  调拨类型 commitType_dictText
  调入仓库 hmxRStorehouseId_dictText
  调出仓库 hmxCStorehouseId_dictText
  ${goodsRows}
  调拨金额 sumPrice
  调拨数量 sumNumber
  调拨均价 sumCostPrice
  调拨差价 sumAllotAllprice`,
  'getById',
)
