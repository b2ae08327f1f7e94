import type { SerialNumber } from '@rules/goods/types'

/** Which serial numbers a search shows. */

export const containing = (text: string) => (serial: SerialNumber) =>
  [serial.hmxSerialNumber1, serial.hmxSerialNumber2].some((number) =>
    number?.toLowerCase().includes(text.toLowerCase()),
  )

/** By the first number, both bounds included; an empty bound leaves that side open. */
export const between = (start: string, end: string) => (serial: SerialNumber) => {
  const number = serial.hmxSerialNumber1 ?? ''
  return (!start || number.localeCompare(start) >= 0) && (!end || number.localeCompare(end) <= 0)
}
