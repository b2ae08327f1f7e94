/*
 * Checks how recognised rows of an order become bill lines, and the arithmetic for cropping a
 * picture and drawing an arc. The order cases pass a row through `entryOf` and its result through
 * `lineOf`, so they cover unit conversion, the choice of goods and the totals together. The case
 * for price tracking goes through `trackedLine` with a stubbed `fetch`. Variants of the shared
 * goods and row are spread into new objects, so no case changes what another one reads.
 */
import type { Goods } from '@rules/goods/types'
import { expect, test, vi } from 'vitest'
import { setSysConfig } from '@/common/utils/session'
import { firstArc, nextArc } from './arc'
import { fitPicture, freeDrag, initCutArea, moveFrame, ratioDrag } from './crop'
import { entryOf, lineOf, totalQuantity, trackedLine, type CorrectedRow } from './entries'

/**
 * A 箱 holds 24 把 but costs 450 instead of 24 × 20 = 480, which lets a case tell the box's own
 * price from one derived from the piece.
 */
const hammer = {
  id: '7',
  goodsName: '羊角锤',
  retailPrice: 20,
  defaultUnit: '把',
  goodsManyNorms: [
    { id: 'a', unit: '把', scale: 1, retailPrice: 20 },
    { id: 'b', unit: '箱', scale: 24, retailPrice: 450 },
  ],
} as Goods

const row: CorrectedRow = { goodsName: '锤子', quantity: 2, unit: '', price: '', remark: '', goodsRemark: '急' }
/**
 * An empty `list` yields an entry that waits for manual selection.
 */
const entry = (changes: Partial<CorrectedRow>, list = [hammer]) =>
  entryOf({ goodsName: '锤子', list }, { ...row, ...changes })

// 个 is counted as 把, since both mean one piece. 2打 become 24把, and a price of 100 for each 打 is
// converted along with them, so the total stays 2 × 100 = 200. A price of 0 counts as named,
// unlike the empty text in the shared row.
test.each([
  [{ unit: '个' }, { unit_id: 'a', selectNumber: 2, salePrice: 20, allPrice: 40, goodsRemark: '急' }],
  [{ unit: '箱' }, { unit: '箱', unit_id: 'b', unitScale: 24, salePrice: 450, allPrice: 900 }],
  [
    { unit: '箱', quantity: '3', price: '412.5' },
    { selectNumber: 3, retailPrice: '412.5', salePrice: 412.5, allPrice: 1237.5 },
  ],
  [
    { unit: '打', quantity: 2 },
    { unit_id: 'a', selectNumber: 24, salePrice: 20 },
  ],
  [
    { unit: '打', quantity: 2, price: 100 },
    { unit_id: 'a', selectNumber: 24, allPrice: 200 },
  ],
  [{ quantity: '' }, { selectNumber: 0, allPrice: 0 }],
  [{ price: 0 }, { selectNumber: 2, salePrice: 0, allPrice: 0, isPriceTyped: true }],
])('a row with %j becomes the line %j', (changes, line) => expect(lineOf(entry(changes))).toMatchObject(line))

// The whole remark has to be a gift word, which rules out 送1盒. Without a kind of bill, even 赠品
// makes no gift.
test.each([
  ['赠品', 'sales', true],
  ['赠', 'sales', true],
  ['送1盒', 'sales', false],
  ['赠品', undefined, false],
] as const)('goods with the remark %s on a bill of %s are a gift: %s', (goodsRemark, bid, isGive) =>
  expect(lineOf(entry({ goodsRemark }), { bid })).toMatchObject({ isGive }),
)

// The price is derived as 24 × 20 = 480, and two boxes at 90 percent cost 2 × 480 × 0.9 = 864.
test('a box without its own price costs as much as its pieces, at the discount rate of the bill', () => {
  const [piece, box] = hammer.goodsManyNorms!
  const unpriced = { ...hammer, goodsManyNorms: [piece, { ...box, retailPrice: undefined }] }
  const line = lineOf(entry({ unit: '箱' }, [unpriced]), { dr: '90' })
  expect(line).toMatchObject({ unit: '箱', salePrice: 480, discountRate: 90, allPrice: 864 })
})

