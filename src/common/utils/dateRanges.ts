/*
 * Turns the number of a preset into a first and a last day, and writes dates in a given pattern.
 * The presets follow the phone's clock at the time of the call, and the one for the account book
 * also needs its stored opening date.
 */
import { storage } from '@/platform/storage'
import {
  add0,
  getMonthEndDate,
  getMonthStartDate,
  getTodayDate,
  getWeekEndDate,
  getWeekStartDate,
  getYear,
  readDate,
} from './dateFormatter'
import type { AccountBook } from './session'

export interface DateRange {
  startDate: string
  endDate: string
}

/** 0 today, 1 this week, 2 this month, 3 this year, 4 last year, 5 since the account book was opened. */
export function getAppointedDate(preset: number): DateRange {
  const today = getTodayDate()
  // The position in this list is the number of the preset, so the order must stay. Without a
  // stored opening date, the last range is just today.
  const ranges = [
    [today, today],
    [getWeekStartDate(), getWeekEndDate()],
    [getMonthStartDate(), getMonthEndDate()],
    [getYear('s'), getYear('e')],
    [getYear('s', -1), getYear('e', -1)],
    [storage.get<AccountBook>('account_book_info')?.enableDate || today, today],
  ]
  const [startDate, endDate] = ranges[preset] ?? ['', '']
  return { startDate, endDate }
}

/** Fills a pattern such as "yyyy-MM-dd hh:mm" from a date text. */
export function fillDatePattern(text: string, pattern: string): string {
  const date = readDate(text)
  // Case matters: M is the month and m the minute. Only the first run of each letter is filled.
  const parts: [RegExp, number][] = [
    [/M+/, date.getMonth() + 1],
    [/d+/, date.getDate()],
    [/h+/, date.getHours()],
    [/m+/, date.getMinutes()],
    [/s+/, date.getSeconds()],
  ]
  const withYear = pattern.replace(/y+/, (run) => String(date.getFullYear()).slice(-run.length))
  return parts.reduce(
    (filled, [letters, value]) => filled.replace(letters, (run) => String(run.length > 1 ? add0(value) : value)),
    withYear,
  )
}
