/** The current local time of the server, in the format of all stored times: 2026-01-31 08:30:00. */
export const now = () => new Date().toLocaleString('sv')
export const today = () => now().slice(0, 10)

export const dayLength = 24 * 3600_000

export const daysAgo = (days: number) => new Date(Date.now() - days * dayLength).toLocaleDateString('sv')
export const daysAfter = (day: string, days: number) =>
  new Date(Date.parse(day) + days * dayLength).toJSON().slice(0, 10)
export const daysBetween = (from: string, to: string) => (Date.parse(to) - Date.parse(from)) / dayLength
