/*
 * Pins the lines shown for a refusal: full-width commas still parse, and an unreadable or empty
 * message gives a single line with `数据异常`.
 */
import { expect, test } from 'vitest'
import { serialConflicts } from './serialConflicts'

test.each([
  [720, '[{"goodsName":"手机"，"serialNumberName1":"A1"}]', ['商品[手机]序列号1[A1],序列号2[]']],
  [721, '[{"errorMessage":"A1重复"},{"errorMessage":"A2重复"}]', ['A1重复', 'A2重复']],
  [720, '出错了', ['商品[数据异常]序列号1[],序列号2[]']],
  [721, '', ['数据异常']],
])('the refusal %i with the message %s is shown as a list', (code, message, lines) => {
  expect(serialConflicts(code, message)).toEqual(lines)
})
