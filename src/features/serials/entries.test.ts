/*
 * Pins the checks and conversions of serial numbers: single entries, repeats, runs and the stored
 * form of a line. The expected messages also fix the order of the checks, because only the first
 * fault is returned.
 */
import { expect, test } from 'vitest'
import { entriesOf, emptyRun, entryFault, entryOf, findRepeat, runFault, entriesOfRuns } from './entries'

test.each([
  ['', '', '请输入序列号1'],
  ['A-1', '', '序列号1仅允许输入数字和字母'],
  ['9'.repeat(40), '', undefined],
  ['9'.repeat(41), '', '序列号1不能超过40位数'],
  ['a1', 'ｂ2', '序列号2仅允许输入数字和字母'],
  ['a1', '9'.repeat(41), '序列号2不能超过40位数'],
])('an entry with the numbers "%s" and "%s" is checked', (first, second, fault) => {
  expect(entryFault(entryOf(first, second))).toBe(fault)
})

// The same number in both fields of one entry counts once, so `c` with `c` passes, but `c` in two
// added entries is a repeat.
test.each([
  [[entryOf('A1')], undefined],
  [[entryOf('a')], 'a'],
  [[entryOf('b')], 'b'],
  [[entryOf('c', 'c')], undefined],
  [[entryOf('c', 'b')], 'b'],
  [[entryOf('c'), entryOf('d'), entryOf('c')], 'c'],
])('adding %j to the existing numbers a and b is checked for repeated numbers', (added, repeat) => {
  expect(findRepeat([entryOf('a', 'b'), entryOf('x')], added)).toBe(repeat)
})

const run = (startNum: string, endNum: string, more = {}) => ({ ...emptyRun(), startNum, endNum, ...more })

// `emptyRun` presets three digits, so `1000` is too long. An empty `sum` counts as 0 digits and
// meets the length message first in the first run, but in the second run the check of `sum` itself
// comes first. From 1 to 2000 is exactly the limit of 2000 pieces.
test.each([
  [run('1', '12'), emptyRun(), undefined],
  [run('007', '12'), emptyRun(), '序列号1的开始号不能为空，且必须为正整数'],
  [run('12', '9'), emptyRun(), '序列号1的结束号不能小于开始号'],
  [run('1', '1000'), emptyRun(), '序列号1的开始号和结束号长度不能大于位数'],
  [run('1', '12', { sum: '' }), emptyRun(), '序列号1的开始号和结束号长度不能大于位数'],
  [run('1', '12', { sum: '11' }), emptyRun(), '序列号1的位数不能为空，且必须为1-10之间的正整数'],
  [run('1', '2000', { sum: '4' }), emptyRun(), undefined],
  [run('1', '2001', { sum: '4' }), emptyRun(), '批量新增最多2000个'],
  [run('1', '3'), run('', '', { firstString: 'B' }), '序列号2的开始号不能为空，且必须为正整数'],
  [run('1', '3'), run('1', '2', { sum: '' }), '序列号2的位数不能为空，且必须为1-10之间的正整数'],
  [run('1', '3'), run('1', '4'), '序列号2的数量不能大于序列号1'],
])('the runs %j and %j are checked', (first, second, fault) => {
  expect(runFault(first, second)).toBe(fault)
})

test('two runs become entries, and a shorter second run leaves the last ones without a second number', () => {
  const written = entriesOfRuns(run('9', '11', { firstString: 'A', lastString: 'Z' }), run('5', '6', { sum: '1' }))
  expect(written).toEqual([entryOf('A009Z', '5'), entryOf('A010Z', '6'), entryOf('A011Z')])
  expect(entriesOfRuns(run('1', '1'), emptyRun())).toEqual([entryOf('001')])
})

test('the numbers of a line are read from a list, or else from JSON text', () => {
  const serialNumberJson = '[{"id":"7","hmxSerialNumber1":"A1","hmxSerialNumber2":null,"goodsId":"g1"}]'
  // Null falls back to the JSON text, while an empty list does not. The `id` is dropped, and the
  // null second number becomes an empty text.
  expect(entriesOf({ serialNumberList: null, serialNumberJson })).toEqual([{ ...entryOf('A1'), goodsId: 'g1' }])
  expect(entriesOf({ serialNumberList: [], serialNumberJson })).toEqual([])
  expect(entriesOf({})).toEqual([])
})
