import type { ListDefinition, Search, Source } from '@/features/report/definition'
import type { Figure } from '@/features/report/figures'
import type { Choice, ChooseFilter, Filter, Query } from '@/features/report/filter'
import { earlyEndMessage, type DateRules } from '@/features/report/dates'
import {
  billStatus,
  goodsCategory,
  handler,
  withoutClearing,
  moneyAccount,
  partner,
  period,
  warehouse,
  withAll,
  withName,
} from '@/features/report/commonFilters'
import { goodsCategories, handlers, moneyAccounts, warehouses, type ReadOptions } from '@/features/report/sources'
import { billStatus as statuses } from '@rules/bill/types'
import { count } from './rows'

/** The filters of document lists, if they differ from those of reports. */

export const listDates: DateRules = {
  lateStartMessage: earlyEndMessage,
  reloadsAtOnce: true,
  togglesDates: true,
}

export const daysWithTime = (rules = listDates): Filter =>
  period('startDate', 'finishDate', { ...rules, withTime: true })

/** A filter that shows the server's message if its options cannot be read. */
const showingErrors =
  (filter: (key: string, label?: string) => ChooseFilter, read: (how: ReadOptions) => Promise<Choice[]>) =>
  (key: string, label?: string, query?: Query): ChooseFilter => ({
    ...withAll(filter(key, label)),
    options: () => read({ query, showsError: true }),
  })

export const storehouse = showingErrors(warehouse, warehouses)
export const staff = showingErrors(handler, handlers)
export const account = showingErrors(moneyAccount, moneyAccounts)

const untouched: Choice = { value: '', text: '', setByPage: true }

/** The same filter, but its key is left out of the request until the user has changed it or applied the panel. */
export const sentOnceSet = <F extends Filter>(filter: F): F => ({
  ...filter,
  start: () => untouched,
  fields: (choice) => (choice === untouched ? {} : filter.fields(choice)),
})

/** A partner filter. `event` is the event with which the partner picker answers this list. */
export const pickedPartner = (key: string, label: string, event = 'selectCompany-djcx'): ChooseFilter => ({
  ...partner(key, label),
  async pick(page) {
    type Answer = [{ companyId: string; companyName: string }]
    const [picked] =
      (await page.openForResult<Answer>('/pages/wanglai_company/wanglai_company', { isSelect: true }, event)) ?? []
    return picked && { value: String(picked.companyId), text: picked.companyName }
  },
})

/** The partner filter for receivable and payable adjustments. */
export const adjustedPartner = sentOnceSet(
  withName(withoutClearing(pickedPartner('companyId', '选择往来单位')), 'companyName', ''),
)

/** A filter that offers the goods categories as options, instead of opening the page with all categories. */
export const categoryOptions: ChooseFilter = {
  ...showingErrors(goodsCategory, goodsCategories)('goodsTypeId'),
  pick: undefined,
}

export const stockStatus = billStatus('billStatus', [statuses.audited, statuses.saved])

/** The same filter with a preset option, until the user chooses another. */
export const withPresetOption = (filter: ChooseFilter, value: unknown): ChooseFilter => {
  const option = Array.isArray(filter.options) && filter.options.find((option) => option.value === String(value))
  return option ? { ...filter, start: () => ({ ...option, setByPage: true }) } : filter
}

export const searchOf = (placeholder: string, ...keys: string[]): Search => ({ placeholder, keys, on: 'pause' })

/** Empty parameters, which the server expects even if no filter sets them. */
export const blank = (keys: string): Query => Object.fromEntries(keys.split(/\s+/).map((key) => [key, '']))

/** The requests of a list whose totals have the same path with "Total" appended. */
export const withTotals = (path: string, fixed: Query, figures: Figure[] = []): Source => ({
  request: { method: 'GET', path, fixed },
  totals: { path: `${path}Total`, figures: [count, ...figures] },
})

/** The same request without the dates. */
export const undated = ({ request, totals }: Source, dateKeys: string): Source => ({
  request: { ...request, forced: blank(dateKeys) },
  totals,
})

/** Lists waiting bills of all dates until the user sets a filter, because the to-do page counts them all. */
export const undatedAtFirst = (source: Source, dateKeys: string): Pick<ListDefinition, 'sourceAfter'> => ({
  sourceAfter: (_changed, filtered) => (filtered ? source : undated(source, dateKeys)),
})
