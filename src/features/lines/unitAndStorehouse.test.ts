/*
 * Checks the prices of a line after unitChange moves it from a box of 12 to single pieces. The
 * quantity stays 12 in each case, so the expected amount is 12 times the discounted price of a
 * piece.
 */
import type { BillEditor } from '@/features/bill/editor'
import type { BillLine } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { useLineChoices } from './unitAndStorehouse'
import type { GoodsBill } from './definition'
import type { LineState } from './lineState'
import { defaultPricesInUnit } from './billLine'

// The box price of 120 gives 10 a piece, and 12 × 10 at 50% is 60. The tracked price of 9 gives 12
// × 9 × 80% = 86.4, or 108 at 100%.
test.each([
  [
    'the converted price of the called-in line',
    { callDocumentId: 'order' },
    { unitScale: 1, discountRate: 50, allPrice: 60 },
    80,
  ],
  ['the tracked price of the partner', {}, { unitScale: 1, discountRate: 80, allPrice: 86.4 }, 80],
  ['the full price, if nothing is tracked', {}, { discountRate: 100, allPrice: 108 }, 100],
])('in another unit a line takes %s', async (_case, fields, changed, trackedDiscount) => {
  // If unitChange asked for tracked terms despite an agreed price, the first case would end at
  // 86.4 instead of 60.
  const lineState = {
    isAgreed: ({ callDocumentId }: BillLine) => Boolean(callDocumentId),
    pricesFor: (line: BillLine, unit: GoodsUnit) => defaultPricesInUnit(line, unit),
    trackedTerms: async () => ({ salePrice: 9, discountRate: trackedDiscount }),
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
    ...fields,
  } as unknown as BillLine
  // The empty editor is enough because unitChange does not use it, unlike the other two functions
  // returned here.
  await useLineChoices({} as BillEditor<GoodsBill>, lineState).unitChange(line, 'piece')
  expect(line).toMatchObject(changed)
})
