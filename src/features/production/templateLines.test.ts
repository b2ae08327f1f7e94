import { newLine } from '@/features/goods/pickedLine'
import { changeLine } from '@/features/lines/billLine'
import { readLine } from '@/features/lines/wire'
import type { BillLine, Side } from '@rules/bill/types'
import { accAddMoreParam } from '@rules/exact'
import type { GoodsUnit } from '@rules/goods/types'
import { expect, test } from 'vitest'
import { amountOf, materialOf, readTemplate, writeTemplate } from './template'
import { addMaterials, disassemblyLines, followProducts, pickingLines, piecesOf, templateFrom } from './templateLines'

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
  expect(colorsFor(3, 1, 0.666667)).toEqual([5, 3, 2])
  expect(colorsFor(1, 0.333333)).toEqual([0.33, 0.33])

  const box = { id: 'u500', unit: '盒', scale: 500, retailPrice: 17.5 } as GoodsUnit
  const screws = { id: 'S', goodsName: 'S', goodsManyNorms: [{ ...box, id: 'u1', unit: '个', scale: 1 }, box] }
  const picked = newLine(screws, { selectNumber: 1, hmxStorehouseId: '', specialColorSize: false }, box)
  const material = materialOf(picked)
  expect([material.count, amountOf(material)]).toEqual([500, 17.5])
  const [, made] = disassemblyLines({ ...chosen, hmxProductionMaterialList: [material], quantity: 2 }, String)
  expect(made).toMatchObject({ number: 1000, allPrice: 35 })
})

test('the materials of a picking are multiplied by the number of runs', () => {
  expect(textsOf(pickingLines({ ...template, operationQuantity: 2 }, [], 'W'))).toEqual([
    'none X 2×1 60',
    'out A 1×12 24',
    'out B 4×1 18',
  ])

  const products = [line('X', 'none', 1, { unitScale: 12 }), line('X', 'none', 8), line('Y', 'none', 5)]
  const lines = [line('A', 'out', 7)]
  addMaterials(lines, products, [readTemplate(template)], 'W')
  expect(textsOf(lines)).toEqual(['out A 127×1 127', 'out B 40×1 180'])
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

test('a template for a product that is on the picking adds only its materials', () => {
  const lines = [line('X', 'none', 10)]
  expect(textsOf(pickingLines({ ...template, operationQuantity: 10 }, lines, 'W'))).toEqual([
    'out A 5×12 120',
    'out B 20×1 90',
  ])
  expect(lines[0].templateId).toBe('T')
})

test('materials follow the quantity of their products until their own is changed', () => {
  const [tables, more, chairs] = [line('X', 'none', 10), line('X', 'none', 4), line('Y', 'none', 5)]
  const forTables = readTemplate(template)
  const forChairs = { ...forTables, main: { ...forTables.main, goodsId: 'Y' } }
  const lines = [tables, more, chairs, line('C', 'out', 3)]
  const change = (product: BillLine, number: number) => changeProduct(lines, product, number)
  addMaterials(lines, [tables], [forTables], 'W')
  // Each table needs 6 of A and 2 of B, which comes in two sizes. Nobody has asked for the materials of the other tables.
  expect(change(more, 8)).toEqual([3, 60, 20])
  expect(change(tables, 4)).toEqual([3, 24, 8])
  expect(lines.at(-1)!.attributeOrderInfoRequest).toMatchObject([{ number: 4 }, { number: 4 }])
  // What several products need is on one line, except for colours and sizes.
  addMaterials(lines, [chairs], [forChairs], 'W')
  expect(materialsIn(lines)).toEqual([3, 54, 8, 10])
  expect(change(chairs, 1)).toEqual([3, 30, 8, 2])
  // The colours and sizes would be lost without a quantity.
  expect(change(chairs, 0)).toEqual([3, 24, 8, 2])
  expect(change(chairs, 2)).toEqual([3, 36, 8, 4])
  changeLine(
    lines.find(({ goodsId }) => goodsId === 'A')!,
    { number: 7 },
  )
  expect(change(tables, 1)).toEqual([3, 84, 2, 4])
})

/** Changes the quantity of a product, as on the bill, and returns the quantities of the materials. */
function changeProduct(lines: BillLine[], product: BillLine, number: number): number[] {
  product.number = number
  const products = new Map(lines.map((one) => [one.productKey ?? '', piecesOf(one)]))
  for (const one of lines) if (one.neededFor) followProducts(one, products)
  return materialsIn(lines)
}
const materialsIn = (lines: BillLine[]) => lines.filter(({ side }) => side === 'out').map(piecesOf)

test('who adds more by a template for a product counts its materials himself from then on', () => {
  const lines: BillLine[] = []
  for (const operationQuantity of [3, 1]) lines.push(...pickingLines({ ...template, operationQuantity }, lines, 'W'))
  expect(changeProduct(lines, lines[0], 4)).toEqual([18, 6, 6, 2])
})

test.each(['from the offer', 'from the picker'])(
  'the materials of a deleted product are replaced if they come again %s',
  (road) => {
    const lines = [line('A', 'out', 5)]
    lines.push(...pickingLines({ ...template, operationQuantity: 3 }, lines, 'W'))
    lines.splice(1, 1)
    expect(materialsIn(lines)).toEqual([5, 18, 6])
    if (road === 'from the picker') lines.push(...pickingLines({ ...template, operationQuantity: 2 }, lines, 'W'))
    else {
      const chosenAgain = line('X', 'none', 2)
      lines.push(chosenAgain)
      addMaterials(lines, [chosenAgain], [readTemplate(template)], 'W')
    }
    expect(accAddMoreParam(materialsIn(lines))).toBe(5 + 12 + 4)
  },
)

test('the parts of a disassembly follow the goods for which they were added', () => {
  const [two, ...partsOfTwo] = disassemblyLines({ ...template, commitType: '1', quantity: 2 }, String)
  const [three, ...partsOfThree] = disassemblyLines({ ...template, commitType: '1', quantity: 3 }, String)
  const parts = [...partsOfTwo, ...partsOfThree]
  two.number = 1
  const products = new Map([two, three].map((one) => [one.productKey!, piecesOf(one)]))
  for (const part of parts) followProducts(part, products)
  expect(parts.map(piecesOf)).toEqual([6, 2, 18, 6])
})
