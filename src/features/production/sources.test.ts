/*
 * Checks which lines arrive on a bill when they are called in from a plan, a picking or a sales
 * order, and when a source bill is refused. The tests hand a made-up reply to `bring` or `refusal`
 * and compare the result. Many cases turn on `unfinishCount`, the quantity still open, which may
 * differ from the other quantities on the source line.
 */
import type { Source } from '@/features/bill/callIn'
import type { Wire } from '@/features/bill/wire'
import { storage } from '@/platform/storage'
import { expect, test } from 'vitest'
import { plans, salesOrders, type SourceKind } from './sourceKinds'
import { orderToPlan, pickingToReturn, planToPicking, planToReceipt } from './sources'
import type { TradeBill } from '@rules/bill/types'
import type { ProductionBill } from './wire'

const units = [
  { id: 'piece', unit: '件', scale: 1 },
  { id: 'box', unit: '箱', scale: 12 },
]
/**
 * With 1.583333 boxes of 12 open, 18.999996 pieces remain, so the 19 expected below needs rounding
 * after the change of unit.
 */
const boxed = { number: 2, unit: '箱', unitScale: 12, goodsManyNorms: units, salePrice: 100 }
/**
 * The position of an argument is the size id and its value the open quantity, so `sizes(0, 5)`
 * leaves just size 1 open. The full quantity of 5 must not step in when `openNumber` is undefined.
 */
const sizes = (...open: (number | undefined)[]) => ({
  specialFunctionType: '1',
  attributeOrderInfoRequest: open.map((openNumber, size) => ({
    id: 'c',
    colorId: '1',
    sizeId: size,
    number: 5,
    openNumber,
  })),
})

test.each<[string, Source<ProductionBill>, Wire, object]>([
  ['the unfinished quantity of a plan', planToPicking, { unfinishCount: 4 }, { number: 4, side: 'none' }],
  ['quantity 0 if the line is finished', planToPicking, { unfinishCount: 0, count: 10 }, { number: 0 }],
  ['quantity 1 if the plan names no quantity', planToPicking, {}, { number: 1 }],
  [
    'the rest of an opened box in pieces',
    planToReceipt,
    { ...boxed, unfinishCount: 1.583333 },
    { number: 19, unitScale: 1 },
  ],
  [
    'only the unfinished sizes',
    planToReceipt,
    { unfinishCount: 5, ...sizes(0, 5) },
    { number: 5, attributeOrderInfoRequest: [{ id: '', sizeId: 1, number: 5 }] },
  ],
  [
    'no sizes if their open quantity is missing',
    planToReceipt,
    { unfinishCount: 5, ...sizes(undefined, undefined) },
    { number: 0 },
  ],
  [
    'the planned quantity also without serial numbers',
    planToReceipt,
    { unfinishCount: 4, specialFunctionType: '2' },
    { number: 4 },
  ],
  ['the whole picked quantity', pickingToReturn, { unfinishCount: 4 }, { number: 10, side: 'in' }],
])('production calls in %s', (_case, source, sourceLine, called) => {
  storage.set('account_book_id', 'B')
  // No plan case expects 10, so a result of 10 there would show that the wrong field was read. The
  // return from a picking does take it, in spite of 4 unfinished.
  const line = { id: 'source', goodsId: 'g', number: 10, salePrice: 5, selected: true, ...sourceLine }
  const reply = { orderNumber: 'P1', hmxProductionPlanInfoList: [line], hmxClaimMaterialOrderInfoList: [line] }
  const { lines } = source.bring(reply, {} as ProductionBill)
  // The array must have exactly one line. Its own id is empty, and `callDocumentId` points to the
  // source line.
  expect(lines).toMatchObject([{ id: '', callDocumentId: 'source', ...called }])
  expect(lines).toMatchObject([{ remark: source === pickingToReturn ? '调生产领料单P1;' : '' }])
})

// Finished lines are left out while others are open. If nothing is open, they come in with
// quantity 0.
test.each([
  [
    [4, 0, 6],
    [4, 6],
  ],
  [
    [0, 0],
    [0, 0],
  ],
])('of plan lines with %o to make, a receipt gets %o', (unfinished, called) => {
  const line = { goodsId: 'g', number: 10, selected: true }
  const plan = { hmxProductionPlanInfoList: unfinished.map((unfinishCount) => ({ ...line, unfinishCount })) }
  expect(planToReceipt.bring(plan, {} as ProductionBill).lines.map(({ number }) => number)).toEqual(called)
})

test('a plan keeps what the order says about its goods, and charges nothing for its gifts', () => {
  const line = { id: 'source', goodsId: 'g', number: 2, salePrice: 5, remark: '左开门', selected: true }
  // The second line is a gift by its total of 0, although `isGive` is '0'. Recomputed from 2 × 5
  // it would cost 10, like the first line.
  const order = { hmxSaleOrderInfoList: [line, { ...line, isGive: '0', allPrice: 0 }] }
  const { lines } = orderToPlan.bring(order, {} as TradeBill)
  expect(lines).toMatchObject([
    { allPrice: 10, remark: '左开门' },
    { allPrice: 0, salePrice: 0, isGive: false, remark: '左开门' },
  ])
})

test.each<[string, SourceKind, Wire, RegExp | false]>([
  ['an open plan', plans, { performState: 0 }, false],
  [
    'a plan whose products are all in',
    plans,
    { performState: 1, unfinishCount: 0 },
    /‘未完成’的单据。反审最后一张成品入库单/,
  ],
  ['a plan that was completed by hand', plans, { performState: 1, unfinishCount: 3 }, /‘未完成’的单据$/],
  ['a delivered order', salesOrders, { performState: 1 }, /‘未完成’的单据$/],
])(
  '%s is called in, or refused with the way to open it again',
  (_case, source, { unfinishCount, ...bill }, refusal) => {
    const answer = source.refusal!([{ ...bill, [source.lines]: [{ unfinishCount }] }])
    // The `$` in a pattern makes sure that the hint about reopening is absent. For `false`, `&&`
    // hands `false` itself to `toEqual`.
    expect(answer).toEqual(refusal && expect.stringMatching(refusal))
  },
)
