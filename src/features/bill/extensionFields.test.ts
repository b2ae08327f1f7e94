/*
 * Checks that values entered on a bill survive changed field settings: a field is matched by name
 * first, then by id or position if its type is unchanged.
 */
import { expect, test } from 'vitest'
import { withEntered } from './extensionFields'

const field = (fieldName: string, sort: number, fieldValue = '', fieldType = 'input') => ({
  fieldName,
  sort,
  fieldValue,
  fieldType,
})
/**
 * These fields have no id, so a renamed one is found by its sort.
 */
const entered = [field('车牌', 1, '浙A1'), field('司机', 2, '老王'), field('到货', 3, '')]

test.each([
  ['renamed', [field('车牌号', 1), field('司机', 2)], ['浙A1', '老王']],
  ['moved', [field('司机', 1), field('车牌', 2)], ['老王', '浙A1']],
  ['replaced by one of another kind', [field('日期', 1, '', 'datePicker'), field('司机', 2)], ['', '老王']],
])('a field that is %s', (_, settings, values) => {
  expect(withEntered(settings, entered).map(({ fieldValue }) => fieldValue)).toEqual(values)
})

test('fields that are renamed and moved at once keep their values', () => {
  const [plate, driver] = entered.map((one, index) => ({ ...one, id: String(index) }))
  // The ids stay while the sorts swap. Matched by sort, 送货人 at 1 would get 浙A1.
  const settings = [
    { ...driver, fieldName: '送货人', fieldValue: '', sort: 1 },
    { ...plate, fieldName: '车牌号', fieldValue: '', sort: 2 },
  ]
  expect(withEntered(settings, [plate, driver]).map(({ fieldValue }) => fieldValue)).toEqual(['老王', '浙A1'])
})
