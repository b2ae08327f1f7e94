import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { BillLine, TradeBill } from '@rules/bill/types'
import { newTotalWarning } from '@rules/goods/stock'
import { allPermissions } from '@rules/menus'
import { templateState } from '@rules/states'
import { beforeEach, expect, test, vi } from 'vitest'
import { changeBookState } from './access/books'
import { saveBill } from './bills/bill/saving'
import { transaction } from './core/database'
import { attributes } from './records/attributes'
import { carriers } from './records/carriers'
import { goods, goodsCategories, type StoredGoods } from './records/goods'
import { otherTypes } from './records/otherTypes'
import { templates } from './records/productionTemplates'
import { setLimits } from './records/stockLimits'
import { warehouses } from './records/warehouses'
import { bill, createBusiness, line, readRequests } from './testing'

/** Tests that apply to every request that a member sends who is restricted to one warehouse, including future ones. */

const [own, foreign] = ['1', '2']

let shop: ReturnType<typeof createBusiness>
let clerk: ReturnType<typeof shop.hire>
let [category, reason, color, size, nails, drill, shirt] = Array<string>(7).fill('')
let newestSerial = 0
let [partner, carrier] = ['', '']

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  shop = createBusiness()
  for (const switched of ['enable_storehouse_permission_area', 'allow_storehouse_alarm'] as const)
    shop.setParameter(switched, '1')
  changeBookState({ defaultStorehouseId: foreign })
  clerk = shop.hire(allPermissions, { storehouseIds: [own] })

  reason = otherTypes.add({ description: '赠送', type: 1 }).id
  category = goodsCategories.add({ goodsTypeName: '五金' }).id
  const attribute = (attributeType: string) =>
    attributes.add({ attributeType, attributeGroupId: '', attributeValue: 'x', sort: 1 }).id
  ;[color, size] = [attribute('1'), attribute('2')]
  partner = shop.addPartner('厂家')
  carrier = carriers.add({ expressName: '快运', expressStatus: '0' } as never).id
  const addGoods = (name: string, more = {}) => shop.addGoods(name, { hmxGoodsTypeId: category, ...more })
  const totalLimits = { ...newTotalWarning(), miniStock: 50, highStock: 90 }
  nails = addGoods('钉子', { goodsWarnings: [totalLimits] })
  drill = addGoods('电钻', { specialFunctionType: '2', goodsWarnings: [] })
  const cells = { specialFunctionColorId: color, specialFunctionSizeId: size }
  shirt = addGoods('衬衫', { specialFunctionType: '1', ...cells, goodsWarnings: [] })
  const ingredient = { goodsUnit: '1个', price: 1, attributeOrderInfoRequest: [] }
  templates.add({
    ...ingredient,
    goodsId: drill,
    templateName: '电钻',
    templateCategoryId: '',
    templateRemark: '',
    status: templateState.on,
    materials: [{ ...ingredient, goodsId: nails, count: 1, materialRemark: '' }],
  })
  return () => vi.useRealTimers()
})

/** Goods come into a warehouse, some leave it, others are reserved there, and it gets stock limits. */
function fillWarehouse(hmxStorehouseId: string, pieces: number, cost: number) {
  const moved = (goodsId: string, side: 'in' | 'out', more: Partial<BillLine> = {}) =>
    line(goodsId, pieces, cost, { side, hmxStorehouseId, ...more })
  const save = (kind: number, lines: BillLine[], more = {}) =>
    shop.save(kind, bill('', lines, { hmxStorehouseId, ...more })).id
  const cells = { attributeOrderInfoRequest: [{ goodsId: shirt, colorId: color, sizeId: size, number: pieces }] }
  const serials = Array.from({ length: pieces }, () => ({ hmxSerialNumber1: `S${++newestSerial}` }))
  const incoming = [nails, nails, nails].map((id) => moved(id, 'in'))
  incoming.push(moved(drill, 'in', { serialNumberList: serials }), moved(shirt, 'in', cells))
  shop.command(save(billTypes.otherIn, incoming, { typeId: reason }), commandCodes.audit)
  shop.command(save(billTypes.loss, [moved(nails, 'out')]), commandCodes.audit)
  save(billTypes.loss, [moved(nails, 'out'), moved(shirt, 'out', cells)])
  setLimits(goods.get(nails) as StoredGoods, hmxStorehouseId, { miniStock: pieces * 10, highStock: pieces * 20 })
}

