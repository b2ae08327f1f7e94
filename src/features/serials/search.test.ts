import type { SerialNumber } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { between, containing } from './search'

const serials: SerialNumber[] = JSON.parse(`[
  { "id": "1", "hmxSerialNumber1": "A001", "hmxSerialNumber2": null },
  { "id": "2", "hmxSerialNumber1": "A002", "hmxSerialNumber2": "b7" },
  { "id": "3", "hmxSerialNumber1": "B003" }
]`)

test.each([
  ['a text in either number and any case', containing('B'), ['2', '3']],
  ['a text that no number holds', containing('null'), []],
  ['a range with its bounds', between('A002', 'B003'), ['2', '3']],
  ['everything up to an end', between('', 'A002'), ['1', '2']],
])('the search finds %s', (_, wanted, ids) => {
  expect(serials.filter(wanted).map(({ id }) => id)).toEqual(ids)
})
