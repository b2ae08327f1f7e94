/*
 * Checks which unit, price and discount the server proposes for a new bill line, by trading goods
 * in a new business and then asking the route. Each test starts with one purchase and one sale of
 * the same goods. The helpers read the shop, the goods and the partners from shared variables when
 * they are called, so a test with goods of its own has to reassign the variable before it trades
 * or asks. Answers are keyed by type: 1 and 2 are selling and purchase prices, 3 and 4 their
 * discounts, 5 the cost of finished goods.
 */
import { commandCodes } from '@rules/bill/numbers'
import { beforeEach, expect, test } from 'vitest'
import type { TradeBill } from '@rules/bill/types'
import { transaction } from '../../core/database'
import { goods } from '../../records/goods'
import { saveBill } from '../bill/saving'
import { bills } from '../bill/store'
import { bill, createBusiness, line } from '../../testing'

const path = '/hmxPriorityConfig/hmxPriorityConfig'
let shop: ReturnType<typeof createBusiness>
let nails: string
let partners: Record<string, string>

function trade(kind: number, partner: string, ...lines: Parameters<typeof bill>[1]) {
  const side = kind === 2 ? 'in' : 'out'
  const { id } = shop.save(
    kind,
    bill(
      partners[partner],
      lines.map((one) => ({ ...one, side })),
    ),
  )
  // Only lines of audited bills are found as last prices, so a bill that was merely saved would
  // change no proposal.
  shop.command(id, commandCodes.audit)
  return id
}

/**
 * A name that is missing from the partners gives an undefined id, which asks for a line without a
 * partner. Another phone asks with the rights of its own member.
 */
const proposals = (partner: string, unit = '', phone: Pick<typeof shop, 'ask'> = shop) =>
  phone.ask(`POST ${path}/getAppPriorityConfValById`, { hmxGoodsId: nails, hmxCompanyId: partners[partner], unit })

beforeEach(() => {
  shop = createBusiness()
  nails = shop.addGoods('圆钉', {
    goodsManyNorms: [
      { id: '1', unit: '个', scale: 1, retailPrice: 10, presetPriceOne: 8, discountRatioOne: 97 },
      { id: '12', unit: '盒', scale: 12, retailPrice: 110 },
    ],
  })
  // A price setting of 2 selects presetPriceOne and 3 selects presetPriceTwo, which no goods here
  // have. The discount setting is either a rate or the name of a discount field of the unit.
  partners = {
    supplier: shop.addPartner('钉厂'),
    regular: shop.addPartner('老客', { setPrice: '2', setDiscountPrice: '85' }),
    wholesaler: shop.addPartner('批发', { setPrice: '2', setDiscountPrice: 'discountRatioOne' }),
    stranger: shop.addPartner('生客'),
    bulkBuyer: shop.addPartner('大客户', { setPrice: '3' }),
  }
  trade(2, 'supplier', line(nails, 100, 4))
  const inBoxes = { unitScale: 12, discountRate: 90, discountUnitPrice: 90, taxUnitPrice: 90 }
  // The gift and the line without a price come after the box in the same bill, so they would count
  // as the newest lines if the search did not skip them. The box at 100 has to remain the last
  // sale.
  trade(6, 'regular', line(nails, 1, 100, inBoxes), line(nails, 1, 1, { isGive: true }), line(nails, 1, 0))
})

// The regular customer last paid 100 for a box, but a piece costs 8 as in his list, not 100 / 12 =
// 8.33. The wholesaler's list has no price for a box, so it is 8 * 12 = 96, which is below the
// retail price of 110. His discount field is set for pieces only, so boxes get no rate.
test.each([
  ['regular', '', '盒', 100, 90],
  ['regular', '个', '个', 8, 90],
  ['wholesaler', '', '个', 8, 97],
  ['wholesaler', '盒', '盒', 96, undefined],
  ['stranger', '盒', '盒', 110, undefined],
  ['nobody', '', '个', 10, undefined],
])(
  'for the partner %s and the unit "%s", the proposal is one %s for %d with a discount rate of %s',
  async (partner, unit, unitAuxiliary, valAuxiliary, rate) => {
    const proposed = await proposals(partner, unit)
    expect(proposed[1]).toMatchObject({ unitAuxiliary, valAuxiliary })
    // A type without a proposal is null in the answer, which becomes the undefined of the table.
    expect(proposed[3]?.val).toBe(rate)
  },
)

