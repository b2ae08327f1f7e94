/*
 * Builds the list of material lines issued to production, with filters for dates, warehouse,
 * material, handler and state.
 */
import { figures } from '@/features/report/figures'
import { billStatus, handler, warehouse, withAll } from '@/features/report/commonFilters'
import { material, materialDates, materialRow } from '@/features/report/families/materials'
import { reportList } from '@/features/report/reportList'
import { billStatus as statuses } from '@rules/bill/types'

const store = withAll(warehouse('storehouseId'))
/**
 * The imported constants are called statuses because the filter function already has the name
 * billStatus. Three states are offered.
 */
const status = billStatus('status', [statuses.audited, statuses.voided, statuses.reversed])

/**
 * The bar gets copies with keepsLabel set, so the same two filters in the panel stay without it.
 */
export default reportList({
  title: '生产领料出库明细查询',
  request: { method: 'GET', path: '/hmxClaimMaterialOrderInfo/hmxClaimMaterialOrderInfo/queryDetail' },
  search: { placeholder: '请输入单据编号\\关键字搜索', keys: ['keyWords'], on: 'pause' },
  bar: [materialDates, ...[store, status].map((filter) => ({ ...filter, keepsLabel: true }))],
  panel: [materialDates, store, material('物料名称'), { ...handler('sysUserId'), direct: true }, status],
  // Fills the two fields the card reads: a missing state text becomes 未知状态, and a missing goods
  // text falls back to goodsName.
  prepare: (rows) =>
    rows.map((row) => ({
      ...row,
      state: row.orderStatus_dictText || '未知状态',
      material: row.goodsId_dictText || row.goodsName,
    })),
  card: {
    title: ['hmxStorehouseId_dictText'],
    state: 'state',
    figures: figures(`
      数量 number number lead
      物料 material
      金额 allPrice price
      单据编号 orderNumber`),
  },
  row: materialRow('productionPickingDetails/productionPickingDetailsDetail'),
})
