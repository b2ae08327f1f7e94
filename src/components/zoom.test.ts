/*
 * Checks the limit along one axis; the numbers of a row are the wanted offset, scale, picture
 * length, view length and allowed offset.
 */
import { expect, test } from 'vitest'
import { withinView } from './zoom'

// Last row: (200 * 4 - 600) / 2 = 100.
test.each([
  ['fits', 100, 1, 375, 375, 0],
  ['enlarged, up to its near edge', 900, 2, 375, 375, 187.5],
  ['enlarged, up to its far edge', -900, 2, 375, 375, -187.5],
  ['long, at its head', 50, 1, 1200, 600, 0],
  ['long, at its end', -900, 1, 1200, 600, -600],
  ['long and enlarged, at its end', -9000, 2, 1200, 600, -1200],
  ['short, still short when enlarged', 80, 2, 200, 600, 0],
  ['short, higher than the view when enlarged', 900, 4, 200, 600, 100],
])('a picture that is %s', (_, offset, scale, picture, view, allowed) => {
  expect(withinView(offset, scale, picture, view)).toBeCloseTo(allowed)
})
