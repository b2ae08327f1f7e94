import { billStatus, preAudited } from '@rules/bill/types'
import { members } from '../access/books'
import { departments } from '../access/departments'
import { list, paging, type Call } from '../core/api'
import { field, read, type Description } from '../core/input'
import { goods, goodsCategories } from '../records/goods'
import { withSubcategories } from '../records/categories'
import { partnerCategories, partners } from '../records/partners'
import { warehouseRestriction } from '../records/warehouses'

/** Reads the filters of a report request. Pages use different fields for one filter; the first filled one counts. */

const dateFields = ['outTime', 'putTime', 'orderTime', 'createTime', 'inStorehouseDate']

/** The request fields that can hold each filter. */
const standardFields = {
  from: [
    'beginTime',
    'beginDate',
    'startDate',
    'startTime',
    'startDateStr',
    ...dateFields.map((day) => `${day}_begin`),
  ],
  to: ['endTime', 'endDate', 'finishDate', 'endDateStr', ...dateFields.map((day) => `${day}_end`)],
  dueFrom: ['arrivalTimeBegin', 'finishTimeBegin'],
  dueTo: ['arrivalTimeEnd', 'finishTimeEnd'],
  search: ['fuzzyQueryParam', 'orderNumberParam', 'keywords', 'keyword', 'keyWords', 'searchValue', 'param'],
  number: ['orderNumber', 'billNumber'],
  kinds: ['countRange', 'orderTypeStr', 'buyType', 'orderType', 'billType', 'billOrderType'],
  statuses: ['orderStatusStr', 'orderStatus', 'buyOrderStatus', 'purchaseOrderStatus', 'orderState', 'billStatus'],
  hideReversed: ['hideRedOrder', 'hideRedRushFlag', 'hideRedRush', 'isShowHcdj'],
  hideVoided: ['hideInvalidOrder', 'hideInvalidFlag', 'hideZfdj', 'isShowZfdj'],
  execution: ['performState'],
  partner: ['hmxCompanyId', 'companyId'],
  partnerCategories: ['companyTypeIds', 'companyType'],
  goods: ['goodsId'],
  goodsCategories: ['goodsTypeId', 'goodsTypeIds', 'goodsTypeIdUp', 'goodsType'],
  storehouses: ['storehouseId', 'hmxOutStorehouseId', 'hmxStorehouseId', 'storehouseIds'],
  handler: ['sysUserId', 'userId', 'handledBy'],
  department: ['deptId', 'sysOrgCode'],
  carrier: ['expressId', 'logisticsId'],
  account: ['bankId', 'accountId'],
  byCategory: ['showCompanyType', 'groupByGoodsTypeFlag'],
  showZero: ['showZero'],
}

export type FilterFields = Partial<typeof standardFields>

const code = field.figure('筛选条件', { places: 0 })
const ids = (label: string) => field.list(label, field.text(label))

/**
 * Marks the id in a row of a summary: the page sends it back as the filter of the detail list. The marked id of a
 * category does not match its subcategories. A marked empty id matches records without an id, where an empty filter
 * would match all.
 */
export const exactFilter = (id: unknown) => `=${id ?? ''}`
const isExact = (id: string) => id.startsWith('=')
const withoutMark = (id: string) => (isExact(id) ? id.slice(1) : id)

const description = {
  from: field.day('开始日期'),
  to: field.day('结束日期'),
  dueFrom: field.day('开始日期'),
  dueTo: field.day('结束日期'),
  search: field.text('关键字'),
  number: field.text('单据编号'),
  kinds: field.list('单据类型', code),
  statuses: field.list('单据状态', code),
  hideReversed: field.flag('隐藏红冲单据'),
  hideVoided: field.flag('隐藏作废单据'),
  execution: field.list('执行状态', code),
  partner: ids('往来单位'),
  partnerCategories: ids('往来单位类别'),
  goods: ids('商品'),
  goodsCategories: ids('商品类别'),
  storehouses: ids('仓库'),
  handler: ids('经手人'),
  department: ids('部门'),
  carrier: ids('物流公司'),
  account: ids('账户'),
  byCategory: field.flag('显示类别的统计结果'),
  showZero: field.flag('显示数量为0的记录'),
} satisfies Record<keyof typeof standardFields, Description[string]>

/** Lists of ids or codes that a row may have. A missing list allows everything, an empty one nothing. */
export interface Filters {
  kind?: number[]
  status?: number[]
  execution?: number[]
  partner?: string[]
  goods?: string[]
  storehouse?: string[]
  handler?: string[]
  department?: string[]
  carrier?: string[]
  account?: string[]
}

