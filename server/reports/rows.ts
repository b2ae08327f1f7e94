import { hiddenFigure } from '@rules/exact'
import { billKinds } from '@rules/bill/kinds'
import type { TradeBill } from '@rules/bill/types'
import { headToWire } from '@rules/bill/wire'
import { getOrderStatusText } from '@rules/bill/status'
import { paging, type Call } from '../core/api'
import { members, seesCosts } from '../access/books'
import type { Head } from '../bills/store'
import type { Master } from '../records/masters'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'

/** Bills and figures on their way into a list. */

/** Costs and what shows them by subtraction are hidden from those who may not see them. */
export function withoutCosts<T extends object>(call: Call, rows: T[], fields: (keyof T)[]): T[] {
  if (seesCosts(call.member)) return rows
  const masks = Object.fromEntries(fields.map((field) => [field, hiddenFigure]))
  return rows.map((row) => ({ ...row, ...masks }))
}

/** One page of rows that are all at hand. */
export function pageOf<T>(data: Call['data'], rows: T[]) {
  const { pageNo, pageSize } = paging(data)
  return {
    records: rows.slice((pageNo - 1) * pageSize, pageNo * pageSize),
    total: rows.length,
    pages: Math.ceil(rows.length / pageSize),
  }
}

/** Only the rows of the page are worked out. */
export function rowsOfPage<T>(data: Call['data'], ids: string[], row: (id: string) => T) {
  const { records, ...counts } = pageOf(data, ids)
  return { ...counts, records: records.map(row) }
}

/** Each record is read once for a whole list. */
export function reader<T>(read: (id: string) => T) {
  const known = new Map<string, T>()
  return (id: string): T => {
    if (!known.has(id)) known.set(id, read(id))
    return known.get(id)!
  }
}

const closingTexts: Record<string, string> = { 0: '未结销', 1: '部分结销', 2: '已结销' }
const executionTexts = ['未完成', '已完成', '已终止']

export const extensions = (record: Master | undefined, field: string) =>
  Object.fromEntries([1, 2, 3, 4, 5].map((number) => [`${field}${number}`, record?.[`${field}${number}`] ?? '']))

export const goodsExtensions = (record: Master | undefined) =>
  [1, 2, 3, 4, 5].map((sort) => ({ sort, fieldValue: record?.[`extendField${sort}`] ?? '' }))

/** Makes the rows of a list of bills: what the head holds, with the texts of its codes. */
export function rowsOfBills(hmxAccountBookId: string) {
  const partner = reader((id) => partners.get(id))
  const storehouse = reader((id) => warehouses.get(id))
  const handler = reader((userId) => members.first({ hmxAccountBookId, userId })?.realname ?? '')
  return (given: Head) => {
    const { summary, kind, ...head } = given as Head<TradeBill>
    const status = getOrderStatusText(head.status)
    const place = storehouse(head.hmxStorehouseId)
    const company = partner(head.hmxCompanyId)
    const closing = head.status === 10 ? '已作废' : closingTexts[head.closingStatus]
    return {
      ...headToWire(kind, head, head),
      createTime: head.date,
      summary,
      orderStatus_dictText: status,
      buyOrderStatus_dictText: status,
      status_dictText: executionTexts[head.execution],
      orderType_dictText: billKinds[kind].name,
      buyType_dictText: billKinds[kind].name,
      hmxCompanyId_dictText: company?.companyName ?? head.hmxCompanyName,
      sysUserId_dictText: handler(head.sysUserId),
      hmxStorehouseId_dictText: place?.storehouseName ?? '',
      hmxOutStorehouseId_dictText: place?.storehouseName ?? '',
      closingStatus_dictText: closing,
      collectionState_dictText: head.closingStatus === '2' ? '已收款' : '未收款',
      isReplacementOrder_dictText: head.isSupplement ? '是' : '否',
      orderExtendFields: head.extendFields,
      ...extensions(company, 'companyExtendField'),
      ...extensions(place, 'storehouseExtendField'),
    }
  }
}
