/*
 * Builds the production material issue statistics from the shared material definition.
 */
import { figures } from '@/features/report/figures'
import { materialStatistics } from '@/features/report/families/materials'

export default materialStatistics(
  '生产领料单统计',
  '/hmxClaimMaterialOrderInfo/hmxClaimMaterialOrderInfo/statistics',
  'productionPickingStatistics',
  figures('出库金额 allPrice price', {
    label: '出库数量',
    field: 'number',
    lead: true,
    // A missing or null number is shown as 0 instead of an empty figure.
    text: ({ number }) => String(number || 0),
  }),
)
