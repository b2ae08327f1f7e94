/*
 * Checks the suggested purchases through the server's routes, on a small business that is built
 * anew before each test. Its stock, waiting bills, orders and limits are chosen so that each
 * condition leads to a different quantity. Most tests call analysed, which runs an analysis and
 * lists its result, and compare the figures. Later tests add goods, a transfer or bills that
 * execute an order to this base.
 */
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type TradeBill } from '@rules/bill/types'
import { beforeEach, expect, test } from 'vitest'
import { postOpening } from '../../ledger/postings'
import { toUnits } from '../../ledger/units'
import { bill, createBusiness, line } from '../../testing'
import { bills } from '../bill/store'

const path = '/smartReplenishment'
let shop: ReturnType<typeof createBusiness>
let goodType: string, nails: string
/** The suppliers, in the order in which they delivered. */
const [earlier, later] = ['1', '2']

/**
 * The default phone is looked up at each call, so it is the shop that beforeEach has just made.
 */
const analysed = async (conditions: object, phone: Pick<typeof shop, 'ask'> = shop) => {
  await phone.ask(`POST ${path}/analyse`, { goodType, ...conditions })
  return listed(phone)
}
/**
 * A filter can replace the category, which the test without a category does with an empty one.
 */
const listed = async (phone: Pick<typeof shop, 'ask'> = shop, filter = {}) =>
  (await phone.ask(`GET ${path}/getAnalyseResult`, { goodsTypeIds: goodType, ...filter })).records

/**
 * 30 nails are in the first warehouse. Saved bills will bring 4 and take 7; 20 are on purchase order, 12 on sales
 * order.
 */
beforeEach(async () => {
  shop = createBusiness()
  // The tests count on the ids 1, 2 and 3 in this order: earlier and later are the two suppliers,
  // and 3 is the customer.
  const [, , customer] = ['甲厂', '乙厂', '客户'].map((name) => shop.addPartner(name))
  goodType = await shop.ask('POST /hmxGoodsType/hmxGoodsType/add', { goodsTypeName: '五金' })
  // The nails are in a subcategory while the analyses ask for its parent, so they show up only if
  // subcategories are included. The bulbs have no category at all.
  const hmxGoodsTypeId = await shop.ask('POST /hmxGoodsType/hmxGoodsType/add', { goodsTypeName: '钉', pid: goodType })
  nails = shop.addGoods('圆钉', { hmxGoodsTypeId })
  const other = shop.addGoods('灯泡')
  // The limits without a warehouse hold for the whole business, the second pair for warehouse 2.
  // Warehouse 1 has none of its own.
  await shop.ask('POST /hmxGoodsWarning/hmxGoodsWarning/saveOrUpdate', [
    { hmxGoodsId: nails, miniStock: 50, highStock: 100 },
    { hmxGoodsId: nails, hmxStorehouseId: '2', miniStock: 9, highStock: 10 },
    { hmxGoodsId: other, miniStock: 50, highStock: 100 },
  ])

  const save = (kind: number, partner: string, one: BillLine, date = '2026-05-01') =>
    shop.save(kind, bill(partner, [{ ...one, side: kind < 5 ? 'in' : 'out' }], { date })).id
  // 6 pieces at 2 and, below, 2 boxes of 12 at 30 make the 30 nails in stock. The later price is
  // 30 / 12 = 2.5 apiece.
  shop.command(save(billTypes.receipt, earlier, line(nails, 6, 2), '2026-03-01'), commandCodes.audit)
  shop.command(save(billTypes.receipt, later, line(nails, 2, 30, { unitScale: 12 })), commandCodes.audit)
  save(billTypes.receipt, earlier, line(nails, 4, 9))
  save(billTypes.delivery, customer, line(nails, 7, 9))
  shop.command(save(billTypes.purchaseOrder, later, line(nails, 20, 2)), commandCodes.audit)
  shop.command(save(billTypes.salesOrder, customer, line(nails, 1, 99, { unitScale: 12 })), commandCodes.audit)
  // Not audited, so its 500 must not appear among the ordered nails.
  save(billTypes.purchaseOrder, later, line(nails, 500, 2))
})

// Type 1 fills up to the lower limit, 50 - 30 = 20, and type 2 to the upper one, 100 - 30 = 70.
// Pending bills lower the stock by 3, which gives 23. Open orders raise it by 20 - 12, which gives
// 12. An end date after the first delivery leaves only its supplier and price.
test.each([
  [{}, { suggestPurchaseNumber: 20, opNumber: 30, userNumber: 23, pending: -3, purchaseOrder: 20, salesOrder: 12 }],
  [{ replenishmentType: 2 }, { suggestPurchaseNumber: 70, companyName: '乙厂', purchasePrice: 2.5 }],
  [{ isConsiderPending: true }, { suggestPurchaseNumber: 23 }],
  [{ isConsiderPendingOrder: true }, { suggestPurchaseNumber: 12 }],
  [
    { storehouseId: '2', replenishmentType: 3 },
    { suggestPurchaseNumber: 1, opNumber: 0 },
  ],
  [{ storehouseId: '2' }, { suggestPurchaseNumber: 9, opNumber: 0, purchaseOrder: 0, storehouseName: '二仓' }],
  [{ purchasePriceEnd: '2026-03-01 23:59:59' }, { companyName: '甲厂', purchasePrice: 2 }],
  [{ companyId: earlier }, { companyName: '甲厂', purchasePrice: 2 }],
])('the suggestion for %o', async (conditions, figures) => {
  // The array must match in length, too, so this also shows that the bulbs are not suggested.
  expect(await analysed(conditions)).toMatchObject([{ goodsName: '圆钉', ...figures }])
})

