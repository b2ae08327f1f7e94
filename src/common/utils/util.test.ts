/*
 * Checks the input rules and the conversion between lists and records, with fake timers so that
 * messages do not expire by themselves.
 */
import { toast } from '@/platform/dialogs'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as util from './util'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['13800000000', true],
  ['1380000000', false],
  ['138000000001', false],
  ['23800000000', false],
])('mobile number %s: %s', (number, valid) => {
  // A valid number shows no message, so one left by an earlier case would fail the check below.
  toast.value = undefined
  expect(util.checkPhoneNumber(number)).toBe(valid)
  expect(toast.value).toEqual(valid ? undefined : { text: '请输入正确的手机号' })
})

test('an input of spaces counts as empty', () => {
  // The number 0 counts as empty too, while spaces around a text do no harm.
  expect(['', '  ', undefined, 0, ' a '].map(util.inputValid)).toEqual([false, false, false, false, true])
})

test('a list is converted into a record and back', () => {
  const columns = [
    { props: 'a', width: 1 },
    { props: 'b', width: 2 },
  ]
  const record = util.handleArrayToObject(columns, 'props')
  expect(record).toEqual({ a: columns[0], b: columns[1] })
  expect(util.handleObjectToArray(record)).toEqual(columns)
})
