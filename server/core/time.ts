/** The server's own clock, as days and times are written everywhere: 2026-01-31 08:30:00. */
export const now = () => new Date().toLocaleString('sv')
export const today = () => now().slice(0, 10)
