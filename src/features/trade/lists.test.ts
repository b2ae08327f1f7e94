/*
 * Adds one line at a time to a goods list through `complete`, under a given bill discount, and
 * compares the text of the toast with the expected notice, or with undefined where none is
 * expected.
 */
import { toast } from '@/platform/dialogs'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { exchangedGoods, outgoingGoods } from './lists'

const delivered = outgoingGoods(billKinds[billTypes.delivery])
const exchanged = exchangedGoods(billKinds[billTypes.salesExchange], '！')
const notice = '新加的商品没有打90%的整单折扣，请核对'

// The toast is module state that outlives a case; without the reset, a notice from one row would
// show up in the rows that expect none.
beforeEach(() => {
  toast.value = undefined
})

test.each([
  ['at the full price', delivered, 90, { discountRate: 100 }, notice],
  ['with its tracked discount', delivered, 90, { discountRate: 80 }, undefined],
  ['as a gift', delivered, 90, { discountRate: 100, isGive: true }, undefined],
  ['to a bill without discount', delivered, 100, { discountRate: 100 }, undefined],
  ['to the returned goods of an exchange', exchanged.in, 90, { discountRate: 100 }, undefined],
])('goods that are added %s', async (_case, list, discountRate, line, message) => {
  await list.complete?.([line as BillLine], [], { discountRate } as TradeBill, 'picker')
  expect(toast.value?.text).toBe(message)
})
