import { billTypes } from '@rules/bill/numbers'
import { columns, extensions } from '../columns'
import type { ReportRow, ReportView } from '../definition'
import { detailPage } from '../detail'
import { figures } from '../figures'
import type { Filter, Query } from '../filter'
import * as filters from '../commonFilters'
import { reportViews } from '../reportList'

/**
 * Reports on other inbound and outbound bills: the list with five views, and the page for a row. `inbound` and
 * `outbound` have the names that differ between the two.
 */

export const inbound = {
  kind: billTypes.otherIn,
  isChuRu: 0,
  word: '入库',
  party: '供应商',
  path: '/hmxBuyOrder/hmxBuyOrder/buyCountByOtherOrder',
  page: '/pages/baobiao/intoStorageStatisticsDetails',
  searchKey: 'fuzzyQueryParam',
  number: 'allNumber',
  amount: 'allPrice',
  goods: filters.withName(filters.goods('goodsId'), 'goodsName'),
  overridesAfterSwitch: { goodsName: '请选择' } as Query,
  category: filters.goodsCategory('goodsTypeIdUp'),
  reason: filters.inboundType('hmxInType'),
  lines: { path: '/hmxBuyOrder/hmxBuyOrder/otherInStoreOrderDetail', reasonKey: 'inStoreType', number: 'inNumber' },
}

type Direction = typeof inbound

export const outbound: Direction = {
  kind: billTypes.otherOut,
  isChuRu: 1,
  word: '出库',
  party: '客户',
  path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/saleCountByOtherOrder',
  page: '/pages/baobiao/outStorageStatisticsDetails',
  searchKey: 'companyName',
  number: 'saleNum',
  amount: 'salePrice',
  goods: filters.goods('goodsId'),
  overridesAfterSwitch: {},
  category: filters.goodsCategory('goodsTypeId'),
  reason: filters.outboundType('hmxOutType'),
  lines: {
    path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/otherOutStoreOrderDetail',
    reasonKey: 'outStoreType',
    number: 'outNumber',
  },
}

/** What a view sums up by, such as by partner. */
interface Grouping {
  /** Its name in the title of the view. */
  by: string
  /** The fields of a row with its id and its name. */
  key: string
  name: string
  /** The filter that only this view has above the list. */
  barFilter: Filter
  /** Set if the rows can be categories: of what, the parameter for the id of a category, and the field that has it. */
  categories?: { of: string; key: string; field: string }
  /** The columns before the figures, on the page for a row. */
  firstColumns: string
  /** The extension fields after the figures. */
  extensionColumns?: keyof typeof extensions
}

const [dates, store] = [filters.period('beginTime', 'endTime'), filters.warehouse('storehouseId')]
const [handler, department] = [filters.handler('userId'), filters.department('deptId')]

const groupingsOf = ({ party, category }: Direction): Grouping[] => [
  {
    by: party,
    key: 'companyId',
    name: 'companyName',
    barFilter: filters.partnerCategory('companyTypeIds'),
    categories: { of: '往来单位', key: 'companyType', field: 'hmxCompanyTypeId' },
    firstColumns: `
      往来单位编号 companyNumber sortable
      往来单位名称 companyName sortable`,
    extensionColumns: 'company',
  },
  {
    by: '商品',
    key: 'goodsId',
    name: 'goodsName',
    barFilter: category,
    categories: { of: '商品', key: 'goodsType', field: 'hmxGoodsTypeId' },
    firstColumns: `
      商品编号 goodsNumber sortable
      商品名称 goodsName sortable
      规格 specs sortable
      单位 defaultUnit sortable`,
    extensionColumns: 'goods',
  },
  {
    by: '仓库',
    key: 'storehouseId',
    name: 'storehouseName',
    barFilter: store,
    firstColumns: `
      仓库编号 storehouseCode sortable
      仓库名称 storehouseName sortable`,
    extensionColumns: 'storehouse',
  },
  {
    by: '部门',
    key: 'deptId',
    name: 'deptId_dictText',
    barFilter: department,
    firstColumns: '部门 deptId_dictText sortable',
  },
  {
    by: '经手人',
    key: 'userId',
    name: 'personName',
    barFilter: handler,
    firstColumns: `
      人员编号 personNo sortable
      经手人 personName sortable
      部门 deptId_dictText sortable`,
  },
]

