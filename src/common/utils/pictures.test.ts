/*
 * Checks the two steps of shrinking a picture, size and then quality, without a canvas.
 */
import { expect, test } from 'vitest'
import { encodeWithin, fittedSize } from './pictures'

test.each([
  [3000, 2000, 1200, 800],
  [1000, 4000, 300, 1200],
  [2000, 2000, 1200, 1200],
  [1200, 900, 1200, 900],
])('a picture of %i × %i becomes %i × %i', (width, height, newWidth, newHeight) => {
  expect(fittedSize(width, height)).toEqual({ width: newWidth, height: newHeight })
})

test('the quality is reduced only until the picture is small enough', () => {
  const tried: string[] = []
  // At 0.72 the text decodes to 216 KB, and at 0.62 to 186 KB, which fits.
  const encode = (quality: number) => {
    tried.push(quality.toFixed(2))
    return `data:image/jpeg;base64,${'A'.repeat(Math.round(quality * 400 * 1024))}`
  }
  expect(encodeWithin(200, encode).size).toBe(186 * 1024)
  expect(tried).toEqual(['0.92', '0.82', '0.72', '0.62'])

  // A limit that is never met ends the loop once the quality is below 0.1.
  encodeWithin(1, encode)
  expect(tried.slice(-2)).toEqual(['0.12', '0.02'])
})
