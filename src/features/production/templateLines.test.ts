import { newLine } from '@/features/goods/pickedLine'
import { readLine } from '@/features/lines/wire'
import type { BillLine, Side } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import type { GoodsUnit } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { amountOf, materialOf, readTemplate, writeTemplate } from './template'
import {
  addMaterials,
  disassemblyLines,
  followProducts,
  hasMaterialsFor,
  pickingLines,
  asProducts,
  templateFrom,
} from './templateLines'

const units = [
  { id: 'u1', unit: '个', scale: '1' },
  { id: 'u12', unit: '箱', scale: '12' },
]
const cells = [1, 1].map((number, index) => ({ colorId: 'c', sizeId: String(index), number }))
const template = {
  id: 'T',
  goodsId: 'X',
  goodsId_dictText: '桌子',
  goodsUnit: '个',
  price: 30,
  goodsManyNorms: units,
  hmxProductionMaterialList: [
    { id: 'T1', goodsId: 'A', goodsUnit: '箱', count: 0.5, price: 24, manyNormsList: units },
    { id: 'T2', goodsId: 'B', count: 2, price: 4.5, specialFunctionType: '1', attributeOrderInfoRequest: cells },
  ],
}
const line = (goodsId: string, side: Side, number: number, more = {}) =>
  readLine({ goodsId, goodsName: goodsId, number, salePrice: 1, costPrice: 2, ...more }, side)
const textsOf = (lines: BillLine[]) =>
  lines.map((one) => `${one.side} ${one.goodsId} ${one.number}×${one.unitScale} ${one.allPrice}`)

test.each([
  ['1', ['out X 3×1 90', 'in A 1.5×12 36', 'in B 6×1 27']],
  ['2', ['in X 3×1 90', 'out A 1.5×12 36', 'out B 6×1 27']],
])('commit type %s gives the lines of the template, with colours and sizes', (commitType, expected) => {
  const lines = disassemblyLines({ ...template, commitType, quantity: 3 }, (side) => side)
  expect(textsOf(lines)).toEqual(expected)
  expect(lines[1]).toMatchObject({ unit_id: 'u12', costPrice: 2, hmxStorehouseId: lines[1].side })
  expect(lines[2].attributeOrderInfoRequest).toMatchObject([{ number: 3 }, { number: 3 }])
})

test('lines from a template have whole pieces, and rounding makes no material dearer', () => {
  const [first, second] = [1 / 3, 2 / 3].map((number, index) => ({ ...cells[index], number }))
  const ofBox = { goodsId: 'A', goodsUnit: '箱', count: 0.416667, price: 24, manyNormsList: units }
  const shirt = {
    goodsId: 'B',
    count: 1,
    price: 9,
    specialFunctionType: '1',
    attributeOrderInfoRequest: [first, second],
  }
  const chosen = { ...template, hmxProductionMaterialList: [ofBox, shirt], commitType: '1' }
  expect(textsOf(disassemblyLines({ ...chosen, quantity: 1 }, String))).toContain('in A 5×1 10')
  const [, , shirts] = disassemblyLines({ ...chosen, quantity: 5 }, String)
  expect(shirts.attributeOrderInfoRequest).toMatchObject([{ number: 2 }, { number: 3 }])

  // Cloth is measured, so its colours keep their decimals.
  const colorsFor = (quantity: number, ...numbers: number[]) => {
    const colored = numbers.map((number, index) => ({ ...cells[index], number }))
    const cloth = { ...shirt, count: accAddMoreParam(numbers), attributeOrderInfoRequest: colored }
    const [, made] = disassemblyLines({ ...chosen, hmxProductionMaterialList: [cloth], quantity }, String)
    return [made.number, ...made.attributeOrderInfoRequest.map(({ number }) => number)]
  }
  expect(colorsFor(3, 1.5, 0.5)).toEqual([6, 4.5, 1.5])
  expect(colorsFor(3, 0.833333, 0.333333)).toEqual([3.5, 2.5, 1])
  expect(colorsFor(1, 1, 0.666667)).toEqual([2, 1, 1])
  expect(colorsFor(3, 1, 0.666667)).toEqual([5, 3, 2])
  expect(colorsFor(1, 0.333333)).toEqual([1, 1])

  const box = { id: 'u500', unit: '盒', scale: 500, retailPrice: 17.5 } as GoodsUnit
  const screws = { id: 'S', goodsName: 'S', goodsManyNorms: [{ ...box, id: 'u1', unit: '个', scale: 1 }, box] }
  const picked = newLine(screws, { selectNumber: 1, hmxStorehouseId: '', specialColorSize: false }, box)
  const material = materialOf(picked)
  expect([material.count, amountOf(material)]).toEqual([500, 17.5])
  const [, made] = disassemblyLines({ ...chosen, hmxProductionMaterialList: [material], quantity: 2 }, String)
  expect(made).toMatchObject({ number: 1000, allPrice: 35 })
})

