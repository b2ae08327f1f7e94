/*
 * Tests what stock, serial numbers and costs a user is shown, and how much the phone lets him put
 * on a bill. Receipts made by `buy` supply the stock. Some tests ask the server directly; others
 * run the phone's own components against the server in the same process, through the session that
 * `startPhone` opens. A bill that is saved but not audited reserves its goods, except from itself,
 * and many expected numbers follow from this.
 */
import { useBill, type BillEditor } from '@/features/bill/editor'
import { newLine } from '@/features/goods/pickedLine'
import { usePickedLines } from '@/features/goods/picking'
import { useBillGoods } from '@/features/lines/billGoods'
import { changeLine, newBillLine } from '@/features/lines/billLine'
import { listKey, type useList } from '@/features/lines/currentList'
import type { GoodsEntry } from '@/features/lines/entry'
import OtherLine from '@/features/stock/OtherLine.vue'
import { otherOutbound } from '@/features/stock/otherMoves'
import OtherMoveBill from '@/features/stock/OtherMoveBill.vue'
import TradePage from '@/features/trade/TradeBill.vue'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { open, settled, signIn } from '@/testing/phone'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { Goods } from '@rules/goods/types'
import { beforeEach, expect, test } from 'vitest'
import { provide, reactive, ref, type Component } from 'vue'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { costData } from '../../access/books'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { costOf } from '../../ledger/stock'
import { attributes } from '../../records/attributes'
import { bill, createBusiness, line } from '../../testing'
import { bills } from '../bill/store'

const [allowed, other] = ['1', '2']
const costPath = '/hmxStorehouseGoods/hmxStorehouseGoods'
const seesCosts = { [costData]: ['view'] }
let shop: ReturnType<typeof createBusiness>

beforeEach(() => {
  shop = createBusiness()
  shop.setParameter('enable_storehouse_permission_area', '1')
})

/**
 * Saves and audits a receipt from a new supplier, by default of one piece at 7. `more` comes last
 * and can replace the quantity. Goods with cells or serial numbers need it to bring those, or the
 * server refuses the line.
 */
const buy = (goodsId: string, storehouse: string, more: Partial<BillLine>) =>
  shop.command(
    shop.save(
      billTypes.receipt,
      bill(shop.addPartner('厂家'), [line(goodsId, 1, 7, { side: 'in', hmxStorehouseId: storehouse, ...more })], {
        hmxStorehouseId: storehouse,
      }),
    ).id,
    commandCodes.audit,
  )

test('a user who is restricted to one warehouse sees no serial numbers, cells or costs of another', async () => {
  const [colorId, sizeId] = ['1', '2'].map(
    (attributeType) => attributes.add({ attributeType, attributeGroupId: '', attributeValue: 'x', sort: 1 }).id,
  )
  const drill = shop.addGoods('电钻', { specialFunctionType: '2' })
  const shirt = shop.addGoods('衬衫', {
    specialFunctionType: '1',
    specialFunctionColorId: colorId,
    specialFunctionSizeId: sizeId,
  })
  for (const place of [allowed, other]) {
    buy(drill, place, { serialNumberList: [{ hmxSerialNumber1: `S${place}` }] })
    buy(shirt, place, { attributeOrderInfoRequest: [{ goodsId: shirt, colorId, sizeId, number: 1 }] })
  }

  const seen = async ({ ask }: Pick<typeof shop, 'ask'>) => {
    const serials = await ask('GET /hmxserialnumber/hmxSerialNumber/listByIds', { ids: '1,2' })
    const inOther = { goodsId: drill, hmxStorehouseId: other }
    const cells = await ask('GET /hmxGoods/hmxGoods/queryAttributeGoodsById', { id: shirt, storeId: '' })
    const places = [allowed, other].map((hmxStorehouseId) => ({ hmxGoodsId: drill, hmxStorehouseId }))
    const costs: { cosrPrice: unknown }[] = await ask(`POST ${costPath}/getTheCostPriceOfTheProduct`, places)
    return {
      serials: serials.length,
      chosen: (await ask('GET /hmxserialnumber/hmxSerialNumber/listSerailNumber', inOther)).length,
      cells: cells.attributeList[0].sizeList[0].useNumber,
      prices: await ask('GET /hmxGoods/hmxGoods/getPriceById', {
        goodsId: drill,
        storehouseIds: `${allowed},${other}`,
      }),
      costs: costs.map(({ cosrPrice }) => cosrPrice),
    }
  }
  expect(await seen(shop)).toEqual({ serials: 2, chosen: 1, cells: 2, prices: { 1: 7, 2: 7 }, costs: [7, 7] })
  // He has the right to see costs, so whatever is missing here is due to the warehouse alone.
  // `getPriceById` leaves the other warehouse out of its reply, while the list of costs keeps its
  // row and masks the figure.
  expect(await seen(shop.hire(seesCosts, { storehouseIds: [allowed] }))).toEqual({
    serials: 1,
    chosen: 0,
    cells: 1,
    prices: { 1: 7 },
    costs: [7, '******'],
  })
})

