/*
 * Checks which price and discount come out of a server reply, depending on the bill, the unit of
 * the line and the tracking switches. Each case sets the switches and replaces fetch, so the
 * request runs through the real functions up to the network. Failures must give undefined, which a
 * caller can tell from a price of 0.
 */
import { toast } from '@/platform/dialogs'
import { delays } from '@/platform/timing'
import { expect, test, vi } from 'vitest'
import { getAppPriorityValue, type PriceTrackingRequest } from './priceTracking'
import { setSysConfig } from './session'

const request: PriceTrackingRequest = { hmxAccountBookId: 'b1', hmxGoodsId: 'g1', bid: 'sales' }

const track = (price: boolean, discount: boolean) =>
  setSysConfig([
    { code: 'enable_price_tracking', value: price ? '1' : '0' },
    { code: 'enable_discount_tracking', value: discount ? '1' : '0' },
    { code: 'unit_price', value: '0.0000' },
  ])

const answer = (reply: object, status = 200) =>
  vi.stubGlobal('fetch', async () => Response.json({ success: true, code: 200, message: '', ...reply }, { status }))

const box = { val: 10, unitAuxiliary: '箱', valAuxiliary: 95 }

// The unit 箱 has its own price of 95, while 包 gets 10 × 12 = 120. A tiny price keeps its decimals
// instead of being rounded to cents. Sales read keys 1 and 3, purchases 2 and 4, and a value of 0
// counts as unknown. "cprkd" reads key 5 and ignores the scale: 3.456 becomes 3.46, not 12 times
// as much.
test.each([
  [{ unit: '箱', unitScale: 12 }, { 1: box }, 95, 100],
  [{ unit: '包', unitScale: 12 }, { 1: box }, 120, 100],
  [{ unit: '个' }, { 1: box }, 10, 100],
  [{}, { 1: { val: 10 } }, 10, 100],
  [{}, { 1: { val: 1234.565 }, 3: { val: '95' } }, 1234.57, '95'],
  [{ unit: '粒' }, { 1: { val: 0.02604167, unitAuxiliary: '粒', valAuxiliary: 0.026041666667 } }, 0.026041666667, 100],
  [{}, { 1: { val: 0 }, 2: box, 3: null, 4: { val: 80 } }, 0, 100],
  [{ bid: 'purchase' }, { 1: { val: 7 }, 2: { val: 8 }, 3: { val: 70 }, 4: { val: 80 } }, 8, 80],
  [{ bid: 'cprkd', unitScale: 12 }, { 3: { val: 70 }, 5: { val: 3.456 } }, 3.46, 100],
] as const)('%o with %o costs %d at %s%%', async (changes, result, salePrice, discountRate) => {
  track(true, true)
  answer({ result })
  expect(await getAppPriorityValue({ ...request, ...changes })).toEqual({ salePrice, discountRate })
})

test('only prices and discounts that the account book tracks are used', async () => {
  answer({ result: { 1: { val: 8 }, 3: { val: 80 }, 5: { val: 9 } } })
  track(false, true)
  expect(await getAppPriorityValue(request)).toEqual({ salePrice: 0, discountRate: 80 })
  // "cprkd" has no key for a discount, so the 80 under key 3 is not used.
  expect(await getAppPriorityValue({ ...request, bid: 'cprkd' })).toEqual({ salePrice: 0, discountRate: 100 })
  track(true, false)
  expect(await getAppPriorityValue(request)).toEqual({ salePrice: 8, discountRate: 100 })
})

// The first reply fails by its code despite status 200, the second only by its HTTP status.
test.each([
  [{ success: false, code: 500, message: '没有权限' }, 200],
  [{ message: '没有权限' }, 503],
])('a failure shows its message, and returns nothing instead of a price of 0', async (reply, status) => {
  track(true, true)
  answer(reply, status)
  expect(await getAppPriorityValue(request)).toBeUndefined()
  expect(toast.value?.text).toBe('没有权限')
})

test('who gets no reply about the price is told to check it', async () => {
  track(true, true)
  delays.repetition = 0
  // Without a reply there is no status, so a fixed text replaces the message of the error.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await getAppPriorityValue(request)).toBeUndefined()
  expect(toast.value?.text).toBe('没有读到上次的价格，请核对单据')
})
