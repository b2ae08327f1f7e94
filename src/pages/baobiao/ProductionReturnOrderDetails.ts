import { materialBill } from '@/features/documents/readHeads'
import { productionHead } from '@/features/documents/headColumns'
import { detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

const readBill = materialBill(billTypes.materialReturn, 'returnMaterialType')

export default detailPage({
  table: '生产退料明细详情',
  heading: '详情',
  async read(params) {
    const bill = await readBill(params)
    // The column for the date of the bill has the name under which the server sends the time of its entry.
    return bill && { ...bill, createOrderDate: bill.inStorehouseDate }
  },
  columns: productionHead({
    date: 'createOrderDate',
    status: 'orderStatus_dictText',
    kind: 'returnMaterialType',
    storehouse: 'hmxStorehouseId_dictText',
    handler: 'sysUserId_dictText',
  }),
})
