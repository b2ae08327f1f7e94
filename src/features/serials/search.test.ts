/*
 * Pins the two serial number filters by the ids they let through from three pieces.
 */
import type { SerialNumber } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { between, containing } from './search'

const serials: SerialNumber[] = JSON.parse(`[
  { "id": "1", "hmxSerialNumber1": "A001", "hmxSerialNumber2": null },
  { "id": "2", "hmxSerialNumber1": "A002", "hmxSerialNumber2": "b7" },
  { "id": "3", "hmxSerialNumber1": "B003" }
]`)

// A null number must not match the text `null`. In the range from A2 to A10 the digits count by
// value: A002 is 2 and lies inside, A001 is 1 and lies below.
test.each([
  ['a text in either number, in upper or lower case', containing('B'), ['2', '3']],
  ['nothing for a text that no number contains', containing('null'), []],
  ['a range, including its bounds', between('A002', 'B003'), ['2', '3']],
  ['a range whose digits count by their value', between('A2', 'A10'), ['2']],
  ['a range in lower case, including its bounds', between('a002', 'b003'), ['2', '3']],
  ['all numbers up to an end', between('', 'A002'), ['1', '2']],
])('the search finds %s', (_, matches, ids) => {
  expect(serials.filter(matches).map(({ id }) => id)).toEqual(ids)
})