/** The parameters for the lines of a row: the filters of the report, and the row itself as a filter. */
function rowParams({ category, reason }: Direction, { key, name, categories }: Grouping, row: ReportRow, query: Query) {
  const rowFilter =
    categories && query.showCompanyType ? { [categories.key]: row[categories.field] } : { [key]: row[key] }
  const copied = ['beginTime', 'endTime', 'companyId', 'goodsId', 'storehouseId', 'deptId', 'userId', reason.key]
  const dataFrom = {
    ...Object.fromEntries(copied.map((parameter) => [parameter, query[parameter]])),
    companyType: query.companyTypeIds,
    goodsType: query[category.key],
    [name]: row[name],
    ...rowFilter,
  }
  return { ...rowFilter, detail: row, dataFrom, item: undefined, type: undefined }
}

function viewOf(direction: Direction, grouping: Grouping, index: number): ReportView {
  const { kind, word, path, searchKey, number, amount, goods, overridesAfterSwitch, category, reason, page } = direction
  const fixed = { countType: index + 1, countRange: kind, companyTypeIds: '', showCompanyType: false }
  return {
    title: `其他${word}单统计（按${grouping.by}）`,
    request: { method: 'GET', path, fixed },
    overridesAfterSwitch,
    search: { placeholder: '请输入往来单位名称\\商品名称\\关键字\\拼音码', keys: [searchKey], on: 'blurWithoutText' },
    bar: [dates, grouping.barFilter, { ...reason, pick: undefined }],
    panel: [
      ...[dates, goods, category, filters.partner('companyId'), store, handler, department, reason],
      ...(grouping.categories ? [filters.byCategory('showCompanyType', grouping.categories.of)] : []),
      filters.showZero(),
    ],
    card: {
      title: [grouping.name],
      figures: figures(`
        ${word}金额 ${amount} price lead
        ${word}数量 ${number} number`),
    },
    row: { page, params: (row, query) => rowParams(direction, grouping, row, query) },
  }
}

/** The page with the list. */
export const otherStatistics = (direction: Direction) =>
  reportViews(groupingsOf(direction).map((grouping, index) => viewOf(direction, grouping, index)))

/** The page for a row. Its parameters tell by which key the row sums up: the one that has an id. */
export const otherStatisticsRow = (direction: Direction) =>
  detailPage((params) => {
    const { word, number, amount, isChuRu } = direction
    const groupings = groupingsOf(direction)
    const keys = [...groupings.map(({ key }) => key), ...groupings.flatMap(({ categories }) => categories?.key ?? [])]
    const key = keys.find((candidate) => params[candidate]) ?? keys[0]
    const grouping = groupings.find((candidate) => [candidate.key, candidate.categories?.key].includes(key))!
    const text = `
      ${grouping.firstColumns}
      ${word}数量 ${number} number sortable
      ${word}金额 ${amount} price sortable`
    const lineParams = { id: params[key], type: groupings.indexOf(grouping) + 1, isChuRu, dataFrom: params.dataFrom }
    return {
      table: `其他${word}单统计-按${grouping.by}`,
      ignoresStoredLayout: true,
      heading: '详情',
      columns: columns(text, grouping.extensionColumns ? extensions[grouping.extensionColumns]() : []),
      // A category has no extension fields, so the titles that the user has chosen for them do not apply.
      formatField: (shown, { morenName }) => (key === grouping.key ? shown : { ...shown, label: morenName }),
      buttons: (row, page) => [
        {
          text: '查看明细',
          run: () =>
            page.open('/pages/baobiao/importAndExportStatisticsDetails', { ...lineParams, title: row[grouping.name] }),
        },
      ],
    }
  })
