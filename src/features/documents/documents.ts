import { billKinds } from '@rules/bill/kinds'
import type { ListDefinition, ReportRow } from '@/features/report/definition'
import {
  billStatuses,
  goodsByName,
  goodsCategory,
  handler,
  hide,
  moneyAccount,
  partner,
  typed,
  warehouse,
  type Filter,
  type Option,
} from '@/features/report/filters'

/** Where bills are found again: one list for each kind, under the tabs of a domain. */

/** A tab whose list is not built yet has only its name and its kind. */
export interface PlainTab {
  label: string
  type: number
}

export interface DocumentTab extends PlainTab, ListDefinition {
  /** The filter that tells the kinds of the tab apart: "+" begins a bill of the one that is chosen. */
  kindFrom?: string
  /** The page that shows a bill. */
  detail?: string
  /** Up to two states of a bill, as texts of the row. */
  states: string[]
  /** Bills are marked here and shared together. */
  shares?: boolean
}

export interface Domain {
  title: string
  tabs: (DocumentTab | PlainTab)[]
}

const choose = (key: string, label: string, options: [value: string, text: string][]): Filter => ({
  key,
  label,
  control: 'choose',
  options: options.map(([value, text]): Option => ({ value, text })),
  bar: true,
})

const execution = (key: string) =>
  choose(key, '执行状态', [
    ['0', '未完成'],
    ['1', '已完成'],
    ['2', '已终止'],
  ])
const collection = choose('collectionState', '收款状态', [
  ['1', '已收款'],
  ['0', '未收款'],
])
const closing = (label: string, more: [string, string][] = []) =>
  choose('closingStatus', label, [['2', '已结销'], ['0', '未结销'], ['1', '部分结销'], ...more])

/** A part of the number is enough. */
const number: Filter = { ...typed('orderNumber', '单据编号'), send: (value) => `*${value}*` }

interface Trade {
  type: number
  label: string
  detail: string
  /** The field that holds the date, the warehouse and the status of such bills. */
  fields: [date: string, storehouse: string, status: string]
  state?: Filter
  states: string[]
}

function tradeTab({ type, label, detail, fields: [date, storehouse, status], state, states }: Trade): DocumentTab {
  const { path } = billKinds[type]
  const buys = billKinds[type].trade === 'buys'
  return {
    label,
    type,
    detail: `/pages/baobiao/${detail}`,
    states,
    shares: type === 6,
    request: { method: 'GET', path: `${path}/queryPageList`, fixed: buys ? { buyType: type } : { orderType: type } },
    search: {
      placeholder: '请输入单据编号\\往来单位名称\\关键字\\拼音码',
      keys: ['orderNumberParam'],
    },
    dates: { keys: [`${date}_begin`, `${date}_end`], rules: { week: 'sunday' } },
    filters: [
      partner('hmxCompanyId', { label: buys ? '供应商' : '客户' }),
      warehouse(storehouse),
      handler('sysUserId'),
      number,
      { ...billStatuses(status, { bar: true }), send: String },
      ...(state ? [state] : []),
      hide('hideRedRushFlag', '隐藏红冲单据'),
      hide('hideInvalidFlag', '隐藏作废单据'),
    ],
    totals: {
      path: `${path}/queryPageListTotal`,
      figures: [
        { label: '单据', field: 'totalCount' },
        { label: '', field: 'billAccount', format: 'price' },
      ],
    },
  }
}

const order = ['performState_dictText', 'orderState_dictText']
const sold = ['closingStatus_dictText', 'orderStatus_dictText']
const bought = ['closingStatus_dictText', 'buyOrderStatus_dictText']
const outgoing: Trade['fields'] = ['outTime', 'hmxOutStorehouseId', 'orderStatus']
const incoming: Trade['fields'] = ['putTime', 'hmxStorehouseId', 'buyOrderStatus']

interface Records {
  type: number
  label: string
  filters: Filter[]
  search: string
  kindFrom?: string
  figures?: NonNullable<ListDefinition['totals']>['figures']
}

function recordsTab({ type, label, filters, search, kindFrom, figures = [] }: Records): DocumentTab {
  const { path } = billKinds[type]
  return {
    label,
    type,
    kindFrom,
    states: ['billStatus_dictText'],
    request: { method: 'GET', path: `${path}/queryRecords`, fixed: { billTypeId: type } },
    search: { placeholder: search, keys: ['keywords'] },
    dates: { keys: ['startDate', 'finishDate'], withTime: true, rules: { week: 'sunday' } },
    filters,
    totals: { path: `${path}/queryRecordsTotal`, figures: [{ label: '单据', field: 'totalCount' }, ...figures] },
  }
}