export interface ReportQuery extends Filters {
  /** First and last day, both included. By default they enclose all days. */
  from: string
  to: string
  /** The first and the last due date. */
  dueFrom: string
  dueTo: string
  /** The search text in lower case. */
  search: string
  /** A part of the bill number. */
  number: string
  hideReversed: boolean
  /** Whether a summary has one row for each category instead of each record. */
  byCategory: boolean
  showZero: boolean
  /** The ids of the warehouses to which the user is restricted. Missing if he may see all. */
  workplace?: string[]
  pageNo: number
  pageSize: number
}

/** A request without filters. Those that ignore some filters of the user start from this. */
export const noFilters: Omit<ReportQuery, 'from' | 'to'> = {
  dueFrom: '',
  dueTo: '',
  search: '',
  number: '',
  hideReversed: true,
  byCategory: false,
  showZero: false,
  pageNo: 1,
  pageSize: 1,
}

/** Without any values there is no filter. */
const ifAny = <T>(values: T[]) => (values.length ? values : undefined)

export function intersect<T>(one?: T[], other?: T[]): T[] | undefined {
  if (!one || !other) return one ?? other
  const others = new Set(other)
  return one.filter((value) => others.has(value))
}

/** The ids of these categories and, unless an id is marked as exact, of all categories below them. */
const branches = (tree: Parameters<typeof withSubcategories>[0], ids: string[], parent = 'pid') => [
  ...ids.filter(isExact).map(withoutMark),
  ...withSubcategories(tree, parent, ...ids.filter((id) => !isExact(id))),
]

const goodsIn = (categories: string[]) =>
  goods.ids({ match: { hmxGoodsTypeId: branches(goodsCategories, categories) } })

const partnersIn = (categories: string[]) =>
  partners.ids({ match: { hmxCompanyTypeId: branches(partnerCategories, categories) } })

/** The statuses to list. A status that the user has selected alone is listed even if it is hidden otherwise. */
function statusesOf(selected: number[], hideReversed: boolean, hideVoided: boolean) {
  const hidden = [hideReversed && billStatus.reversed, hideVoided && billStatus.voided]
  if (selected.length === 1 || !hidden.some(Boolean)) return ifAny(selected)
  return (ifAny(selected) ?? Object.values(billStatus)).filter((status) => !hidden.includes(status))
}

/** The same statuses. Stock counts that still wait for their confirmation are listed with the bills that are only saved. */
const withWaitingCounts = (statuses?: number[]) =>
  statuses?.includes(billStatus.saved) ? [...statuses, preAudited] : statuses

/** Parses a request. `kinds` are the kinds of bills in the report; others are ignored in the request. */
export function parseQuery(call: Call, kinds?: number[], specialFields: FilterFields = {}): ReportQuery {
  const firstFilled = (names: string[]) =>
    names.map((name) => call.data[name]).find((value) => value != null && value !== '')
  const fields = Object.entries({ ...standardFields, ...specialFields })
  const values = read(description, Object.fromEntries(fields.map(([filter, names]) => [filter, firstFilled(names)])))
  const { dueFrom, dueTo, hideReversed, byCategory, showZero } = values
  // "0" is the root of the category tree, which means all.
  const withoutRoot = (categories: string[]) => ifAny(list(categories).filter((id) => id !== '0'))
  const categoriesOfGoods = withoutRoot(values.goodsCategories)
  const categoriesOfPartners = withoutRoot(values.partnerCategories)
  return {
    dueFrom,
    dueTo,
    hideReversed,
    byCategory,
    showZero,
    ...paging(call.data),
    from: values.from || '0000-00-00',
    to: values.to || '9999-99-99',
    search: values.search.toLowerCase(),
    number: values.number.replaceAll('*', '').toUpperCase(),
    kind: ifAny(intersect(values.kinds, kinds)!) ?? kinds,
    status: withWaitingCounts(statusesOf(values.statuses, hideReversed, values.hideVoided)),
    execution: ifAny(values.execution),
    partner: intersect(ifAny(values.partner), categoriesOfPartners && partnersIn(categoriesOfPartners)),
    goods: intersect(ifAny(values.goods), categoriesOfGoods && goodsIn(categoriesOfGoods)),
    storehouse: ifAny(values.storehouses),
    workplace: warehouseRestriction(call).storehouseIds,
    handler: ifAny(values.handler.map(withoutMark)),
    department: ifAny(branches(departments, values.department, 'parentId')),
    carrier: ifAny(values.carrier),
    account: ifAny(values.account),
  }
}

/** The ids of the users whose name contains the search text, which is in lower case. */
export const handlersNamed = (search: string): string[] =>
  members
    .find()
    .filter(({ realname, pinYinCode = '' }) => `${realname}\n${pinYinCode}`.toLowerCase().includes(search))
    .map(({ userId }) => userId)
