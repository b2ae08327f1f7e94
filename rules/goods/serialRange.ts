const { compare } = new Intl.Collator('en', { numeric: true, sensitivity: 'accent' })

/**
 * Whether a serial number lies in a range. Both bounds are included, and an empty one does not limit it. Digits count by
 * their value, so that F6 to F10 contains F7, and letters in either case, so that f6 to f10 contains F10.
 */
export const inSerialRange = (start: string, end: string) => (number: string) =>
  (!start || compare(number, start) >= 0) && (!end || compare(number, end) <= 0)
