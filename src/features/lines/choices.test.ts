/*
 * Checks which price a line takes when its unit changes from a box to a piece: the agreed one,
 * converted, or the one tracked for its partner.
 */
import type { BillEditor } from '@/features/bill/editor'
import type { BillLine } from '@rules/bill/types'
import { expect, test } from 'vitest'
import { useLineChoices } from './choices'
import type { GoodsBill } from './definition'
import type { LineState } from './lineState'
import { usualPrices } from './lines'

test.each([
  ['what was agreed on', { callDocumentId: 'order' }, { unitScale: 1, discountRate: 50, allPrice: 60 }],
  ['what its partner got it for before', {}, { unitScale: 1, discountRate: 80, allPrice: 86.4 }],
])('in another unit a line costs %s', async (_case, given, changed) => {
  const held = {
    pricesFor: usualPrices,
    // Each source gives its own amount for 12 pieces: the agreed 120 / 12 at 50% makes 60, the
    // tracked 9 at 80% makes 86.4, and the retail price of 20 would fit neither.
    trackedTerms: async () => ({ salePrice: 9, discountRate: 80 }),
  } as unknown as LineState<GoodsBill>
  const line = {
    unit_id: 'box',
    unitScale: 12,
    number: 12,
    attributeOrderInfoRequest: [],
    salePrice: 120,
    discountRate: 50,
    discountUnitPrice: 60,
    taxRate: 0,
    taxUnitPrice: 60,
    goodsManyNorms: [{ id: 'piece', unit: '个', scale: 1, retailPrice: 20 }],
    ...given,
  } as unknown as BillLine
  await useLineChoices({} as BillEditor<GoodsBill>, held).unitChange(line, 'piece')
  expect(line).toMatchObject(changed)
})
