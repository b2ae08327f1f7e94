import { changeUnit as changeLineUnit, newLine } from '@/features/goods/pickedLine'
import { hiddenFigure } from '@rules/exact'
import type { Goods, GoodsLine, GoodsUnit } from '@rules/goods/types'
import { setSysConfig } from '@/common/utils/session'
import { beforeEach, expect, test } from 'vitest'
import {
  changeAssistUnit,
  changeUnit,
  countScanned,
  enterAmount,
  enterCost,
  joinLines,
  newOpeningBill,
  openingFault,
  openingLine,
  openingTotal,
  readOpeningBill,
  recount,
  writtenOpeningBill,
  type OpeningLine,
  type SentBill,
} from './stock'

const unit = (id: string, scale: number) =>
  ({ id, unit: id, scale, unitType: scale === 1 ? '基本单位' : '辅助单位', specs: `每${id}`, barCode: '' }) as GoodsUnit
const screws = (selectNumber: number, salePrice: number) =>
  openingLine({
    id: '1',
    goodsName: '螺丝',
    goodsManyNorms: [unit('个', 1), unit('袋', 6), unit('盒', 12)],
    unit: '个',
    unit_id: '个',
    unitScale: '1',
    selectNumber,
    salePrice,
    isPriceTyped: true,
  } as GoodsLine)

beforeEach(() => setSysConfig())

test.each<[string, (line: OpeningLine) => void, Partial<OpeningLine>]>([
  ['quantity', (line) => recount(line, { number: 5 }), { stockPrice: 10, zsNumber: 5 }],
  ['cost', (line) => enterCost(line, 1.115), { costPrice: 1.12, stockPrice: 3.36 }],
  ['amount', (line) => enterAmount(line, 100), { costPrice: 33.33, stockPrice: 100, number: 3 }],
  [
    'larger unit',
    (line) => changeUnit(line, '盒'),
    { number: 3, costPrice: 24, stockPrice: 72, zsNumber: 36, norms: '每盒' },
  ],
  ['scanned box', (line) => countScanned(line, unit('盒', 12)), { unit: '个', number: 15, stockPrice: 30 }],
  [
    'piece scanned beside boxes',
    (line) => {
      changeUnit(line, '盒')
      countScanned(line, unit('个', 1))
    },
    { unit: '个', number: 37, costPrice: 2, stockPrice: 74 },
  ],
  ['unknown unit', (line) => changeUnit(line, '箱'), { unitId: '个', costPrice: 2 }],
  [
    'second unit',
    (line) => {
      changeUnit(line, '盒')
      changeAssistUnit(line, '袋')
    },
    { assistNumber: 6 },
  ],
])('an opening line is recomputed after a change: %s', (_, change, expected) => {
  const line = screws(3, 2)
  change(line)
  expect(line).toMatchObject(expected)
})

test('the amount of an opening line is the same in pieces as in boxes', () => {
  const line = screws(12, 2)
  enterAmount(line, 0.5)
  changeUnit(line, '盒')
  recount(line, { number: 1 })
  expect(line).toMatchObject({ costPrice: 0.5, stockPrice: 0.5 })
  changeUnit(line, '个')
  recount(line, { number: 12 })
  expect(line.stockPrice).toBe(0.5)
})

test.each([
  ['the preset purchase price', { presetBidPrice: 1.5, retailPrice: 2 }, [1.5, 18]],
  ['none, if there is only a selling price', { retailPrice: 2 }, [0, 0]],
  ['left to the server, if purchase prices are hidden', { presetBidPrice: hiddenFigure }, [hiddenFigure, hiddenFigure]],
])('the proposed cost of opening stock, in pieces and in boxes, is %s', (_, prices, costs) => {
  const box = { ...unit('盒', 12), retailPrice: 20 }
  const goods = { goodsName: '螺丝', goodsManyNorms: [{ ...unit('个', 1), ...prices }, box] } as unknown as Goods
  const picked = newLine(
    goods,
    { selectNumber: 1, hmxStorehouseId: '1', specialColorSize: false },
    undefined,
    'opening',
  )
  const inBoxes = { ...picked, ...changeLineUnit(picked, box, 'opening') }
  expect([picked, inBoxes].map((line) => openingLine(line).costPrice)).toEqual(costs)
})

test('a typed amount is ignored if the quantity is 0', () => {
  const line = screws(0, 2)
  enterAmount(line, 100)
  expect(line).toMatchObject({ costPrice: 2, stockPrice: 0 })
})

