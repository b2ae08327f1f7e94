import type { Search, Source } from '@/features/report/definition'
import type { Figure } from '@/features/report/figures'
import type { ChooseFilter, Filter, Query } from '@/features/report/filter'
import { goodsCategory, oneOf, partner, period, withName } from '@/features/report/filters'
import { count } from './rows'

/** What narrows the lists of bills, where it is not what narrows a report. */

export const lateStart = '结束时间不能小于开始时间！'

export const days = (from: string, to: string): Filter => period(from, to, { week: 'sunday', lateStart })

export const daysWithTime = (more = {}): Filter =>
  period('startDate', 'finishDate', { withTime: true, week: 'sunday', lateStart, ...more })

/** The partner picker answers each list under a name of its own. */
export const pickedPartner = (key: string, label: string, event = 'selectCompany-djcx'): ChooseFilter => ({
  ...partner(key, label),
  async pick(page) {
    type Answer = [{ companyId: string; companyName: string }]
    const [picked] = (await page.ask<Answer>('/pages/wanglai_company/wanglai_company', { isSelect: true }, event)) ?? []
    return picked && { value: String(picked.companyId), text: picked.companyName }
  },
})

export const changedPartner = withName(pickedPartner('companyId', '选择往来单位'), 'companyName', '')

export const listedCategory: ChooseFilter = { ...goodsCategory('goodsTypeId'), pick: undefined }

export const stockStatus = oneOf('billStatus', '单据状态', [
  ['5', '已审核'],
  ['0', '未审核'],
])

/** Shows this choice until the user makes his own. */
export const assuming = (filter: ChooseFilter, value: unknown): ChooseFilter => {
  const option = Array.isArray(filter.options) && filter.options.find((option) => option.value === String(value))
  return option ? { ...filter, start: () => ({ ...option, assumed: true }) } : filter
}

export const searchOf = (placeholder: string, ...keys: string[]): Search => ({ placeholder, keys, on: 'pause' })

/** The keys that a list sends although none of its filters sets them. */
export const blank = (keys: string): Query => Object.fromEntries(keys.split(/\s+/).map((key) => [key, '']))

/** A list whose totals are told at the same path with "Total" behind it. */
export const withTotals = (path: string, fixed: Query, figures: Figure[] = []): Source => ({
  request: { method: 'GET', path, fixed },
  totals: { path: `${path}Total`, figures: [count, ...figures] },
})
