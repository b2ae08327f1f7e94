import type { Call } from '../core/api'
import { daysAgo, now } from '../core/time'
import '../bills/families'

/**
 * Writes the bills of the sample business for half a year, day by day. Each file in `bills/` writes some kinds of
 * bills.
 */

export interface Day {
  date: string
  /** The number of the day, from 0. */
  number: number
  /** The number of days until today; 0 for today. */
  daysLeft: number
  /** A time in the given hour of the day, but never in the future. */
  timeAt(hour: number): string
}

/** Called once, after all sample records exist. Returns a function that writes the bills of one day. */
export type SampleBills = (call: Call) => (day: Day) => void

export const sampleDays = 180

const files = import.meta.glob<{ default: SampleBills }>('./bills/*.ts', { eager: true })

const twoDigits = (number: number) => String(number).padStart(2, '0')

function dayOf(number: number): Day {
  const daysLeft = sampleDays - number
  const date = daysAgo(daysLeft)
  function timeAt(hour: number): string {
    const planned = `${date} ${[hour, (number * 7 + hour * 13) % 60, (number * 11) % 60].map(twoDigits).join(':')}`
    return daysLeft || planned < now() ? planned : now()
  }
  return { date, number, daysLeft, timeAt }
}

export function sampleBills(call: Call): void {
  const writers = Object.values(files).map((file) => file.default(call))
  for (let number = 0; number <= sampleDays; number++) {
    const day = dayOf(number)
    writers.forEach((write) => write(day))
  }
}
