/*
 * Shows one material picking bill under the head columns shared by production bills.
 */
import { materialBill } from '@/features/documents/readHeads'
import { productionHead } from '@/features/documents/headColumns'
import { detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

/**
 * `claimMaterialType` is named twice, for the reader and for the kind column, and both have to
 * stay the same field.
 */
export default detailPage({
  table: '生产领料明细详情',
  heading: '详情',
  read: materialBill(billTypes.picking, 'claimMaterialType'),
  columns: productionHead({
    date: 'outTime',
    status: 'orderStatus_dictText',
    kind: 'claimMaterialType',
    storehouse: 'hmxOutStorehouseId_dictText',
    handler: 'sysUserId_dictText',
  }),
})
