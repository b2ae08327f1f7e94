import type { Call } from '../core/api'
import { daysAgo, now } from '../core/time'
import '../bills/familyRegistry'

/** Half a year in the sample business, day by day. Each file in `bills/` writes its bills of each day. */

export interface Day {
  date: string
  /** Counted from 0. */
  number: number
  /** 0 on the last day, which is today. */
  left: number
  /** A time in this hour, or now if that has not come yet. */
  at(hour: number): string
}

/** Gets ready once everything else of the sample is there, and answers what it does on a day. */
export type SampleBills = (call: Call) => (day: Day) => void

export const sampleDays = 180

const files = import.meta.glob<{ default: SampleBills }>('./bills/*.ts', { eager: true })

const twoDigits = (number: number) => String(number).padStart(2, '0')

function dayOf(number: number): Day {
  const left = sampleDays - number
  const date = daysAgo(left)
  function at(hour: number): string {
    const planned = `${date} ${[hour, (number * 7 + hour * 13) % 60, (number * 11) % 60].map(twoDigits).join(':')}`
    return left || planned < now() ? planned : now()
  }
  return { date, number, left, at }
}

export function sampleBills(call: Call): void {
  const writers = Object.values(files).map((file) => file.default(call))
  for (let number = 0; number <= sampleDays; number++) {
    const day = dayOf(number)
    writers.forEach((write) => write(day))
  }
}