test('without a price in the order, the last price and discount of the supplier apply', async () => {
  setSysConfig([
    { code: 'enable_price_tracking', value: '1' },
    { code: 'enable_discount_tracking', value: '1' },
  ])
  const request = vi.fn(async (_url: string, _request: RequestInit) =>
    Response.json({ success: true, code: 200, message: '', result: { 2: { val: 300 }, 4: { val: 80 } } }),
  )
  vi.stubGlobal('fetch', request)
  const context = { bid: 'purchase', cid: 'c1', sid: 'w1', dr: '90' } as const
  // The tracked discount replaces the 90 of the bill: 2 × 300 × 0.8 = 480.
  expect(await trackedLine(entry({ unit: '箱' }), context)).toMatchObject({ salePrice: 300, allPrice: 480 })
  expect(request.mock.lastCall![1].body).toContain('"unit":"箱","unitRate":24')
  // A price in the order skips tracking altogether, so the bill's own rate applies: 2 × 310 × 0.9
  // = 558.
  expect(await trackedLine(entry({ unit: '箱', price: 310 }), context)).toMatchObject({ salePrice: 310, allPrice: 558 })
})

/**
 * Builds goods from a short text: 瓶/箱12 gives 瓶 at 10 and 箱 of 12 at 120. Without a default unit,
 * the first one counts for rows that name none.
 */
const goodsIn = (units: string, more = {}) =>
  ({
    ...hammer,
    defaultUnit: undefined,
    ...more,
    goodsManyNorms: units.split('/').map((text) => {
      const [, unit, scale = 1] = /(\D+)(\d+)?/.exec(text)!
      return { id: unit, unit, scale: Number(scale), retailPrice: 10 * Number(scale) }
    }),
  }) as Goods

/** Ordered quantity, unit and price of goods in the given units, and the line that they become. */
test.each([
  [3, '斤', '', '公斤', '1.5公斤 15'],
  [2, 'kg', '', '斤', '4斤 40'],
  [500, '克', 60, '公斤', '0.5公斤 30000'],
  [500, '克', '60/公斤', '公斤', '0.5公斤 30'],
  [50, '斤', 1.8, '公斤/袋25', '25公斤 90'],
  [2, '袋', '2.5/斤', '公斤/袋25', '2袋 250'],
  [2000, '毫升', '', '升', '2升 20'],
  [500, '个', '22.5/盒', '个/盒500', '500个 22.5'],
  [3, '箱', '5元/瓶', '瓶/箱12', '3箱 180'],
  [3, '打', '5.5/条', '条', '36条 198'],
  [3, '百', '0.07/个', '百', '3百 21'],
  [2, '副', '', '双', '2双 20'],
  [5, '个', '', '卷/箱300', '5卷 50'],
  [20, '包', '', '袋', '20袋 200'],
  [2, '包', '', '袋/包10', '2包 200'],
  [5, '条', '', '个/条50', '5条 2500'],
  [10, '', '5/瓶', '瓶/箱12', '10瓶 50'],
])('%s%s at %j of goods in %s become %s', (quantity, unit, price, units, expected) => {
  // A plain price belongs to the ordered unit. For 50斤 at 1.8, the quantity becomes 25公斤 and the
  // price 3.6, which gives 90 again. That is why 500克 at 60 cost 30000, but only 30 at 60/公斤.
  const { selectNumber, unit: counted, allPrice } = lineOf(entry({ quantity, unit, price }, [goodsIn(units)]))!
  expect(`${selectNumber}${counted} ${allPrice}`).toBe(expected)
})

// Either the quantity or the price has no certain conversion here. In the last row both units
// exist, but 10 could count 瓶 or 箱. The entry then keeps the quantity and unit as written.
test.each([
  [5, '瓶', '', '箱'],
  [5, '箱', '', '盒'],
  [500, '个', '', '盒'],
  [10, '只', '', '双'],
  [5, '条', '', '个'],
  [6, '件', '', '罐/箱24'],
  [3, '斤', '', '袋'],
  [1, '打', '', '盒'],
  [2, '百', 6, '个'],
  [3, '箱', '5/瓶', '箱'],
  [10, '', '45/箱', '瓶/箱12'],
])('%s%s at %j of goods in %s is left to the user', (quantity, unit, price, units) =>
  expect(entry({ quantity, unit, price }, [goodsIn(units)])).toMatchObject({
    list: [],
    manualSelection: true,
    quantity,
    unit,
  }),
)