// Without a unit, the newest line decides, which is the one with pieces at 25. A box keeps its 190
// instead of 25 * 12 = 300.
test('a unit is proposed at its own last price, even if pieces were bought since at another', async () => {
  trade(2, 'supplier', line(nails, 1, 190, { unitScale: 12 }))
  trade(2, 'supplier', line(nails, 10, 25))
  const proposed = await Promise.all(['', '个', '盒'].map((unit) => proposals('supplier', unit)))
  expect(proposed.map(({ 2: { unitAuxiliary, valAuxiliary } }) => [unitAuxiliary, valAuxiliary])).toEqual([
    ['个', 25],
    ['个', 25],
    ['盒', 190],
  ])
})

// Converting the price of a piece would give other figures than these: 10 * 12 = 120 instead of
// 110 for a sale, and 5 * 12 = 60 instead of 48 for a purchase. A special price for pieces leaves
// the box at its list price, too.
test.each([
  ['sold at the list price', 6, 'stranger', [10, 110]],
  ['sold at a special price', 6, 'stranger', [9, 110]],
  ['sold at the price list of the customer', 6, 'wholesaler', [8, 90]],
  ['sold at the list price, as his own list has none', 6, 'bulkBuyer', [10, 110]],
  ['bought at the list price', 2, 'supplier', [5, 48]],
  ['bought at a special price', 2, 'supplier', [4.5, 48]],
])('after pieces that were %s, boxes cost as much as the list says', async (...row) => {
  const [, kind, partner, [piece, box]] = row
  const goodsManyNorms = [
    { id: '1', unit: '个', scale: 1, retailPrice: 10, presetPriceOne: 8, presetBidPrice: 5 },
    { id: '12', unit: '盒', scale: 12, retailPrice: 110, presetPriceOne: 90, presetBidPrice: 48 },
  ]
  shop.setParameter('enable_price_tracking', '1')
  nails = shop.addGoods('木螺丝', { goodsManyNorms })
  // The goods are first bought from a partner who is in none of the rows, so this line is never
  // the last one of the partner under test.
  trade(2, 'regular', line(nails, 100, 4))
  trade(kind, partner, line(nails, 3, piece))
  const priceOf = async (unit: string) => (await proposals(partner, unit))[kind === 6 ? 1 : 2].valAuxiliary
  expect(await Promise.all(['个', '盒'].map(priceOf))).toEqual([piece, box])
  // Once a box has been traded itself, its own last price of 100 replaces the list price, while
  // the piece keeps its price.
  trade(kind, partner, line(nails, 1, 100, { unitScale: 12 }))
  expect(await Promise.all(['个', '盒'].map(priceOf))).toEqual([piece, 100])
})

test('who has paid list prices pays that of a box, too, after the piece has got another one in the list', async () => {
  const units = [
    { id: '1', unit: '个', scale: 1, retailPrice: 200, presetPriceOne: 190, presetBidPrice: 100 },
    { id: '6', unit: '套', scale: 6, retailPrice: 1100, presetBidPrice: 550 },
  ]
  shop.setParameter('enable_price_tracking', '1')
  nails = shop.addGoods('餐椅', { goodsManyNorms: units })
  trade(2, 'supplier', line(nails, 20, 100))
  trade(6, 'stranger', line(nails, 1, 200))
  trade(6, 'wholesaler', line(nails, 1, 1100, { unit_id: '6', unitScale: 6 }))
  const priceOf = async (partner: string, unit: string) => {
    const { 1: sale, purchasePrice } = await proposals(partner, unit)
    return partner === 'supplier' ? purchasePrice.price : sale.valAuxiliary
  }
  // The wholesaler has only bought a set, so a piece has the 190 of his list, not 1100 / 6 =
  // 183.33.
  expect(await priceOf('wholesaler', '个')).toBe(190)
  // From here on, the last prices of a piece, 200 and 100, differ from the list. The set must
  // still follow its own list price, not 200 * 6 = 1200 or 100 * 6 = 600.
  goods.change(nails, { goodsManyNorms: [{ ...units[0], retailPrice: 240, presetBidPrice: 80 }, units[1]] })
  expect(await priceOf('stranger', '套')).toBe(1100)
  expect(await priceOf('supplier', '套')).toBe(550)
})

