import { settings } from './settings'

const format = new Intl.DateTimeFormat('sv', { dateStyle: 'short', timeStyle: 'medium', timeZone: settings.timeZone })

/** A moment as all times are stored: 2026-01-31 08:30:00, in the time zone of the business. */
export const timeOf = (milliseconds: number) => format.format(milliseconds)

/** The current time of the business, whatever the time zone of this machine is. */
export const now = () => timeOf(Date.now())
export const today = () => now().slice(0, 10)

export const dayLength = 24 * 3600_000

export const daysAfter = (day: string, days: number) =>
  new Date(Date.parse(day) + days * dayLength).toJSON().slice(0, 10)
export const daysAgo = (days: number) => daysAfter(today(), -days)
export const daysBetween = (from: string, to: string) => (Date.parse(to) - Date.parse(from)) / dayLength

/**
 * The milliseconds since the server started. Unlike the time of day, this never jumps, so whatever lasts some minutes
 * ends on time even if somebody corrects the clock of the machine meanwhile.
 */
export const elapsed = () => performance.now()
