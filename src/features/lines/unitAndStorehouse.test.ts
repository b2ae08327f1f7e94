import type { BillEditor } from '@/features/bill/editor'
import { toast } from '@/platform/dialogs'
import type { BillLine } from '@rules/bill/types'
import type { GoodsUnit } from '@rules/goods/types'
import { beforeEach, expect, test } from 'vitest'
import { useLineChoices } from './unitAndStorehouse'
import type { GoodsBill } from './definition'
import type { LineState } from './lineState'
import { defaultPricesInUnit } from './billLine'

beforeEach(() => {
  toast.value = undefined
})

test.each([
  [
    'the converted price of the called-in line',
    { callDocumentId: 'order' },
    { unitScale: 1, discountRate: 50, allPrice: 60 },
    80,
  ],
  ['the tracked price of the partner', {}, { unitScale: 1, discountRate: 80, allPrice: 86.4 }, 80],
  ['the full price, and says so', {}, { discountRate: 100, allPrice: 108 }, 100, '换单位后该商品不再打折，请核对'],
])('in another unit a line takes %s', async (_case, fields, changed, trackedDiscount, message?: string) => {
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
  await useLineChoices({} as BillEditor<GoodsBill>, lineState).unitChange(line, 'piece')
  expect(line).toMatchObject(changed)
  expect(toast.value?.text).toBe(message)
})

test.each<[string, Partial<BillLine>, Partial<BillLine>]>([
  ['gets its typed price back', {}, { salePrice: 50, isPriceTyped: true, hasNewUnit: undefined }],
  ['takes the price of the unit after other changes', { discountRate: 90 }, { salePrice: 20, hasNewUnit: true }],
])('a line whose unit is changed and set back %s', async (_case, between, expected) => {
  const lineState = {
    isAgreed: () => false,
    pricesFor: (_line: BillLine, unit: GoodsUnit) => ({ salePrice: Number(unit.retailPrice), isPriceTyped: false }),
    trackedTerms: async () => undefined,
  } as unknown as LineState<GoodsBill>
  const line = {
    unit_id: 'piece',
    unitScale: 1,
    number: 3,
    attributeOrderInfoRequest: [],
    salePrice: 50,
    discountRate: 100,
    taxRate: 0,
    isPriceTyped: true,
    goodsManyNorms: [
      { id: 'piece', unit: '包', scale: 1, retailPrice: 20 },
      { id: 'box', unit: '箱', scale: 12, retailPrice: 200 },
    ],
  } as unknown as BillLine
  const { unitChange } = useLineChoices({} as BillEditor<GoodsBill>, lineState)
  await unitChange(line, 'box')
  expect(line.salePrice).toBe(200)
  Object.assign(line, between)
  await unitChange(line, 'piece')
  expect(line).toMatchObject(expected)
})
