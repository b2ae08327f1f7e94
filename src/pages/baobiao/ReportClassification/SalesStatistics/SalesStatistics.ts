import type { ReportView } from '@/features/report/definition'
import {
  goods,
  goodsCategory,
  handler,
  kinds,
  partner,
  partnerCategory,
  salesKinds,
  tick,
  warehouse,
  type Filter,
} from '@/features/report/filters'
import { reportViews } from '@/features/report/reportList'
import { sysConfig } from '@/common/utils/session'

const customer = (more = {}) => partner('companyId', { label: '客户', ...more })
const range = kinds('countRange', salesKinds)
const zeros = tick('showZero', '显示数量为0的记录', () => sysConfig().show_zero_record)
const categories = (of: string) => tick('showCompanyType', `显示${of}类别的统计结果`)

interface Way {
  id: number
  by: string
  countType: number
  page: string
  filters: Filter[]
}

const view = ({ id, by, countType, page, filters }: Way): ReportView => ({
  id,
  title: `销售统计（按${by}）`,
  menu: `销售统计(按${by})`,
  request: {
    method: 'GET',
    path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/saleStorehouseCount',
    fixed: { countType },
  },
  search: {
    placeholder: '请输入往来单位名称\\商品名称\\关键字\\拼音码',
    keys: ['orderNumberParam', 'companyName'],
  },
  dates: { keys: ['beginTime', 'endTime'] },
  filters: [...filters, warehouse('storehouseId'), range],
  card: {
    title: ['companyName', 'goodsName', 'personName'],
    figures: [
      { label: '销售数量', field: 'saleNum', format: 'number' },
      { label: '销售金额', field: 'salePrice', format: 'price' },
      { label: '含税金额', field: 'taxPrice', format: 'price' },
      { label: '销售毛利', field: 'grossProfit', format: 'price' },
    ],
  },
  row: {
    page: `/pages/baobiao/ReportClassification/SalesStatistics/SalesStatisticsDetails-${page}`,
    params: { Index: countType - 1 },
  },
})

export default reportViews([
  view({
    id: 13,
    by: '客户',
    countType: 1,
    page: 'ByCustomer',
    filters: [
      partnerCategory('companyTypeIds', { bar: true }),
      customer(),
      goods('goodsId'),
      goodsCategory('goodsTypeId'),
      handler('userId'),
      categories('往来单位'),
      zeros,
    ],
  }),
  view({
    id: 11,
    by: '商品',
    countType: 2,
    page: 'ByCommodity',
    filters: [goodsCategory('goodsTypeId', { bar: true }), customer(), handler('userId'), categories('商品'), zeros],
  }),
  view({
    id: 15,
    by: '经手人',
    countType: 3,
    page: 'BySalesman',
    filters: [customer({ bar: true }), goods('goodsId'), zeros],
  }),
])
