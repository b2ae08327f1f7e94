/*
 * Tests the cart lines of the goods picker against a server whose replies are held back. Each test
 * starts lines, changes them while requests are still waiting, and then answers those requests in
 * an order of its choice. This shows which replies a line still accepts, when its prices count as
 * read, and what a quantity of 0 does to the cart.
 */
import { setSysConfig } from '@/common/utils/session'
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { newBillLine } from '@/features/lines/billLine'
import { usePickedLines } from './picking'
import type { Goods } from '@rules/goods/types'

const goods: Goods = {
  id: 'g1',
  goodsName: '水管',
  defaultUnit: '米',
  goodsManyNorms: [
    { id: '1', unit: '米', scale: 1, retailPrice: 5, unitType: '基本单位', isDefault: '1' },
    { id: '2', unit: '卷', scale: 100, retailPrice: 450, unitType: '辅助单位', isDefault: '0' },
  ],
  goodsInventoryVos: [{ number: 900, useNumber: 900, costPrice: 3 }],
}

/** Replaces `fetch`. Returns a function that finds a waiting request by its text and answers it. */
function slowServer() {
  const waiting: { request: string; answer: (result: unknown) => Promise<void> }[] = []
  vi.stubGlobal('fetch', (url: string, { body }: { body?: string }) => {
    // The promise stays pending until the test calls `answer`, so replies can arrive in any order.
    return new Promise<Response>((resolve) =>
      waiting.push({
        request: url + (body ?? ''),
        answer: async (result) => {
          resolve(Response.json({ success: true, code: 200, message: '', result }))
          // A timer runs after the pending promise callbacks, so the code under test has handled
          // the reply before the test goes on.
          await new Promise((done) => setTimeout(done))
        },
      }),
    )
  })
  // Answered requests stay in the list and the first match wins, so the text must fit one request
  // only.
  return (part: string) => waiting.find(({ request }) => request.includes(part))!.answer
}

test('a late reply does not overwrite a unit or warehouse that the user has chosen in the meantime', async () => {
  setSysConfig([{ code: 'enable_price_tracking', value: '1' }])
  const answerTo = slowServer()
  const { start, chooseUnit, changeWarehouse } = usePickedLines({ bid: 'sales', sid: 'w1', cid: 'c1' }, ref(''))
  const line = start(goods)
  chooseUnit(line, '2')
  changeWarehouse(line, 'w2')
  // The stock of the former warehouse must not limit the quantity if the line goes into the bill before the reply.
  expect(newBillLine(line, 'out', 'w1')).toMatchObject({ hmxStorehouseId: 'w2', useNumber: undefined })

  // The second price request, sent by `chooseUnit`, names the unit. Its reply replaces the list
  // price of 450.
  await answerTo('"unit":"卷","unitRate":100')({ 1: { val: 400 } })
  expect(line).toMatchObject({ unit: '卷', salePrice: 400 })
  // The first request was sent by `start` for 米 at 5. The line is now in 卷, so 4.5 is dropped.
  await answerTo('"unit":"","unitRate":""')({ 1: { val: 4.5 } })
  expect(line).toMatchObject({ unit: '卷', salePrice: 400 })

  // This reply has no `useNumber`, so `number` fills both fields with 20. The reply for w1 then
  // comes last and is ignored, because the line has moved to w2.
  await answerTo('storehouseId=w2')({ number: 20 })
  await answerTo('storehouseId=w1')({ number: 10, useNumber: 10 })
  expect(line).toMatchObject({ number: 20, useNumber: 20 })
})

test('lines are ready once their tracked prices are read, and use the warehouse of the bill', async () => {
  setSysConfig([{ code: 'enable_price_tracking', value: '1' }])
  const answerTo = slowServer()
  const params = { bid: 'purchase', sid: 'w1', cid: 'c1', inOneStorehouse: true } as const
  const { start, priced } = usePickedLines(params, ref('w2'))
  // The stock entry has an id of its own, which must not replace the goods id g1 in the line.
  const stock = { id: 'stock', number: 900, useNumber: 900, costPrice: 3 }
  const line = start({ ...goods, goodsInventoryVos: [stock] })
  expect(line).toMatchObject({ id: 'g1', salePrice: 5, hmxStorehouseId: 'w1', number: 900 })
  // The price is read at the moment `priced` resolves, so 3.2 proves that it waited. The stock
  // request for w1 stays unanswered, since `priced` waits for prices only.
  const ready = priced().then(() => line.salePrice)
  await answerTo('"unitRate":""')({ 2: { val: 3.2 } })
  expect(await ready).toBe(3.2)
})

test.each([
  { allowsZero: undefined, left: [] },
  { allowsZero: true, left: [0] },
])('a line with the quantity 0 leaves the cart, unless the bill allows 0: %j', ({ allowsZero, left }) => {
  const { cart, start, keep } = usePickedLines({ allowsZero }, ref(''))
  const line = Object.assign(start(goods), { selectNumber: 2 })
  keep(line)
  // A copy with the same goods id replaces the line, so the cart holds 3 and not 2 and 3.
  keep(Object.assign({ ...line }, { selectNumber: 3 }))
  expect(cart.value.map(({ selectNumber }) => selectNumber)).toEqual([3])
  keep({ ...line, selectNumber: 0 })
  expect(cart.value.map(({ selectNumber }) => selectNumber)).toEqual(left)
})
