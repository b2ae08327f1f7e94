import {
  getCurrentPeriodStartDate,
  getMonthEndDate,
  getMonthStartDate,
  getTodayDate,
  GetDateStr,
  getWeekEndDate,
  getWeekStartDate,
  getYear,
} from '@/common/utils/dateFormatter'
import type { AccountBook } from '@/common/utils/session'
import { storage } from '@/platform/storage'
import type { Choice } from './filter'

/** The times that every report and list offers. What a week or a year is differs a little among them. */

const datePresets = ['今日', '本周', '本月', '本年', '去年', '当前账期', '自定义']
export const thisMonth = 2
const ownDates = 6

export const presetOptions = datePresets.map((text, preset) => ({ value: String(preset), text }))

export interface DateRules {
  week?: 'monday' | 'sunday'
  /** This year goes on until its last day, not until today. */
  wholeYear?: boolean
  /** The accounting period, or all the time since the account book was opened. */
  since?: 'period' | 'opening'
  /** Said of a first day that lies after the last one, where it is not the usual text. */
  lateStart?: string
  /** Own dates ask the server as soon as they are chosen, before one of them is set. */
  asksAtOnce?: boolean
  /** Chosen once more, own dates stay in force and their row closes. */
  folds?: boolean
  /** Their row has a button that asks again. */
  withButton?: boolean
}

export const earlyEnd = '结束时间不能小于开始时间！'

/** Weeks and years as the calendar on the wall shows them. */
export const calendar: DateRules = {
  week: 'sunday',
  wholeYear: true,
  lateStart: earlyEnd,
  asksAtOnce: true,
}

/** A preset with its dates, counted on the day of the call; own dates have none of their own. */
export function presetChoice(preset: number, { week = 'monday', wholeYear, since = 'period' }: DateRules = {}): Choice {
  const today = getTodayDate()
  const weekday = new Date().getDay()
  const opened = storage.get<AccountBook>('account_book_info')?.enableDate || today
  const ranges = [
    [today, today],
    week === 'monday' ? [getWeekStartDate(), getWeekEndDate()] : [GetDateStr(weekday), GetDateStr(weekday - 6)],
    [getMonthStartDate(), getMonthEndDate()],
    [getYear('s'), wholeYear ? getYear('e') : today],
    [getYear('s', -1), getYear('e', -1)],
    [since === 'period' ? getCurrentPeriodStartDate() : opened, today],
  ]
  const [startDate, endDate] = ranges[preset]
  return { value: String(preset), text: datePresets[preset], range: { startDate, endDate } }
}

/** A time after the user has chosen another preset. Own dates begin as those that stood there. */
export const withPreset = (choice: Choice, preset: number, rules?: DateRules): Choice => ({
  ...choice,
  ...(preset === ownDates ? { value: String(preset), text: datePresets[preset] } : presetChoice(preset, rules)),
})

export const hasOwnDates = (choice?: Choice) => choice?.value === String(ownDates) && !choice.off