// The first goods decides: red has no 箱, so blue is dropped too although it has one. 个 means one 顶
// for both, so both stay.
test('if the best match lacks the ordered unit, no similar goods takes its place', () => {
  const [red, blue] = [goodsIn('顶', { id: 'red' }), goodsIn('顶/箱30', { id: 'blue' })]
  expect(entry({ unit: '箱' }, [red, blue]).list).toEqual([])
  expect(entry({ unit: '个' }, [red, blue]).list.map(({ id }) => id)).toEqual(['red', 'blue'])
})

// `lineOf` has to read the price from the selected candidate, because the entry itself holds only
// that of the first: 5 × 12 = 60, but 5 × 24 = 120 for the second.
test('a price for another unit is converted for each goods that the user may choose', () => {
  const matched = entry({ unit: '箱', price: '5/瓶' }, [goodsIn('瓶/箱12'), goodsIn('瓶/箱24')])
  expect([0, 1].map((activeIdx) => lineOf({ ...matched, activeIdx })!.salePrice)).toEqual([60, 120])
})

test('the colour and the size that the order names are those of its goods only', () => {
  const colorSize = { goodsId: '7', colorId: '1', colorName: '军绿', sizeId: '2', sizeName: 'L' }
  const matched = entryOf({ goodsName: '工作服军绿L', list: [hammer, { ...hammer, id: '8' }], colorSize }, row)
  expect(lineOf(matched)).toMatchObject({ attributeOrderInfoRequest: [{ ...colorSize, number: 2 }] })
  expect(lineOf({ ...matched, activeIdx: 1 })!.attributeOrderInfoRequest).toBeUndefined()
})

test('a row without a match has no line and no quantity until the user selects goods', () => {
  const failed = entry({ quantity: 5 }, [])
  expect([failed.manualSelection, lineOf(failed)]).toEqual([true, undefined])
  // The 5 of the failed row is left out because its list is empty. Plain addition of 0.1 and 0.2
  // would miss 0.3 and fail `toBe`.
  expect(totalQuantity([entry({ quantity: '0.1' }), entry({ quantity: 0.2 }), failed])).toBe(0.3)
})

test.each([
  [1000, 2000, { width: 233.5, height: 467 }],
  [900, 1000, { width: 315, height: 350 }],
  [2000, 1000, { width: 315, height: 157.5 }],
])('a picture of %i by %i is shown at %j', (width, height, shown) =>
  expect(fitPicture({ width, height }, { width: 325, height: 600 })).toEqual(shown),
)

// The four values are distances from the edges of the box, so this frame is 300 - 50 - 100 = 150
// wide. Moving keeps that size, whereas dragging an edge too far stops where the width or height
// is 0.
test('the frame stays inside the picture, and no edge passes the opposite one', () => {
  const box = { width: 300, height: 300 }
  const frame = { left: 50, top: 50, right: 100, bottom: 100 }
  expect(moveFrame(frame, { x: -80, y: 500 })).toEqual({ left: 0, top: 150, right: 150, bottom: 0 })
  expect(freeDrag(frame, 'left', { x: 900, y: 9 }, box)).toEqual({ ...frame, left: 200 })
  expect(freeDrag(frame, 'rightBottom', { x: 900, y: -900 }, box)).toEqual({ ...frame, right: 0, bottom: 250 })
})

test('a frame with a fixed ratio starts as large as possible and keeps the ratio', () => {
  const box = { width: 300, height: 300 }
  const frame = initCutArea(box, 2)
  expect(frame).toEqual({ left: 0, right: 0, top: 75, bottom: 75 })
  // The horizontal movement sets the size: the width shrinks to 200, the height follows as 200 / 2
  // = 100, and the bottom distance is 300 - 75 - 100 = 125. The vertical 7 has no effect.
  expect(ratioDrag(frame, 'rightBottom', { x: -100, y: 7 }, box, 2)).toEqual({ ...frame, right: 100, bottom: 125 })
  expect(ratioDrag(frame, 'top', { x: -100, y: 7 }, box, 2)).toEqual(frame)
})

test('the arc is back at its start after 71 frames', () => {
  // Counting starts at 1 because `firstArc` is itself a frame. The limit of 100 ends the loop if
  // the arc never returns.
  let frames = 1
  for (let arc = nextArc(firstArc); arc !== firstArc && frames < 100; arc = nextArc(arc)) frames++
  expect(frames).toBe(71)
})