/** Bills with which goods are ordered, bought, sold, returned and made in a warehouse, with a partner and a carrier. */
function tradeIn(hmxStorehouseId: string, pieces: number, price: number): [kind: number, sent: TradeBill][] {
  const shipment = { hmxExpressId: carrier, expressNumber: '1', expressPayPrice: price, expressPrice: 5, accounts: [] }
  const kinds: [kind: number, side: BillLine['side'], number: number, logistics?: typeof shipment][] = [
    [billTypes.purchaseOrder, 'none', 9],
    [billTypes.receipt, 'in', 9, shipment],
    [billTypes.purchaseReturn, 'out', 1],
    [billTypes.salesOrder, 'none', 2],
    [billTypes.delivery, 'out', 2, shipment],
    [billTypes.salesReturn, 'in', 1],
    [billTypes.plan, 'none', 1],
    [billTypes.picking, 'out', 2],
    [billTypes.materialReturn, 'in', 1],
    [billTypes.finishedGoods, 'in', 1],
  ]
  return kinds.map(([kind, side, number, logistics = null]) => {
    const lines = [line(nails, number * pieces, price, { side, hmxStorehouseId })]
    return [kind, bill(partner, lines, { hmxStorehouseId, logistics: logistics as TradeBill['logistics'] })]
  })
}

function trade(...where: Parameters<typeof tradeIn>) {
  for (const sent of tradeIn(...where)) shop.command(shop.save(...sent).id, commandCodes.audit, { compulsory: true })
}

/** Requests about each goods that name both warehouses, one of them, or none; and requests without any field. */
const queries = (about: string[]) => [
  ...about.flatMap((id) =>
    (id === nails ? [`${own},${foreign}`, foreign, own, ''] : [foreign, '']).map((place) => ({
      ...Object.fromEntries(['id', 'goodsId', 'hmxGoodsId', 'goodsIds'].map((name) => [name, id])),
      ...Object.fromEntries(
        ['storehouseId', 'hmxStorehouseId', 'storehouseIds', 'hmxOutStorehouseId', 'storeId'].map((name) => [
          name,
          place,
        ]),
      ),
      ids: '1,2,3,4,5,6',
      goodType: category,
      replenishmentType: 2,
    })),
  ),
  {},
]

/**
 * These replies do not depend on the warehouse: the log, which has a right of its own, and the balances of partners and
 * carriers with the prices that were last agreed with them.
 */
const ofBusiness = /OperationLog|hmxCompany\/|hmxExpress\/hmxExpress\/|count\w+By(Company|User)|sumReceivable/
const aboutPrices = /getAppPriorityConfValById/

/** The replies to all requests that read. Every member reads the record of a goods, which holds its stock limits. */
async function replies(about: string[], ignored: RegExp) {
  const found: Record<string, string> = {}
  for (const request of readRequests.filter((one) => !ignored.test(one)))
    for (const query of queries(about))
      for (const data of request.startsWith('POST') ? [query, [query]] : [query])
        found[`${request} ${JSON.stringify(data)}`] = JSON.stringify(await clerk.send(request, data), (name, value) =>
          ['goodsWarnings', 'revision', 'id'].includes(name) ? undefined : value,
        )
  return found
}

test.each([
  { event: fillWarehouse, about: () => [nails, drill, shirt], ignored: /OperationLog/ },
  { event: trade, about: () => [nails], ignored: RegExp(`${ofBusiness.source}|${aboutPrices.source}`) },
])(
  'what happens in another warehouse changes no reply to a member who may not use it: $event.name',
  async ({ event, about, ignored }) => {
    for (const place of [own, foreign]) event(place, 3, 10)
    let before = await replies(about(), ignored)
    const changedBy = async (place: string) => {
      event(place, 40, 500)
      const [former, after] = [before, await replies(about(), ignored)]
      before = after
      return Object.keys(former).filter((request) => former[request] !== after[request])
    }
    expect(await changedBy(foreign)).toEqual([])
    expect((await changedBy(own)).join()).toMatch(/storehouseGoods2 /)
  },
  240_000,
)