test('the usable stock of a colour and size lacks what other saved bills have reserved', async () => {
  const [red, blue, large] = ['1', '1', '2'].map(
    (attributeType) => attributes.add({ attributeType, attributeGroupId: '', attributeValue: 'x', sort: 1 }).id,
  )
  const colorSize = { specialFunctionColorId: `${red},${blue}`, specialFunctionSizeId: large }
  const shirt = shop.addGoods('衬衫', { specialFunctionType: '1', ...colorSize })
  // The quantity is the sum of the two cells, because the server refuses a line whose cells do not
  // add up to it. It replaces the 1 that the delivery below passes to `line`.
  const cells = (...numbers: number[]) => ({
    number: numbers[0] + numbers[1],
    attributeOrderInfoRequest: [red, blue].map((colorId, index) => ({
      goodsId: shirt,
      colorId,
      sizeId: large,
      number: numbers[index],
    })),
  })
  buy(shirt, allowed, cells(5, 6))
  buy(shirt, other, cells(10, 20))
  const delivery = bill(shop.addPartner('客户'), [line(shirt, 1, 9, cells(1, 2))])
  const { id: orderId } = shop.save(billTypes.delivery, delivery)

  const usable = async (storeId: string, more = {}) => {
    const reply = await shop.ask('GET /hmxGoods/hmxGoods/queryAttributeGoodsById', { id: shirt, storeId, ...more })
    return reply.attributeList.map(({ sizeList }: { sizeList: { useNumber: number }[] }) => sizeList[0].useNumber)
  }
  // In the first warehouse 5 - 1 and 6 - 2 leave 4 each. Over both it is 15 - 1 and 26 - 2. With
  // its own `orderId` the delivery gets back the shirts it has reserved, so 5 and 6.
  expect([await usable(allowed), await usable(''), await usable(allowed, { orderId })]).toEqual([
    [4, 4],
    [14, 24],
    [5, 6],
  ])
})

/** `deliver` can delay the reply from an address, or lose it. */
async function startPhone(deliver: (url: string) => unknown = () => undefined) {
  const { user } = shop.call
  const app = createApp('')
  // Requests go to the app in this process rather than over a network. `deliver` runs after the
  // server has answered, so an error or delay there affects the reply alone: what the request did
  // stays done.
  await signIn(user, startSession(user.id), shop.id, async (url, init) => {
    const reply = await app.request(String(url), init)
    await deliver(String(url))
    return reply
  })
}

