/*
 * Builds the finished goods receipt statistics list, grouped by goods on the card.
 */
import { reportFolder } from '@/features/report/definition'
import { figures } from '@/features/report/figures'
import {
  department,
  goods,
  goodsCategory,
  handler,
  period,
  remembered,
  warehouse,
} from '@/features/report/commonFilters'
import { reportList } from '@/features/report/reportList'

const dates = period('beginDate', 'endDate')
/**
 * These filters appear in the panel alone, each wrapped by remembered.
 */
const inPanel = [
  warehouse('storehouseIds'),
  goods('goodsId'),
  handler('sysUserId'),
  department('sysOrgCode', '入库部门'),
]

export default reportList({
  title: '成品入库单统计',
  request: { method: 'GET', path: '/hmxProductReceive/hmxProductReceive/productReceiveCount' },
  search: { placeholder: '请输入单据编号\\商品名称\\关键字\\拼音码', keys: ['keyword'] },
  bar: [dates, goodsCategory('goodsTypeId')],
  panel: [dates, ...inPanel.map(remembered)],
  // When a warehouse is chosen, its label from the filter becomes the warehouse name of each row,
  // which the detail page then shows. Without a choice the rows pass unchanged. The name
  // storehouseIds must equal the filter's key above.
  prepare: (rows, { storehouseIds: store }) =>
    store?.value ? rows.map((row) => ({ ...row, hmxStorehouseId_dictText: store.text })) : rows,
  card: {
    title: ['goodsId_dictText'],
    figures: figures(`
      入库数量 number number lead
      入库金额 price price`),
  },
  row: { page: `${reportFolder}/finishedProductStatistics/detail` },
})
