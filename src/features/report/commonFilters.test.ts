/*
 * Checks the report filters and the list logic of `useList` together, with the HTTP layer mocked
 * and the clock set to 2026-03-11 before each test. Requests through `httpAction` are recorded in
 * `sent`, and the list tests judge mainly by the queries found there. `sent` and `goodsSent` are
 * shared by the tests and not emptied between them, so requests are read from the end with
 * `at(-1)`, not by a fixed index.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { longList, pageOf } from '@/components/paging'
import { withNameInList } from '@/features/goods/names'
import { storage } from '@/platform/storage'
import { presetChoice, thisMonth, withPreset } from './dates'
import type { ListDefinition } from './definition'
import { initialChoices, queryOf, ticked, type Choice, type Filter } from './filter'
import {
  billStatuses,
  duePeriod,
  goods,
  hideReversed,
  kinds,
  period,
  textFilter,
  warehouse,
  withName,
} from './commonFilters'
import { firstGoods, partnersNamed } from './sources'
import { formatAuxiliaryNum } from './families/stockCard'
import { useList } from './useList'

/**
 * Exactly `longList` rows: at this length a plain list no longer counts as the last page, unlike
 * the one-row reply below.
 */
const many = Array.from({ length: longList }, (_, index) => ({ id: String(index) }))
/** The requests in the order in which they were sent. */
const sent = vi.hoisted(() => [] as { path: string; query: Record<string, unknown> }[])
/**
 * `vi.mock` is moved above the imports, so what its factory uses must come from `vi.hoisted`.
 * `getAction` returns this very array: a test pushes its goods before asking for them.
 */
const goodsSent = vi.hoisted(() => [] as object[])
vi.mock('@/common/http/interface', () => ({
  getAction: async () => ({ success: true, result: goodsSent }),
  httpAction: async (_method: string, path: string, query: Record<string, unknown>) => {
    sent.push({ path, query })
    return { code: 200, result: path === '/sum' ? { total: 3 } : path === '/many' ? many : [{ id: '1' }] }
  },
}))

// A Wednesday.
beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 11) }))
afterEach(() => void vi.useRealTimers())

/**
 * Created before the clock is faked, which does no harm because `start` works out its dates only
 * when called.
 */
const due = duePeriod('from', 'to', '发货日期')
const chosen = { value: '7', text: '钉子' }

// The choices are functions because this table is built when the file loads, before `beforeEach`
// sets the clock. In the fourth case, 自定义 replaces only the value and text of 去年, so the range of
// 2025 stays. `due` starts with `off`, hence the empty dates; a choice from `presetChoice` lacks
// that mark and sends its range.
test.for<[Filter, (() => Choice) | undefined, object]>([
  [period('a', 'b'), undefined, { a: '2026-03-01', b: '2026-03-31' }],
  [period('a', 'b', { withTime: true }), () => presetChoice(0), { a: '2026-03-11 00:00:00', b: '2026-03-11 23:59:59' }],
  [period('a', 'b'), () => presetChoice(1), { a: '2026-03-09', b: '2026-03-15' }],
  [period('a', 'b'), () => withPreset(presetChoice(4), 6), { a: '2025-01-01', b: '2025-12-31' }],
  [due, undefined, { from: '', to: '' }],
  [due, () => presetChoice(3, { wholeYear: true }), { from: '2026-01-01', to: '2026-12-31' }],
  [billStatuses('status'), undefined, { status: '5,0,10,20' }],
  [kinds('types', [6, 7]), undefined, { types: '6,7' }],
  [hideReversed('hide'), undefined, { hide: true }],
  [withName(goods('id'), 'name'), undefined, { id: '', name: '商品名称' }],
  [withName(goods('id'), 'name'), () => chosen, { id: '7', name: '钉子' }],
])('a filter sends its initial choice, or that of the user: %#', ([filter, choice, query]) => {
  expect(queryOf([filter], choice ? { [filter.key]: choice() } : initialChoices([filter]))).toEqual(query)
})

/**
 * `more` replaces whole properties, so passing `panel: []` removes these three filters. `hide`
 * starts unticked here so that a sent `true` can only come from a choice.
 */
const list = (more: Partial<ListDefinition> = {}) => {
  const panel = [warehouse('store'), textFilter('number'), hideReversed('hide', false)]
  const definition: ListDefinition = { request: { method: 'GET', path: '/rows' }, panel, ...more }
  return useList(
    () => definition,
    () => 10,
  )
}
const inPanel = { store: chosen, number: { value: 'XS', text: '' }, hide: ticked }

