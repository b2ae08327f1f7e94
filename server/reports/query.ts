import { billStatus } from '@rules/bill/types'
import { members } from '../access/books'
import { departments } from '../access/staff'
import { list, paging, type Call } from '../core/api'
import { field, read, type Description } from '../core/input'
import { goods, goodsCategories } from '../records/goods'
import { withSubcategories } from '../records/categories'
import { partnerCategories, partners } from '../records/partners'
import { workplaceOf } from '../records/warehouses'

/** Reads the filters of a report request. Pages name the same filter differently; the first filled one counts. */

const dateFields = ['outTime', 'putTime', 'orderTime', 'createTime', 'inStorehouseDate']

const usualNames = {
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

export type Names = Partial<typeof usualNames>

const code = field.figure('筛选条件', { places: 0 })
const ids = (label: string) => field.list(label, field.text(label))

/**
 * Marks the id in a summary row, for the request that opens its details. As a filter it matches exactly this id, and no
 * subcategories. Without an id it matches records that have none, while an empty filter would match everything.
 */
export const exactFilter = (id: unknown) => `=${id ?? ''}`
const isExact = (id: string) => id.startsWith('=')
const plain = (id: string) => (isExact(id) ? id.slice(1) : id)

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
} satisfies Record<keyof typeof usualNames, Description[string]>

/** Lists of allowed ids. A missing list allows everything, an empty one nothing. */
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
  /** First and last day, both included. If the request names none, they enclose all days. */
  from: string
  to: string
  dueFrom: string
  dueTo: string
  /** The search text in lower case. */
  search: string
  /** A part of the bill number. */
  number: string
  hideReversed: boolean
  byCategory: boolean
  showZero: boolean
  /** The warehouses to which the user is restricted. */
  workplace?: string[]
  pageNo: number
  pageSize: number
}

const ifAny = <T>(values: T[]) => (values.length ? values : undefined)

export function intersect<T>(one?: T[], other?: T[]): T[] | undefined {
  if (!one || !other) return one ?? other
  const others = new Set(other)
  return one.filter((value) => others.has(value))
}

const branches = (tree: Parameters<typeof withSubcategories>[0], named: string[], parent = 'pid') =>
  named.flatMap((id) => (isExact(id) ? plain(id) : withSubcategories(tree, parent, id)))

const goodsOf = (categories: string[]) =>
  goods.ids({ match: { hmxGoodsTypeId: branches(goodsCategories, categories) } })

const partnersOf = (categories: string[]) =>
  partners.ids({ match: { hmxCompanyTypeId: branches(partnerCategories, categories) } })

/** The allowed statuses. A single status that the user has chosen is shown even if it is hidden otherwise. */
function statusesOf(wanted: number[], hideReversed: boolean, hideVoided: boolean) {
  const hidden = [hideReversed && billStatus.reversed, hideVoided && billStatus.voided]
  if (wanted.length === 1 || !hidden.some(Boolean)) return ifAny(wanted)
  return (ifAny(wanted) ?? Object.values(billStatus)).filter((status) => !hidden.includes(status))
}

/** Parses a request. Kinds of bills that the report does not have are ignored. */
export function parseQuery(call: Call, kinds?: number[], own: Names = {}): ReportQuery {
  const filled = (names: string[]) =>
    names.map((name) => call.data[name]).find((value) => value != null && value !== '')
  const named = Object.entries({ ...usualNames, ...own }).map(([word, names]) => [word, filled(names)])
  const given = read(description, Object.fromEntries(named))
  const { dueFrom, dueTo, hideReversed, byCategory, showZero } = given
  // "0" is the root of the category tree, which means all.
  const categories = (of: string[]) => ifAny(list(of).filter((id) => id !== '0'))
  const [ofGoods, ofPartners] = [categories(given.goodsCategories), categories(given.partnerCategories)]
  return {
    dueFrom,
    dueTo,
    hideReversed,
    byCategory,
    showZero,
    ...paging(call.data),
    from: given.from || '0000-00-00',
    to: given.to || '9999-99-99',
    search: given.search.toLowerCase(),
    number: given.number.replaceAll('*', '').toUpperCase(),
    kind: ifAny(intersect(given.kinds, kinds)!) ?? kinds,
    status: statusesOf(given.statuses, hideReversed, given.hideVoided),
    execution: ifAny(given.execution),
    partner: intersect(ifAny(given.partner), ofPartners && partnersOf(ofPartners)),
    goods: intersect(ifAny(given.goods), ofGoods && goodsOf(ofGoods)),
    storehouse: ifAny(given.storehouses),
    workplace: workplaceOf(call).storehouseIds,
    handler: ifAny(given.handler.map(plain)),
    department: ifAny(branches(departments, given.department, 'parentId')),
    carrier: ifAny(given.carrier),
    account: ifAny(given.account),
  }
}

export const handlersNamed = (search: string): string[] =>
  members
    .find()
    .filter(({ realname, pinYinCode = '' }) => `${realname}\n${pinYinCode}`.toLowerCase().includes(search))
    .map(({ userId }) => userId)
