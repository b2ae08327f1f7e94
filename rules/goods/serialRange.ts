const { compare } = new Intl.Collator('en', { numeric: true })

/**
 * Whether a serial number lies in a range. Both bounds are included, and an empty one does not limit it. Digits count by
 * their value, so that F6 to F10 contains F7.
 */
export const inSerialRange = (start: string, end: string) => (number: string) =>
  (!start || compare(number, start) >= 0) && (!end || compare(number, end) <= 0)