test('if the panel is closed without 查询, only some of its filters apply, from the next reload on', async () => {
  const { load, leavePanel, shown } = list()
  await load(1)
  leavePanel(inPanel)
  await load(2)
  // Page 2 must continue the query of page 1, or rows of two different results would be mixed.
  expect(sent.at(-1)!.query).toEqual({ store: '', number: '', hide: false, pageNo: 2, pageSize: 10 })
  await load(1)
  // The text field and the checkbox are marked `direct` and apply now; the warehouse is not, so
  // its choice is dropped.
  expect(sent.at(-1)!.query).toMatchObject({ store: '', number: 'XS', hide: true })
  expect(shown.value.store).toBeUndefined()
})

test('a list that stays open overnight shows the new day, unless the user has set the dates', async () => {
  const dates = period('from', 'to')
  const { load, choose, isOfEarlierDay } = list({ bar: [dates], panel: [] })
  const daysOfTomorrow = async (choice: () => Choice) => {
    // The last day of a year, so that the day, the month and the year all change overnight.
    vi.setSystemTime(new Date(2026, 11, 31))
    choose({ from: choice() })
    await load(1)
    expect(isOfEarlierDay()).toBe(false)
    const { from: before } = sent.at(-1)!.query
    vi.setSystemTime(new Date(2027, 0, 1))
    // Asked before the reload, which renews the dates and with them the answer.
    const isOutdated = isOfEarlierDay()
    await load(1)
    const { from, to } = sent.at(-1)!.query
    expect(isOutdated).toBe(from !== before)
    return [from, to]
  }
  expect(await daysOfTomorrow(() => presetChoice(0))).toEqual(['2027-01-01', '2027-01-01'])
  expect(await daysOfTomorrow(() => presetChoice(thisMonth))).toEqual(['2027-01-01', '2027-01-31'])
  // 自定义 keeps the range it took over from 今日, so the first day is unchanged and the list does not
  // count as outdated.
  expect(await daysOfTomorrow(() => withPreset(presetChoice(0), 6))).toEqual(['2026-12-31', '2026-12-31'])
})

test('a reply that is a plain list is the only page, and the request for totals has the same parameters', async () => {
  const { load, apply, sums } = list({ totals: { path: '/sum' } })
  apply(inPanel)
  const { success, result } = await load(1)
  expect({ success, ...pageOf(result, []) }).toEqual({ success: true, rows: [{ id: '1' }], last: true })
  // `load` does not wait for the totals, so their request has to finish before `sums` is checked.
  await vi.runAllTimersAsync()
  expect(sent.at(-2)).toEqual({ path: '/sum', query: sent.at(-1)!.query })
  expect(sums.value).toEqual({ total: 3 })
})

test('if the server sends all rows for every page, none is shown twice', async () => {
  const { load } = list({ request: { method: 'GET', path: '/many' } })
  const first = pageOf((await load(1)).result, [])
  expect(first).toEqual({ rows: many, last: false })
  // `pageOf` leaves out rows that are already in the earlier pages. Nothing new remains, which
  // marks the end of the list.
  expect(pageOf((await load(2)).result, [first.rows])).toEqual({ rows: [], last: true })
})

test('the stored partners whose name contains the search text are found by id', () => {
  storage.set('WLDW', [
    { id: '1', companyName: '老街水暖' },
    { id: '2', companyName: '新街五金' },
  ])
  // 街 occurs in both names, giving "1,2". No match and an empty search text both give undefined.
  expect(['街', '五金', '码头', ''].map(partnersNamed)).toEqual(['1,2', '2', undefined, undefined])
})

test('where goods may share a name, the filter and the rows of a report tell them apart', async () => {
  const record = { id: '1', goodsName: '语文一年级上册', specs: '苏教版', goodsNumber: '11112' }
  goodsSent.push(record)
  const shownNames = async () => [(await firstGoods()())[0].text, withNameInList(record).goodsName]
  expect(await shownNames()).toEqual(['语文一年级上册', '语文一年级上册'])
  // The same record gets a longer name afterwards, so the setting must be read at each call, not
  // once at loading.
  storage.set('sysConfigList', { allow_goods_name_repeat: true })
  expect(await shownNames()).toEqual(Array(2).fill('语文一年级上册 苏教版 11112'))
})

test('quantities in several units are shown without trailing zeros', () => {
  // Each number is trimmed on its own, and a point left without decimals goes too: "10." becomes
  // "10".
  expect(['2.500箱3.000个', '10.', null].map(formatAuxiliaryNum)).toEqual(['2.5箱3个', '10', ''])
})
