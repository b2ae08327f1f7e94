/*
 * Checks that `wrap` keeps the line breaks of a text, blank lines included, and adds others only
 * where the width requires.
 */
import { expect, test } from 'vitest'
import { wrap } from './fitting'

test('a remark keeps its lines on the receipt, and the long ones are broken', () => {
  const remark = '备注：送到北门\n\n先打电话 13900000000'
  expect(wrap(remark, 384)).toEqual(['备注：送到北门', '', '先打电话 13900000000'])
  expect(wrap(remark, 200)).toEqual(['备注：送到北门', '', '先打电话 ', '13900000000'])
  expect(wrap('A1234567 B1234567', 96)).toEqual(['A1234567', 'B1234567'])
})