test('a member whose role names every warehouse learns about the total stock until there is another one', async () => {
  const buyer = shop.hire(allPermissions, { storehouseIds: [own, foreign] })
  trade(own, 3, 10)
  async function belowTotalLimits() {
    await buyer.ask('POST /smartReplenishment/analyse', { goodType: category })
    const requests = ['home/home/warning/getStorehouseWarningByPage', 'smartReplenishment/getAnalyseResult']
    return Promise.all(requests.map(async (path) => (await buyer.ask(`GET /${path}`)).total))
  }
  expect(await belowTotalLimits()).toEqual([1, 1])
  warehouses.add({ storehouseName: '三仓', disableStatus: '1' })
  expect(await belowTotalLimits()).toEqual([0, 0])
})

test('a bill that also concerns another warehouse tells nothing of the stock and the costs there', async () => {
  for (const place of [own, foreign]) fillWarehouse(place, 9, 10)
  const cells = { attributeOrderInfoRequest: [{ goodsId: shirt, colorId: color, sizeId: size, number: 1 }] }
  const transferred = line(nails, 1, 20, { hmxStorehouseId: foreign })
  const received = [own, foreign].flatMap((hmxStorehouseId) => [
    line(nails, 1, 20, { side: 'in', hmxStorehouseId }),
    line(shirt, 1, 20, { side: 'in', hmxStorehouseId, ...cells }),
  ])
  const fromForeign = { hmxOutStorehouseId: foreign, hmxStorehouseId: own, commitType: '1' }
  const sent: [request: string, kind: number, lines: BillLine[], more?: object][] = [
    ['GET /hmxAllotOrder/hmxAllotOrder/getById', billTypes.transfer, [transferred], fromForeign],
    ['GET /hmxBuyOrder/hmxBuyOrder/getBuyOrderById', billTypes.receipt, received],
  ]
  const saved = sent.map(([request, kind, lines, more]) => ({
    request,
    id: shop.save(kind, bill(partner, lines, more)).id,
  }))
  const read = () => Promise.all(saved.map(({ request, id }) => clerk.ask(request, { id })))
  const before = await read()
  fillWarehouse(foreign, 40, 500)
  expect(await read()).toEqual(before)
  fillWarehouse(own, 40, 500)
  expect((await read())[1]).not.toEqual(before[1])
})

test('a member can save bills, costs and stock limits for his own warehouse, but not for another', async () => {
  for (const place of [own, foreign]) trade(place, 3, 10)
  const screws = shop.addGoods('螺丝', { goodsWarnings: [] })
  const record = await clerk.ask('GET /hmxGoods/hmxGoods/queryById', { id: screws })
  const limits = (hmxStorehouseId: string) => ({ hmxStorehouseId, miniStock: 1, highStock: 2 })

  /** What the server says to each request that names this warehouse. */
  async function repliesAbout(place: string) {
    const withLimits = { multiStockWarningStatus: 'true', goodsWarnings: [newTotalWarning(), limits(place)] }
    const requests: [request: string, data: object][] = [
      ['POST /hmxGoodsWarning/hmxGoodsWarning/saveOrUpdate', [{ hmxGoodsId: nails, ...limits(place) }]],
      ['PUT /hmxGoods/hmxGoods/appEdit', { ...record, revision: undefined, ...withLimits }],
      ['POST /hmxGoods/hmxGoods/appAdd', { ...record, id: '', goodsName: `螺丝${place}`, ...withLimits }],
      [
        'POST /hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct',
        [{ hmxGoodsId: screws, hmxStorehouseId: place, cosrPrice: 5 }],
      ],
    ]
    const messages = await Promise.all(requests.map(async (request) => (await clerk.send(...request)).message))
    for (const [kind, sent] of tradeIn(place, 1, 10))
      try {
        transaction(() => saveBill({ ...shop.call, member: clerk.member }, kind, sent))
        messages.push('保存成功')
      } catch (error) {
        messages.push((error as Error).message)
      }
    return messages
  }
  for (const message of await repliesAbout(own)) expect(message).toMatch('成功')
  for (const message of await repliesAbout(foreign)) expect(message).toMatch('权限')
})