test('the materials of a picking are multiplied by the number of runs', () => {
  expect(textsOf(pickingLines({ ...template, operationQuantity: 2 }, 'W'))).toEqual([
    'none X 2×1 60',
    'out A 1×12 24',
    'out B 4×1 18',
  ])

  const products = [line('X', 'none', 1, { unitScale: 12 }), line('X', 'none', 8), line('Y', 'none', 5)]
  const lines = [line('A', 'out', 7)]
  addMaterials(lines, products, [readTemplate(template)], 'W')
  expect(textsOf(lines)).toEqual(['out A 127×1 127', 'out B 40×1 180'])
})

test.each([
  ['of the product itself', [line('A', 'out', 7)], true],
  ['of an earlier product', [line('Y', 'none', 1), line('A', 'out', 7)], false],
  ['of no template', [line('C', 'out', 7)], false],
])('materials %s are on the bill before those of the template', (_case, listed, expected) => {
  const product = line('X', 'none', 2)
  expect(hasMaterialsFor([...listed, product], [product], [readTemplate(template)])).toBe(expected)
})

test.each<[Record<string, number>, Record<string, number>, number[]?]>([
  [{ X: 2 }, { A: 4, B: 1 }, [2, 0.5]],
  [{ A: 4, B: 1 }, { X: 4 }, [1, 0.25]],
  [{ X: 2 }, { A: 4 }],
  [
    { X: 1, Y: 1 },
    { A: 1, B: 1 },
  ],
  [{ X: 0 }, { A: 4, B: 1 }],
])('a template is made only from one goods on one side and several on the other: %o to %o', (before, after, counts) => {
  const on = (side: Side, numbers: object) => Object.entries(numbers).map(([id, number]) => line(id, side, number))
  const made = templateFrom([...on('out', before), ...on('in', after)])
  expect(made?.hmxProductionMaterialList.map(({ count }) => count)).toEqual(counts)
  expect(made?.templateName).toBe(counts && 'X拆装模板')
  expect(made?.isAssembled).toBe(counts && 'X' in after)
})

test.each([
  ['2 of one colour and 4 of another for 2', 2, [2, 4], [1, 2]],
  ['cloth of one colour for 2', 2, [3], [1.5]],
  ['cloth of two colours for one', 1, [1.5, 0.5], [1.5, 0.5]],
  ['one of each colour for 2, which is half of each for one', 2, [1, 1], []],
  ['7 and 3 for 10', 10, [7, 3], []],
])('a template names colours only if they are the same for each piece: %s', (_, runs, numbers, expected) => {
  const colored = (id: string, side: Side) => {
    const attributeOrderInfoRequest = numbers.map((number, index) => ({ ...cells[index], goodsId: id, number }))
    return { ...line(id, side, accAddMoreParam(numbers)), attributeOrderInfoRequest }
  }
  const made = templateFrom([line('X', 'in', runs), colored('A', 'out'), line('B', 'out', runs)])
  const attributeOrderInfoRequest = expected.map((number) => ({ number }))
  expect(made?.hmxProductionMaterialList[0]).toMatchObject({ attributeOrderInfoRequest })
})

