/*
 * Builds the statistics list and its detail page from two descriptions: a direction holds the
 * names and filters that differ between inbound and outbound, and a way says what the rows are
 * summed up by. Each pair of direction and way becomes one view. When a row is opened, its id goes
 * into the parameters under a key that depends on the way, and the detail page finds the way again
 * from that key. The position of a way in its list is also sent to the server as a number, so both
 * pages depend on the same order.
 */
import { billTypes } from '@rules/bill/numbers'
import { columns, extensions } from '../columns'
import type { ReportRow, ReportView } from '../definition'
import { detailPage } from '../detail'
import { figures } from '../figures'
import type { Filter, Query } from '../filter'
import * as filters from '../commonFilters'
import { reportViews } from '../reportList'

/** Reports on other inbound and outbound bills, with five views, and the page for a row of them. */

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
  turnedTo: { goodsName: '请选择' } as Query,
  category: filters.goodsCategory('goodsTypeIdUp'),
  reason: filters.inboundType('hmxInType'),
  lines: { path: '/hmxBuyOrder/hmxBuyOrder/otherInStoreOrderDetail', reasonKey: 'inStoreType', number: 'inNumber' },
}

/**
 * Taken from `inbound`, so a property added there must also be given to `outbound`, or it does not
 * compile.
 */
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
  turnedTo: {},
  category: filters.goodsCategory('goodsTypeId'),
  reason: filters.outboundType('hmxOutType'),
  lines: {
    path: '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/otherOutStoreOrderDetail',
    reasonKey: 'outStoreType',
    number: 'outNumber',
  },
}

interface Way {
  by: string
  /** The fields of a row with its id and its name. */
  key: string
  /**
   * Besides being the card title, this field is copied from the row into `dataFrom` and gives the
   * title of the page with the lines.
   */
  name: string
  cell: Filter
  /** Set if rows can be categories: their name, the parameter for the id of a category, and the field that has it. */
  categories?: { of: string; key: string; field: string }
  /** The columns of the page for a row, before (`about`) and after (`added`) its figures. */
  about: string
  /**
   * Names a function in `extensions`. Without it, the detail page gets no extension columns.
   */
  added?: keyof typeof extensions
}

/**
 * These filters are created once and shared by the views of both directions.
 */
const [dates, store] = [filters.period('beginTime', 'endTime'), filters.warehouse('storehouseId')]
const [handler, department] = [filters.handler('userId'), filters.department('deptId')]

/**
 * The order matters: position plus 1 is sent as `countType` by the list and as `type` by the
 * detail page, so partner is 1 and handler is 5. Append new ways rather than inserting them.
 */
const waysOf = ({ party, category }: Direction): Way[] => [
  {
    by: party,
    key: 'companyId',
    name: 'companyName',
    cell: filters.partnerCategory('companyTypeIds'),
    categories: { of: '往来单位', key: 'companyType', field: 'hmxCompanyTypeId' },
    about: `
      往来单位编号 companyNumber sortable
      往来单位名称 companyName sortable`,
    added: 'company',
  },
  {
    by: '商品',
    key: 'goodsId',
    name: 'goodsName',
    cell: category,
    categories: { of: '商品', key: 'goodsType', field: 'hmxGoodsTypeId' },
    about: `
      商品编号 goodsNumber sortable
      商品名称 goodsName sortable
      规格 specs sortable
      单位 defaultUnit sortable`,
    added: 'goods',
  },
  {
    by: '仓库',
    key: 'storehouseId',
    name: 'storehouseName',
    cell: store,
    about: `
      仓库编号 storehouseCode sortable
      仓库名称 storehouseName sortable`,
    added: 'storehouse',
  },
  { by: '部门', key: 'deptId', name: 'deptId_dictText', cell: department, about: '部门 deptId_dictText sortable' },
  {
    by: '经手人',
    key: 'userId',
    name: 'personName',
    cell: handler,
    about: `
      人员编号 personNo sortable
      经手人 personName sortable
      部门 deptId_dictText sortable`,
  },
]

