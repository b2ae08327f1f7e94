import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes, refusalCodes } from '@rules/bill/numbers'
import { hiddenFigure } from '@rules/exact'
import { expect, test } from 'vitest'
import { findLedgerFaults } from '../../ledger/consistency'
import { balance } from '../../ledger/entries'
import { bookedMoves } from '../../ledger/postings'
import { costOf } from '../../ledger/stock'
import { fromUnits } from '../../ledger/units'
import { goods, type StoredGoods } from '../../records/goods'
import { createBusiness, deliveryRequest, receiptRequest, line as tradeLine } from '../../testing'

/**
 * Workshops that buy materials, pick them, bring some back and receive products. These cost what was picked for them. The
 * figures hold for the owner, who sends the prices that his page proposes, and for a storekeeper who sees none.
 */

const { plan, picking, materialReturn, finishedGoods, disassembly, receipt, delivery } = billTypes
const { audit, unaudit, terminate } = commandCodes
const path = (kind: number) => billKinds[kind].path

const consent = { negativeInventory: 1, allowZeroCost: 1 }

/** Quantities by the names of goods. Of clothes, there is one for each of two colours. */
type Pieces = Record<string, number | [red: number, blue: number]>

/** The fields of a bill that is entered late, with its own date. */
const enteredLate = (day?: string) =>
  day ? { outTime: day, putTime: day, isReplacementOrder: '0', isSupplement: '0' } : {}