test('a template from the repair of a goods does not tell how it is made', () => {
  expect(templateFrom([line('X', 'in', 1), line('X', 'out', 1), line('A', 'out', 1)])?.isAssembled).toBe(false)
})

test('a template uses pieces if the quantity would be an uneven fraction of a box', () => {
  const boxed = { unit: '箱', unitScale: 12, goodsManyNorms: units }
  const made = templateFrom([line('X', 'in', 12), line('A', 'out', 1, boxed), line('B', 'out', 6, boxed)])
  expect(made?.hmxProductionMaterialList).toMatchObject([
    { goodsUnit: '个', count: 1, price: 2 },
    { goodsUnit: '箱', count: 0.5, price: 24 },
  ])
})

test('the price of an edited template is the total of its materials, and a copy sends no ids', () => {
  const edited = readTemplate(template)
  edited.materials[1].count = 3
  expect(writeTemplate(edited, 'W')).toMatchObject({
    id: 'T',
    price: '25.50',
    goodsPrice: '25.50',
    goodsName: '桌子',
    hmxProductionMaterialList: [
      { id: 'T1', productionTemplateId: 'T', unit_id: 'u12', unitScale: 12, hmxStorehouseId: 'W' },
      { id: 'T2', count: 3, number: 3, price: 4.5, allPrice: 13.5, specialColorSize: true },
    ],
  })
  expect(JSON.stringify(writeTemplate({ ...edited, id: '' }, 'W'))).not.toMatch(/"T\d?"/)
})

test('materials follow the quantity of their product, unless somebody has typed another one', () => {
  const { main, materials } = readTemplate(template)
  const tables = { ...readTemplate(template), materials: materials.slice(0, 1) }
  const chairs = { ...tables, main: { ...main, goodsId: 'Y' } }
  /** Changes the first product, and returns the quantities of the materials and whether all have followed. */
  function change(number: number, lines: BillLine[], templates = [tables, chairs]) {
    const products = lines.filter(({ side }) => side === 'none')
    const before = asProducts(products)
    const taken = lines.filter(({ side }) => side === 'out')
    lines[0].number = number
    const haveFollowed = followProducts(taken, templates, before, asProducts(products))
    return [haveFollowed, ...taken.map((one) => one.number * one.unitScale)]
  }
  const [ten, five] = [line('X', 'none', 10), line('Y', 'none', 5)]
  expect(change(4, [{ ...ten }, line('A', 'out', 60), line('C', 'out', 5)])).toEqual([true, 24, 5])
  expect(change(4, [{ ...ten }, line('A', 'out', 70)])).toEqual([false, 70])
  // The other product has a line of its own, or shares that of the first.
  expect(change(4, [{ ...ten }, five, line('A', 'out', 30), line('A', 'out', 60)])).toEqual([true, 30, 24])
  expect(change(4, [{ ...ten }, five, line('A', 'out', 90)])).toEqual([true, 54])
  expect(change(4, [line('Z', 'none', 10), line('A', 'out', 60)])).toEqual([false, 60])
  // One sofa in cloth and one in leather: each has a template of its own for the same goods.
  const covers = ['cloth', 'leather'].map((id) => ({ ...tables, id, materials: [{ ...materials[0], goodsId: id }] }))
  const sofas = covers.map(({ id: templateId }) => ({ ...line('X', 'none', 1), templateId }))
  const taken = () => covers.map(({ id }) => line(id, 'out', 6))
  expect(change(2, [...sofas, ...taken()], covers)).toEqual([true, 12, 6])
  // Without a choice, nobody knows which one is meant.
  expect(change(2, [line('X', 'none', 1), ...taken()], covers)).toEqual([false, 6, 6])
})
