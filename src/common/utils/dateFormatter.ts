import { getAction, SignedOut } from '@/common/http/interface'
import type { AccountBook } from '@/common/utils/session'
import { storage } from '@/platform/storage'

/** Formats dates, and computes days such as the first day of the month. All use the time zone of the phone. */

export const add0 = (number: number): string | number => (number < 10 ? `0${number}` : number)

export const formatDate = (date: Date) => `${date.getFullYear()}-${add0(date.getMonth() + 1)}-${add0(date.getDate())}`
const timeText = (date: Date) => [date.getHours(), date.getMinutes(), date.getSeconds()].map(add0).join(':')
export const formatDateHMS = (date: Date) => `${formatDate(date)} ${timeText(date)}`
export const format = (timestamp: number | string) => formatDateHMS(new Date(Number(timestamp)))

/** Parses a date text in local time. Without a time, JavaScript would read it as UTC, which can be another day. */
export const readDate = (text: string) => new Date((text.length === 10 ? `${text} 00:00:00` : text).replace(' ', 'T'))

/** The text of a value. A day loses the time 00:00:00 that some servers add to it; any other time is kept. */
export const withoutMidnight = (value: unknown) => String(value ?? '').replace(/^(\d{4}-\d\d-\d\d) 00:00:00$/, '$1')

export const substrDataStr = (text: string) => [text.slice(0, 4), text.slice(4, 6), text.slice(6, 8)]

export const getTodayDate = () => formatDate(new Date())
export const getTime = () => formatDateHMS(new Date())
export const formatHMS = () => timeText(new Date())

const addDays = (date: Date, days: number) =>
  formatDate(new Date(date.getFullYear(), date.getMonth(), date.getDate() + days))
export const getNextDate = (date: string, days: number) => addDays(readDate(date), days)
export const GetDateStr = (daysAgo: number) => addDays(new Date(), -daysAgo)

const daysSinceMonday = () => (new Date().getDay() + 6) % 7
export const getWeekStartDate = () => GetDateStr(daysSinceMonday())
export const getWeekEndDate = () => GetDateStr(daysSinceMonday() - 6)

/** The date of a day in the month that is `monthsAhead` from now. Day 0 is the last day of the month before it. */
function dayOfMonth(monthsAhead: number, day: number): string {
  const now = new Date()
  return formatDate(new Date(now.getFullYear(), now.getMonth() + monthsAhead, day))
}
export const getMonthStartDate = () => dayOfMonth(0, 1)
export const getMonthEndDate = () => dayOfMonth(1, 0)
export const getLastMonthStartDate = () => dayOfMonth(-1, 1)
export const getLastMonthEndDate = () => dayOfMonth(0, 0)
export const getDaysInOneMonth = (date: Date) => new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate()

/** The first ("s") or the last ("e") day of a year, or both. */
export function getYear(edge: 's' | 'e' | '' = '', yearsAhead = 0): string {
  const year = new Date().getFullYear() + yearsAhead
  return { s: `${year}-01-01`, e: `${year}-12-31`, '': `${year}-01-01/${year}-12-31` }[edge]
}

/** Whether the start is after the end, despite the name. False if one of them is missing. */
export const startBeforeEnd = (start: string, end: string) => readDate(start) > readDate(end)

export const getCurrentPeriodStartDate = () =>
  storage.get<string>('current_account_period_start')?.trim() || getMonthStartDate()

const currentBookId = () => storage.get<AccountBook>('account_book_info')?.id

/** Reads and stores the first day of the current accounting period. If that fails, the stored date is kept. */
export async function syncAccountPeriodCache(): Promise<void> {
  const id = currentBookId()
  if (!id) return
  try {
    const { success, result } = await getAction<{ enableDate?: string } | null>(
      '/accountsCheckout/hmxFinalSettlementRecord/queryVDate',
      { hmxAccountBookId: id },
    )
    const stillCurrent = id === currentBookId()
    if (success && result?.enableDate && stillCurrent)
      storage.set('current_account_period_start', formatDate(readDate(result.enableDate)))
  } catch (error) {
    if (!(error instanceof SignedOut)) console.warn('The start of the accounting period could not be read', error)
  }
}
