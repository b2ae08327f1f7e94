import type { BillLine } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { changeLine, changePrice, freshLine, withinStock } from './lines'

const line = (more: Partial<BillLine> = {}) =>
  ({
    id: 'x',
    side: 'out',
    goodsId: '1',
    goodsNatureId: '1',
    number: 3,
    unitScale: 1,
    useNumber: 100,
    salePrice: 100,
    discountRate: 90,
    taxRate: 13,
    specialFunctionType: '',
    attributeOrderInfoRequest: [],
    serialNumberList: [],
    ...more,
  }) as unknown as BillLine

test('a line follows its terms, and a typed price leads back to them', () => {
  const sold = line()
  changeLine(sold, {})
  expect(sold).toMatchObject({ discountUnitPrice: 90, taxUnitPrice: 101.7, taxPrice: 35.1, allPrice: 305.1 })
  changeLine(sold, { isGive: true })
  expect(sold).toMatchObject({ allPrice: 0, taxPrice: 35.1 })

  const typed = line({ discountRate: 100 })
  changePrice(typed, 'taxUnitPrice', '113')
  expect(typed).toMatchObject({ salePrice: 100, discountUnitPrice: 100, allPrice: 339 })
})

test.each([
  ['more than there is', { number: 5, useNumber: 3 }, 3],
  ['in boxes of six', { number: 3, unitScale: 6, useNumber: 15 }, 2.5],
  ['nothing left', { number: 1, useNumber: -2 }, 0],
  ['a service', { number: 5, useNumber: 0, goodsNatureId: '2' }, 5],
])('the stock allows: %s', (_case, given, most) => expect(withinStock(line(given))).toBe(most))

test('a part of a line takes its colours and sizes from the first on', () => {
  const cells = [3, 4, 2].map((number, place) => ({
    id: `c${place}`,
    goodsId: '1',
    colorId: '1',
    sizeId: `${place}`,
    number,
  }))
  const ordered = line({ number: 9, specialFunctionType: '1', attributeOrderInfoRequest: cells })
  expect(freshLine(ordered, true, { number: 5 }).attributeOrderInfoRequest).toMatchObject([
    { id: '', sizeId: '0', number: 3 },
    { id: '', sizeId: '1', number: 2 },
  ])
})