test('goods show the same current stock in the list and, with the warehouse of the bill, when they are picked', async () => {
  const goodsId = shop.addGoods('圆钉', { goodsWarnings: [] })
  buy(goodsId, allowed, { number: 10 })
  // The delivery reserves 3 pieces without taking them out, which leaves 10 in stock and 7 usable.
  shop.save(billTypes.delivery, bill(shop.addPartner('客户'), [line(goodsId, 3, 9)]))
  await startPhone()
  const [listed]: Goods[] = (await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', { storehouseId: allowed })).records
  const picked = usePickedLines({ sid: allowed }, ref('')).start({ ...listed, goodsInventoryVos: [] })
  await settled()
  // The reply of `stockInWarehouse` has the usable quantity as `number` and the stock as
  // `currentNumber`. A picked line that copied it unchanged would show 7 in both places.
  for (const shown of [listed, picked]) expect(shown).toMatchObject({ number: 10, useNumber: 7 })
})

const readsStock = (url: string) => url.includes('getNumberByGoodsIdAndStorehouseId')

/** A delivery of 8 of the 10 nails in stock, or a new one, opened on the phone. */
async function openDelivery(deliver?: (url: string) => unknown, isSaved = true) {
  const unit = { id: '1', unit: '个', scale: 1, retailPrice: 9, barCode: '69000001' }
  const goodsId = shop.addGoods('圆钉', { goodsWarnings: [], barCodes: ` ${unit.barCode} `, goodsManyNorms: [unit] })
  buy(goodsId, allowed, { number: 10 })
  const sold = bill(shop.addPartner('客户'), [line(goodsId, 8, 9)])
  const params = isSaved ? { id: shop.save(billTypes.delivery, sold).id } : {}
  await startPhone(deliver)
  type Page = { goods: { lists: GoodsEntry[] }; editor: BillEditor<TradeBill> }
  const inside = { setup: () => ({ goods: useBillGoods(), editor: useBill() }) }
  const path = '/pages/salesBills/salesDelivery/salesDelivery'
  const { goods, editor } = await open<Page>(path, params, TradePage, { definition: delivery }, [inside, {}])
  await settled()
  const { hmxCompanyId, hmxStorehouseId } = sold
  Object.assign(editor.bill.value, { hmxCompanyId, hmxStorehouseId })
  // The stock in this row is that of the moment of opening. What a test receives afterwards is
  // missing from it, so the page has to ask again to know of it.
  const [listed]: Goods[] = (await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', { storehouseId: allowed })).records
  const [list] = goods.lists
  const pick = (selectNumber: number) =>
    list.handleGoods([newLine(listed, { selectNumber, hmxStorehouseId: allowed, specialColorSize: false })])
  return { goodsId, bill: editor.bill, pick, scan: () => list.handlePDAGoods(unit.barCode) }
}

test('goods that a colleague has received since they were listed can be picked and scanned, and no more', async () => {
  const { goodsId, bill, pick, scan } = await openDelivery(undefined, false)
  // The listed row still says 10, but now 12 are in stock, so 11 can be picked.
  buy(goodsId, allowed, { number: 2 })
  await pick(11)
  expect(bill.value.lines).toMatchObject([{ number: 11 }])
  buy(goodsId, allowed, { number: 1 })
  // With one more received there are 13. The first two scans raise the line from 11 to 13 and the
  // third must add nothing.
  for (let scans = 0; scans < 3; scans++) await scan()
  expect(bill.value.lines).toMatchObject([{ number: 13 }])
})

test.each([
  ['removed', 0, 8, 8],
  ['reduced', 3, 8, 7],
  ['kept', 8, 8, 2],
  ['removed and the stock cannot be read', 0, 8, 8, true],
])(
  'if a line of a saved delivery is %s, the same goods can be added up to the stock',
  async (_how, left, added, kept, isOffline = false) => {
    const { bill, pick } = await openDelivery((url) => {
      if (isOffline && readsStock(url)) throw new TypeError('Failed to fetch')
    })
    bill.value.lines[0].number = left
    if (!left) bill.value.lines = []
    await pick(added)
    // The saved bill may use all 10, its own 8 included. Beside a line with 3 left, 7 of the 8
    // added fit; beside the untouched 8, only 2. The added pieces are then on a line of their own,
    // the last.
    expect(bill.value.lines.at(-1)).toMatchObject({ number: kept })
  },
)

test('goods that are scanned while the stock of picked ones is being read are added to their line', async () => {
  let proceed = () => {}
  const scanned = new Promise<void>((resolve) => (proceed = resolve))
  // `deliver` returns the pending promise for a stock reading, which keeps back that reply until
  // `proceed` is called. For other addresses it returns false at once.
  const { bill, pick, scan } = await openDelivery((url) => readsStock(url) && scanned)
  bill.value.lines = []
  const adding = [pick(8), scan()]
  // Leaves the scan 200 ms to get going while the first reading is still open. Without this call
  // the held replies would never arrive.
  setTimeout(proceed, 200)
  await Promise.all(adding)
  expect(bill.value.lines).toMatchObject([{ number: 9 }])
})

interface OtherPage extends Pick<BillEditor<TradeBill>, 'bill'> {
  list: ReturnType<typeof useList>
}

// In the saved bill, the goods were removed and are added again.
test.each([
  { state: 'saved', received: 0, typed: 8, entered: 8 },
  { state: 'saved', received: 0, typed: 11, entered: 10 },
  { state: 'new', received: 5, typed: 14, entered: 14 },
  { state: 'new', received: 5, typed: 16, entered: 15 },
])(
  '$state other outbound bill: of 10 in stock and $received received since, typing $typed enters $entered',
  async ({ state, received, typed, entered }) => {
    const goodsId = shop.addGoods('圆钉', { goodsWarnings: [] })
    buy(goodsId, allowed, { number: 10 })
    const moved = bill(shop.addPartner('客户'), [line(goodsId, 8, 9)])
    // Saving the bill reserves 8 for it, which it may use itself. So it can enter 10 of 10, while
    // a new bill after the later receipt can enter 15.
    const params = state === 'saved' ? { id: shop.save(billTypes.otherOut, moved).id } : {}
    await startPhone()
    const [listed]: Goods[] = (await shop.ask('GET /hmxGoods/hmxGoods/listYouHua', { storehouseId: allowed })).records
    const picked = newLine(listed, { selectNumber: 1, hmxStorehouseId: allowed, specialColorSize: false })
    const added = reactive(newBillLine(picked, 'out', allowed))
    const { setup } = OtherMoveBill as unknown as { setup(...given: object[]): OtherPage }
    // Wraps the page's `setup` to provide its list under `listKey`, so that the `OtherLine`
    // mounted within it has the list at hand.
    const page = {
      setup(...given: object[]) {
        const bindings = setup(...given)
        provide(listKey, bindings.list)
        return bindings
      },
    } as Component
    const path = '/pages/stockManage/stockBill/billOtherDelivary'
    const { bill: shown } = await open<OtherPage>(path, params, page, { definition: otherOutbound }, [
      OtherLine,
      { line: added },
    ])
    await settled()
    shown.value.lines = [added]
    if (received) buy(goodsId, allowed, { number: received })
    changeLine(added, { number: typed })
    await settled()
    expect(shown.value.lines).toMatchObject([{ number: entered }])
  },
)

test('a shirt that was sold, returned and sold again is still usable for its first sale once all were un-audited', async () => {
  const [colorId, sizeId] = ['1', '2'].map(
    (attributeType) => attributes.add({ attributeType, attributeGroupId: '', attributeValue: 'x', sort: 1 }).id,
  )
  const colorSize = { specialFunctionColorId: colorId, specialFunctionSizeId: sizeId }
  const shirt = shop.addGoods('衬衫', { specialFunctionType: '1', ...colorSize })
  const cells = { attributeOrderInfoRequest: [{ goodsId: shirt, colorId, sizeId, number: 1 }] }
  const trade = (kind: number, side: BillLine['side']) =>
    shop.command(
      shop.save(kind, bill(shop.addPartner('甲'), [line(shirt, 1, 9, { side, ...cells })])).id,
      commandCodes.audit,
    ).id
  trade(billTypes.receipt, 'in')
  const chain = [trade(billTypes.delivery, 'out'), trade(billTypes.salesReturn, 'in'), trade(billTypes.delivery, 'out')]
  // Un-audits from the newest to the oldest. The copy matters, since `reverse` turns an array in
  // place and `chain` is read in its first order below.
  for (const id of [...chain].reverse()) shop.command(id, commandCodes.unaudit)

  const usable = async (orderId: string) =>
    (await shop.ask('GET /hmxGoods/hmxGoods/queryAttributeGoodsById', { id: shirt, storeId: allowed, orderId }))
      .attributeList[0].sizeList[0].useNumber
  // Without a bill, one shirt in stock less two saved deliveries gives -1. For either delivery the
  // answer must be 1, the piece it needs, although the other is saved too.
  expect([await usable(chain[0]), await usable(chain[2]), await usable('')]).toEqual([1, 1, -1])
  // Goes through the chain in its first order, as there is only one shirt: the return has to bring
  // it back before the second delivery can take it.
  for (const id of chain) {
    shop.save(bills.get(id)!.kind, { ...bills.get<TradeBill>(id)!, remark: '已更正' })
    shop.command(id, commandCodes.audit)
  }
})

test('a missing cost can be entered by users who may audit goods and see costs, for their own warehouse', async () => {
  const nail = shop.addGoods('钉子')
  const hire = (rights: object) => shop.hire({ ...rights }, { storehouseIds: [allowed] })
  const enter = async ({ send }: Pick<typeof shop, 'send'>, hmxStorehouseId: string, cosrPrice = 5) =>
    (await send(`POST ${costPath}/setTheCostPriceOfTheProduct`, [{ hmxGoodsId: nail, hmxStorehouseId, cosrPrice }]))
      .message
  const seller = hire({ 销售出库: ['verify'] })
  const keeper = hire({ ...seesCosts, 销售出库: ['verify'] })

  // He may see costs, but his only right to audit is for 收款结算单, which does not count as auditing
  // goods.
  expect(await enter(hire({ ...seesCosts, 收款结算单: ['verify'] }), allowed)).toBe('没有权限！')
  // The seller may audit deliveries but not see costs. A price from him is refused, while 0, which
  // leaves the cost missing, is accepted.
  expect(await enter(seller, allowed)).toMatch('录入“钉子”的成本单价，或留空并勾选')
  expect(await enter(seller, allowed, 0)).toBe('操作成功')
  expect(await enter(keeper, other)).toBe('没有使用此仓库的权限')
  expect(await enter(keeper, allowed)).toBe('操作成功')
  expect([allowed, other].map((place) => costOf(nail, place))).toEqual([5, 0])
  // A refusal must not tell him the cost there either.
  buy(nail, other, {})
  expect(await enter(keeper, other)).toBe('没有使用此仓库的权限')
})
