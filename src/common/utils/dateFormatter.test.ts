/*
 * Checks the date functions on a clock that stands still in a fixed time zone, then the reading of
 * the accounting period with a stubbed `fetch`. The period tests pass data through the storage:
 * the current account book goes in there, and the start of the period is read back from there.
 */
import { storage } from '@/platform/storage'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as dates from './dateFormatter'

beforeEach(() => {
  // West of Greenwich a date that is read as UTC falls on the day before.
  vi.stubEnv('TZ', 'America/Lima')
  // Only `Date` is replaced, so real timers go on while a test awaits a request.
  vi.useFakeTimers({ toFake: ['Date'] })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.unstubAllGlobals()
})

/**
 * The text is local time, so `getTime` must give the same text back. A day without a time means
 * its midnight.
 */
const at = (text: string) => vi.setSystemTime(dates.readDate(text))

// The first two rows are one second apart. Sunday, 3 March, is six days after its Monday, 26
// February, and at midnight the next week begins.
test.each([
  ['2024-03-03 23:59:59', '2024-02-26 2024-03-03', '2024-03-01 2024-03-31', '2024-02-01 2024-02-29'],
  ['2024-03-04 00:00:00', '2024-03-04 2024-03-10', '2024-03-01 2024-03-31', '2024-02-01 2024-02-29'],
  ['2024-01-31 08:05:09', '2024-01-29 2024-02-04', '2024-01-01 2024-01-31', '2023-12-01 2023-12-31'],
  ['2024-12-31 12:00:00', '2024-12-30 2025-01-05', '2024-12-01 2024-12-31', '2024-11-01 2024-11-30'],
])('at %s the week is %s, the month %s, the last month %s', (now, week, month, lastMonth) => {
  at(now)
  expect(dates.getTime()).toBe(now)
  expect(`${dates.getWeekStartDate()} ${dates.getWeekEndDate()}`).toBe(week)
  expect(`${dates.getMonthStartDate()} ${dates.getMonthEndDate()}`).toBe(month)
  expect(`${dates.getLastMonthStartDate()} ${dates.getLastMonthEndDate()}`).toBe(lastMonth)
})

test('dates are computed across the ends of months and years', () => {
  at('2024-03-01')
  // `GetDateStr` counts days backwards and `getNextDate` forwards, so 1 means yesterday here and
  // tomorrow in the next line.
  expect(dates.GetDateStr(1)).toBe('2024-02-29')
  expect(dates.getNextDate('2023-12-31', 1)).toBe('2024-01-01')
  expect(dates.getDaysInOneMonth(dates.readDate('2024-02-10'))).toBe(29)
  expect(dates.getYear('s', -1)).toBe('2023-01-01')
  expect(dates.getYear()).toBe('2024-01-01/2024-12-31')
})

// Refused means that the start is after the end. An empty end gives an invalid date, and comparing
// with that is false.
test.each([
  ['2024-03-02', '2024-03-01', true],
  ['2024-03-01', '2024-03-01', false],
  ['2024-03-01', '2024-03-02', false],
  ['2024-03-01', '', false],
])('a range from %s to %s is refused: %s', (start, end, refused) => {
  expect(dates.startBeforeEnd(start, end)).toBe(refused)
})

/**
 * Makes a new response at each call, because a body can be read only once.
 */
const answerWith = (body: object) => vi.fn(async () => Response.json(body))

test('the accounting period starts on the date from the server or, without one, with the month', async () => {
  at('2024-05-20')
  const fetch = answerWith({ success: true, result: { enableDate: '2024-04-01 00:00:00' } })
  vi.stubGlobal('fetch', fetch)
  await dates.syncAccountPeriodCache()
  // Without the id of an account book nothing is requested, and the first day of the month takes
  // the place of the missing date.
  expect(fetch).not.toHaveBeenCalled()
  expect(dates.getCurrentPeriodStartDate()).toBe('2024-05-01')

  storage.set('account_book_info', { id: '7' })
  await dates.syncAccountPeriodCache()
  expect(dates.getCurrentPeriodStartDate()).toBe('2024-04-01')
})

test.each([
  ['a refusal', answerWith({ success: false, message: '没有权限', result: null })],
  ['a lost connection', vi.fn().mockRejectedValue(new TypeError('offline'))],
  [
    'a reply for an account book that is no longer the current one',
    vi.fn(async () => {
      // The account book changes while the request for 7 is running, so the date in the reply must
      // not be stored for 8.
      storage.set('account_book_info', { id: '8' })
      return Response.json({ success: true, result: { enableDate: '2024-04-01' } })
    }),
  ],
])('%s does not change the stored start of the period', async (_, fetch) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.stubGlobal('fetch', fetch)
  storage.set('account_book_info', { id: '7' })
  // The blanks are trimmed when the date is read.
  storage.set('current_account_period_start', ' 2024-02-01 ')
  await dates.syncAccountPeriodCache()
  // Without this check, the test would also pass if nothing had been requested.
  expect(fetch).toHaveBeenCalled()
  expect(dates.getCurrentPeriodStartDate()).toBe('2024-02-01')
})