/** The parameters for the lines of a row: the filters of the report, and the row itself as a filter. */
function rowParams({ category, reason }: Direction, { key, name, categories }: Way, row: ReportRow, query: Query) {
  // With `showCompanyType` set, a row of the goods view stands for a category and gives `{
  // goodsType: row.hmxGoodsTypeId }`; otherwise it gives `{ goodsId: row.goodsId }`.
  const group = categories && query.showCompanyType ? { [categories.key]: row[categories.field] } : { [key]: row[key] }
  const same = ['beginTime', 'endTime', 'companyId', 'goodsId', 'storehouseId', 'deptId', 'userId', reason.key]
  // `group` is spread last so that the id of the row replaces a filter value of the same name,
  // such as a chosen `goodsId`.
  const dataFrom = {
    ...Object.fromEntries(same.map((one) => [one, query[one]])),
    companyType: query.companyTypeIds,
    goodsType: query[category.key],
    [name]: row[name],
    ...group,
  }
  // `group` is repeated at the top level because the detail page looks there for the key.
  return { ...group, detail: row, dataFrom, item: undefined, type: undefined }
}

function viewOf(direction: Direction, way: Way, index: number): ReportView {
  const { kind, word, path, searchKey, number, amount, goods, turnedTo, category, reason, page } = direction
  const fixed = { countType: index + 1, countRange: kind, companyTypeIds: '', showCompanyType: false }
  return {
    title: `其他${word}单统计（按${way.by}）`,
    request: { method: 'GET', path, fixed },
    turnedTo,
    search: { placeholder: '请输入往来单位名称\\商品名称\\关键字\\拼音码', keys: [searchKey], on: 'blurWithoutText' },
    bar: [dates, way.cell, { ...reason, pick: undefined }],
    panel: [
      ...[dates, goods, category, filters.partner('companyId'), store, handler, department, reason],
      ...(way.categories ? [filters.byCategory('showCompanyType', way.categories.of)] : []),
      filters.showZero(),
    ],
    card: {
      title: [way.name],
      figures: figures(`
        ${word}金额 ${amount} price lead
        ${word}数量 ${number} number`),
    },
    row: { page, params: (row, query) => rowParams(direction, way, row, query) },
  }
}

export const otherStatistics = (direction: Direction) =>
  reportViews(waysOf(direction).map((way, index) => viewOf(direction, way, index)))

export const otherStatisticsRow = (direction: Direction) =>
  detailPage((params) => {
    const { word, number, amount, isChuRu } = direction
    const ways = waysOf(direction)
    const keys = [...ways.map(({ key }) => key), ...ways.flatMap(({ categories }) => categories?.key ?? [])]
    // The first key with a truthy value wins, and the ids of the ways come before those of
    // categories. If none has a value, the partner's `companyId` is used.
    const key = keys.find((one) => params[one]) ?? keys[0]
    // Always finds a way, since each candidate key was collected from `ways`. Both `goodsId` and
    // `goodsType` lead to the goods way.
    const way = ways.find((one) => [one.key, one.categories?.key].includes(key))!
    const lines = `${way.about}\n${word}数量 ${number} number sortable\n${word}金额 ${amount} price sortable`
    // For a category, `id` is the id of the category while `type` stays that of its way:
    // `goodsType` gives 2, just as `goodsId` does.
    const opened = { id: params[key], type: ways.indexOf(way) + 1, isChuRu, dataFrom: params.dataFrom }
    return {
      table: `其他${word}单统计-按${way.by}`,
      fixed: true,
      heading: '详情',
      columns: columns(lines, way.added ? extensions[way.added]() : []),
      // A category has no extension fields, so the titles that the user has chosen for them do not apply.
      fact: (usual, { morenName }) => (key === way.key ? usual : { ...usual, label: morenName }),
      buttons: (row, page) => [
        {
          text: '查看明细',
          run: () => page.open('/pages/baobiao/importAndExportStatisticsDetails', { ...opened, title: row[way.name] }),
        },
      ],
    }
  })
