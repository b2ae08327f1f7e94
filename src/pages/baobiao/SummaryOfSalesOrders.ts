import { billStatuses, handler, hide, kinds, partner, salesKinds, typed, warehouse } from '@/features/report/filters'
import { reportList } from '@/features/report/reportList'

export default reportList({
  title: '销售单汇总表',
  request: { method: 'POST', path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/saleStorehouseCountList' },
  search: { placeholder: '请输入单据编号\\往来单位名称\\关键字\\拼音码', keys: ['fuzzyQueryParam'] },
  dates: { keys: ['beginTime', 'endTime'] },
  filters: [
    partner('hmxCompanyId', { label: '客户' }),
    warehouse('hmxOutStorehouseId'),
    handler('sysUserId'),
    typed('orderNumber', '单据编号'),
    billStatuses('orderStatusStr', { bar: true }),
    kinds('orderTypeStr', salesKinds),
    hide('isShowHcdj', '隐藏红冲单据'),
    hide('isShowZfdj', '隐藏作废单据'),
  ],
  card: {
    title: ['hmxCompanyId_dictText'],
    figures: [
      { label: '合计金额', field: 'allPrice', format: 'price' },
      { label: '应收金额', field: 'receivablePrice', format: 'price' },
      { label: '成本金额', field: 'costPrice', format: 'price' },
      { label: '销售毛利', field: 'salesMargin', format: 'price' },
    ],
  },
  row: { page: '/pages/baobiao/ListDetails' },
})