const goodsSearch = '请输入商品名称\\商品编码\\关键字\\拼音码'
const losses = [
  goodsCategory('goodsTypeId', { bar: true }),
  warehouse('storehouseId', { bar: true }),
  handler('sysUserId', { bar: true }),
]

export const domains: Record<number, Domain> = {
  1: {
    title: '销售单据',
    tabs: [
      tradeTab({
        type: 5,
        label: '销售订单',
        detail: 'SalesOrderDetails',
        fields: ['orderTime', 'hmxStorehouseId', 'orderState'],
        state: execution('performState'),
        states: order,
      }),
      tradeTab({
        type: 6,
        label: '销售出库',
        detail: 'SalesDeliveryOrderDetails',
        fields: outgoing,
        state: collection,
        states: sold,
      }),
      tradeTab({
        type: 7,
        label: '销售退货',
        detail: 'SalesReturnOrderDetails',
        fields: outgoing,
        state: closing('退款状态'),
        states: sold,
      }),
      tradeTab({
        type: 8,
        label: '销售换货',
        detail: 'SalesReplacementOrderDetails',
        fields: outgoing,
        states: sold.slice(1),
      }),
      { type: 26, label: '其他出库' },
    ],
  },
  2: {
    title: '采购单据',
    tabs: [
      tradeTab({
        type: 1,
        label: '采购订单',
        detail: 'PurchaseOrderDetails',
        fields: ['orderTime', 'hmxStorehouseId', 'purchaseOrderStatus'],
        state: execution('status'),
        states: ['status_dictText', 'purchaseOrderStatus_dictText'],
      }),
      ...(
        [
          [2, '采购入库', 'PurchaseReceiptDocDetails'],
          [3, '采购退货', 'PurchaseReturnOrderDetails'],
          [4, '采购换货', 'PurchaseReplacementOrderDetails'],
        ] as const
      ).map(([type, label, detail]) =>
        tradeTab({
          type,
          label,
          detail,
          fields: incoming,
          state: closing('结算状态', [['3', '已作废']]),
          states: bought,
        }),
      ),
      { type: 25, label: '其他入库' },
    ],
  },
  3: {
    title: '库存单据',
    tabs: [
      recordsTab({
        type: 12,
        label: '调拨记录',
        search: goodsSearch,
        filters: [
          warehouse('cStorehouseId', { label: '调出仓库', bar: true }),
          warehouse('rStorehouseId', { label: '调入仓库', bar: true }),
          choose('commitType', '调拨类型', [
            ['1', '同价调拨'],
            ['2', '变价调拨'],
          ]),
          goodsByName('goodsName'),
          goodsCategory('goodsTypeId'),
          handler('sysUserId'),
        ],
        figures: [
          { label: '调拨数量', field: 'sumNumber', format: 'number' },
          { label: '调拨金额', field: 'sumPrice', format: 'price' },
        ],
      }),
      recordsTab({ type: 10, label: '报损记录', search: goodsSearch, filters: losses }),
      recordsTab({ type: 11, label: '报溢记录', search: goodsSearch, filters: losses }),
      { type: 36, label: '拆装记录' },
      { type: 41, label: '序列调整' },
    ],
  },
  5: {
    title: '调整单据',
    tabs: [
      recordsTab({
        type: 19,
        label: '资金调整',
        kindFrom: 'billType',
        search: '请输入资金账号\\经手人\\关键字搜索',
        filters: [
          moneyAccount('accountId', { bar: true }),
          handler('sysUserId', { bar: true }),
          choose('billType', '调整项目', [
            ['19', '资金增加'],
            ['20', '资金减少'],
          ]),
        ],
      }),
      recordsTab({
        type: 21,
        label: '收付款调整',
        kindFrom: 'orderType',
        search: '请输入往来单位\\经手人关键字搜索',
        filters: [
          partner('companyId', { label: '选择往来单位', bar: true }),
          choose('orderType', '调整项目', [
            ['21', '应收款增加'],
            ['22', '应收款减少'],
            ['23', '应付款增加'],
            ['24', '应付款减少'],
          ]),
        ],
      }),
    ],
  },
}

const firstOf = (row: ReportRow, fields: string[]) => fields.map((field) => row[field]).find(Boolean)

/** What a row shows, whatever its kind calls it. */
export const summaryOfRow = (row: ReportRow) => ({
  date: firstOf(row, ['createOrderDate', 'createTime', 'commitTime']),
  title: firstOf(row, ['companyId_dictText', 'hmxCompanyId_dictText', 'goodsName', 'billType_dictText']),
  number: firstOf(row, ['billNumber', 'orderNumber']),
  amount: ['billAccount', 'allPrice', 'orderAllPrice', 'purchaseOrderPrice', 'changeMoney', 'feeMoney']
    .map((field) => row[field])
    .find((value) => value !== undefined && value !== ''),
})
