import { materialBill } from '@/features/documents/fetched'
import { productionHead } from '@/features/documents/heads'
import { detailPage } from '@/features/report/detail'

export default detailPage({
  table: '生产领料明细详情',
  heading: '详情',
  read: materialBill(38, 'claimMaterialType'),
  columns: productionHead({
    date: 'outTime',
    status: 'orderStatus_dictText',
    kind: 'claimMaterialType',
    storehouse: 'hmxOutStorehouseId_dictText',
    handler: 'sysUserId_dictText',
  }),
})
