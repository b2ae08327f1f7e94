/*
 * Follows the counts of two lines with the same barcode, scan by scan.
 */
import { expect, test } from 'vitest'
import { lineForCode, resultOf, type Counted } from './scanCheck'

test('if two lines have the scanned barcode, scans fill the last one first, and surplus scans count there, too', () => {
  const lines: Counted[] = [2, 3].map((number) => ({ goodsCode: '690', number }))
  // Scans 1 to 3 fill the last line, 4 and 5 the first, and the sixth makes 4 of 3.
  const results = Array.from({ length: 6 }, () => {
    const line = lineForCode(lines, '690')!
    line.finishNumber = (line.finishNumber ?? 0) + 1
    return lines.map(resultOf).join()
  })
  expect(results).toEqual([
    '等待核对,数量不足',
    '等待核对,数量不足',
    '等待核对,核对完成',
    '数量不足,核对完成',
    '核对完成,核对完成',
    '核对完成,数量超出',
  ])
  expect(lineForCode(lines, '691')).toBeUndefined()
})