test('goods that were never bought are suggested at the purchase price that any of their units has', async () => {
  const goodsManyNorms = [
    { id: '1', unit: '只', scale: 1 },
    { id: '2', unit: '箱', scale: 24, presetBidPrice: 60 },
  ]
  shop.addGoods('插座', { hmxGoodsTypeId: goodType, goodsManyNorms })
  // Only the box has a price, and 60 / 24 gives 2.5 apiece.
  expect(await analysed({ replenishmentType: 3 })).toMatchObject([{ goodsName: '插座', purchasePrice: 2.5 }])
})

test('goods that are only in the opening stock, and have no purchase price, are suggested at their cost', async () => {
  const goodsManyNorms = [{ id: '1', unit: '只', scale: 1, retailPrice: 9 }]
  const sockets = shop.addGoods('插座', { hmxGoodsTypeId: goodType, goodsManyNorms })
  const places = ['', '2']
  const limits = places.map((hmxStorehouseId) => ({ hmxGoodsId: sockets, hmxStorehouseId, miniStock: 9, highStock: 9 }))
  await shop.ask('POST /hmxGoodsWarning/hmxGoodsWarning/saveOrUpdate', limits)
  // 3 pieces worth 20 cost 6.67 each. They lie in warehouse 1, yet the same cost is expected for
  // warehouse 2, which has none. The retail price of 9 must not be used.
  const stock = { line: '', goods: sockets, storehouse: '1', number: toUnits(3), value: toUnits(20) }
  postOpening('2026-01-01', { moves: [stock] })
  for (const storehouseId of places)
    expect(await analysed({ storehouseId })).toContainEqual(
      expect.objectContaining({ goodsName: '插座', purchasePrice: 6.67 }),
    )
})

test.each([{ replenishmentType: 3 }, { companyId: '3' }, { storehouseId: '1' }])(
  'no suggestion for %o',
  async (conditions) => {
    // Leaves a suggestion behind, so the empty list below also proves that an analysis removes the
    // old ones.
    await analysed({})
    expect(await analysed(conditions)).toEqual([])
  },
)

test('goods of all categories, and without one, are suggested if no category is sent', async () => {
  await shop.ask(`POST ${path}/analyse`, { goodType: '' })
  expect(await listed(shop, { goodsTypeIds: '' })).toMatchObject([{ goodsName: '圆钉' }, { goodsName: '灯泡' }])
})

test('a saved transfer is pending stock of the warehouse that it goes to, but not of the whole business', async () => {
  const moved = { ...line(nails, 5, 2), side: 'out' as const }
  shop.save<TradeBill & { commitType: string }>(billTypes.transfer, {
    ...bill('', [moved]),
    hmxOutStorehouseId: '1',
    hmxStorehouseId: '2',
    commitType: '1',
  })
  // Warehouse 2 has no nails and a lower limit of 9, so 5 on the way leave 4 to buy. For the whole
  // business the transfer changes nothing, and pending stays at 4 - 7 = -3.
  expect(await analysed({ storehouseId: '2', isConsiderPending: true })).toMatchObject([{ suggestPurchaseNumber: 4 }])
  expect(await analysed({})).toMatchObject([{ pending: -3 }])
})

test('a saved bill that will execute an order does not count in addition to the order', async () => {
  const both = { isConsiderPending: true, isConsiderPendingOrder: true }
  // 50 - (30 - 3 + 20 - 12) = 15.
  expect(await analysed(both)).toMatchObject([{ suggestPurchaseNumber: 15 }])
  for (const [order, kind, side, partner] of [
    [1, 2, 'in', later],
    [5, 6, 'out', '3'],
  ] as const) {
    // Finds the one audited order of the kind, as the purchase order for 500 is only saved.
    const [{ lines }] = bills.find<TradeBill>({ kinds: [order], status: [billStatus.audited] })
    const calling = { side, callDocumentId: lines[0].id, callDocumentType: String(order) }
    shop.save(kind, bill(partner, [line(nails, 8, 2, calling)]))
    expect(await analysed(both)).toMatchObject([{ suggestPurchaseNumber: 15 }])
    // Together with the first, this bill moves 5 more than were ordered.
    const surplus = shop.save(kind, bill(partner, [line(nails, lines[0].number * lines[0].unitScale - 3, 2, calling)]))
    // The 8 pieces and this bill's 17 make 25 on an order for 20, so 5 more come in and 10 are
    // left to buy. On the sales side, 8 and 9 exceed the 12 by 5, and 20 are needed.
    expect(await analysed(both)).toMatchObject([{ suggestPurchaseNumber: side === 'in' ? 10 : 20 }])
    // Cancelled so that the sales order starts from 15 again.
    shop.command(surplus.id, commandCodes.cancel)
  }
})

test('each user has his own suggestions, accepts their quantities, and needs a right to see prices', async () => {
  const buyer = shop.hire({ 智能补货: ['view'] })
  await analysed({})
  // The buyer may open the menu but not see costs, so both figures are masked.
  expect(await analysed({ replenishmentType: 2 }, buyer)).toMatchObject([
    { purchasePrice: '******', estimatePurchaseFund: '******' },
  ])
  await shop.ask(`GET ${path}/setSuggestCount`, { goodsTypeIds: goodType })
  expect(await listed()).toMatchObject([{ purchaseNumber: 20, estimatePurchaseFund: 50 }])
  // The owner's acceptance leaves the buyer's row at 0, and his analysis with type 2 has not
  // replaced the owner's.
  expect(await listed(buyer)).toMatchObject([{ purchaseNumber: 0, suggestPurchaseNumber: 70 }])
  // The nails were last bought from the later supplier, so nothing is stored for the earlier one.
  expect(await listed(shop, { companyId: earlier })).toEqual([])
})
