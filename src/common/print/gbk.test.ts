/*
 * Encodes text for the printer and decodes the bytes again, so that the substitutes become
 * visible.
 */
import { expect, test } from 'vitest'
import { toGbk } from './gbk'

test.each([
  ['单芯铜线 2.5mm²', '单芯铜线 2.5mm2'],
  ['1½箱', '1 1/2箱'],
  ['¥5 ㎡ ①', '￥5 ㎡ ①'],
  ['钢管 Ø8 ø10 ⌀12', '钢管 Φ8 φ10 Φ12'],
  ['\u00a0\u001b@😀', '  @?'],
])('%j is printed as %j', (text, printed) =>
  expect(new TextDecoder('gbk').decode(Uint8Array.from(toGbk(text)))).toBe(printed),
)
