import { billKinds } from '@rules/bill/kinds'
import { billStatus } from '@rules/bill/types'
import { paging, text, type Call, type Routes } from '../core/api'
import { may } from '../access/books'
import { bills, type BillFilter } from '../bills/store'
import { fromUnits } from '../ledger/figures'
import { billFilter, day, given, statuses } from './filter'
import { rowsOfBills, withoutCosts } from './rows'

/** The lists in which bills are found again, each with what all its bills come to. */

const dateFields = ['outTime', 'putTime', 'createTime', 'orderTime']

/** Sales are collected or not, purchases settled, settled in part or open; 3 stands for the voided ones. */
function closingOf({ collectionState, closingStatus }: Call['data']): string[] {
  const collected = text(collectionState)
  if (collected) return collected === '1' ? ['2'] : ['0', '1']
  const asked = text(closingStatus)
  return asked && asked !== '3' ? [asked] : []
}

function filterOf(call: Call, types: number[]): BillFilter {
  const { data, member } = call
  const asked = Number(given(data, 'orderType', 'buyType'))
  const kinds = (types.includes(asked) ? [asked] : types).filter((type) => may(member, billKinds[type].menu, 'view'))
  const asksVoided = text(data.closingStatus) === '3'
  const status = asksVoided ? String(billStatus.voided) : given(data, 'orderStatus', 'buyOrderStatus', 'orderState')
  return {
    ...billFilter(call, kinds, statuses(status, data.hideRedRushFlag, data.hideInvalidFlag)),
    closing: closingOf(data),
    from: day(data, ...dateFields.map((field) => `${field}_begin`)),
    to: day(data, ...dateFields.map((field) => `${field}_end`)),
  }
}

/** The prices of purchases are costs. */
const amounts = ['allPrice', 'receivablePrice', 'owePrice', 'billAccount', 'payPrice', 'rebatePrice'] as const

function listRoutes(path: string, types: number[]): Routes {
  const isPurchase = types.some((type) => billKinds[type].trade === 'buys')
  const hide = <T extends object>(call: Call, rows: T[]) =>
    isPurchase ? withoutCosts(call, rows, amounts as unknown as (keyof T)[]) : rows
  const list = (call: Call) => {
    const { records, ...counts } = bills.page(filterOf(call, types), paging(call.data))
    return { ...counts, records: hide(call, records.map(rowsOfBills(call.book.id))) }
  }
  const total = (call: Call) => {
    const { total: totalCount, due } = bills.sums(filterOf(call, types))
    return hide(call, [{ totalCount, billAccount: fromUnits(due), allPrice: fromUnits(due) }])[0]
  }
  return {
    [`GET ${path}/queryPageList`]: list,
    [`GET ${path}/queryPageListTotal`]: total,
    [`GET ${path}/list`]: list,
    [`GET ${path}/listTotal`]: total,
    [`GET ${path}/queryRecords`]: list,
    [`GET ${path}/queryRecordsTotal`]: total,
  }
}

const paths = new Map<string, number[]>()
for (const { path, type } of Object.values(billKinds)) paths.set(path, [...(paths.get(path) ?? []), type])

export default Object.assign({}, ...[...paths].map(([path, types]) => listRoutes(path, types))) as Routes
