/*
 * Checks the preset date ranges on chosen days, and the filling of date patterns.
 */
import { storage } from '@/platform/storage'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fillDatePattern, getAppointedDate } from './dateRanges'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

// The first two rows are the Monday and the Sunday of one week, which must give the same range.
// There is no preset 6, so both dates are empty.
test.each([
  ['2024-02-26T12:00', 1, '2024-02-26', '2024-03-03'],
  ['2024-03-03T12:00', 1, '2024-02-26', '2024-03-03'],
  ['2024-02-10T12:00', 2, '2024-02-01', '2024-02-29'],
  ['2024-02-10T12:00', 3, '2024-01-01', '2024-12-31'],
  ['2024-02-10T12:00', 4, '2023-01-01', '2023-12-31'],
  ['2024-05-10T12:00', 5, '2024-03-01', '2024-05-10'],
  ['2024-05-10T12:00', 6, '', ''],
])('on %s preset %i runs from %s to %s', (now, preset, startDate, endDate) => {
  vi.setSystemTime(new Date(now))
  storage.set('account_book_info', { id: '7', enableDate: '2024-03-01' })
  expect(getAppointedDate(preset)).toEqual({ startDate, endDate })
})

// One letter gives the bare number and two give a leading zero, while yy keeps the last two digits
// of the year.
test.each([
  ['2024-03-05 09:07:00', 'yyyy-MM-dd hh:mm', '2024-03-05 09:07'],
  ['2024-03-05', 'yy年M月d日 h:m:s', '24年3月5日 0:0:0'],
])('%s as %s is %s', (date, pattern, text) => {
  expect(fillDatePattern(date, pattern)).toBe(text)
})
