/*
 * Shows one finished goods receipt, fetched by id, under the head columns shared by production
 * bills.
 */
import { fetchHead } from '@/features/documents/readHeads'
import { productionHead } from '@/features/documents/headColumns'
import { detailPage } from '@/features/report/detail'
import { billTypes } from '@rules/bill/numbers'

export default detailPage({
  table: '成品入库单查询详情',
  heading: '详情',
  // Only the id is taken from the page's parameters; the bill type is fixed here.
  read: ({ id }) => fetchHead(billTypes.finishedGoods, 'getBuyOrderById', 'productReceiveOrderPage', id),
  columns: productionHead({
    date: 'putTime',
    status: 'orderState_dictText',
    kind: 'orderType_dictText',
    storehouse: 'hmxStorehouseName',
    handler: 'sysUserName',
  }),
})
