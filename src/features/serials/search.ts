import type { SerialNumber } from '@rules/goods/types'

/** The filters for a search in a list of serial numbers. */

export const containing = (text: string) => (serial: SerialNumber) =>
  [serial.hmxSerialNumber1, serial.hmxSerialNumber2].some((number) =>
    number?.toLowerCase().includes(text.toLowerCase()),
  )

/** Compares the first serial number. Both bounds are included, and an empty one does not limit the range. */
export const between = (start: string, end: string) => (serial: SerialNumber) => {
  const number = serial.hmxSerialNumber1 ?? ''
  return (!start || number.localeCompare(start) >= 0) && (!end || number.localeCompare(end) <= 0)
}
