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

/** The presets of date filters, such as 本周. Lists differ in the first day of a week and the last day of a year. */

const datePresets = ['今日', '本周', '本月', '本年', '去年', '当前账期', '自定义']
export const thisMonth = 2
const ownDates = 6

export const presetOptions = datePresets.map((text, preset) => ({ value: String(preset), text }))

export interface DateRules {
  week?: 'monday' | 'sunday'
  /** 本年 ends with the last day of the year instead of today. */
  wholeYear?: boolean
  /** Where 当前账期 starts: with the accounting period, or with the opening of the account book. */
  since?: 'period' | 'opening'
  /** The message for a first day after the last one, if it is not the usual text. */
  lateStart?: string
  /** Choosing 自定义 reloads the list at once, before a date is set. */
  asksAtOnce?: boolean
  /** Choosing 自定义 again hides the row with the dates, which still apply. */
  folds?: boolean
  /** Shows a button for reloading beside custom dates. */
  withButton?: boolean
}

export const earlyEnd = '结束时间不能小于开始时间！'

/** Weeks from Sunday to Saturday, and whole years. */
export const calendar: DateRules = {
  week: 'sunday',
  wholeYear: true,
  lateStart: earlyEnd,
  asksAtOnce: true,
}

/** The choice of a preset with its dates, as of today. Not for 自定义, which has no dates of its own. */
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

/** Changes the preset of a choice. With 自定义, the previous dates stay until the user changes them. */
export const withPreset = (choice: Choice, preset: number, rules?: DateRules): Choice => ({
  ...choice,
  ...(preset === ownDates ? { value: String(preset), text: datePresets[preset] } : presetChoice(preset, rules)),
})

export const hasOwnDates = (choice?: Choice) => choice?.value === String(ownDates) && !choice.off