test.each([
  ['sold', 6, 1, 3],
  ['bought', 2, 2, 4],
])(
  'boxes that were %s at 80 %% and pieces at the full price keep their own terms',
  async (_done, kind, price, rate) => {
    // The discount for a line without a unit is looked up in the unit of the tracked price.
    // Without tracking, it would be looked up in the default or first unit, even if the price is
    // that of a box.
    shop.setParameter('enable_price_tracking', '1')
    const box = line(nails, 1, 300, { unitScale: 12, discountRate: 80, discountUnitPrice: 240, taxUnitPrice: 240 })
    const piece = line(nails, 1, 30)
    const termsOf = async (unit: string) => {
      const proposed = await proposals('stranger', unit)
      return [proposed[price].unitAuxiliary, proposed[price].valAuxiliary, proposed[rate].val]
    }
    for (const last of [
      [box, piece],
      [piece, box],
    ]) {
      trade(kind, 'stranger', ...last)
      // Both lines are in one bill, so the later one is the newest and sets the terms of a line
      // that has no unit yet.
      const ofNewLine = last[1] === box ? ['盒', 300, 80] : ['个', 30, 100]
      expect(await Promise.all(['', '个', '盒'].map(termsOf))).toEqual([ofNewLine, ['个', 30, 100], ['盒', 300, 80]])
    }
  },
)

test('pieces out of a box go back at the price of the box, unless pieces were traded, too', async () => {
  shop.setParameter('enable_price_tracking', '1')
  const units = [
    { id: '1', unit: '个', scale: 1, retailPrice: 2.5, presetBidPrice: 1.6 },
    { id: '12', unit: '盒', scale: 12, retailPrice: 24, presetBidPrice: 16.8 },
  ]
  nails = shop.addGoods('纸箱', { goodsManyNorms: units })
  const priceOf = async (partner: string, isReturned: boolean) => {
    // The shared helper does not send the return flag, so the query is built here.
    const query = { hmxGoodsId: nails, hmxCompanyId: partners[partner], unit: '个', isReturned }
    const { 1: sale, purchasePrice } = await shop.ask(`POST ${path}/getAppPriorityConfValById`, query)
    return partner === 'supplier' ? purchasePrice.price : sale.valAuxiliary
  }
  // Returned pieces skip the list and take their share of the box: 16.8 / 12 = 1.4 and 24 / 12 =
  // 2. The purchase comes first, as it brings in the goods that are then sold.
  for (const [kind, partner, price, piece, returned] of [
    [2, 'supplier', 16.8, 1.6, 1.4],
    [6, 'stranger', 24, 2.5, 2],
  ] as const) {
    trade(kind, partner, line(nails, 5, price, { unitScale: 12 }))
    expect([await priceOf(partner, false), await priceOf(partner, true)]).toEqual([piece, returned])
    trade(kind, partner, line(nails, 5, 2.2))
    expect(await priceOf(partner, true)).toBe(2.2)
  }
})

