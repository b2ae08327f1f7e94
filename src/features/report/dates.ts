import { getCurrentPeriodStartDate, getTodayDate } from '@/common/utils/dateFormatter'
import { getAppointedDate } from '@/common/utils/dateRanges'
import type { Choice } from './filter'

/** The presets of date filters, such as 本周. A preset is known by its place in `datePresets`. */

const datePresets = ['今日', '本周', '本月', '本年', '去年', '当前账期', '自定义']
export const thisMonth = 2
const thisYear = 3
const currentPeriod = 5
/** 自定义: the user sets the first and the last day. */
const customDates = 6

export const presetOptions = datePresets.map((text, preset) => ({ value: String(preset), text }))

/** How the presets of a date filter work. Lists differ in this. */
export interface DateRules {
  /** 本年 ends with the last day of the year instead of today. */
  wholeYear?: boolean
  /** The first day of 当前账期: that of the accounting period (the default), or the day the account book was opened. */
  since?: 'period' | 'opening'
  /** The message when the user sets a first day after the last one. Without it, `DateRow` has a text. */
  lateStartMessage?: string
  /** Choosing 自定义 reloads the list at once, not only when the user sets a date. */
  reloadsAtOnce?: boolean
  /** Choosing 自定义 a second time hides the row with the dates. They still apply. */
  togglesDates?: boolean
  /** Shows a button for reloading beside custom dates. */
  reloadButton?: boolean
}

/** The message when the user sets a last day before the first one. */
export const earlyEndMessage = '结束时间不能小于开始时间！'

/** The rules of several lists. */
export const calendar: DateRules = {
  wholeYear: true,
  lateStartMessage: earlyEndMessage,
  reloadsAtOnce: true,
}

/** The choice of a preset, with its dates as of today. Not for 自定义, whose dates come from the user. */
export function presetChoice(preset: number, { wholeYear, since = 'period' }: DateRules = {}): Choice {
  const range = getAppointedDate(preset)
  if (preset === thisYear && !wholeYear) range.endDate = getTodayDate()
  if (preset === currentPeriod && since === 'period') range.startDate = getCurrentPeriodStartDate()
  return { value: String(preset), text: datePresets[preset], range }
}

/** The choice after the user has changed the preset. 自定义 starts with the previous dates. */
export const withPreset = (choice: Choice, preset: number, rules?: DateRules): Choice => ({
  ...choice,
  ...(preset === customDates ? { value: String(preset), text: datePresets[preset] } : presetChoice(preset, rules)),
})

/** The choice with the dates of its preset as of today: a list with those of 今日 can stay open overnight. */
export function asOfToday(choice: Choice, rules?: DateRules): Choice {
  const isPreset = choice.range && choice.value !== String(customDates)
  return isPreset ? { ...choice, range: presetChoice(Number(choice.value), rules).range } : choice
}

/** Whether 自定义 is chosen, so that the dates are shown and can be changed. */
export const hasCustomDates = (choice?: Choice) => choice?.value === String(customDates) && !choice.off