function openWorkshop(isOwner: boolean) {
  const owner = createBusiness()
  owner.setParameter('allow_negative_inventory', '1')
  owner.setParameter('enable_price_tracking', '1')
  const menus = [plan, picking, materialReturn, finishedGoods, disassembly].map((kind) => billKinds[kind].menu)
  const rights = ['view', 'enter', 'verify', 'de-approval']
  const permissions = Object.fromEntries([...menus, '补录单据'].map((menu) => [menu, rights]))
  const worker = isOwner ? owner : owner.hire(permissions)
  const partner = owner.addPartner('老客户')
  const ids: Record<string, string> = {}
  const called: Record<string, object> = {}
  let [lastPlan, lastPurchase] = ['', '']
  /** The first bill of each kind. */
  const first: Record<number, string> = {}

  const linesOf = (pieces: Pieces, more: (name: string) => object = () => ({})) =>
    Object.entries(pieces).map(([name, number]) => {
      const cells = [number].flat().map((one, index) => ({ colorId: String(index + 1), sizeId: '3', number: one }))
      // The selling price is what the page proposes for a product. Nobody has typed it as a cost.
      const { retailPrice = 300 } = (goods.get(ids[name]) as StoredGoods).goodsManyNorms[0]
      const price = isOwner ? Number(retailPrice) : hiddenFigure
      return {
        goodsId: ids[name],
        unit: '1个',
        number: cells.reduce((sum, cell) => sum + cell.number, 0),
        attributeOrderInfoRequest: Array.isArray(number) ? cells : [],
        salePrice: price,
        goodsPrice: price,
        discountUnitPrice: price,
        taxUnitPrice: price,
        isPriceTyped: false,
        ...more(name),
      }
    })

  /** Audits a bill, and notes its lines, so that others can call them in by the name of their goods. */
  async function audited(kind: number, saved: { id: string }, lines: { goodsName: string; id: string }[]) {
    const command = kind === disassembly ? 'audit' : 'changeStatus'
    await worker.ask(`GET ${path(kind)}/${command}`, { id: saved.id, code: audit, ...consent })
    first[kind] ??= saved.id
    for (const { id, goodsName } of lines)
      called[`${kind}/${goodsName}`] = { callDocumentId: id, callDocumentType: String(kind) }
    return saved.id
  }

  return {
    owner,
    ids,
    async buy(goods: Record<string, [number: number, price: number]>) {
      const lines = Object.entries(goods).map(([name, [number, price]]) =>
        tradeLine((ids[name] = owner.addGoods(name)), number, price),
      )
      const { buyOrderPage } = await owner.ask(`POST ${path(receipt)}/add`, receiptRequest(partner, lines))
      lastPurchase = buyOrderPage.id
      await owner.ask(`GET ${path(receipt)}/changeStatus`, { id: lastPurchase, code: audit })
      return lastPurchase
    },
    /** Corrects the price of the last purchase. Its goods can be gone by then. */
    async correctPrice(price: number) {
      await owner.ask(`GET ${path(receipt)}/changeStatus`, { id: lastPurchase, code: unaudit, ...consent })
      const { buyOrderPage } = await owner.ask(`GET ${path(receipt)}/getBuyOrderById`, { id: lastPurchase })
      const prices = { salePrice: price, goodsPrice: price, discountUnitPrice: price, taxUnitPrice: price }
      const hmxBuyOrderInfoList = buyOrderPage.hmxBuyOrderInfoList.map((line: object) => ({ ...line, ...prices }))
      await owner.ask(`PUT ${path(receipt)}/edit`, { buyOrderPage: { ...buyOrderPage, hmxBuyOrderInfoList } })
      await owner.ask(`GET ${path(receipt)}/changeStatus`, { id: lastPurchase, code: audit, ...consent })
      return lastPurchase
    },
    async sell(name: string, number: number) {
      const sent = deliveryRequest(partner, [tradeLine(ids[name], number, 300)])
      const { id } = (await owner.ask(`POST ${path(delivery)}/add`, sent)).saleStorehouseOrderPage
      await owner.ask(`GET ${path(delivery)}/changeStatus`, { id, code: audit })
      return id as string
    },
    async addTemplate(name: string, materials: Record<string, number>) {
      const hmxProductionMaterialList = Object.entries(materials).map(([one, count]) => ({ goodsId: ids[one], count }))
      const sent = { templateName: name, goodsId: ids[name], hmxProductionMaterialList }
      await owner.ask('POST /hmxProductionTemplate/hmxProductionTemplate/add', sent)
    },
    async plan(products: Pieces) {
      const productionPlanPage = {
        hmxCompanyId: partner,
        hmxStorehouseId: '1',
        hmxProductionPlanInfoList: linesOf(products),
      }
      const saved = (await worker.ask(`POST ${path(plan)}/add`, { productionPlanPage })).productionPlanOrderPage
      lastPlan = saved.id
      return audited(plan, saved, saved.hmxProductionPlanInfoList)
    },
    price(prices: Record<string, number>) {
      for (const [name, retailPrice] of Object.entries(prices))
        goods.change(ids[name], { goodsManyNorms: [{ id: '1', unit: '1个', scale: 1, retailPrice }] })
      return Promise.resolve('')
    },
    /** Un-audits the first picking or receipt, and audits it again unchanged. */
    async auditAgain(kind: number) {
      for (const code of [unaudit, audit])
        await worker.ask(`GET ${path(kind)}/changeStatus`, { id: first[kind], code, ...consent })
      return first[kind]
    },
    endPlan: () => owner.ask(`GET ${path(plan)}/stopOrder`, { id: lastPlan, code: terminate }),
    async pick(products: Pieces, materials: Pieces, day?: string) {
      const hmxClaimMaterialOrderInfoList = [
        ...linesOf(products, (name) => ({ claimMaterialType: 1, ...called[`${plan}/${name}`] })),
        ...linesOf(materials),
      ]
      const sent = { ...enteredLate(day), hmxOutStorehouseId: '1', hmxClaimMaterialOrderInfoList }
      const saved = await worker.ask(`POST ${path(picking)}/add`, sent)
      return audited(picking, saved, saved.hmxClaimMaterialOrderInfoList)
    },
    async giveBack(materials: Pieces) {
      const returnedMaterialOrderInfoList = linesOf(materials, (name) => called[`${picking}/${name}`])
      const sent = { hmxStorehouseId: '1', returnedMaterialOrderInfoList }
      return audited(materialReturn, await worker.ask(`POST ${path(materialReturn)}/add`, sent), [])
    },
    /** Receives products. Only the owner can type what one of them costs. */
    async receive(products: Pieces, { day, cost }: { day?: string; cost?: number } = {}) {
      const typed = {
        salePrice: cost,
        goodsPrice: cost,
        discountUnitPrice: cost,
        taxUnitPrice: cost,
        isPriceTyped: true,
      }
      const more = (name: string) => ({ ...called[`${plan}/${name}`], ...(cost && typed) })
      const head = { ...enteredLate(day), hmxStorehouseId: '1', hmxProductReceiveInfoList: linesOf(products, more) }
      const user = cost ? owner : worker
      const saved = await user.ask(`POST ${path(finishedGoods)}/add`, { productReceivePage: head })
      return audited(finishedGoods, saved.productReceiveOrderPage, [])
    },
    async takeApart(before: Pieces, after: Pieces) {
      const hmxDisAssemblyOrderInfoList = [
        ...linesOf(after, () => ({ commitGoodsType: '2' })),
        ...linesOf(before, () => ({ commitGoodsType: '1' })),
      ]
      const sent = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList, ...consent }
      return audited(disassembly, await worker.ask(`POST ${path(disassembly)}/add`, sent), [])
    },
  }
}