test('a bill is refused until it has a warehouse and quantities', () => {
  const bill = newOpeningBill()
  expect(openingFault(bill)).toBe('仓库不能为空，请选择！')
  bill.hmxStorehouseId = '7'
  expect(openingFault(bill)).toBe('商品不能为空，请选择商品！')
  bill.lines = [screws(0, 2)]
  expect(openingFault(bill)).toBe('[螺丝]数量不能为0，请输入！')
  recount(bill.lines[0], { number: 1 })
  expect(openingFault(bill)).toBeUndefined()
})

test('a bill is sent and read with its total, its summary, and its colours and sizes', () => {
  const cells = [{ goodsId: '1', colorId: '红', sizeId: 'L', number: 2 }]
  const lines = [{ ...screws(617, 2), attributeOrderInfoRequest: cells }, screws(10, 1)]
  const bill = { ...newOpeningBill(), hmxStorehouseId: '7', putTime: '2024-03-05', lines }
  expect(openingTotal(bill)).toBe(1244)
  const sent = writtenOpeningBill(bill, '9')
  expect(sent).toMatchObject({
    putTime: expect.stringMatching(/^2024-03-05 \d\d:\d\d:\d\d$/),
    isReplacementOrder: 1,
    allPrice: '1244.00',
    summary: '[螺丝,617.00个];[螺丝,10.00个]',
    hmxInitialInventoryInfoList: [
      { hmxStorehouseId: '7', attributeOrderInfoRequest: [{ orderType: '-1', inNumber: 2, inStoreId: '7', price: 2 }] },
      {},
    ],
  })

  const { number, colorId, sizeId } = cells[0]
  const attributeGoodsResponse = [{ id: '1', attributeList: [{ colorId, sizeList: [{ sizeId, number }] }] }]
  const stored = { ...bill, id: '3', isReplacementOrder: 0, infoList: [{ ...lines[0], attributeGoodsResponse }] }
  const read = readOpeningBill(stored)
  expect(read).toMatchObject({ isSupplement: true, lines: [{ attributeOrderInfoRequest: cells }] })
  expect(writtenOpeningBill(read, '9').putTime).toBe('2024-03-05')
})

test('a stored bill is sent back with unknown fields and hidden costs as received, and with figures as numbers', () => {
  const line = { id: '5', batch: 'A', number: '1,200.00', costPrice: '2.50', stockPrice: '3,000.00', scale: null }
  const stored = { id: '3', isReplacementOrder: '1', infoList: [line, { ...line, costPrice: '******' }] }
  const read = readOpeningBill(stored as unknown as SentBill)
  expect(openingTotal(read)).toBe('******')
  expect(writtenOpeningBill(read, '9')).toMatchObject({
    isSupplement: false,
    sysUserId: '',
    hmxInitialInventoryInfoList: [
      { id: '5', batch: 'A', number: 1200, zsNumber: 1200, costPrice: 2.5, stockPrice: 3000, assistNumber: 0 },
      { costPrice: '******' },
    ],
  })
})

type Stock = Record<string, [goodsId: string, number: number]>

test.each<[string, typed: Stock, present: Stock, joined: Stock, shared?: string]>([
  [
    'added other goods',
    { a: ['1', 3], '': ['2', 5] },
    { a: ['1', 3], b: ['3', 7] },
    { a: ['1', 3], '': ['2', 5], b: ['3', 7] },
  ],
  ['corrected what is unchanged here', { a: ['1', 3] }, { a: ['1', 4] }, { a: ['1', 4] }],
  ['corrected the same line', { a: ['1', 8] }, { a: ['1', 4] }, { a: ['1', 8] }, '1 4.00个'],
  ['corrected a line that was deleted here', {}, { a: ['1', 4] }, {}, '1 4.00个'],
  [
    'chosen the same goods',
    { a: ['1', 3], '': ['2', 5] },
    { a: ['1', 3], b: ['2', 7] },
    { a: ['1', 3], b: ['2', 5] },
    '2 7.00个',
  ],
  ['deleted the line and chosen its goods again', { a: ['1', 8] }, { b: ['1', 4] }, { b: ['1', 8] }, '1 4.00个'],
])('opening stock, where somebody else has %s meanwhile', (_, typed, present, joined, shared) => {
  const lines = (stock: Stock) =>
    Object.entries(stock).map(([id, [goodsId, number]]) => ({
      ...screws(number, 2),
      id: id || undefined,
      goodsId,
      goodsName: goodsId,
    }))
  expect(joinLines(lines({ a: ['1', 3] }), lines(typed), lines(present))).toEqual({
    lines: lines(joined),
    shared: shared ? [shared] : [],
  })
})
