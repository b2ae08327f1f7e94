/*
 * Describes the lists of bills as data: `domains` maps a number to a title and tabs, and a full
 * tab holds the request, search, filters and totals of its list. Two builders make these tabs,
 * tradeTab for orders and trade bills and recordsTab for stock and adjustment records, and both
 * take their path from billKinds. The other tabs carry just a label and a type. For rows that have
 * arrived, summaryOfRow finds the values to show under differing field names. The filters are made
 * once as the module loads, and some are shared between tabs.
 */
import { yuan } from '@/common/utils/numbers'
import { billSearch, type ListDefinition, type ReportRow } from '@/features/report/definition'
import { figures, type Figure } from '@/features/report/figures'
import type { Filter } from '@/features/report/filter'
import {
  billStatus,
  execution,
  goods,
  goodsCategory,
  handler,
  hideReversed,
  hideVoided,
  moneyAccount,
  oneOf,
  partner,
  period,
  sending,
  typed,
  warehouse,
  withName,
} from '@/features/report/filters'
import { partnersNamed } from '@/features/report/sources'
import { billKinds } from '@rules/bill/kinds'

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

/**
 * A tab may have either shape, so code that needs its list fields, such as `request`, must first
 * check that they are there.
 */
export interface Domain {
  title: string
  tabs: (DocumentTab | PlainTab)[]
}

/**
 * The order of `fields` sets their priority. Null and empty text are passed over, but 0 counts as
 * a value: { billAccount: 0, allPrice: 5 } gives 0. Without a match the result is undefined.
 */
const firstOf = (row: ReportRow, fields: string[]) =>
  fields.map((field) => row[field]).find((value) => value != null && value !== '')

/**
 * billAccount comes first, so withAmountDue can put the payable amount ahead of the others by
 * writing that field. If the payable amount is missing, the next filled field is shown.
 */
const amounts = ['billAccount', 'allPrice', 'orderAllPrice', 'purchaseOrderPrice', 'changeMoney', 'feeMoney']

/** What a row shows, whatever its kind calls it. */
export const summaryOfRow = (row: ReportRow) => ({
  date: firstOf(row, ['createOrderDate', 'createTime', 'commitTime']),
  title: firstOf(row, ['companyId_dictText', 'hmxCompanyId_dictText', 'goodsName', 'billType_dictText']),
  number: firstOf(row, ['billNumber', 'orderNumber']),
  amount: firstOf(row, amounts),
})

/**
 * Totals without a count read as 0笔.
 */
const count: Figure = { label: '共', field: 'totalCount', text: ({ totalCount }) => `${totalCount ?? 0}笔` }
const amount: Figure = {
  label: '',
  field: 'billAccount',
  // The sum may stand under any of these names, and purchaseOrderPrice is tried before the rest.
  // Unlike in firstOf, a numeric 0 is skipped: { billAccount: 0, sumPrice: 8 } shows 8.
  text: (sums) => yuan(['purchaseOrderPrice', ...amounts, 'sumPrice'].map((field) => sums[field]).find(Boolean)),
}

const collection = oneOf('collectionState', '收款状态', [
  ['1', '已收款'],
  ['0', '未收款'],
])
/**
 * `more` adds choices at the end of the list. Purchases add the value 3 in this way.
 */
const closing = (label: string, more: [string, string][] = []) =>
  oneOf('closingStatus', label, [['2', '已结销'], ['0', '未结销'], ['1', '部分结销'], ...more])

/** A part of the number is enough. */
const number: Filter = { ...sending(typed('orderNumber'), (value) => `*${value}*`), direct: false }

interface Trade {
  type: number
  label: string
  /**
   * The name of the page below /pages/baobiao/, without that folder.
   */
  detail: string
  /** The field that holds the date, the warehouse and the status of such bills. */
  fields: [date: string, storehouse: string, status: string]
  /**
   * Follows the status filter in the bar and in the panel. Type 8 has none, so its tab offers the
   * status alone.
   */
  state?: Filter
  states: string[]
}

/** Orders have paths of their own, so that no kind need be named. */
const kindOf = (type: number) =>
  [2, 3, 4].includes(type) ? { orderType: '', buyType: type } : { orderType: [6, 7, 8].includes(type) ? type : '' }

/** A purchase counts with what is to be paid for it. */
const withAmountDue = (rows: ReportRow[]) => rows.map((row) => ({ ...row, billAccount: row.receivablePrice }))

/**
 * Type 6, for example, asks queryPageList with orderType 6, filters by outTime_begin and
 * outTime_end, and can be shared. Type 2 sends buyType 2 with an empty orderType, and its rows
 * pass through withAmountDue. The purchase order, type 1, sends no buyType, so its rows keep their
 * own amounts.
 */