test.each([
  ['off', 100, 1000],
  ['on', 80, 800],
])(
  'with discount tracking %s, who may not see prices buys at the terms that are proposed to others',
  async (tracking, discountRate, allPrice) => {
    shop.setParameter('enable_price_tracking', '1')
    shop.setParameter('enable_discount_tracking', tracking === 'on' ? '1' : '0')
    trade(2, 'supplier', line(nails, 10, 100, { discountRate: 80, discountUnitPrice: 80, taxUnitPrice: 80 }))
    expect(await proposals('supplier', '个')).toMatchObject({ purchasePrice: { price: 100 }, 4: { val: 80 } })
    const { member } = shop.hire({ 采购入库: ['enter'], 补录单据: ['view'] })
    // The price is sent as 0, since this member does not see it. With the proposed 100, the 10
    // pieces come to 1000 at a rate of 100 and to 800 at a rate of 80.
    const received = line(nails, 10, 0, { side: 'in', discountRate })
    const { id } = transaction(() => saveBill({ ...shop.call, member }, 2, bill(partners.supplier, [received])))
    expect(bills.get<TradeBill>(id)!.lines).toMatchObject([{ allPrice }])
  },
)

test('the sources are tried in the saved order, without those that are switched off', async () => {
  const read = async () => (await shop.ask(`GET ${path}/queryById`, { configType: 1 })).hmxPriorityConfigList
  // These are the default places: the third source is the only one that is switched off at first.
  const [lastOfPartner, preset, lastOfAnybody, retail] = await read()
  const save = (...entries: object[]) =>
    shop.ask(`PUT ${path}/edit`, { hmxPriorityConfigList: entries.map((entry, idx) => ({ ...entry, idx })) })

  // A status of 0 means on and 1 means off, so this also switches on the last price paid by
  // anybody. The stranger then gets a box at the 100 of the regular customer instead of the retail
  // price of 110.
  await save(preset, lastOfPartner, { ...lastOfAnybody, status: '0' }, retail)
  expect((await read())[0].priorityName).toBe('客户预设售价')
  // The discount stays at 90, because the types have separate sources and only those of type 1
  // were saved.
  expect(await proposals('regular')).toMatchObject({ 1: { val: 8 }, 3: { val: 90 } })
  expect(await proposals('stranger', '盒')).toMatchObject({ 1: { valAuxiliary: 100 } })

  await save(...[lastOfPartner, preset, lastOfAnybody, retail].map((entry) => ({ ...entry, status: '1' })))
  expect((await proposals('regular'))[1]).toBeNull()
})

test('a reversed bill proposes no price, and of a purchase price users who may not see costs learn only its unit', async () => {
  const dearer = trade(2, 'supplier', line(nails, 1, 6))
  // The stranger has sold nothing to the shop, so the price comes from the last purchase from
  // anybody.
  expect((await proposals('stranger'))[2].val).toBe(6)
  shop.command(dearer, commandCodes.reverse)
  // The purchase at 4 is the last one again. Type 2 gives the price per piece and, converted, 4 *
  // 12 = 48 per box, whereas the val of type 5 is already per box.
  expect(await proposals('supplier', '盒')).toMatchObject({ 2: { val: 4, valAuxiliary: 48 }, 5: { val: 48 } })
  const hidden = { val: '******', unitAuxiliary: '盒', valAuxiliary: '******' }
  // The discount stays visible, as only prices that are costs are masked.
  expect(await proposals('supplier', '盒', shop.hire({ 采购入库: ['enter'] }))).toMatchObject({
    2: hidden,
    4: { val: 100 },
  })
})

test('goods that one warehouse owes are no part of the cost that is proposed', async () => {
  const screws = shop.addGoods('螺丝')
  const move = (kind: number, hmxStorehouseId: string, number: number, price: number) => {
    const side = kind === 25 ? 'in' : 'out'
    const lines = [line(screws, number, price, { side, hmxStorehouseId })]
    const { id } = shop.save(kind, bill(partners.supplier, lines, { hmxStorehouseId }), { negativeInventory: true })
    shop.command(id, commandCodes.audit, { negativeInventory: true })
  }
  shop.setParameter('allow_negative_inventory', '1')
  move(25, '1', 10, 12)
  move(25, '2', 1, 8)
  // Warehouse 2 holds 1 piece and gives out 9, so it owes 8. The proposed cost has to be the 12 of
  // warehouse 1 alone.
  move(6, '2', 9, 30)
  const { 2: proposed } = await shop.ask(`POST ${path}/getAppPriorityConfValById`, { hmxGoodsId: screws })
  expect(proposed.val).toBe(12)
})
