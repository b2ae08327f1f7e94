import { inSerialRange } from '@rules/goods/serialRange'
import type { SerialNumber } from '@rules/goods/types'

/** The filters for a search in a list of serial numbers. */

export const containing = (text: string) => (serial: SerialNumber) =>
  [serial.hmxSerialNumber1, serial.hmxSerialNumber2].some((number) =>
    number?.toLowerCase().includes(text.toLowerCase()),
  )

export const between = (start: string, end: string) => (serial: SerialNumber) =>
  inSerialRange(start, end)(serial.hmxSerialNumber1 ?? '')