function tradeTab({ type, label, detail, fields: [date, storehouse, status], state, states }: Trade): DocumentTab {
  const { path, trade } = billKinds[type]
  const dates = period(`${date}_begin`, `${date}_end`, { week: 'sunday' })
  // One array serves the bar and the panel, so that both offer the same filters under the same
  // keys.
  const standing = [billStatus(status), ...(state ? [state] : [])]
  return {
    label,
    type,
    detail: `/pages/baobiao/${detail}`,
    states,
    shares: type === 6,
    request: { method: 'GET', path: `${path}/queryPageList`, fixed: kindOf(type) },
    search: {
      placeholder: billSearch,
      keys: ['orderNumberParam'],
      // The typed text is used twice, as orderNumberParam and through partnersNamed as
      // companyIdParam, so that one box searches by number and by partner.
      also: (text) => ({ companyIdParam: partnersNamed(text) }),
      on: 'pause',
    },
    bar: [dates, ...standing],
    panel: [
      dates,
      partner('hmxCompanyId', trade === 'buys' ? '供应商' : '客户'),
      warehouse(storehouse),
      handler('sysUserId'),
      number,
      ...standing,
      hideReversed('hideRedRushFlag'),
      hideVoided('hideInvalidFlag'),
    ],
    prepare: 'buyType' in kindOf(type) ? withAmountDue : undefined,
    totals: { path: `${path}/queryPageListTotal`, figures: [count, amount] },
  }
}

const order = ['performState_dictText', 'orderState_dictText']
/**
 * The closing status must stay first, because type 8 drops it with slice(1).
 */
const sold = ['closingStatus_dictText', 'orderStatus_dictText']
const bought = ['closingStatus_dictText', 'buyOrderStatus_dictText']
/**
 * Without the annotation the array would be inferred as string[], which `fields` does not accept.
 * The first entry is a prefix: outTime becomes outTime_begin and outTime_end.
 */
const outgoing: Trade['fields'] = ['outTime', 'hmxOutStorehouseId', 'orderStatus']
const incoming: Trade['fields'] = ['putTime', 'hmxStorehouseId', 'buyOrderStatus']

/**
 * What a tab of records has to state itself. recordsTab fills in the states, the request and the
 * totals, and puts `sums` after the count.
 */
interface Records extends Pick<DocumentTab, 'type' | 'label' | 'bar' | 'panel' | 'kindFrom'> {
  search: string
  sums?: Figure[]
}

/**
 * The search text is wrapped into a full search definition, and `sums` is taken out so that it
 * does not end up as a field of the tab. Type 10 asks queryRecords below the path of kind 10 with
 * billTypeId 10, and queryRecordsTotal for the figures.
 */
const recordsTab = ({ search, sums = [], ...tab }: Records): DocumentTab => ({
  ...tab,
  states: ['billStatus_dictText'],
  request: { method: 'GET', path: `${billKinds[tab.type].path}/queryRecords`, fixed: { billTypeId: tab.type } },
  search: { placeholder: search, keys: ['keywords'], on: 'pause' },
  totals: { path: `${billKinds[tab.type].path}/queryRecordsTotal`, figures: [count, ...sums] },
})

/**
 * Shared by the tabs of stock and adjustment records, so other field names here would change the
 * requests of them all.
 */
const days = period('startDate', 'finishDate', { withTime: true, week: 'sunday' })
const goodsSearch = '请输入商品名称\\商品编码\\关键字\\拼音码'
/**
 * Spread into the tabs of types 10 and 11. The category filter is copied with `pick` set to
 * undefined, which leaves the one in the panel of the transfer records as it is.
 */
const losses = {
  search: goodsSearch,
  bar: [days, { ...goodsCategory('goodsTypeId'), pick: undefined }, warehouse('storehouseId'), handler('sysUserId')],
  sums: [amount],
}
/**
 * Spread into both the bar and the panel of the transfer records, so a filter added here appears
 * in both.
 */
const transfers = [
  warehouse('cStorehouseId', '调出仓库'),
  warehouse('rStorehouseId', '调入仓库'),
  oneOf('commitType', '调拨类型', [
    ['1', '同价调拨'],
    ['2', '变价调拨'],
  ]),
]

/**
 * The keys are 1, 2, 3 and 5. The type accepts any number, but a lookup with another one gives
 * undefined. In the purchase tabs, `as const` keeps each triple a tuple, so that `type` stays a
 * number and `label` a string when they are taken apart.
 */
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
        bar: [days, ...transfers],
        panel: [
          days,
          withName(goods('goodsId'), 'goodsName', ''),
          goodsCategory('goodsTypeId'),
          handler('sysUserId'),
          ...transfers,
        ],
        sums: figures(`
          调拨数量 sumNumber number
          调拨金额 sumPrice price`),
      }),
      recordsTab({ type: 10, label: '报损记录', ...losses }),
      recordsTab({ type: 11, label: '报溢记录', ...losses }),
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
        bar: [
          days,
          moneyAccount('accountId'),
          handler('sysUserId'),
          oneOf('billType', '调整项目', [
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
        bar: [
          partner('companyId', '选择往来单位'),
          days,
          oneOf('orderType', '调整项目', [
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
