/*
 * Builds the production return statistics from the shared material statistics, with an endpoint
 * and two figures, quantity and amount.
 */
import { figures } from '@/features/report/figures'
import { materialStatistics } from '@/features/report/families/materials'

export default materialStatistics(
  '生产退料统计',
  '/hmxReturnedMaterialOrder/hmxReturnedMaterialOrderInfo/statistics',
  'productionReturnStatistics',
  figures(`
    入库数量 number number lead
    入库金额 allPrice price`),
)
