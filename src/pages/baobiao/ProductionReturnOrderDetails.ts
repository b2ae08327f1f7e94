import { materialBill } from '@/features/documents/readHeads'
import { productionHead } from '@/features/documents/headColumns'
import { detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

export default detailPage({
  table: '生产退料明细详情',
  heading: '详情',
  read: materialBill(billTypes.materialReturn, 'returnMaterialType'),
  columns: productionHead({
    date: 'createOrderDate',
    status: 'orderStatus_dictText',
    kind: 'returnMaterialType',
    storehouse: 'hmxStorehouseId_dictText',
    handler: 'sysUserId_dictText',
  }),
})
