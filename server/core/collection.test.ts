/*
 * Exercises a collection on a new in-memory database per test. The first test takes records
 * through their whole life, from adding to removal. The second checks that each search text finds
 * its record despite differences in case, width or look-alike characters, and finds no other.
 */
import { expect, test } from 'vitest'
import { sharedCollection } from './collection'
import { openDatabase } from './database'

interface Pen {
  color: string
  price: number
  owner?: string
}

test('records can be added, found by indexed fields, searched, paged, changed and removed', () => {
  openDatabase()
  const pens = sharedCollection<Pen>('pen', ['color', 'owner,color'], ['color', 'owner'])
  const colors = ['Red', 'blue', 'blue', 'it\'s "50%" & green']
  const [red, , blue, green] = colors.map((color, price) => pens.add({ color, price, owner: '7' }))

  expect(pens.get(green.id)).toEqual({ id: green.id, color: colors[3], price: 3, owner: '7' })
  // The number 7 is compared as the text '7', and the result follows the ids, not the order of the
  // wanted colors.
  expect(pens.find({ owner: 7, color: ['blue', 'Red'] }).map((pen) => pen.price)).toEqual([0, 1, 2])
  expect(pens.page({ search: 'RE' }).total).toBe(2)
  // Pages start with the newest record, so the second page of size 1 holds the older blue pen,
  // with price 1.
  expect(pens.page({ match: { color: 'blue' }, pageNo: 2, pageSize: 1 })).toMatchObject({
    records: [{ price: 1 }],
    total: 2,
    pages: 2,
  })

  pens.change(red.id, { price: 9 })
  expect(pens.get(red.id)).toEqual({ id: red.id, color: 'Red', price: 9, owner: '7' })
  pens.remove({ id: blue.id })
  expect(pens.get(blue.id)).toBeUndefined()
  expect(() => pens.find({ price: 1 })).toThrow('no index')
})

// For example, `M8*50` becomes the pattern `*m8[x×*]50*`, which matches the stored `m8×50`.
test.each([
  ['钢管 Φ20', 'Φ20', 'φ20'],
  ['Ⅱ型 Ａ', 'Ⅱ型 Ａ', 'ⅱ型 ａ'],
  ['ÖKO Größe', 'Öko GRÖ', 'öko größe'],
  ['Борис', 'Борис', 'БОРИС'],
  ['螺栓 M8×50', 'm8x50', 'M8*50'],
  ['电容 10\u00b5F', '10μF', '10\u00b5f'],
  ['电阻 10K\u2126', '10kΩ', '10kω'],
  ['接头 1/2"', '1/2”', '1/2“'],
  ['阿莫西林(50g) 5%', '西林（50g）', '5％'],
  ['-2.00 *[a?]^', '*[A?]^', '-2.00 *['],
])('%s is found by %s and by %s', (color, ...typed) => {
  openDatabase()
  const pens = sharedCollection<Pen>('pen', ['color', 'owner,color'], ['color', 'owner'])
  pens.add({ color, price: 1 })
  // Shares pieces such as `20`, `a型` and `2.00` with the searched texts, so a pattern that matches
  // too loosely would also return 2.
  pens.add({ color: '钢管 20 a型 2.00', price: 2 })
  expect(typed.map((search) => pens.page({ search }).records.map(({ price }) => price))).toEqual([[1], [1]])
})