type Workshop = ReturnType<typeof openWorkshop>

/** A bill with the values of its goods after the last step, and what was left in production after its own. */
type Step = [does: (shop: Workshop) => Promise<string>, values: number[], inProduction: number]

const workshops: Record<
  string,
  { products: string[]; more?: object; open?(shop: Workshop): Promise<void>; steps: Step[] }
> = {
  'lamps are received in two parts, and two bulbs come back in between': {
    products: ['台灯'],
    steps: [
      [(shop) => shop.buy({ 灯罩: [100, 5], 灯泡: [100, 8], 底座: [100, 20] }), [500, 800, 2000], 0],
      [(shop) => shop.plan({ 台灯: 20 }), [], 0],
      [(shop) => shop.pick({ 台灯: 20 }, { 灯罩: 20, 灯泡: 22, 底座: 20 }), [-100, -176, -400], 676],
      // 676 × 8 / 20 = 270.40; after the return, 660 × 8 / 20 = 264.
      [(shop) => shop.receive({ 台灯: 8 }), [264], 405.6],
      [(shop) => shop.giveBack({ 灯泡: 2 }), [16], 396],
      [(shop) => shop.receive({ 台灯: 12 }), [396], 0],
    ],
  },
  'jackets in two colours share their cloth with trousers by usual cost': {
    products: ['夹克', '长裤'],
    more: { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' },
    open: async (shop) => {
      await shop.buy({ 布: [100, 30], 拉链: [100, 2] })
      await shop.addTemplate('夹克', { 布: 2, 拉链: 5 })
      await shop.addTemplate('长裤', { 布: 1, 拉链: 2.5 })
    },
    steps: [
      [(shop) => shop.plan({ 夹克: [6, 4], 长裤: [5, 5] }), [], 0],
      // A jacket usually costs 70, and trousers 35: of 1020, the jackets take two thirds.
      [(shop) => shop.pick({ 夹克: [6, 4], 长裤: [5, 5] }, { 布: 32, 拉链: 30 }), [-960, -60], 1020],
      [(shop) => shop.receive({ 夹克: [3, 2], 长裤: [5, 5] }), [340, 340], 340],
      [(shop) => shop.receive({ 夹克: [3, 2] }), [340], 0],
    ],
  },
  'dough is picked for without a plan, and weighs more than was expected': {
    products: ['馒头'],
    steps: [
      [(shop) => shop.buy({ 面粉: [200, 4], 糖: [50, 7] }), [800, 350], 0],
      [(shop) => shop.pick({ 馒头: 30 }, { 面粉: 20.5, 糖: 1.2 }), [-82, -8.4], 90.4],
      [(shop) => shop.receive({ 馒头: 10 }), [30.13], 60.27],
      // Nothing was picked for the last 1.5 yet, so they cost 4.52 as the others do; then 1.5 × 40 / 15 = 4.
      [(shop) => shop.receive({ 馒头: 21.5 }), [64.27], -4.52],
      [(shop) => shop.pick({ 馒头: 15 }, { 面粉: 10 }), [-40], 36],
      // Of the 40, 36 are left for 13.5. The other 2.5 cost 7.49, since those before cost 94.40 / 31.5 each.
      [(shop) => shop.receive({ 馒头: 16 }), [43.49], -7.49],
    ],
  },
  'a plan ends after six of ten tables, which then cost all that was picked': {
    products: ['桌子'],
    steps: [
      [(shop) => shop.buy({ 木板: [100, 20] }), [2000], 0],
      [(shop) => shop.plan({ 桌子: 10 }), [], 0],
      [(shop) => shop.pick({ 桌子: 10 }, { 木板: 30 }), [-600], 600],
      [(shop) => shop.receive({ 桌子: 6 }), [600], 240],
      [(shop) => shop.endPlan().then(() => ''), [], 0],
    ],
  },
  'a purchase price is corrected after the sofas were made and sold': {
    products: ['沙发'],
    steps: [
      [(shop) => shop.buy({ 皮革: [20, 40] }), [1000], 0],
      [(shop) => shop.plan({ 沙发: 5 }), [], 0],
      [(shop) => shop.pick({ 沙发: 5 }, { 皮革: 20 }), [-1000], 800],
      [(shop) => shop.receive({ 沙发: 5 }), [1000], 0],
      [(shop) => shop.sell('沙发', 4), [-800], 0],
      [(shop) => shop.correctPrice(50), [1000], 0],
    ],
  },
  'new tables and stools share their boards by price, also if the picking is audited again': {
    products: ['桌子', '凳子'],
    steps: [
      [(shop) => shop.buy({ 木板: [20, 20] }), [400], 0],
      [(shop) => shop.price({ 桌子: 300, 凳子: 100 }), [], 0],
      [(shop) => shop.pick({ 桌子: 5, 凳子: 5 }, { 木板: 20 }), [-400], 400],
      [(shop) => shop.receive({ 桌子: 5, 凳子: 5 }), [300, 100], 0],
      [(shop) => shop.auditAgain(picking), [-400], 0],
    ],
  },
  'the boards for the next stools are picked before the first ones are all in': {
    products: ['凳子'],
    steps: [
      [(shop) => shop.buy({ 木板: [100, 20] }), [2000], 0],
      [(shop) => shop.pick({ 凳子: 10 }, { 木板: 40 }), [-800], 800],
      [(shop) => shop.receive({ 凳子: 4 }), [320], 480],
      [(shop) => shop.pick({ 凳子: 2 }, { 木板: 10 }), [-200], 680],
      // Six of 80, and one of 100.
      [(shop) => shop.receive({ 凳子: 7 }), [580], 100],
      [(shop) => shop.receive({ 凳子: 1 }), [100], 0],
    ],
  },
  'a picking is entered after its chairs came in, with its own date': {
    products: ['椅子'],
    open: async (shop) => {
      await shop.buy({ 木板: [100, 20] })
      await shop.addTemplate('椅子', { 木板: 2 })
    },
    steps: [
      [(shop) => shop.pick({ 椅子: 4 }, { 木板: 12 }, '2026-05-03'), [-240], 240],
      // Nothing was picked before that day yet: ten of 40, as by the template.
      [(shop) => shop.receive({ 椅子: 10 }, { day: '2026-05-02' }), [540], -160],
      [(shop) => shop.receive({ 椅子: 4 }, { day: '2026-05-03' }), [240], -400],
      // Now eight of them cost 57.50, and two still 40.
      [(shop) => shop.pick({ 椅子: 8 }, { 木板: 23 }, '2026-05-01'), [-460], -80],
    ],
  },
  'somebody types the cost of three tables among others': {
    products: ['桌子'],
    steps: [
      [(shop) => shop.buy({ 木板: [100, 20] }), [2000], 0],
      [(shop) => shop.pick({ 桌子: 10 }, { 木板: 50 }), [-1000], 1000],
      [(shop) => shop.receive({ 桌子: 4 }), [400], 600],
      // Their boards are used up, too, so 90 more than these have cost are missing in production.
      [(shop) => shop.receive({ 桌子: 3 }, { cost: 130 }), [390], 210],
      [(shop) => shop.receive({ 桌子: 3 }), [300], -90],
    ],
  },
  'the price of flour is corrected after most of the bread was sold': {
    products: ['面包'],
    steps: [
      [(shop) => shop.buy({ 面粉: [50, 4] }), [250], 0],
      [(shop) => shop.pick({ 面包: 100 }, { 面粉: 40 }), [-200], 160],
      [(shop) => shop.receive({ 面包: 60 }), [120], 64],
      [(shop) => shop.sell('面包', 50), [-100], 64],
      [(shop) => shop.receive({ 面包: 40 }), [80], 0],
      [(shop) => shop.correctPrice(5), [250], 0],
    ],
  },
  'bottles are packed and unpacked again and again, and their price is corrected after the sale': {
    products: ['礼盒'],
    steps: [
      [(shop) => shop.buy({ 酒: [60, 10] }), [720], 0],
      [
        async (shop) => {
          for (let count = 0; count < 21; count++) {
            await shop.takeApart({ 酒: 60 }, { 礼盒: 10 })
            await shop.takeApart({ 礼盒: 10 }, { 酒: 60 })
          }
          return shop.takeApart({ 酒: 60 }, { 礼盒: 10 })
        },
        [720, -720],
        0,
      ],
      [(shop) => shop.sell('礼盒', 4), [-288], 0],
      [(shop) => shop.correctPrice(12), [720], 0],
    ],
  },
  'the first receipt of new tables is audited again after their next picking': {
    products: ['桌子'],
    steps: [
      [(shop) => shop.buy({ 木板: [100, 10] }), [1000], 0],
      [(shop) => shop.pick({ 桌子: 8 }, { 木板: 80 }, '2026-05-01'), [-800], 800],
      // Nothing was picked for three of them, and what a table costs was not known yet.
      [(shop) => shop.receive({ 桌子: 11 }, { day: '2026-05-01' }), [800], 0],
      [(shop) => shop.buy({ 胶合板: [100, 10] }), [1000], 0],
      [(shop) => shop.pick({ 桌子: 10 }, { 胶合板: 100 }, '2026-05-02'), [-1000], 1000],
      [(shop) => shop.receive({ 桌子: 10 }, { day: '2026-05-02' }), [1000], 0],
      [(shop) => shop.auditAgain(finishedGoods), [800], 0],
    ],
  },
  'tea without any cost is packed, taken out again, and packed once more': {
    products: ['茶叶', '茶包'],
    steps: [
      [(shop) => shop.takeApart({ 茶叶: 5000 }, { 茶包: 50 }), [0, 0], 0],
      [(shop) => shop.takeApart({ 茶包: 10 }, { 茶叶: 1000 }), [0, 0], 0],
      [(shop) => shop.takeApart({ 茶叶: 1000 }, { 茶包: 10 }), [0, 0], 0],
    ],
  },
  'a gift basket is taken apart by the usual cost of its parts': {
    products: ['礼篮'],
    steps: [
      [(shop) => shop.buy({ 红酒: [10, 60], 茶叶: [10, 30], 篮子: [10, 10] }), [600, 300, 100], 0],
      [(shop) => shop.takeApart({ 红酒: 2, 茶叶: 2, 篮子: 2 }, { 礼篮: 2 }), [200, -120, -60, -20], 0],
      // Without its basket: 100 are shared as 60 to 30.
      [(shop) => shop.takeApart({ 礼篮: 1 }, { 红酒: 1, 茶叶: 1 }), [66.67, 33.33, -100], 0],
    ],
  },
}

const cases = Object.entries(workshops).flatMap(([name, workshop]) =>
  [true, false].map((isOwner) => ({ name, who: isOwner ? 'the owner' : 'a storekeeper', isOwner, ...workshop })),
)

test.for(cases)('$name: $who', async ({ isOwner, products, more, open, steps }) => {
  const shop = openWorkshop(isOwner)
  for (const name of products) shop.ids[name] = shop.owner.addGoods(name, more)
  await open?.(shop)
  const done: { bill: string; inProduction: number }[] = []
  for (const [does] of steps) done.push({ bill: await does(shop), inProduction: fromUnits(balance('production', '')) })
  expect(done.map(({ inProduction }) => inProduction)).toEqual(steps.map(([, , inProduction]) => inProduction))
  const values = ({ bill }: { bill: string }) => (bill ? bookedMoves(bill).map(({ value }) => fromUnits(value)) : [])
  expect(done.map(values)).toEqual(steps.map(([, expected]) => expected))
  expect(findLedgerFaults()).toEqual([])
})

test('lists show products and parts at what they cost, not at the price that the page proposed', async () => {
  const { owner, ids, buy, pick, receive, takeApart } = openWorkshop(true)
  ids.台灯 = owner.addGoods('台灯')
  await buy({ 灯罩: [10, 5], 底座: [10, 20] })
  await pick({ 台灯: 4 }, { 灯罩: 4, 底座: 4 })
  await receive({ 台灯: 4 })
  await takeApart({ 台灯: 1 }, { 灯罩: 1, 底座: 1 })
  const shown = async (kind: number) =>
    (await owner.ask(`GET ${path(kind)}/queryPageList`)).records.map((row: { allPrice: number }) => row.allPrice)
  expect([await shown(finishedGoods), await shown(disassembly)]).toEqual([[100], [25]])
})

test('a typed cost on one line of a new product does not answer for its other line', async () => {
  const { owner, ids } = openWorkshop(true)
  ids.台灯 = owner.addGoods('台灯')
  const typed = { salePrice: 30, goodsPrice: 30, discountUnitPrice: 30, taxUnitPrice: 30, isPriceTyped: true }
  const hmxProductReceiveInfoList = [typed, { salePrice: 0, isPriceTyped: false }].map((price) => ({
    ...tradeLine(ids.台灯, 2, 0),
    ...price,
  }))
  const sent = { productReceivePage: { hmxStorehouseId: '1', hmxProductReceiveInfoList } }
  const { id } = (await owner.ask(`POST ${path(finishedGoods)}/add`, sent)).productReceiveOrderPage
  const audited = await owner.send(`GET ${path(finishedGoods)}/changeStatus`, { id, code: audit })
  expect(audited).toMatchObject({ code: refusalCodes.noCost })
})

test('a product that came in at 0 has the cost that is entered before its receipt is audited again', async () => {
  const { owner, ids, receive } = openWorkshop(true)
  ids.台灯 = owner.addGoods('台灯')
  const id = await receive({ 台灯: 4 })
  const command = (code: number) => owner.send(`GET ${path(finishedGoods)}/changeStatus`, { id, code })
  expect(await command(unaudit)).toMatchObject({ success: true })
  expect(await command(audit)).toMatchObject({ code: refusalCodes.noCost })

  const costs = '/hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct'
  await owner.ask(`POST ${costs}`, [{ hmxGoodsId: ids.台灯, hmxStorehouseId: '1', cosrPrice: 30 }])
  expect(await command(audit)).toMatchObject({ success: true })
  expect(costOf(ids.台灯, '1')).toBe(30)
})
