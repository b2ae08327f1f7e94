import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus } from '@rules/bill/types'
import { hiddenFigure } from '@rules/exact'
import { expect, test } from 'vitest'
import { sql } from '../core/database'
import { findLedgerFaults } from '../ledger/consistency'
import { balance } from '../ledger/entries'
import { stockOf } from '../ledger/stock'
import { fromUnits } from '../ledger/units'
import { otherTypes } from '../records/otherTypes'
import { templates } from '../records/productionTemplates'
import { createBusiness, receiptRequest, line as tradeLine } from '../testing'
import { bills } from './store'

/**
 * Three workshops that buy materials at changing prices, pick, return and waste some, and receive products. Their tables
 * hold for the owner, who sends the prices that his page proposes, and for a clerk who may not see costs.
 */

/**
 * Quantities by the names of goods. A quantity can also be one for each of two colours. The second line of the same goods is
 * named as in "咖喱#2".
 */
type Pieces = Record<string, number | [red: number, blue: number]>
/** Quantities and prices by the names of goods. Parts are bought by the box of 12 if a third figure says so. */
type Purchase = Record<string, [number: number, price: number, scale?: number]>

const { plan, picking, materialReturn, finishedGoods, disassembly, receipt, otherIn } = billTypes
const consent = { negativeInventory: 1, allowZeroCost: 1, compulsory: 1, recomputesCosts: 1 }
/** The customer has a discount and pays tax. Neither may touch the cost of the products. */
const customerTerms = { discountRate: 90, taxRate: 13 }
const codes = { ...consent, code: commandCodes.audit }

function openWorkshop(isOwner: boolean) {
  const owner = createBusiness()
  owner.setParameter('allow_negative_inventory', '1')
  owner.setParameter('enable_price_tracking', '1')
  const rights = ['view', 'enter', 'verify', 'de-approval']
  const menus = [plan, picking, materialReturn, finishedGoods, disassembly].map((kind) => billKinds[kind].menu)
  const worker = isOwner ? owner : owner.hire(Object.fromEntries(menus.map((menu) => [menu, rights])))
  const partner = owner.addPartner('老客户')
  const ids: Record<string, string> = {}
  const purchases: string[] = []
  let [planned, picked]: Record<string, { id: string }>[] = [{}, {}]
  const path = (kind: number) => billKinds[kind].path
  const priced = (price: number | string) => ({
    salePrice: price,
    goodsPrice: price,
    discountUnitPrice: price,
    taxUnitPrice: price,
  })

  /** The line of a request, with the price that the page shows to the worker. */
  function lineOf(name: string, pieces: Pieces[string], price = 0, more = {}) {
    const cells = [pieces].flat().map((number, index) => ({ colorId: String(index + 1), sizeId: '3', number }))
    const number = cells.reduce((sum, cell) => sum + cell.number, 0)
    const attributeOrderInfoRequest = Array.isArray(pieces) ? cells : []
    const prices = priced(isOwner ? price : hiddenFigure)
    return { goodsId: ids[name.split('#')[0]], unit: '1个', number, attributeOrderInfoRequest, ...prices, ...more }
  }
  const linesOf = (pieces: Pieces, more: (name: string) => object = () => ({})) =>
    Object.entries(pieces).map(([name, number]) => lineOf(name, number, 0, more(name)))
  const byName = (lines: { goodsName: string; id: string }[]) =>
    Object.fromEntries(lines.map((line) => [line.goodsName, line]))
  const calling = (source: { id: string } | undefined, callDocumentType: number) =>
    source ? { callDocumentId: source.id, callDocumentType } : {}

  async function changeStatus(kind: number, id: string, more: object = {}) {
    const audits = kind === disassembly ? 'audit' : 'changeStatus'
    await worker.ask(`GET ${path(kind)}/${audits}`, { id, ...codes, ...more })
    return id
  }
  const proposal = async (name: string) => {
    const query = { hmxGoodsId: ids[name], hmxStorehouseId: '1', unit: '1个' }
    const found = await owner.ask('POST /hmxPriorityConfig/hmxPriorityConfig/getAppPriorityConfValById', query)
    return found[5]?.val ?? 0
  }
  async function receive(lines: object[], more = {}, by = worker) {
    const productReceivePage = { hmxStorehouseId: '1', hmxProductReceiveInfoList: lines }
    const saved = await by.ask(`POST ${path(finishedGoods)}/add`, { productReceivePage })
    return changeStatus(finishedGoods, saved.productReceiveOrderPage.id, more)
  }

  return {
    owner,
    addGoods(names: string[], more = {}) {
      for (const name of names) ids[name] = owner.addGoods(name, more)
    },
    async addTemplate(templateName: string, product: string, materials: Record<string, number>) {
      const hmxProductionMaterialList = Object.entries(materials).map(([name, count]) => ({
        goodsId: ids[name],
        count,
        price: 99,
      }))
      const sent = { templateName, goodsId: ids[product], price: 990, hmxProductionMaterialList }
      await owner.ask('POST /hmxProductionTemplate/hmxProductionTemplate/add', sent)
    },

    async buy(goods: Purchase) {
      const lines = Object.entries(goods).map(([name, [number, price, unitScale = 1]]) =>
        tradeLine(ids[name], number, price, { unitScale }),
      )
      const saved = await owner.ask(`POST ${path(receipt)}/add`, receiptRequest(partner, lines))
      const { id } = saved.buyOrderPage
      await owner.ask(`GET ${path(receipt)}/changeStatus`, { id, ...codes })
      purchases.push(id)
      return id
    },
    /** Corrects a price of the first purchase, long after its goods have left. */
    async correct(name: string, price: number, more = {}) {
      const [id] = purchases
      await owner.ask(`GET ${path(receipt)}/changeStatus`, { id, ...codes, code: commandCodes.unaudit })
      const { buyOrderPage } = await owner.ask(`GET ${path(receipt)}/getBuyOrderById`, { id })
      const lines = buyOrderPage.hmxBuyOrderInfoList as { goodsName: string }[]
      const hmxBuyOrderInfoList = lines.map((line) => (line.goodsName === name ? { ...line, ...priced(price) } : line))
      await owner.ask(`PUT ${path(receipt)}/edit`, { buyOrderPage: { ...buyOrderPage, hmxBuyOrderInfoList } })
      await owner.ask(`GET ${path(receipt)}/changeStatus`, { id, ...codes, ...more })
    },
    /** Un-audits the first purchase, and voids it. */
    async cancelPurchase() {
      const [id] = purchases
      for (const code of [commandCodes.unaudit, commandCodes.cancel])
        await owner.ask(`GET ${path(receipt)}/changeStatus`, { id, ...codes, code })
    },
    /** The customer brings his own material, which costs nothing. */
    async bring(name: string, number: number) {
      const hmxInType = otherTypes.add({ description: '来料', type: 1 } as never).id
      const hmxBuyOrderInfoList = [tradeLine(ids[name], number, 0)]
      const buyOrderPage = {
        buyType: otherIn,
        hmxCompanyId: partner,
        hmxStorehouseId: '1',
        hmxInType,
        hmxBuyOrderInfoList,
      }
      const { id } = (await owner.ask(`POST ${path(otherIn)}/add`, { buyOrderPage })).buyOrderPage
      await owner.ask(`GET ${path(otherIn)}/changeStatus`, { id, ...codes })
      return id
    },

    async plan(products: Pieces) {
      const terms = { ...priced(30), ...customerTerms, discountUnitPrice: 27, taxUnitPrice: 30.51 }
      const hmxProductionPlanInfoList = linesOf(products, () => terms)
      const productionPlanPage = { hmxCompanyId: partner, hmxStorehouseId: '1', hmxProductionPlanInfoList }
      const saved = (await owner.ask(`POST ${path(plan)}/add`, { productionPlanPage })).productionPlanOrderPage
      const lines: { id: string }[] = saved.hmxProductionPlanInfoList
      planned = { ...planned, ...Object.fromEntries(Object.keys(products).map((name, index) => [name, lines[index]])) }
      return changeStatus(plan, saved.id)
    },
    async pick(products: Pieces, materials: Pieces, templateName = '', hmxOutStorehouseId = '1', more: object = {}) {
      const templateId = templates.first({ templateName })?.id
      const productLine = (name: string) => ({ claimMaterialType: 1, templateId, ...calling(planned[name], plan) })
      const hmxClaimMaterialOrderInfoList = [...linesOf(products, productLine), ...linesOf(materials)]
      const sent = { hmxOutStorehouseId, hmxClaimMaterialOrderInfoList, ...consent }
      const saved = await worker.ask(`POST ${path(picking)}/add`, sent)
      picked = { ...byName(saved.hmxClaimMaterialOrderInfoList), ...picked }
      return changeStatus(picking, saved.id, more)
    },
    async giveBack(materials: Pieces, more: object = {}) {
      const returnedMaterialOrderInfoList = linesOf(materials, (name) => calling(picked[name], picking))
      const sent = { hmxStorehouseId: '1', returnedMaterialOrderInfoList }
      return changeStatus(materialReturn, (await worker.ask(`POST ${path(materialReturn)}/add`, sent)).id, more)
    },

    /** Receives products of the plan, with the price and the terms that the page takes over from it. */
    receivePlanned(products: Pieces, more = {}) {
      const terms = isOwner ? { ...priced(30), discountUnitPrice: 27, taxUnitPrice: 30.51 } : {}
      const line = (name: string) => ({ ...terms, ...customerTerms, ...calling(planned[name], plan) })
      return receive(linesOf(products, line), more)
    },
    /** Ends the last plan by hand. Both ways to do so give its products the same costs. */
    endPlan: (more = {}) =>
      owner.ask(`GET ${path(plan)}/stopOrder`, {
        id: bills.find({ kinds: [plan] }).at(-1)!.id,
        ...codes,
        code: isOwner ? commandCodes.complete : commandCodes.terminate,
        ...more,
      }),
    /** The receipts of the last plan, whose products may have been computed anew. */
    received: async () =>
      bills
        .find({ kinds: [finishedGoods], status: [billStatus.audited] })
        .filter(({ sources = {} }) => bills.find({ kinds: [plan] }).at(-1)!.id in sources)
        .map(({ id }) => id),
    /** Un-audits all receipts of products and audits them again, both from the top of the list: the latest first. */
    async auditAllAgain() {
      const made = bills.find({ kinds: [finishedGoods], status: [billStatus.audited] }).reverse()
      for (const code of [commandCodes.unaudit, commandCodes.audit])
        for (const { id } of made) await worker.ask(`GET ${path(finishedGoods)}/changeStatus`, { id, ...codes, code })
    },
    /** Does something while the last bill of a kind is un-audited, and audits that again unchanged. */
    async whileUnaudited(kind: number, does: () => Promise<unknown>, which = -1) {
      const { id } = bills.find({ kinds: [kind], status: [billStatus.audited] }).at(which)!
      const by = kind === receipt ? owner : worker
      await by.ask(`GET ${path(kind)}/changeStatus`, { id, ...codes, code: commandCodes.unaudit })
      await does()
      await by.ask(`GET ${path(kind)}/changeStatus`, { id, ...codes })
      return id
    },
    /** Corrects for how many pieces the last picking was. Its materials were right. */
    async correctPieces(name: string, number: number) {
      const { id } = bills.find({ kinds: [picking] }).at(-1)!
      await owner.ask(`GET ${path(picking)}/changeStatus`, { id, ...codes, code: commandCodes.unaudit })
      const stored = await owner.ask(`GET ${path(picking)}/queryById`, { id })
      const lines = stored.hmxClaimMaterialOrderInfoList as { goodsName: string }[]
      const hmxClaimMaterialOrderInfoList = lines.map((one) => (one.goodsName === name ? { ...one, number } : one))
      await owner.ask(`PUT ${path(picking)}/edit`, { ...stored, hmxClaimMaterialOrderInfoList })
      return changeStatus(picking, id)
    },
    /** Corrects how many pieces of a product a receipt for the last plan has brought, by default the first. */
    async correctReceived(name: string, number: number, which = 0) {
      const id = (await this.received()).at(which)!
      await owner.ask(`GET ${path(finishedGoods)}/changeStatus`, { id, ...codes, code: commandCodes.unaudit })
      const { productReceiveOrderPage } = await owner.ask(`GET ${path(finishedGoods)}/getBuyOrderById`, { id })
      const lines = productReceiveOrderPage.hmxProductReceiveInfoList as { goodsName: string }[]
      const hmxProductReceiveInfoList = lines.map((one) => (one.goodsName === name ? { ...one, number } : one))
      const productReceivePage = { ...productReceiveOrderPage, hmxProductReceiveInfoList }
      await owner.ask(`PUT ${path(finishedGoods)}/edit`, { productReceivePage })
      return changeStatus(finishedGoods, id)
    },
    /** Corrects for which product the last picking was. Its materials were right. */
    async correctProduct(name: string, number: number) {
      const { id } = bills.find({ kinds: [picking] }).at(-1)!
      await owner.ask(`GET ${path(picking)}/changeStatus`, { id, ...codes, code: commandCodes.unaudit })
      const stored = await owner.ask(`GET ${path(picking)}/queryById`, { id })
      const materials = stored.hmxClaimMaterialOrderInfoList.slice(1)
      const product = lineOf(name, number, 0, { claimMaterialType: 1, ...calling(planned[name], plan) })
      await owner.ask(`PUT ${path(picking)}/edit`, {
        ...stored,
        hmxClaimMaterialOrderInfoList: [product, ...materials],
      })
      return changeStatus(picking, id)
    },
    /** Corrects how much of a material the last return has brought. */
    async correctReturn(name: string, number: number) {
      const { id } = bills.find({ kinds: [materialReturn] }).at(-1)!
      await owner.ask(`GET ${path(materialReturn)}/changeStatus`, { id, ...codes, code: commandCodes.unaudit })
      const stored = await owner.ask(`GET ${path(materialReturn)}/queryById`, { id })
      const lines = stored.returnedMaterialOrderInfoList as { goodsName: string }[]
      const returnedMaterialOrderInfoList = lines.map((one) => (one.goodsName === name ? { ...one, number } : one))
      await owner.ask(`PUT ${path(materialReturn)}/edit`, { ...stored, returnedMaterialOrderInfoList })
      return changeStatus(materialReturn, id)
    },
    /** Receives products without a plan, at the proposed price. */
    async receiveOther(name: string, number: number, more = {}) {
      return receive([lineOf(name, number, await proposal(name))], more)
    },
    /** The owner types the cost of a product. */
    receiveTyped: (name: string, number: number, price: number) =>
      receive([lineOf(name, number, 0, priced(price))], {}, owner),
    enterCost: (name: string, cosrPrice: number) =>
      owner.ask('POST /hmxStorehouseGoods/hmxStorehouseGoods/setTheCostPriceOfTheProduct', [
        { hmxGoodsId: ids[name], hmxStorehouseId: '1', cosrPrice },
      ]),

    /** Takes goods apart or assembles them, at the costs that the page shows. The owner can type the price of a part. */
    async convert(before: Pieces, after: Pieces, typed: Record<string, number> = {}) {
      const by = Object.keys(typed).length ? owner : worker
      const line = (commitGoodsType: string) => (name: string) => {
        const price = typed[name] ?? stockOf(ids[name], '1').costPrice
        return { commitGoodsType, ...(by === owner && priced(price)) }
      }
      const hmxDisAssemblyOrderInfoList = [...linesOf(after, line('2')), ...linesOf(before, line('1'))]
      const sent = { hmxCStorehouseId: '1', hmxRStorehouseId: '1', hmxDisAssemblyOrderInfoList, ...consent }
      return changeStatus(disassembly, (await by.ask(`POST ${path(disassembly)}/add`, sent)).id)
    },
  }
}

type Workshop = ReturnType<typeof openWorkshop>
/** A step, the value of the goods that it moved (that of each line that came in, if it is a list), and what is left in production. */
type Step = [does: (shop: Workshop) => Promise<unknown>, value: number | number[] | undefined, inProduction: number]

const valuesOf = (bill: unknown) =>
  (sql('SELECT value FROM movement WHERE live AND bill = ? ORDER BY id').all(bill) as { value: number }[]).map(
    ({ value }) => fromUnits(value),
  )

const workshops: Record<string, { open(shop: Workshop): Promise<void>; steps: Step[] }> = {
  'spare legs without a plan that are picked for with the tables of a plan': {
    async open(shop) {
      shop.addGoods(['木板', '螺丝', '桌子', '桌腿'])
      await shop.addTemplate('桌子', '桌子', { 木板: 2, 螺丝: 8 })
      await shop.addTemplate('桌腿', '桌腿', { 木板: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 木板: [100, 40], 螺丝: [500, 0.1] }), 4050, 0],
      [(shop) => shop.plan({ 桌子: 10 }), 0, 0],
      [(shop) => shop.pick({ 桌子: 10, 桌腿: 8 }, { 木板: 24, 螺丝: 80 }), 968, 968],
      [(shop) => shop.receivePlanned({ 桌子: 10 }), 808, 160],
      [(shop) => shop.receiveOther('桌腿', 8), 160, 0],
    ],
  },
  'rods whose order is cancelled after their materials were picked': {
    async open(shop) {
      shop.addGoods(['竿坯', '缠线', '手竿'])
      await shop.addTemplate('手竿', '手竿', { 竿坯: 1, 缠线: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 竿坯: [50, 16], 缠线: [500, 0.12] }), 860, 0],
      [(shop) => shop.plan({ 手竿: 20 }), 0, 0],
      [(shop) => shop.pick({ 手竿: 20 }, { 竿坯: 20, 缠线: 80 }), 329.6, 329.6],
      [
        async (shop) => {
          await expect(shop.endPlan({ compulsory: 0 })).rejects.toThrow('竿坯、缠线已领用，但没有成品入库')
          const returned = await shop.giveBack({ 竿坯: 20, 缠线: 80 })
          await shop.endPlan({ compulsory: 0 })
          return returned
        },
        329.6,
        0,
      ],
    ],
  },
  'sauces that are filled each day, when a few bottles have broken and others have taken their place': {
    async open(shop) {
      shop.addGoods(['酱底', '玻璃瓶', '标签', '辣酱'])
      await shop.addTemplate('辣酱', '辣酱', { 酱底: 0.25, 玻璃瓶: 1, 标签: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 酱底: [50, 16], 玻璃瓶: [200, 1], 标签: [200, 0.2] }), 1040, 0],
      [(shop) => shop.plan({ 辣酱: 160 }), 0, 0],
      [(shop) => shop.pick({ 辣酱: 20 }, { 酱底: 5, 玻璃瓶: 20, 标签: 20 }, '辣酱'), 104, 104],
      [(shop) => shop.pick({ 辣酱: 20 }, { 玻璃瓶: 2 }, '辣酱'), 2, 106],
      [(shop) => shop.receivePlanned({ 辣酱: 20 }, { compulsory: 0 }), 104, 2],
      [(shop) => shop.pick({ 辣酱: 20 }, { 酱底: 4.9, 玻璃瓶: 20, 标签: 20 }, '辣酱'), 102.4, 104.4],
      [(shop) => shop.receivePlanned({ 辣酱: 20 }, { compulsory: 0 }), 104.4, 0],
      [(shop) => shop.pick({ 辣酱: 30 }, { 酱底: 7.4, 玻璃瓶: 30, 标签: 30 }, '辣酱'), 154.4, 154.4],
      [(shop) => shop.receivePlanned({ 辣酱: 30 }, { compulsory: 0 }), 154.4, 0],
      [(shop) => shop.pick({ 辣酱: 25 }, { 酱底: 6.25, 玻璃瓶: 25, 标签: 25 }, '辣酱'), 130, 130],
      [(shop) => shop.receivePlanned({ 辣酱: 25 }, { compulsory: 0 }), 130, 0],
    ],
  },
  'gift sets whose boxes were forgotten at the only picking': {
    async open(shop) {
      shop.addGoods(['香烛', '礼盒', '套装'])
      await shop.addTemplate('套装', '套装', { 香烛: 2, 礼盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 香烛: [100, 12], 礼盒: [30, 6] }), 1380, 0],
      [(shop) => shop.plan({ 套装: 15 }), 0, 0],
      [(shop) => shop.pick({ 套装: 15 }, { 香烛: 30 }, '套装'), 360, 360],
      // A completed plan can't be called in, so this is the last moment to say that they are missing.
      [
        async (shop) => {
          await expect(shop.receivePlanned({ 套装: 15 }, { compulsory: 0 })).rejects.toThrow('礼盒没有领料')
          await shop.pick({ 套装: 15 }, { 礼盒: 15 }, '套装')
          return shop.receivePlanned({ 套装: 15 }, { compulsory: 0 })
        },
        450,
        0,
      ],
    ],
  },
  'leather stools beside many desks, when the price of the leather is corrected after all have come in': {
    async open(shop) {
      shop.addGoods(['木板', '皮革', '书桌', '皮凳'])
      await shop.addTemplate('书桌', '书桌', { 木板: 3 })
      await shop.addTemplate('皮凳', '皮凳', { 木板: 0.5, 皮革: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 皮革: [20, 4] }), 80, 0],
      [(shop) => shop.buy({ 木板: [100, 100] }), 10_000, 0],
      [(shop) => shop.plan({ 书桌: 10, 皮凳: 2 }), 0, 0],
      [(shop) => shop.pick({ 书桌: 10, 皮凳: 2 }, { 木板: 31, 皮革: 2 }), 3108, 3108],
      [(shop) => shop.receivePlanned({ 书桌: 10, 皮凳: 2 }), [3000, 108], 0],
      [(shop) => shop.correct('皮革', 40), undefined, 0],
      [async (shop) => (await shop.received())[0], [3000, 180], 0],
    ],
  },
  'lamps from parts that are bought by the box, and a paid service': {
    async open(shop) {
      shop.addGoods(['灯座', '灯泡', '台灯', '吊灯'])
      shop.addGoods(['喷漆'], { goodsNatureId: '2' })
      await shop.addTemplate('旧款', '台灯', { 灯座: 1, 灯泡: 1, 喷漆: 1 })
      await shop.addTemplate('新款', '台灯', { 灯座: 1, 灯泡: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 灯座: [2, 60, 12], 灯泡: [2, 24, 12], 喷漆: [10, 3] }), 168, 0],
      [(shop) => shop.plan({ 台灯: 10 }), 0, 0],
      [(shop) => shop.pick({ 台灯: 10 }, { 灯座: 10, 灯泡: 10 }, '旧款'), 70, 70],
      [(shop) => shop.buy({ 灯座: [1, 96, 12] }), 96, 70],
      [(shop) => shop.receivePlanned({ 台灯: 4 }), 28, 42],
      // Waste is picked for the lamps that are still open, as the page proposes.
      [(shop) => shop.pick({ 台灯: 6 }, { 灯座: 1, 灯泡: 2 }, '旧款'), 10.38, 52.38],
      [(shop) => shop.giveBack({ 灯座: 1 }), 5, 47.38],
      [(shop) => shop.receivePlanned({ 台灯: 6 }), 47.38, 0],
      // Nothing is known of this lamp, so the audit asks for its cost.
      [
        async (shop) => {
          await expect(shop.receiveOther('吊灯', 2, { allowZeroCost: 0 })).rejects.toThrow('吊灯的成本价为0')
          await shop.enterCost('吊灯', 20)
          return shop.receiveOther('吊灯', 2, { allowZeroCost: 0 })
        },
        40,
        -40,
      ],
      [(shop) => shop.receiveOther('吊灯', 3), 60, -100],
      // The template by which lamps were picked, without the service.
      [(shop) => shop.receiveOther('台灯', 3), 24.99, -124.99],
      // There are only 12 bulbs. Those that are picked beyond the need can still come back.
      [(shop) => shop.plan({ 台灯: 8 }), 0, -124.99],
      [(shop) => shop.pick({ 台灯: 8 }, { 灯座: 8, 灯泡: 20 }), 90.65, -34.34],
      [(shop) => shop.receivePlanned({ 台灯: 5 }), 51.66, -86],
      [(shop) => shop.buy({ 灯泡: [1, 36, 12] }), 36, -78],
      [(shop) => shop.receivePlanned({ 台灯: 3 }), 36.99, -124.99],
      // The lamps that were made of them get their new cost.
      [(shop) => shop.correct('灯座', 72), undefined, -120.54],
      [(shop) => shop.convert({ 台灯: 2 }, { 灯座: 2, 灯泡: 2 }), [13.84, 6.02], -120.54],
    ],
  },
  'shirts in colours, from cloth by the metre and from the cloth of a customer': {
    async open(shop) {
      shop.addGoods(['布料', '纽扣', '来料布', '围巾', '套装'])
      const inColors = { specialFunctionType: '1', specialFunctionColorId: '1,2', specialFunctionSizeId: '3' }
      shop.addGoods(['衬衫'], inColors)
      await shop.addTemplate('夏款', '衬衫', { 布料: 1.5, 纽扣: 6 })
      await shop.addTemplate('冬款', '衬衫', { 布料: 2, 纽扣: 6 })
    },
    steps: [
      [(shop) => shop.buy({ 布料: [100, 20], 纽扣: [100, 0.5] }), 2050, 0],
      [(shop) => shop.plan({ 衬衫: [7, 5] }), 0, 0],
      [(shop) => shop.pick({ 衬衫: [7, 5] }, { 布料: 18, 纽扣: 72 }, '夏款'), 396, 396],
      [(shop) => shop.buy({ 布料: [50, 26] }), 1300, 396],
      [(shop) => shop.receivePlanned({ 衬衫: [3, 2] }), 165, 231],
      [(shop) => shop.pick({ 衬衫: [4, 3] }, { 布料: 2 }), 44.55, 275.55],
      [(shop) => shop.giveBack({ 纽扣: 12 }), 6, 269.55],
      [(shop) => shop.receivePlanned({ 衬衫: [4, 3] }), 269.55, 0],
      [(shop) => shop.receiveTyped('围巾', 4, 15), 60, -60],
      [(shop) => shop.receiveOther('围巾', 2), 30, -90],
      // Nobody has picked by a template, so it is the newest one.
      [(shop) => shop.plan({ 衬衫: [1, 1] }), 0, -90],
      [(shop) => shop.receivePlanned({ 衬衫: [1, 1] }), 95.09, -185.09],
      // The cloth of the customer costs nothing, and there are only 40 buttons.
      [(shop) => shop.bring('来料布', 10), 0, -185.09],
      [(shop) => shop.plan({ 衬衫: [4, 0] }), 0, -185.09],
      [(shop) => shop.pick({ 衬衫: [4, 0] }, { 来料布: 6, 纽扣: 48 }), 24, -161.09],
      [(shop) => shop.receivePlanned({ 衬衫: [1, 0] }), 3, -164.09],
      [(shop) => shop.buy({ 纽扣: [100, 0.8] }), 80, -161.69],
      [(shop) => shop.receivePlanned({ 衬衫: [3, 0] }), 19.8, -185.09],
      [(shop) => shop.correct('布料', 21), undefined, -165.85],
      [(shop) => shop.convert({ 衬衫: [1, 1], 围巾: 1 }, { 套装: 1 }), [76.78], -165.85],
    ],
  },
  'lunches with another recipe each day': {
    async open(shop) {
      shop.addGoods(['鸡肉', '牛肉', '米饭', '餐盒', '便当'])
      await shop.addTemplate('周一', '便当', { 鸡肉: 0.2, 米饭: 0.15, 餐盒: 1 })
      await shop.addTemplate('周二', '便当', { 牛肉: 0.2, 米饭: 0.15, 餐盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 鸡肉: [50, 20], 牛肉: [50, 60], 米饭: [50, 5], 餐盒: [200, 1] }), 4450, 0],
      [(shop) => shop.plan({ 便当: 120 }), 0, 0],
      // 2 kg of chicken are left over.
      [(shop) => shop.pick({ 便当: 40 }, { 鸡肉: 10, 米饭: 6, 餐盒: 40 }, '周一'), 270, 270],
      [(shop) => shop.receivePlanned({ 便当: 40 }), 230, 40],
      // The page proposes all open pieces.
      [(shop) => shop.pick({ 便当: 80 }, { 牛肉: 8, 米饭: 6, 餐盒: 40 }, '周二'), 550, 590],
      [(shop) => shop.receivePlanned({ 便当: 40 }), 550, 40],
      [(shop) => shop.pick({ 便当: 40 }, { 牛肉: 8, 米饭: 6, 餐盒: 40 }, '周二'), 550, 590],
      [(shop) => shop.receivePlanned({ 便当: 40 }), 590, 0],
    ],
  },
  'packs of food by weight': {
    async open(shop) {
      shop.addGoods(['杏仁', '腰果', '包装袋', '坚果包', '礼盒'])
      await shop.addTemplate('清淡', '坚果包', { 杏仁: 0.15, 腰果: 0.1, 包装袋: 1 })
      await shop.addTemplate('浓郁', '坚果包', { 杏仁: 0.1, 腰果: 0.15, 包装袋: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 杏仁: [20, 60], 腰果: [10.5, 80], 包装袋: [200, 0.3] }), 2100, 0],
      [(shop) => shop.plan({ 坚果包: 40 }), 0, 0],
      [(shop) => shop.pick({ 坚果包: 40 }, { 杏仁: 6, 腰果: 4, 包装袋: 40 }, '清淡'), 692, 692],
      [(shop) => shop.buy({ 杏仁: [10, 69] }), 690, 692],
      [(shop) => shop.receivePlanned({ 坚果包: 25 }), 432.5, 259.5],
      [(shop) => shop.pick({ 坚果包: 15 }, { 杏仁: 0.35 }), 22.31, 281.81],
      [(shop) => shop.giveBack({ 腰果: 0.5 }), 40, 241.81],
      [(shop) => shop.receivePlanned({ 坚果包: 15 }), 241.81, 0],
      [(shop) => shop.receiveOther('礼盒', 5), 0, 0],
      [(shop) => shop.receiveOther('坚果包', 10), 186.75, -186.75],
      // There are only 7 kg of cashews.
      [(shop) => shop.plan({ 坚果包: 20 }), 0, -186.75],
      [(shop) => shop.pick({ 坚果包: 20 }, { 腰果: 8 }), 640, 453.25],
      [(shop) => shop.receivePlanned({ 坚果包: 10 }), 120, 333.25],
      [(shop) => shop.buy({ 腰果: [5, 92] }), 460, 345.25],
      [(shop) => shop.receivePlanned({ 坚果包: 10 }), 326, -186.75],
      [(shop) => shop.correct('杏仁', 57), undefined, -205.36],
      [
        (shop) => shop.convert({ 坚果包: 10 }, { 杏仁: 1.5, 腰果: 1, 包装袋: 10 }, { 杏仁: 60 }),
        [90, 122.17, 3.98],
        -205.36,
      ],
    ],
  },
  'hats from felt that is fetched each day, of which one piece of 41 is torn': {
    async open(shop) {
      shop.addGoods(['毛毡胚', '礼帽'])
      await shop.addTemplate('礼帽', '礼帽', { 毛毡胚: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 毛毡胚: [100, 40] }), 4000, 0],
      [(shop) => shop.plan({ 礼帽: 40 }), 0, 0],
      [(shop) => shop.pick({ 礼帽: 30 }, { 毛毡胚: 30 }), 1200, 1200],
      [(shop) => shop.receivePlanned({ 礼帽: 30 }), 1200, 0],
      [(shop) => shop.pick({ 礼帽: 10 }, { 毛毡胚: 11 }), 440, 440],
      [(shop) => shop.receivePlanned({ 礼帽: 8 }), 358, 82],
      [(shop) => shop.receivePlanned({ 礼帽: 2 }), 82, 0],
    ],
  },
  'handrails to measure, of which the second takes a whole can of oil, and the rest comes back before it is received': {
    async open(shop) {
      shop.addGoods(['橡木板', '清漆', '木油', '扶手'])
    },
    steps: [
      [(shop) => shop.buy({ 橡木板: [20, 500], 清漆: [10, 60], 木油: [10, 80] }), 11_400, 0],
      [(shop) => shop.plan({ 扶手: 2 }), 0, 0],
      [(shop) => shop.pick({ 扶手: 1 }, { 橡木板: 1.2, 清漆: 0.4 }), 624, 624],
      [(shop) => shop.receivePlanned({ 扶手: 1 }), 624, 0],
      [(shop) => shop.pick({ 扶手: 1 }, { 橡木板: 1.2, 木油: 1 }), 680, 680],
      [(shop) => shop.giveBack({ 木油: 0.7 }), 56, 624],
      // The first one was made before, so it keeps its cost.
      [(shop) => shop.receivePlanned({ 扶手: 1 }), 624, 0],
      [(shop) => shop.received(), [624, 624], 0],
    ],
  },
  'shirts, of which ten of twelve are cut first, with a little waste': {
    async open(shop) {
      shop.addGoods(['布料', '纽扣', '商标', '衬衫'])
      await shop.addTemplate('衬衫', '衬衫', { 布料: 1.6, 纽扣: 8, 商标: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 布料: [100, 20], 纽扣: [200, 0.5], 商标: [100, 0.4] }), 2140, 0],
      [(shop) => shop.plan({ 衬衫: 12 }), 0, 0],
      // The page proposes all 12 pieces. The buttons and labels are just those of 10.
      [(shop) => shop.pick({ 衬衫: 12 }, { 布料: 16.5, 纽扣: 80, 商标: 10 }), 374, 374],
      [(shop) => shop.receivePlanned({ 衬衫: 10 }), 374, 0],
      [(shop) => shop.pick({ 衬衫: 2 }, { 布料: 3.3, 纽扣: 16, 商标: 2 }), 74.8, 74.8],
      [(shop) => shop.receivePlanned({ 衬衫: 2 }), 74.8, 0],
    ],
  },
  'curries with a line of the plan for each day, of which the first came in before its picking': {
    async open(shop) {
      shop.addGoods(['鸡肉', '餐盒', '咖喱'])
      await shop.addTemplate('咖喱', '咖喱', { 鸡肉: 0.2, 餐盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 鸡肉: [100, 20], 餐盒: [500, 1] }), 2500, 0],
      [(shop) => shop.plan({ 咖喱: 100, '咖喱#2': 100, '咖喱#3': 100 }), 0, 0],
      [(shop) => shop.receivePlanned({ 咖喱: 100 }), 500, -500],
      [(shop) => shop.pick({ '咖喱#2': 100, '咖喱#3': 100 }, { 鸡肉: 20, 餐盒: 100 }), 500, 0],
      [(shop) => shop.pick({ '咖喱#2': 100, '咖喱#3': 100 }, { 鸡肉: 20, 餐盒: 100 }), 500, 500],
      [(shop) => shop.receivePlanned({ '咖喱#2': 100 }), 500, 0],
      [(shop) => shop.pick({ '咖喱#3': 100 }, { 鸡肉: 20, 餐盒: 100 }), 500, 500],
      [(shop) => shop.receivePlanned({ '咖喱#3': 100 }), 500, 0],
    ],
  },
  'tables whose planks come from two warehouses': {
    async open(shop) {
      shop.addGoods(['木条', '桌脚', '户外桌'])
      await shop.addTemplate('桌', '户外桌', { 木条: 20, 桌脚: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 木条: [500, 10], 桌脚: [100, 25] }), 7500, 0],
      [(shop) => shop.plan({ 户外桌: 10 }), 0, 0],
      [(shop) => shop.pick({ 户外桌: 10 }, { 木条: 170, 桌脚: 40 }), 2700, 2700],
      [(shop) => shop.pick({ 户外桌: 10 }, { 木条: 30 }, '', '2'), 300, 3000],
      [(shop) => shop.receivePlanned({ 户外桌: 5 }), 1500, 1500],
      [(shop) => shop.receivePlanned({ 户外桌: 4 }), 1200, 300],
      [(shop) => shop.receivePlanned({ 户外桌: 1 }), 300, 0],
    ],
  },
  'booths and bars to measure, of which the bar came in before its picking': {
    async open(shop) {
      shop.addGoods(['板材', '亚克力', '展台', '吧台'])
    },
    steps: [
      [(shop) => shop.buy({ 板材: [100, 100], 亚克力: [50, 200] }), 20_000, 0],
      [(shop) => shop.plan({ 展台: 1 }), 0, 0],
      [(shop) => shop.pick({ 展台: 1 }, { 板材: 9 }), 900, 900],
      [(shop) => shop.receivePlanned({ 展台: 1 }), 900, 0],
      [(shop) => shop.plan({ 吧台: 1 }), 0, 0],
      [(shop) => shop.pick({ 吧台: 1 }, { 板材: 8 }), 800, 800],
      [(shop) => shop.receivePlanned({ 吧台: 1 }), 800, 0],
      [(shop) => shop.plan({ 展台: 1, 吧台: 1 }), 0, 0],
      [(shop) => shop.pick({ 展台: 1 }, { 板材: 10, 亚克力: 4 }), 1800, 1800],
      [(shop) => shop.receivePlanned({ 吧台: 1 }), 800, 1000],
      [(shop) => shop.receivePlanned({ 展台: 1 }), 1800, -800],
      // Together, these are more than the bar has cost.
      [(shop) => shop.pick({ 吧台: 1 }, { 板材: 7 }), 700, 0],
      [(shop) => shop.pick({ 吧台: 1 }, { 亚克力: 2 }), 400, 0],
      [(shop) => shop.received(), [1100, 1800], 0],
    ],
  },
  'special wallets beside bags, from whole hides of which the rest comes back': {
    async open(shop) {
      shop.addGoods(['牛皮', '皮带扣', '皮夹', '皮包'])
      await shop.addTemplate('皮包', '皮包', { 牛皮: 7.5, 皮带扣: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 牛皮: [200, 20], 皮带扣: [100, 5] }), 4500, 0],
      [(shop) => shop.plan({ 皮夹: 10, 皮包: 6 }), 0, 0],
      [(shop) => shop.pick({ 皮夹: 10, 皮包: 6 }, { 牛皮: 80, 皮带扣: 24 }), 1720, 1720],
      [(shop) => shop.receivePlanned({ 皮夹: 10 }), 700, 1020],
      [(shop) => shop.receivePlanned({ 皮包: 4 }), 680, 340],
      [(shop) => shop.giveBack({ 牛皮: 22 }), 440, 340],
      [(shop) => shop.received(), [260, 680], 340],
      [(shop) => shop.receivePlanned({ 皮包: 2 }), 340, 0],
    ],
  },
  'belts that came in before their picking, and of which the next picking uses up opened hides': {
    async open(shop) {
      shop.addGoods(['牛皮', '皮带扣', '五金', '皮带', '公文包'])
      await shop.addTemplate('皮带', '皮带', { 牛皮: 1.1, 皮带扣: 1 })
      await shop.addTemplate('公文包', '公文包', { 牛皮: 9, 五金: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 牛皮: [200, 20], 皮带扣: [100, 6], 五金: [50, 5] }), 4850, 0],
      [(shop) => shop.plan({ 皮带: 40, 公文包: 10 }), 0, 0],
      [(shop) => shop.receivePlanned({ 皮带: 14 }), 392, -392],
      [(shop) => shop.pick({ 皮带: 14, 公文包: 10 }, { 牛皮: 114, 皮带扣: 14, 五金: 20 }), 2464, 2072],
      [(shop) => shop.pick({ 皮带: 26 }, { 牛皮: 20, 皮带扣: 26 }), 556, 2628],
      [(shop) => shop.receivePlanned({ 皮带: 26 }), 728, 1900],
      [(shop) => shop.receivePlanned({ 公文包: 10 }), 1900, 0],
    ],
  },
  'refurbished machines that came in for nothing, and get other parts than their template says': {
    async open(shop) {
      shop.addGoods(['旧洗衣机', '电机', '控制板', '翻新洗衣机'])
      await shop.addTemplate('翻新', '翻新洗衣机', { 旧洗衣机: 1, 电机: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 电机: [10, 90], 控制板: [10, 40] }), 1300, 0],
      [(shop) => shop.bring('旧洗衣机', 5), 0, 0],
      [(shop) => shop.plan({ 翻新洗衣机: 5 }), 0, 0],
      [(shop) => shop.pick({ 翻新洗衣机: 5 }, { 旧洗衣机: 5, 控制板: 5 }), 200, 200],
      [(shop) => shop.receivePlanned({ 翻新洗衣机: 4 }), 160, 40],
      [(shop) => shop.receivePlanned({ 翻新洗衣机: 1 }), 40, 0],
    ],
  },
  'cloaks whose receipts are all audited again, the latest first, after the cloth became dearer': {
    async open(shop) {
      shop.addGoods(['绒布', '花边', '披风'])
      await shop.addTemplate('披风', '披风', { 绒布: 4, 花边: 5 })
    },
    steps: [
      [(shop) => shop.buy({ 绒布: [40, 40], 花边: [100, 6] }), 2200, 0],
      [(shop) => shop.plan({ 披风: 20 }), 0, 0],
      [(shop) => shop.pick({ 披风: 10 }, { 绒布: 40, 花边: 50 }), 1900, 1900],
      [(shop) => shop.receivePlanned({ 披风: 10 }), 1900, 0],
      [(shop) => shop.buy({ 绒布: [40, 60] }), 2400, 0],
      [(shop) => shop.pick({ 披风: 10 }, { 绒布: 40, 花边: 50 }), 2700, 2700],
      [(shop) => shop.receivePlanned({ 披风: 10 }), 2700, 0],
      [(shop) => shop.auditAllAgain(), undefined, 0],
    ],
  },
  'masks without a template, of which the picking named 5 in place of 50': {
    async open(shop) {
      shop.addGoods(['里布', '羽毛', '面具'])
    },
    steps: [
      [(shop) => shop.buy({ 里布: [100, 12], 羽毛: [200, 3] }), 1800, 0],
      [(shop) => shop.plan({ 面具: 50 }), 0, 0],
      [(shop) => shop.pick({ 面具: 5 }, { 里布: 50, 羽毛: 100 }), 900, 900],
      [(shop) => shop.receivePlanned({ 面具: 25 }), 900, 0],
      [(shop) => shop.receivePlanned({ 面具: 25 }), 450, 0],
      [(shop) => shop.correctPieces('面具', 50), 900, 0],
      [(shop) => shop.received(), [450, 450], 0],
    ],
  },
  'banners and kites without a template: a little more cloth for the same pieces, or the rest of it from another warehouse':
    {
      async open(shop) {
        shop.addGoods(['印花布', '拉绳', '尼龙布', '碳杆', '横幅', '定制风筝'])
      },
      steps: [
        [(shop) => shop.buy({ 印花布: [100, 12], 拉绳: [100, 0.8], 尼龙布: [100, 18], 碳杆: [100, 4] }), 3480, 0],
        [(shop) => shop.plan({ 横幅: 6 }), 0, 0],
        [(shop) => shop.pick({ 横幅: 2 }, { 印花布: 6, 拉绳: 8 }), 78.4, 78.4],
        [(shop) => shop.pick({ 横幅: 2 }, { 印花布: 0.5 }), 6, 84.4],
        [(shop) => shop.receivePlanned({ 横幅: 2 }), 84.4, 0],
        [(shop) => shop.pick({ 横幅: 4 }, { 印花布: 12, 拉绳: 16 }), 156.8, 156.8],
        [(shop) => shop.receivePlanned({ 横幅: 4 }), 156.8, 0],
        [(shop) => shop.plan({ 定制风筝: 10 }), 0, 0],
        [(shop) => shop.pick({ 定制风筝: 5 }, { 尼龙布: 7, 碳杆: 30 }), 246, 246],
        [(shop) => shop.pick({ 定制风筝: 5 }, { 尼龙布: 3 }, '', '2'), 54, 300],
        [(shop) => shop.receivePlanned({ 定制风筝: 5 }), 300, 0],
        [(shop) => shop.pick({ 定制风筝: 5 }, { 尼龙布: 10, 碳杆: 30 }), 300, 300],
        [(shop) => shop.receivePlanned({ 定制风筝: 5 }), 300, 0],
      ],
    },
  'banners to measure, on a line of the plan for each customer': {
    async open(shop) {
      shop.addGoods(['印花布', '拉绳', '横幅'])
    },
    steps: [
      [(shop) => shop.buy({ 印花布: [100, 12], 拉绳: [100, 0.8] }), 1280, 0],
      [(shop) => shop.plan({ 横幅: 1, '横幅#2': 1, '横幅#3': 1 }), 0, 0],
      [(shop) => shop.pick({ 横幅: 1 }, { 印花布: 30, 拉绳: 40 }), 392, 392],
      [(shop) => shop.pick({ '横幅#2': 1 }, { 印花布: 5, 拉绳: 8 }), 66.4, 458.4],
      [(shop) => shop.receivePlanned({ '横幅#2': 1 }), 66.4, 392],
      [(shop) => shop.pick({ '横幅#3': 1 }, { 印花布: 15, 拉绳: 20 }), 196, 588],
      [(shop) => shop.receivePlanned({ 横幅: 1 }), 392, 196],
      [(shop) => shop.receivePlanned({ '横幅#3': 1 }), 196, 0],
    ],
  },
  'cloaks to measure that came in while their picking was un-audited': {
    async open(shop) {
      shop.addGoods(['绒布', '花边', '披风'])
    },
    steps: [
      [(shop) => shop.buy({ 绒布: [200, 40], 花边: [200, 6] }), 9200, 0],
      [(shop) => shop.plan({ 披风: 10 }), 0, 0],
      [(shop) => shop.pick({ 披风: 10 }, { 绒布: 40, 花边: 50 }), 1900, 1900],
      [(shop) => shop.receivePlanned({ 披风: 10 }), 1900, 0],
      [(shop) => shop.plan({ 披风: 10 }), 0, 0],
      [(shop) => shop.pick({ 披风: 10 }, { 绒布: 50, 花边: 60 }), 2360, 2360],
      [(shop) => shop.whileUnaudited(picking, () => shop.receivePlanned({ 披风: 10 })), 2360, 0],
      [(shop) => shop.received(), [2360], 0],
    ],
  },
  'cloaks that came in while the return of the rest was un-audited': {
    async open(shop) {
      shop.addGoods(['绒布', '花边', '披风'])
    },
    steps: [
      [(shop) => shop.buy({ 绒布: [200, 40], 花边: [200, 6] }), 9200, 0],
      [(shop) => shop.plan({ 披风: 10 }), 0, 0],
      [(shop) => shop.pick({ 披风: 10 }, { 绒布: 53, 花边: 60 }), 2480, 2480],
      [(shop) => shop.giveBack({ 绒布: 3 }), 120, 2360],
      [(shop) => shop.whileUnaudited(materialReturn, () => shop.receivePlanned({ 披风: 10 })), 120, 0],
      [(shop) => shop.received(), [2360], 0],
    ],
  },
  'benches to measure beside stools, of which the rest of the cloth comes back against one of two pickings': {
    async open(shop) {
      shop.addGoods(['皮料', '面料', '木方', '卡座', '凳子'])
      await shop.addTemplate('凳子', '凳子', { 木方: 1, 面料: 0.8 })
    },
    steps: [
      [(shop) => shop.buy({ 皮料: [100, 150], 面料: [100, 60], 木方: [100, 12] }), 22_200, 0],
      [(shop) => shop.plan({ 卡座: 2, 凳子: 10 }), 0, 0],
      [(shop) => shop.pick({ 卡座: 1, 凳子: 5 }, { 皮料: 7, 面料: 10, 木方: 5 }), 1710, 1710],
      [(shop) => shop.pick({ 卡座: 1, 凳子: 5 }, { 皮料: 7, 面料: 10, 木方: 5 }), 1710, 3420],
      [(shop) => shop.receivePlanned({ 凳子: 10 }), 600, 2820],
      [(shop) => shop.giveBack({ 面料: 10 }), 600, 2220],
      [(shop) => shop.receivePlanned({ 卡座: 1 }), 1110, 1110],
      [(shop) => shop.receivePlanned({ 卡座: 1 }), 1110, 0],
    ],
  },
  'sofas without a template: the frames of all five, then the leather of one after the other': {
    async open(shop) {
      shop.addGoods(['木架', '真皮', '沙发'])
    },
    steps: [
      [(shop) => shop.buy({ 木架: [10, 100], 真皮: [50, 300] }), 16_000, 0],
      [(shop) => shop.plan({ 沙发: 5 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 5 }, { 木架: 5 }), 500, 500],
      [(shop) => shop.pick({ 沙发: 1 }, { 真皮: 5 }), 1500, 2000],
      [(shop) => shop.receivePlanned({ 沙发: 1 }), 1600, 400],
      [(shop) => shop.pick({ 沙发: 2 }, { 真皮: 10 }), 3000, 3400],
      [(shop) => shop.receivePlanned({ 沙发: 2 }), 3200, 200],
      [(shop) => shop.pick({ 沙发: 2 }, { 真皮: 10 }), 3000, 3200],
      [(shop) => shop.receivePlanned({ 沙发: 2 }), 3200, 0],
    ],
  },
  'sofas in two goes, of which the rest of both pieces of cloth comes back against one picking': {
    async open(shop) {
      shop.addGoods(['面料', '木方', '沙发'])
      await shop.addTemplate('沙发', '沙发', { 木方: 6, 面料: 9 })
    },
    steps: [
      [(shop) => shop.buy({ 面料: [200, 60], 木方: [100, 12] }), 13_200, 0],
      [(shop) => shop.plan({ 沙发: 6 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 3 }, { 面料: 30, 木方: 18 }), 2016, 2016],
      [(shop) => shop.pick({ 沙发: 3 }, { 面料: 30, 木方: 18 }), 2016, 4032],
      [(shop) => shop.giveBack({ 面料: 6 }), 360, 3672],
      [(shop) => shop.receivePlanned({ 沙发: 2 }), 1224, 2448],
      [(shop) => shop.receivePlanned({ 沙发: 4 }), 2448, 0],
    ],
  },
  'custom kites, half of them of nylon and half of cotton': {
    async open(shop) {
      shop.addGoods(['尼龙布', '碳杆', '棉布', '竹条', '定制风筝'])
    },
    steps: [
      [(shop) => shop.buy({ 尼龙布: [100, 18], 碳杆: [100, 4], 棉布: [100, 10], 竹条: [100, 2] }), 3400, 0],
      [(shop) => shop.plan({ 定制风筝: 10 }), 0, 0],
      [(shop) => shop.pick({ 定制风筝: 5 }, { 尼龙布: 10, 碳杆: 30 }), 300, 300],
      [(shop) => shop.pick({ 定制风筝: 5 }, { 棉布: 10, 竹条: 30 }), 160, 460],
      [(shop) => shop.receivePlanned({ 定制风筝: 5 }), 300, 160],
      [(shop) => shop.receivePlanned({ 定制风筝: 5 }), 230, 0],
      [(shop) => shop.received(), [230, 230], 0],
    ],
  },
  'kites and flags whose materials are entered each evening, after they came in': {
    async open(shop) {
      shop.addGoods(['尼龙布', '碳杆', '印花布', '拉绳', '风筝', '旗帜'])
      await shop.addTemplate('风筝', '风筝', { 尼龙布: 1.5, 碳杆: 4 })
      await shop.addTemplate('旗帜', '旗帜', { 印花布: 1.5, 拉绳: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 尼龙布: [100, 18], 碳杆: [100, 4], 印花布: [100, 12], 拉绳: [100, 1] }), 3500, 0],
      [(shop) => shop.plan({ 风筝: 3, 旗帜: 10 }), 0, 0],
      [(shop) => shop.receivePlanned({ 风筝: 3, 旗帜: 4 }), 209, -209],
      [(shop) => shop.pick({ 风筝: 3, 旗帜: 4 }, { 尼龙布: 4.5, 碳杆: 12, 印花布: 6, 拉绳: 8 }), 209, 0],
      [(shop) => shop.receivePlanned({ 旗帜: 6 }), 120, -120],
      [(shop) => shop.pick({ 旗帜: 6 }, { 印花布: 9, 拉绳: 12 }), 120, 0],
      [(shop) => shop.received(), [129, 80, 120], 0],
    ],
  },
  'brooms of which the first came in before their picking, and some coir comes back': {
    async open(shop) {
      shop.addGoods(['竹竿', '椰棕', '扫帚'])
      await shop.addTemplate('扫帚', '扫帚', { 竹竿: 1, 椰棕: 0.6 })
    },
    steps: [
      [(shop) => shop.buy({ 竹竿: [500, 2], 椰棕: [500, 9] }), 5500, 0],
      [(shop) => shop.plan({ 扫帚: 50 }), 0, 0],
      [(shop) => shop.receivePlanned({ 扫帚: 20 }), 148, -148],
      [(shop) => shop.pick({ 扫帚: 30 }, { 竹竿: 50, 椰棕: 30 }), 370, 222],
      [(shop) => shop.receivePlanned({ 扫帚: 30 }), 222, 0],
      [(shop) => shop.giveBack({ 椰棕: 6 }), 54, 0],
      [(shop) => shop.received(), [126.4, 189.6], 0],
      // All of them came in before their picking, and needed less than the template says.
      [(shop) => shop.plan({ 扫帚: 50 }), 0, 0],
      [(shop) => shop.receivePlanned({ 扫帚: 50 }), 370, -370],
      [(shop) => shop.pick({ 扫帚: 50 }, { 竹竿: 50, 椰棕: 22 }), 298, 0],
      [(shop) => shop.received(), [298], 0],
    ],
  },
  'brooms of which the first came in before their picking, and some coir comes back before the last': {
    async open(shop) {
      shop.addGoods(['竹竿', '椰棕', '扫帚'])
      await shop.addTemplate('扫帚', '扫帚', { 竹竿: 1, 椰棕: 0.6 })
    },
    steps: [
      [(shop) => shop.buy({ 竹竿: [500, 2], 椰棕: [500, 9] }), 5500, 0],
      [(shop) => shop.plan({ 扫帚: 50 }), 0, 0],
      [(shop) => shop.receivePlanned({ 扫帚: 20 }), 148, -148],
      [(shop) => shop.pick({ 扫帚: 30 }, { 竹竿: 50, 椰棕: 30 }), 370, 222],
      [(shop) => shop.giveBack({ 椰棕: 6 }), 54, 168],
      [(shop) => shop.receivePlanned({ 扫帚: 30 }), 189.6, 0],
      [(shop) => shop.received(), [126.4, 189.6], 0],
    ],
  },
  'brooms whose first question was needless, and whose rest comes back after the last': {
    async open(shop) {
      shop.addGoods(['竹竿', '椰棕', '扫帚'])
      await shop.addTemplate('扫帚', '扫帚', { 竹竿: 1, 椰棕: 0.6 })
    },
    steps: [
      [(shop) => shop.buy({ 竹竿: [500, 2], 椰棕: [500, 9] }), 5500, 0],
      [(shop) => shop.plan({ 扫帚: 50 }), 0, 0],
      [(shop) => shop.receivePlanned({ 扫帚: 20 }), 148, -148],
      [(shop) => shop.pick({ 扫帚: 50 }, { 竹竿: 50, 椰棕: 30 }), 370, 222],
      [(shop) => shop.receivePlanned({ 扫帚: 30 }), 222, 0],
      [(shop) => shop.giveBack({ 椰棕: 8 }), 72, 0],
      [(shop) => shop.received(), [119.2, 178.8], 0],
    ],
  },
  'special brushes that are cheaper than the last ones, of which the first came in before their picking': {
    async open(shop) {
      shop.addGoods(['木柄', '鬃毛', '定制刷'])
    },
    steps: [
      [(shop) => shop.buy({ 木柄: [500, 1.2], 鬃毛: [100, 80] }), 8600, 0],
      [(shop) => shop.plan({ 定制刷: 50 }), 0, 0],
      [(shop) => shop.pick({ 定制刷: 50 }, { 木柄: 50, 鬃毛: 7 }), 620, 620],
      [(shop) => shop.receivePlanned({ 定制刷: 50 }), 620, 0],
      [(shop) => shop.plan({ 定制刷: 50 }), 0, 0],
      [(shop) => shop.receivePlanned({ 定制刷: 16 }), 198.4, -198.4],
      // The page proposes the 34 open pieces. The materials are those of all.
      [(shop) => shop.pick({ 定制刷: 34 }, { 木柄: 50, 鬃毛: 5 }), 460, 261.6],
      [(shop) => shop.receivePlanned({ 定制刷: 34 }), undefined, 0],
      // The last receipt has asked. Who doesn't correct the picking gets the right sum at least.
      [(shop) => shop.received(), [147.2, 312.8], 0],
    ],
  },
  'skirts of cloth alone, and a little more of it for the same pieces': {
    async open(shop) {
      shop.addGoods(['面料', '纽扣', '裙子'])
    },
    steps: [
      [(shop) => shop.buy({ 面料: [500, 45], 纽扣: [500, 10] }), 27_500, 0],
      [(shop) => shop.plan({ 裙子: 30 }), 0, 0],
      [(shop) => shop.pick({ 裙子: 10 }, { 面料: 32 }), 1440, 1440],
      [(shop) => shop.pick({ 裙子: 10 }, { 面料: 1 }), 45, 1485],
      [(shop) => shop.receivePlanned({ 裙子: 10 }), 1485, 0],
      [(shop) => shop.pick({ 裙子: 20 }, { 面料: 64 }), 2880, 2880],
      [(shop) => shop.receivePlanned({ 裙子: 20 }), 2880, 0],
      // Cloth for all of them, and the buttons of each day.
      [(shop) => shop.plan({ 裙子: 20 }), 0, 0],
      [(shop) => shop.pick({ 裙子: 20 }, { 面料: 40 }), 1800, 1800],
      [(shop) => shop.pick({ 裙子: 20 }, { 面料: 2 }), 90, 1890],
      [(shop) => shop.pick({ 裙子: 5 }, { 纽扣: 50 }), 500, 2390],
      [(shop) => shop.receivePlanned({ 裙子: 5 }), 972.5, 1417.5],
      [(shop) => shop.pick({ 裙子: 15 }, { 纽扣: 150 }), 1500, 2917.5],
      [(shop) => shop.receivePlanned({ 裙子: 15 }), 2917.5, 0],
    ],
  },
  'skirts in two goes each day, on one of them of another cloth': {
    async open(shop) {
      shop.addGoods(['面料', '麻布', '里布', '拉链', '裙子'])
    },
    steps: [
      [(shop) => shop.buy({ 面料: [100, 40], 麻布: [100, 25], 里布: [100, 12], 拉链: [100, 3] }), 8000, 0],
      [(shop) => shop.plan({ 裙子: 15 }), 0, 0],
      [(shop) => shop.pick({ 裙子: 5 }, { 面料: 10 }), 400, 400],
      [(shop) => shop.pick({ 裙子: 5 }, { 里布: 5, 拉链: 5 }), 75, 475],
      [(shop) => shop.receivePlanned({ 裙子: 5 }), 475, 0],
      [(shop) => shop.pick({ 裙子: 5 }, { 麻布: 10 }), 250, 250],
      [(shop) => shop.pick({ 裙子: 5 }, { 里布: 5, 拉链: 5 }), 75, 325],
      [(shop) => shop.receivePlanned({ 裙子: 5 }), 325, 0],
      [(shop) => shop.pick({ 裙子: 5 }, { 面料: 10 }), 400, 400],
      [(shop) => shop.pick({ 裙子: 5 }, { 里布: 5, 拉链: 5 }), 75, 475],
      [(shop) => shop.receivePlanned({ 裙子: 5 }), 475, 0],
    ],
  },
  'dog biscuits for one half of the plan after the other, whose template has forgotten the meat': {
    async open(shop) {
      shop.addGoods(['面粉', '肉粉', '袋', '狗饼干'])
      await shop.addTemplate('狗饼干', '狗饼干', { 面粉: 0.3, 袋: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 面粉: [500, 5], 肉粉: [500, 32], 袋: [500, 0.5] }), 18_750, 0],
      [(shop) => shop.plan({ 狗饼干: 50 }), 0, 0],
      [(shop) => shop.pick({ 狗饼干: 50 }, { 面粉: 7.5, 肉粉: 1.5, 袋: 25 }), 98, 98],
      [(shop) => shop.receivePlanned({ 狗饼干: 25 }), 98, 0],
      [(shop) => shop.pick({ 狗饼干: 25 }, { 面粉: 7.5, 肉粉: 1.5, 袋: 25 }), 98, 98],
      [(shop) => shop.receivePlanned({ 狗饼干: 25 }), 98, 0],
    ],
  },
  'shampoo and biscuits from a drum or a sack that is fetched on the first day': {
    async open(shop) {
      shop.addGoods(['基料', '香精', '新香精', '瓶', '洗发水', '面粉', '袋', '狗饼干', '护发素'])
      await shop.addTemplate('洗发水', '洗发水', { 基料: 0.44, 瓶: 1 })
      await shop.addTemplate('狗饼干', '狗饼干', { 面粉: 0.5, 袋: 1 })
      await shop.addTemplate('护发素', '护发素', { 基料: 0.4, 香精: 0.006, 瓶: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 基料: [500, 10], 香精: [5, 200], 新香精: [5, 240], 瓶: [500, 1] }), 7700, 0],
      [(shop) => shop.buy({ 面粉: [500, 6], 袋: [500, 0.5] }), 3250, 0],
      // The template says a tenth too much.
      [(shop) => shop.plan({ 洗发水: 60 }), 0, 0],
      [(shop) => shop.pick({ 洗发水: 20 }, { 基料: 50, 瓶: 20 }), 520, 520],
      [(shop) => shop.receivePlanned({ 洗发水: 20 }), 108, 412],
      [(shop) => shop.pick({ 洗发水: 20 }, { 瓶: 20 }), 20, 432],
      [(shop) => shop.receivePlanned({ 洗发水: 20 }), 108, 324],
      [(shop) => shop.pick({ 洗发水: 20 }, { 瓶: 20 }), 20, 344],
      [(shop) => shop.giveBack({ 基料: 26 }), 260, 84],
      [(shop) => shop.receivePlanned({ 洗发水: 20 }), 84, 0],
      // More biscuits than planned.
      [(shop) => shop.plan({ 狗饼干: 40 }), 0, 0],
      [(shop) => shop.pick({ 狗饼干: 20 }, { 面粉: 20, 袋: 20 }), 130, 130],
      [(shop) => shop.receivePlanned({ 狗饼干: 20 }), 70, 60],
      [(shop) => shop.pick({ 狗饼干: 20 }, { 袋: 20 }), 10, 70],
      [(shop) => shop.receivePlanned({ 狗饼干: 23 }), 70, 0],
      // Another perfume on the second day.
      [(shop) => shop.plan({ 护发素: 50 }), 0, 0],
      [(shop) => shop.pick({ 护发素: 25 }, { 基料: 20, 香精: 0.15, 瓶: 25 }), 255, 255],
      [(shop) => shop.receivePlanned({ 护发素: 25 }), 155, 100],
      [(shop) => shop.pick({ 护发素: 25 }, { 新香精: 0.15, 瓶: 25 }), 61, 161],
      [(shop) => shop.receivePlanned({ 护发素: 25 }), 161, 0],
    ],
  },
  'skirts whose first batch is of silk, and whose pickings are entered a day late after that': {
    async open(shop) {
      shop.addGoods(['丝绸', '面料', '裙子'])
    },
    steps: [
      [(shop) => shop.buy({ 丝绸: [100, 60], 面料: [100, 40] }), 10_000, 0],
      [(shop) => shop.plan({ 裙子: 12 }), 0, 0],
      [(shop) => shop.pick({ 裙子: 4 }, { 丝绸: 8 }), 480, 480],
      [(shop) => shop.receivePlanned({ 裙子: 4 }), 480, 0],
      [(shop) => shop.receivePlanned({ 裙子: 4 }), 480, -480],
      [(shop) => shop.pick({ 裙子: 4 }, { 面料: 8 }), 320, 0],
      [(shop) => shop.receivePlanned({ 裙子: 4 }), 266.66, 0],
      [(shop) => shop.pick({ 裙子: 4 }, { 面料: 8 }), 320, 0],
      [(shop) => shop.received(), [373.33, 373.34, 373.33], 0],
    ],
  },
  'a new dress of which the first ones came in before their picking, when nobody knew their cost': {
    async open(shop) {
      shop.addGoods(['面料', '礼服'])
    },
    steps: [
      [(shop) => shop.buy({ 面料: [100, 40] }), 4000, 0],
      [(shop) => shop.plan({ 礼服: 20 }), 0, 0],
      [(shop) => shop.receivePlanned({ 礼服: 5 }), 0, 0],
      [(shop) => shop.pick({ 礼服: 5 }, { 面料: 10 }), 400, 0],
      [(shop) => shop.received(), [400], 0],
      [(shop) => shop.pick({ 礼服: 15 }, { 面料: 30 }), 1200, 1200],
      [(shop) => shop.receivePlanned({ 礼服: 15 }), 1200, 0],
    ],
  },
  'gates without a template: each day first the steel, then handles that are worth about as much': {
    async open(shop) {
      shop.addGoods(['方钢', '把手', '铁门'])
    },
    steps: [
      [(shop) => shop.buy({ 方钢: [200, 6.5], 把手: [20, 22] }), 1740, 0],
      [(shop) => shop.plan({ 铁门: 18 }), 0, 0],
      [(shop) => shop.pick({ 铁门: 6 }, { 方钢: 36 }), 234, 234],
      [(shop) => shop.pick({ 铁门: 6 }, { 把手: 6 }), 132, 366],
      [(shop) => shop.receivePlanned({ 铁门: 6 }), 366, 0],
      [(shop) => shop.pick({ 铁门: 12 }, { 方钢: 72 }), 468, 468],
      [(shop) => shop.pick({ 铁门: 12 }, { 把手: 12 }), 264, 732],
      [(shop) => shop.receivePlanned({ 铁门: 12 }), 732, 0],
    ],
  },
  'large and small gnomes in one receipt, which needed a tenth more than their templates say': {
    async open(shop) {
      shop.addGoods(['石膏', '颜料', '大矮人', '小矮人'])
      await shop.addTemplate('大矮人', '大矮人', { 石膏: 6, 颜料: 0.25 })
      await shop.addTemplate('小矮人', '小矮人', { 石膏: 2.5, 颜料: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 石膏: [1000, 3], 颜料: [100, 60] }), 9000, 0],
      [(shop) => shop.plan({ 大矮人: 50, 小矮人: 6 }), 0, 0],
      [(shop) => shop.pick({ 大矮人: 50, 小矮人: 6 }, { 石膏: 346.5, 颜料: 14.4 }), 1903.5, 1903.5],
      [(shop) => shop.receivePlanned({ 大矮人: 50, 小矮人: 6 }), [1814.43, 89.07], 0],
    ],
  },
  'dog biscuits with a whole bag of meat that the template has forgotten, of which the rest comes back': {
    async open(shop) {
      shop.addGoods(['面粉', '肉粉', '袋', '狗饼干'])
      await shop.addTemplate('狗饼干', '狗饼干', { 面粉: 0.3, 袋: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 面粉: [500, 5], 肉粉: [500, 32], 袋: [500, 0.5] }), 18_750, 0],
      [(shop) => shop.plan({ 狗饼干: 20 }), 0, 0],
      [(shop) => shop.pick({ 狗饼干: 10 }, { 面粉: 3, 肉粉: 5, 袋: 10 }), 180, 180],
      [(shop) => shop.receivePlanned({ 狗饼干: 10 }), 180, 0],
      [(shop) => shop.pick({ 狗饼干: 10 }, { 面粉: 3, 袋: 10 }), 20, 20],
      [(shop) => shop.giveBack({ 肉粉: 3.4 }), 108.8, 45.6],
      [(shop) => shop.received(), [45.6], 45.6],
      [(shop) => shop.receivePlanned({ 狗饼干: 10 }), 45.6, 0],
    ],
  },
  'gnomes whose picking was voided, and that needed a fifth less than their template says': {
    async open(shop) {
      shop.addGoods(['石膏', '颜料', '小矮人'])
      await shop.addTemplate('小矮人', '小矮人', { 石膏: 2.5, 颜料: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 石膏: [1000, 3], 颜料: [100, 60] }), 9000, 0],
      [(shop) => shop.plan({ 小矮人: 24 }), 0, 0],
      [(shop) => shop.receivePlanned({ 小矮人: 24 }), 324, -324],
      [(shop) => shop.pick({ 小矮人: 24 }, { 石膏: 48, 颜料: 1.92 }), 259.2, 0],
      [(shop) => shop.received(), [259.2], 0],
    ],
  },
  'cups and pots whose rests came back twice, the second time only those of the pots': {
    async open(shop) {
      shop.addGoods(['杯坯', '壶坯', '茶杯', '茶壶'])
      await shop.addTemplate('茶杯', '茶杯', { 杯坯: 1 })
      await shop.addTemplate('茶壶', '茶壶', { 壶坯: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 杯坯: [100, 10], 壶坯: [100, 20] }), 3000, 0],
      [(shop) => shop.plan({ 茶杯: 10, 茶壶: 10 }), 0, 0],
      [(shop) => shop.pick({ 茶杯: 10, 茶壶: 10 }, { 杯坯: 10, 壶坯: 10 }), 300, 300],
      [(shop) => shop.receivePlanned({ 茶杯: 10, 茶壶: 10 }), [100, 200], 0],
      [(shop) => shop.giveBack({ 杯坯: 1, 壶坯: 1 }), 30, 0],
      [(shop) => shop.received(), [90, 180], 0],
      [(shop) => shop.giveBack({ 壶坯: 1 }), 20, 0],
      [(shop) => shop.received(), [90, 160], 0],
    ],
  },
  'chocolate ice that came in before its picking, which could name only the mango ice; both need tubs': {
    async open(shop) {
      shop.addGoods(['可可', '芒果泥', '桶', '巧克力冰', '芒果冰'])
      await shop.addTemplate('巧克力冰', '巧克力冰', { 可可: 0.4, 桶: 1 })
      await shop.addTemplate('芒果冰', '芒果冰', { 芒果泥: 2, 桶: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 可可: [100, 90], 芒果泥: [100, 26], 桶: [100, 2.5] }), 11_850, 0],
      [(shop) => shop.plan({ 巧克力冰: 20, 芒果冰: 20 }), 0, 0],
      [(shop) => shop.receivePlanned({ 巧克力冰: 20 }), 770, -770],
      [(shop) => shop.pick({ 芒果冰: 20 }, { 可可: 8, 桶: 20 }), 770, 0],
      [(shop) => shop.pick({ 芒果冰: 20 }, { 芒果泥: 40, 桶: 20 }), 1090, 1090],
      [(shop) => shop.receivePlanned({ 芒果冰: 20 }), 1090, 0],
    ],
  },
  'bowls without a template, for which some glaze is picked again while others are still open': {
    async open(shop) {
      shop.addGoods(['陶土', '釉料', '碗'])
    },
    steps: [
      [(shop) => shop.buy({ 陶土: [1000, 5], 釉料: [100, 50] }), 10000, 0],
      [(shop) => shop.plan({ 碗: 20 }), 0, 0],
      [(shop) => shop.pick({ 碗: 10 }, { 陶土: 10, 釉料: 1 }), 100, 100],
      [(shop) => shop.pick({ 碗: 20 }, { 釉料: 0.1 }), 5, 105],
      [(shop) => shop.receivePlanned({ 碗: 10 }), 102.5, 2.5],
      [(shop) => shop.pick({ 碗: 10 }, { 陶土: 10, 釉料: 1 }), 100, 102.5],
      [(shop) => shop.receivePlanned({ 碗: 10 }), 102.5, 0],
    ],
  },
  'mattresses of which half are in when the foam of their cores is noted': {
    async open(shop) {
      shop.addGoods(['弹簧', '海绵', '面料', '床芯', '床垫'])
      await shop.addTemplate('床芯', '床芯', { 弹簧: 1, 海绵: 2 })
      await shop.addTemplate('床垫', '床垫', { 床芯: 1, 面料: 3 })
    },
    steps: [
      [(shop) => shop.buy({ 弹簧: [100, 100], 海绵: [100, 30], 面料: [100, 15] }), 14_500, 0],
      [(shop) => shop.plan({ 床芯: 10, 床垫: 10 }), 0, 0],
      [(shop) => shop.pick({ 床芯: 10 }, { 弹簧: 10 }), 1000, 1000],
      [(shop) => shop.receivePlanned({ 床芯: 10 }), 1000, 0],
      [(shop) => shop.pick({ 床垫: 10 }, { 床芯: 10, 面料: 30 }), 1450, 1450],
      [(shop) => shop.receivePlanned({ 床垫: 5 }), 725, 725],
      [(shop) => shop.pick({ 床芯: 10 }, { 海绵: 20 }), 600, 1025],
      [(shop) => shop.receivePlanned({ 床垫: 5 }), 1025, 0],
    ],
  },
  'tables whose frames are noted a day later, at another cost than was guessed': {
    async open(shop) {
      shop.addGoods(['钢管', '桌面', '桌架', '餐桌'])
      await shop.addTemplate('桌架', '桌架', { 钢管: 8 })
      await shop.addTemplate('餐桌', '餐桌', { 桌架: 1, 桌面: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 钢管: [500, 25], 桌面: [100, 280] }), 40_500, 0],
      [(shop) => shop.plan({ 餐桌: 10 }), 0, 0],
      [
        async (shop) => {
          await shop.enterCost('桌架', 150)
          return shop.pick({ 餐桌: 10 }, { 桌架: 10, 桌面: 10 })
        },
        4300,
        4300,
      ],
      [(shop) => shop.receivePlanned({ 餐桌: 10 }), 4300, 0],
      [(shop) => shop.plan({ 桌架: 10 }), 0, 0],
      [(shop) => shop.pick({ 桌架: 10 }, { 钢管: 80 }), 2000, 2000],
      [(shop) => shop.receivePlanned({ 桌架: 10 }), 2000, 0],
    ],
  },
  'ices whose costs were evened out by the last receipt, and of which one gave cocoa back later': {
    async open(shop) {
      shop.addGoods(['可可', '芒果泥', '巧克力冰', '芒果冰'])
      await shop.addTemplate('巧克力冰', '巧克力冰', { 可可: 0.4 })
      await shop.addTemplate('芒果冰', '芒果冰', { 芒果泥: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 可可: [100, 90], 芒果泥: [200, 26] }), 14_200, 0],
      [(shop) => shop.plan({ 巧克力冰: 10, 芒果冰: 20 }), 0, 0],
      [(shop) => shop.pick({ 巧克力冰: 10 }, { 可可: 6 }), 540, 540],
      [(shop) => shop.pick({ 芒果冰: 20 }, { 芒果泥: 43 }), 1118, 1658],
      [(shop) => shop.receivePlanned({ 巧克力冰: 5, 芒果冰: 10 }), [180, 520], 958],
      [(shop) => shop.receivePlanned({ 巧克力冰: 5, 芒果冰: 10 }), [270, 559], 0],
      [(shop) => shop.giveBack({ 可可: 2 }), 180, 0],
      [(shop) => shop.received(), [180, 559, 180, 559], 0],
    ],
  },
  'perfume, of which half came in before anything was picked': {
    async open(shop) {
      shop.addGoods(['香精', '香水瓶', '香水'])
      await shop.addTemplate('香水', '香水', { 香精: 0.008, 香水瓶: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 香精: [10, 1200], 香水瓶: [200, 8] }), 13_600, 0],
      [(shop) => shop.plan({ 香水: 60 }), 0, 0],
      [(shop) => shop.receivePlanned({ 香水: 30 }), 528, -528],
      // The page has to propose 60 here. It proposes 30.
      [(shop) => shop.pick({ 香水: 60 }, { 香精: 0.48, 香水瓶: 60 }), 1056, 528],
      [(shop) => shop.receivePlanned({ 香水: 30 }), 528, 0],
    ],
  },
  'incense, of which the second half is received without its picking': {
    async open(shop) {
      shop.addGoods(['檀香粉', '纸盒', '线香'])
      await shop.addTemplate('线香', '线香', { 檀香粉: 0.03, 纸盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 檀香粉: [20, 180], 纸盒: [200, 2] }), 4000, 0],
      [(shop) => shop.plan({ 线香: 60 }), 0, 0],
      [(shop) => shop.pick({ 线香: 30 }, { 檀香粉: 0.9, 纸盒: 30 }), 222, 222],
      [(shop) => shop.receivePlanned({ 线香: 30 }), 222, 0],
      // Here the audit has to ask: nothing was picked for these.
      [(shop) => shop.receivePlanned({ 线香: 30 }), 222, -222],
    ],
  },
  'aquariums whose sets were made while ten times too much glass had come back on paper': {
    async open(shop) {
      shop.addGoods(['玻璃', '鱼缸', '套装'])
    },
    steps: [
      [(shop) => shop.buy({ 玻璃: [100, 50] }), 5000, 0],
      [(shop) => shop.plan({ 鱼缸: 10 }), 0, 0],
      [(shop) => shop.pick({ 鱼缸: 10 }, { 玻璃: 10.4 }), 520, 520],
      [(shop) => shop.receivePlanned({ 鱼缸: 10 }), 520, 0],
      [(shop) => shop.giveBack({ 玻璃: 4 }), 200, 0],
      [(shop) => shop.plan({ 套装: 10 }), 0, 0],
      [(shop) => shop.pick({ 套装: 10 }, { 鱼缸: 10 }), 320, 320],
      [(shop) => shop.receivePlanned({ 套装: 10 }), 320, 0],
      // The aquariums have their former cost again, so their sets have to follow.
      [(shop) => shop.correctReturn('玻璃', 0.4), 20, -20],
      [(shop) => shop.received(), [520], -20],
    ],
  },
  'aquariums whose double picking was reversed, but they should keep their cost, which the owner regrets': {
    async open(shop) {
      shop.addGoods(['玻璃', '鱼缸'])
    },
    steps: [
      [(shop) => shop.buy({ 玻璃: [100, 50] }), 5000, 0],
      [(shop) => shop.plan({ 鱼缸: 10 }), 0, 0],
      [(shop) => shop.pick({ 鱼缸: 10 }, { 玻璃: 10 }), 500, 500],
      [(shop) => shop.pick({ 鱼缸: 10 }, { 玻璃: 10 }), 500, 1000],
      [(shop) => shop.receivePlanned({ 鱼缸: 10 }), 1000, 0],
      [
        async ({ owner }) => {
          const { id } = bills.find({ kinds: [picking] }).at(-1)!
          owner.command(id, commandCodes.reverse, { compulsory: true, keepsCosts: true })
        },
        0,
        -500,
      ],
      [(shop) => shop.whileUnaudited(finishedGoods, async () => undefined), 500, 0],
    ],
  },
  'cabinets to measure, whose first picking kept the proposed number, and that come in on three days': {
    async open(shop) {
      shop.addGoods(['板材', '定制柜'])
    },
    steps: [
      [(shop) => shop.buy({ 板材: [100, 100] }), 10_000, 0],
      [(shop) => shop.plan({ 定制柜: 10 }), 0, 0],
      [(shop) => shop.pick({ 定制柜: 10 }, { 板材: 15 }), 1500, 1500],
      [(shop) => shop.receivePlanned({ 定制柜: 5 }), 750, 750],
      [(shop) => shop.pick({ 定制柜: 5 }, { 板材: 15 }), 1500, 2250],
      [(shop) => shop.receivePlanned({ 定制柜: 2 }), 1350, 900],
      [(shop) => shop.receivePlanned({ 定制柜: 3 }), 900, 0],
      [(shop) => shop.received(), [1500, 600, 900], 0],
    ],
  },
  'cabinets whose boards were forgotten, and are picked after the first ones came in': {
    async open(shop) {
      shop.addGoods(['板材', '铰链', '封边', '底柜'])
      await shop.addTemplate('底柜', '底柜', { 板材: 1.5, 铰链: 4, 封边: 8 })
    },
    steps: [
      [(shop) => shop.buy({ 板材: [100, 100], 铰链: [1000, 3], 封边: [1000, 1] }), 14_000, 0],
      [(shop) => shop.plan({ 底柜: 30 }), 0, 0],
      [(shop) => shop.pick({ 底柜: 15 }, { 铰链: 60, 封边: 120 }), 300, 300],
      [(shop) => shop.receivePlanned({ 底柜: 5 }), 100, 200],
      [(shop) => shop.pick({ 底柜: 15 }, { 板材: 22.5 }), 2250, 2450],
      [(shop) => shop.receivePlanned({ 底柜: 10 }), 2450, 0],
      [(shop) => shop.pick({ 底柜: 15 }, { 板材: 22.5, 铰链: 60, 封边: 120 }), 2550, 2550],
      [(shop) => shop.receivePlanned({ 底柜: 15 }), 2550, 0],
      [(shop) => shop.received(), [850, 1700, 2550], 0],
    ],
  },
  'roasted nuts whose picking had a zero too much, which was noticed after the rest had come back': {
    async open(shop) {
      shop.addGoods(['生腰果', '盐焗腰果'])
      await shop.addTemplate('盐焗腰果', '盐焗腰果', { 生腰果: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 生腰果: [1000, 50] }), 50_000, 0],
      [(shop) => shop.plan({ 盐焗腰果: 80 }), 0, 0],
      [(shop) => shop.pick({ 盐焗腰果: 80 }, { 生腰果: 880 }), 44_000, 44_000],
      [(shop) => shop.receivePlanned({ 盐焗腰果: 80 }), 44_000, 0],
      [(shop) => shop.giveBack({ 生腰果: 8 }), 400, -400],
      [(shop) => shop.whileUnaudited(materialReturn, () => shop.correctPieces('生腰果', 88)), 400, 0],
      [(shop) => shop.received(), [4000], 0],
    ],
  },
  'candle holders whose plates were forgotten for the first ones, and are noted while sconces are being made': {
    async open(shop) {
      shop.addGoods(['铁条', '圆盘', '枝形台', '壁台'])
    },
    steps: [
      [(shop) => shop.buy({ 铁条: [1000, 6], 圆盘: [1000, 4] }), 10_000, 0],
      [(shop) => shop.plan({ 枝形台: 12, 壁台: 10 }), 0, 0],
      [(shop) => shop.pick({ 枝形台: 6 }, { 铁条: 42 }), 252, 252],
      [(shop) => shop.receivePlanned({ 枝形台: 6 }), 252, 0],
      [(shop) => shop.pick({ 枝形台: 6 }, { 铁条: 42, 圆盘: 30 }), 372, 372],
      [(shop) => shop.receivePlanned({ 枝形台: 6 }), 312, 0],
      [(shop) => shop.pick({ 壁台: 10 }, { 铁条: 8 }), 48, 48],
      [(shop) => shop.pick({ 枝形台: 6 }, { 圆盘: 30 }), 120, 48],
      [(shop) => shop.received(), [372, 372], 48],
      [(shop) => shop.receivePlanned({ 壁台: 10 }), 48, 0],
    ],
  },
  'candle holders whose plates were forgotten for the first ones, and are noted while the last are being made': {
    async open(shop) {
      shop.addGoods(['铁条', '圆盘', '枝形台'])
    },
    steps: [
      [(shop) => shop.buy({ 铁条: [1000, 6], 圆盘: [1000, 4] }), 10_000, 0],
      [(shop) => shop.plan({ 枝形台: 12 }), 0, 0],
      [(shop) => shop.pick({ 枝形台: 6 }, { 铁条: 42 }), 252, 252],
      [(shop) => shop.receivePlanned({ 枝形台: 6 }), 252, 0],
      [(shop) => shop.pick({ 枝形台: 6 }, { 铁条: 42, 圆盘: 30 }), 372, 372],
      [(shop) => shop.pick({ 枝形台: 6 }, { 圆盘: 30 }), 120, 492],
      [(shop) => shop.receivePlanned({ 枝形台: 6 }), 372, 0],
      [(shop) => shop.received(), [372, 372], 0],
    ],
  },
  'kayaks to order, of which the cloth of the last two is noted when all have come in': {
    async open(shop) {
      shop.addGoods(['树脂', '凯夫拉', '定制艇'])
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 28], 凯夫拉: [100, 180] }), 20_800, 0],
      [(shop) => shop.plan({ 定制艇: 4 }), 0, 0],
      [(shop) => shop.pick({ 定制艇: 2 }, { 树脂: 20, 凯夫拉: 28 }), 5600, 5600],
      [(shop) => shop.receivePlanned({ 定制艇: 2 }), 5600, 0],
      [(shop) => shop.pick({ 定制艇: 2 }, { 树脂: 20 }), 560, 560],
      [(shop) => shop.receivePlanned({ 定制艇: 2 }), 3080, 0],
      [(shop) => shop.pick({ 定制艇: 2 }, { 凯夫拉: 28 }), 5040, 0],
      [(shop) => shop.received(), [5600, 5600], 0],
    ],
  },
  'kayaks to order, of which the cloth of the first ones is noted when all have come in': {
    async open(shop) {
      shop.addGoods(['树脂', '凯夫拉', '定制艇'])
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 28], 凯夫拉: [200, 180] }), 38_800, 0],
      [(shop) => shop.plan({ 定制艇: 10 }), 0, 0],
      [(shop) => shop.pick({ 定制艇: 6 }, { 树脂: 60 }), 1680, 1680],
      [(shop) => shop.receivePlanned({ 定制艇: 6 }), 1680, 0],
      [(shop) => shop.pick({ 定制艇: 4 }, { 树脂: 40, 凯夫拉: 56 }), 11_200, 11_200],
      [(shop) => shop.receivePlanned({ 定制艇: 4 }), 5152, 0],
      [(shop) => shop.pick({ 定制艇: 6 }, { 凯夫拉: 84 }), 15_120, 0],
      [(shop) => shop.received(), [16_800, 11_200], 0],
    ],
  },
  'kayaks to order, of which the cloth of the first half is noted a day later': {
    async open(shop) {
      shop.addGoods(['树脂', '凯夫拉', '定制艇'])
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 28], 凯夫拉: [100, 18] }), 4600, 0],
      [(shop) => shop.plan({ 定制艇: 4 }), 0, 0],
      [(shop) => shop.pick({ 定制艇: 2 }, { 树脂: 20 }), 560, 560],
      [(shop) => shop.receivePlanned({ 定制艇: 2 }), 560, 0],
      [(shop) => shop.pick({ 定制艇: 2 }, { 凯夫拉: 28 }), 504, 504],
      [(shop) => shop.pick({ 定制艇: 2 }, { 树脂: 20, 凯夫拉: 28 }), 1064, 1568],
      [(shop) => shop.receivePlanned({ 定制艇: 2 }), 1064, 0],
      [(shop) => shop.received(), [1064, 1064], 0],
    ],
  },
  'kayaks to order, of which the cloth of the larger half is noted a day later': {
    async open(shop) {
      shop.addGoods(['树脂', '凯夫拉', '定制艇'])
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 28], 凯夫拉: [200, 18] }), 6400, 0],
      [(shop) => shop.plan({ 定制艇: 10 }), 0, 0],
      [(shop) => shop.pick({ 定制艇: 6 }, { 树脂: 60 }), 1680, 1680],
      [(shop) => shop.receivePlanned({ 定制艇: 6 }), 1680, 0],
      // It is for more than the open ones, so it is for those that have come in.
      [(shop) => shop.pick({ 定制艇: 6 }, { 凯夫拉: 84 }), 1512, 0],
      [(shop) => shop.pick({ 定制艇: 4 }, { 树脂: 40, 凯夫拉: 56 }), 2128, 2128],
      [(shop) => shop.receivePlanned({ 定制艇: 4 }), 2128, 0],
      [(shop) => shop.received(), [3192, 2128], 0],
    ],
  },
  'kayaks whose last receipt was to keep its cost, which the owner regrets': {
    async open(shop) {
      shop.addGoods(['树脂', '玻纤布', '单人艇'])
      await shop.addTemplate('单人艇', '单人艇', { 树脂: 10, 玻纤布: 20 })
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 28], 玻纤布: [200, 15] }), 5800, 0],
      [(shop) => shop.plan({ 单人艇: 4 }), 0, 0],
      [(shop) => shop.pick({ 单人艇: 1 }, { 玻纤布: 20 }), 300, 300],
      [(shop) => shop.receivePlanned({ 单人艇: 1 }), 300, 0],
      [(shop) => shop.pick({ 单人艇: 1 }, { 树脂: 10 }), 280, 280],
      [(shop) => shop.pick({ 单人艇: 3 }, { 树脂: 30, 玻纤布: 60 }), 1740, 2020],
      [(shop) => shop.receivePlanned({ 单人艇: 3 }, { keepsCosts: 1 }), 2020, 0],
      [(shop) => shop.received(), [300, 2020], 0],
      [(shop) => shop.whileUnaudited(finishedGoods, async () => undefined), 1740, 0],
      [(shop) => shop.received(), [580, 1740], 0],
    ],
  },
  'boats to order of wood and then of aluminium, while kayaks of the same plan are still open': {
    async open(shop) {
      shop.addGoods(['树脂', '木板', '铝板', '皮划艇', '定制船'])
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 28], 木板: [100, 40], 铝板: [100, 150] }), 21_800, 0],
      [(shop) => shop.plan({ 皮划艇: 2, 定制船: 2 }), 0, 0],
      [(shop) => shop.pick({ 皮划艇: 2 }, { 树脂: 10 }), 280, 280],
      [(shop) => shop.pick({ 定制船: 1 }, { 木板: 20 }), 800, 1080],
      [(shop) => shop.receivePlanned({ 定制船: 1 }), 800, 280],
      [(shop) => shop.pick({ 定制船: 1 }, { 铝板: 20 }), 3000, 3280],
      // They differ, so the user answers that they keep their costs.
      [(shop) => shop.receivePlanned({ 定制船: 1 }, { keepsCosts: 1 }), 3000, 280],
      [(shop) => shop.received(), [800, 3000], 280],
      [(shop) => shop.receivePlanned({ 皮划艇: 2 }), 280, 0],
    ],
  },
  'trousers without a template: first the cloth, then the zips': {
    async open(shop) {
      shop.addGoods(['布料', '里布', '拉链', '裤子'])
    },
    steps: [
      [(shop) => shop.buy({ 布料: [100, 20], 里布: [100, 12], 拉链: [100, 3] }), 3500, 0],
      [(shop) => shop.plan({ 裤子: 15 }), 0, 0],
      [(shop) => shop.pick({ 裤子: 6 }, { 布料: 7.8 }), 156, 156],
      [(shop) => shop.pick({ 裤子: 6 }, { 拉链: 6, 里布: 3 }), 54, 210],
      [(shop) => shop.receivePlanned({ 裤子: 6 }), 210, 0],
      [(shop) => shop.pick({ 裤子: 9 }, { 布料: 11.7 }), 234, 234],
      [(shop) => shop.pick({ 裤子: 9 }, { 拉链: 9, 里布: 4.5 }), 81, 315],
      [(shop) => shop.receivePlanned({ 裤子: 9 }), 315, 0],
    ],
  },
  'soap from pots that yield some more than planned': {
    async open(shop) {
      shop.addGoods(['油', '碱', '手工皂', '试做皂'])
      await shop.addTemplate('手工皂', '手工皂', { 油: 0.1, 碱: 0.02 })
    },
    steps: [
      [(shop) => shop.buy({ 油: [100, 20], 碱: [100, 15] }), 3500, 0],
      [(shop) => shop.plan({ 手工皂: 40 }), 0, 0],
      [(shop) => shop.pick({ 手工皂: 40 }, { 油: 4, 碱: 0.8 }), 92, 92],
      [(shop) => shop.receivePlanned({ 手工皂: 43 }), 92, 0],
      [(shop) => shop.plan({ 手工皂: 40 }), 0, 0],
      [(shop) => shop.pick({ 手工皂: 40 }, { 油: 4, 碱: 0.8 }), 92, 92],
      [(shop) => shop.receivePlanned({ 手工皂: 20 }), 46, 46],
      [(shop) => shop.receivePlanned({ 手工皂: 23 }), 46, 0],
      [(shop) => shop.plan({ 试做皂: 40 }), 0, 0],
      [(shop) => shop.pick({ 试做皂: 40 }, { 油: 4, 碱: 0.8 }), 92, 92],
      [(shop) => shop.receivePlanned({ 试做皂: 20 }), 46, 46],
      [(shop) => shop.receivePlanned({ 试做皂: 23 }), 46, 0],
    ],
  },
  'display frames of which the first ones have lights, picked by themselves or with the second half': {
    async open(shop) {
      shop.addGoods(['型材', '喷绘', '灯带', '展架'])
      await shop.addTemplate('标准', '展架', { 型材: 6, 喷绘: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 型材: [500, 30], 喷绘: [500, 20], 灯带: [500, 10] }), 30_000, 0],
      [(shop) => shop.plan({ 展架: 20 }), 0, 0],
      [(shop) => shop.pick({ 展架: 4 }, { 型材: 24, 喷绘: 8 }), 880, 880],
      [(shop) => shop.pick({ 展架: 4 }, { 灯带: 40 }), 400, 1280],
      [(shop) => shop.receivePlanned({ 展架: 4 }), 1280, 0],
      [(shop) => shop.pick({ 展架: 5 }, { 型材: 30 }), 900, 900],
      [(shop) => shop.pick({ 展架: 5 }, { 喷绘: 10, 灯带: 50 }), 700, 1600],
      [(shop) => shop.receivePlanned({ 展架: 5 }), 1600, 0],
      [(shop) => shop.pick({ 展架: 11 }, { 型材: 66, 喷绘: 22 }), 2420, 2420],
      [(shop) => shop.receivePlanned({ 展架: 11 }), 2420, 0],
    ],
  },
  'signs without a template, of which ten times too much wood came back on paper': {
    async open(shop) {
      shop.addGoods(['木料', '清漆', '门牌'])
    },
    steps: [
      [(shop) => shop.buy({ 木料: [100, 28], 清漆: [100, 60] }), 8800, 0],
      [(shop) => shop.plan({ 门牌: 40 }), 0, 0],
      [(shop) => shop.pick({ 门牌: 40 }, { 木料: 33.6, 清漆: 6 }), 1300.8, 1300.8],
      [(shop) => shop.giveBack({ 木料: 16 }), 448, 852.8],
      [(shop) => shop.receivePlanned({ 门牌: 20 }), 426.4, 426.4],
      [(shop) => shop.correctReturn('木料', 1.6), 44.8, 628],
      [(shop) => shop.received(), [628], 628],
      [(shop) => shop.receivePlanned({ 门牌: 20 }), 628, 0],
    ],
  },
  'toy cars of which the last ones lacked the wood that came back on paper': {
    async open(shop) {
      shop.addGoods(['木料', '清漆', '螺丝', '玩具车身'])
      await shop.addTemplate('玩具车身', '玩具车身', { 木料: 0.5, 清漆: 0.05, 螺丝: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 木料: [100, 28], 清漆: [100, 60], 螺丝: [1000, 0.1] }), 8900, 0],
      [(shop) => shop.plan({ 玩具车身: 20 }), 0, 0],
      [(shop) => shop.pick({ 玩具车身: 20 }, { 木料: 9.5, 清漆: 0.95, 螺丝: 80 }), 331, 331],
      [(shop) => shop.receivePlanned({ 玩具车身: 14 }), 231.7, 99.3],
      [(shop) => shop.giveBack({ 木料: 5 }), 140, -40.7],
      [(shop) => shop.receivePlanned({ 玩具车身: 6 }), 57.3, 0],
      [(shop) => shop.correctReturn('木料', 0.5), 14, 0],
      [(shop) => shop.received(), [221.9, 95.1], 0],
    ],
  },
  'gnomes of which one material is noted a day later, while others are still open': {
    async open(shop) {
      shop.addGoods(['石膏', '颜料', '纸箱', '树脂', '小矮人', '定制矮人'])
      await shop.addTemplate('小矮人', '小矮人', { 石膏: 2.5, 颜料: 0.1, 纸箱: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 石膏: [200, 3], 颜料: [20, 60], 纸箱: [100, 2.5], 树脂: [100, 22] }), 4250, 0],
      [(shop) => shop.plan({ 小矮人: 40 }), 0, 0],
      [(shop) => shop.pick({ 小矮人: 40 }, { 石膏: 100, 纸箱: 40 }), 400, 400],
      [(shop) => shop.receivePlanned({ 小矮人: 30 }), 300, 100],
      [(shop) => shop.pick({ 小矮人: 10 }, { 颜料: 4 }), 240, 160],
      [(shop) => shop.received(), [480], 160],
      [(shop) => shop.receivePlanned({ 小矮人: 10 }), 160, 0],
      // Without a template, the number of pieces tells it.
      [(shop) => shop.plan({ 定制矮人: 20 }), 0, 0],
      [(shop) => shop.pick({ 定制矮人: 20 }, { 颜料: 4, 纸箱: 20 }), 290, 290],
      [(shop) => shop.receivePlanned({ 定制矮人: 10 }), 145, 145],
      [(shop) => shop.pick({ 定制矮人: 20 }, { 树脂: 60 }), 1320, 805],
      [(shop) => shop.received(), [805], 805],
      [(shop) => shop.receivePlanned({ 定制矮人: 10 }), 805, 0],
    ],
  },
  'mattresses in one plan with their cores, of which the foam is noted when all is done': {
    async open(shop) {
      shop.addGoods(['弹簧', '海绵', '面料', '床芯', '床垫'])
      await shop.addTemplate('床芯', '床芯', { 弹簧: 1, 海绵: 2 })
      await shop.addTemplate('床垫', '床垫', { 床芯: 1, 面料: 3 })
    },
    steps: [
      [(shop) => shop.buy({ 弹簧: [100, 100], 海绵: [100, 30], 面料: [100, 15] }), 14_500, 0],
      [(shop) => shop.plan({ 床芯: 10, 床垫: 10 }), 0, 0],
      [(shop) => shop.pick({ 床芯: 10 }, { 弹簧: 10 }), 1000, 1000],
      [(shop) => shop.receivePlanned({ 床芯: 10 }), 1000, 0],
      [(shop) => shop.pick({ 床垫: 10 }, { 床芯: 10, 面料: 30 }), 1450, 1450],
      [(shop) => shop.receivePlanned({ 床垫: 10 }), 1450, 0],
      [(shop) => shop.pick({ 床芯: 10 }, { 海绵: 20 }), 600, 0],
      [(shop) => shop.received(), [1600, 2050], 0],
    ],
  },
  'curtains of which twice as many came in on paper': {
    async open(shop) {
      shop.addGoods(['布料', '窗帘'])
    },
    steps: [
      [(shop) => shop.buy({ 布料: [100, 40] }), 4000, 0],
      [(shop) => shop.plan({ 窗帘: 20 }), 0, 0],
      [(shop) => shop.pick({ 窗帘: 20 }, { 布料: 60 }), 2400, 2400],
      [(shop) => shop.receivePlanned({ 窗帘: 20 }), 2400, 0],
      [(shop) => shop.receivePlanned({ 窗帘: 10 }), 800, 0],
      [(shop) => shop.correctReceived('窗帘', 10), 1200, 0],
      [(shop) => shop.received(), [1200, 1200], 0],
    ],
  },
  'name plates whose materials were picked for the signs on paper': {
    async open(shop) {
      shop.addGoods(['亚克力', '木板', '招牌', '门牌'])
    },
    steps: [
      [(shop) => shop.buy({ 亚克力: [100, 80], 木板: [100, 30] }), 11_000, 0],
      [(shop) => shop.plan({ 招牌: 20, 门牌: 20 }), 0, 0],
      [(shop) => shop.pick({ 招牌: 20 }, { 亚克力: 40 }), 3200, 3200],
      [(shop) => shop.receivePlanned({ 招牌: 20 }), 3200, 0],
      [(shop) => shop.pick({ 招牌: 20 }, { 木板: 5 }), 150, 150],
      [(shop) => shop.receivePlanned({ 门牌: 20 }), 0, 150],
      [(shop) => shop.correctProduct('门牌', 20), 150, 0],
      [(shop) => shop.received(), [3200, 150], 0],
    ],
  },
  'legs and their tables in one plan without templates, noted in the evening': {
    async open(shop) {
      shop.addGoods(['木板', '油漆', '桌腿', '桌子'])
    },
    steps: [
      [(shop) => shop.buy({ 木板: [1000, 20], 油漆: [1000, 40] }), 60_000, 0],
      [(shop) => shop.plan({ 桌腿: 40, 桌子: 10 }), 0, 0],
      [(shop) => shop.pick({ 桌腿: 40, 桌子: 10 }, { 木板: 40 }), 800, 800],
      // The page proposes the legs again. They take no legs.
      [(shop) => shop.pick({ 桌腿: 40, 桌子: 10 }, { 木板: 30, 油漆: 10, 桌腿: 40 }), 1000, 1800],
      [(shop) => shop.receivePlanned({ 桌腿: 40 }), 1440, 1800],
      [(shop) => shop.receivePlanned({ 桌子: 10 }), 1800, 0],
    ],
  },
  'toy cars that lacked their bases on paper, of which a receipt is audited again before and after the question': {
    async open(shop) {
      shop.addGoods(['树脂', '底座', '车模'])
      await shop.addTemplate('车模', '车模', { 树脂: 0.4, 底座: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 树脂: [100, 75], 底座: [100, 15] }), 9000, 0],
      [(shop) => shop.plan({ 车模: 24 }), 0, 0],
      [(shop) => shop.pick({ 车模: 8 }, { 树脂: 3.2, 底座: 8 }), 360, 360],
      [(shop) => shop.receivePlanned({ 车模: 8 }), 360, 0],
      [(shop) => shop.pick({ 车模: 8 }, { 树脂: 3.2, 底座: 0.8 }), 252, 252],
      [(shop) => shop.receivePlanned({ 车模: 8 }), 252, 0],
      [(shop) => shop.whileUnaudited(finishedGoods, () => Promise.resolve()), 252, 0],
      [(shop) => shop.correctPieces('底座', 8), 360, 0],
      [(shop) => shop.pick({ 车模: 8 }, { 树脂: 3.2, 底座: 8 }), 360, 360],
      [(shop) => shop.receivePlanned({ 车模: 8 }), 360, 0],
      [(shop) => shop.received(), [360, 360, 360], 0],
      // One of the last ones comes in later.
      [(shop) => shop.correctReceived('车模', 7, -1), 315, 45],
      [(shop) => shop.receivePlanned({ 车模: 1 }), 45, 0],
      [(shop) => shop.received(), [360, 360, 315, 45], 0],
    ],
  },
  'sconces without a template, of which a ring breaks and is replaced after the first ones came in': {
    async open(shop) {
      shop.addGoods(['铁条', '铜环', '壁台'])
    },
    steps: [
      [(shop) => shop.buy({ 铁条: [1000, 6], 铜环: [1000, 9] }), 15_000, 0],
      [(shop) => shop.plan({ 壁台: 12 }), 0, 0],
      [(shop) => shop.pick({ 壁台: 12 }, { 铁条: 12, 铜环: 12 }), 180, 180],
      [(shop) => shop.receivePlanned({ 壁台: 4 }), 60, 120],
      [(shop) => shop.pick({ 壁台: 8 }, { 铜环: 1 }), 9, 129],
      [(shop) => shop.receivePlanned({ 壁台: 4 }), 64.5, 64.5],
      [(shop) => shop.receivePlanned({ 壁台: 4 }), 64.5, 0],
      [(shop) => shop.received(), [60, 64.5, 64.5], 0],
    ],
  },
  'muesli of two kinds, of which the large one yields a few bags more than planned': {
    async open(shop) {
      shop.addGoods(['燕麦', '坚果', '可可', '坚果麦片', '可可麦片'])
      await shop.addTemplate('坚果麦片', '坚果麦片', { 燕麦: 0.5, 坚果: 0.1 })
      await shop.addTemplate('可可麦片', '可可麦片', { 燕麦: 0.5, 可可: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 燕麦: [1000, 8], 坚果: [100, 60], 可可: [100, 60] }), 20_000, 0],
      [(shop) => shop.plan({ 坚果麦片: 400, 可可麦片: 30 }), 0, 0],
      [(shop) => shop.pick({ 坚果麦片: 400, 可可麦片: 30 }, { 燕麦: 215, 坚果: 40, 可可: 3 }), 4300, 4300],
      [(shop) => shop.receivePlanned({ 坚果麦片: 412, 可可麦片: 30 }), 4300, 0],
      [(shop) => shop.received(), [4000, 300], 0],
    ],
  },
  'rings that are made with the silver and the boxes left over from necklaces': {
    async open(shop) {
      shop.addGoods(['银料', '锆石', '银链', '珍珠', '首饰盒', '项链', '戒指'])
      await shop.addTemplate('项链', '项链', { 银料: 0.8, 银链: 1, 珍珠: 1, 首饰盒: 1 })
      await shop.addTemplate('戒指', '戒指', { 银料: 4.5, 锆石: 3, 首饰盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 银料: [100, 7], 锆石: [100, 2], 银链: [9, 35], 珍珠: [9, 60], 首饰盒: [50, 4] }), 1955, 0],
      [(shop) => shop.plan({ 项链: 4, 戒指: 6 }), 0, 0],
      [(shop) => shop.pick({ 项链: 4 }, { 银料: 10, 银链: 4, 珍珠: 4, 首饰盒: 10 }), 490, 490],
      [(shop) => shop.receivePlanned({ 项链: 4 }), 490, 0],
      [(shop) => shop.pick({ 戒指: 6 }, { 银料: 20.2, 锆石: 18 }), 177.4, 177.4],
      [(shop) => shop.receivePlanned({ 戒指: 6 }), 249, 0],
    ],
  },
  'a sign that comes in with its installation, after foil for the T-shirts of its plan came back': {
    async open(shop) {
      shop.addGoods(['亚克力', '白T恤', '烫画膜', '门牌', '印花T恤'])
      shop.addGoods(['安装费'], { goodsNatureId: '2' })
    },
    steps: [
      [(shop) => shop.buy({ 亚克力: [10, 100], 白T恤: [100, 15], 烫画膜: [100, 20] }), 4500, 0],
      [(shop) => shop.plan({ 印花T恤: 100, 门牌: 1, 安装费: 1 }), 0, 0],
      [(shop) => shop.pick({ 印花T恤: 100 }, { 白T恤: 100, 烫画膜: 25 }), 2000, 2000],
      [(shop) => shop.receivePlanned({ 印花T恤: 100 }), 2000, 0],
      [(shop) => shop.giveBack({ 烫画膜: 4 }), 80, -80],
      [(shop) => shop.pick({ 门牌: 1 }, { 亚克力: 1 }), 100, 20],
      [(shop) => shop.receivePlanned({ 门牌: 1, 安装费: 1 }), 100, -80],
    ],
  },
  'chargers whose parts were entered at ten times their price, which is corrected when all have come in': {
    async open(shop) {
      shop.addGoods(['电路板', '变压器', '充电器'])
      await shop.addTemplate('充电器', '充电器', { 电路板: 1, 变压器: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 电路板: [100, 60], 变压器: [100, 22] }), 8200, 0],
      [(shop) => shop.plan({ 充电器: 20 }), 0, 0],
      [(shop) => shop.pick({ 充电器: 20 }, { 电路板: 20, 变压器: 20 }), 1640, 1640],
      [(shop) => shop.receivePlanned({ 充电器: 20 }), 1640, 0],
      [(shop) => shop.correct('电路板', 6), undefined, 0],
      [(shop) => shop.received(), [560], 0],
    ],
  },
  'cream whose glycerine was entered at ten times its price, which is corrected to that of the other glycerine in stock':
    {
      async open(shop) {
        shop.addGoods(['甘油', '膏体'])
        await shop.addTemplate('膏体', '膏体', { 甘油: 1 })
      },
      steps: [
        [(shop) => shop.buy({ 甘油: [100, 200] }), 20000, 0],
        [(shop) => shop.buy({ 甘油: [100, 20] }), 2000, 0],
        [(shop) => shop.plan({ 膏体: 50 }), 0, 0],
        [(shop) => shop.pick({ 膏体: 50 }, { 甘油: 50 }), 5500, 5500],
        [(shop) => shop.receivePlanned({ 膏体: 50 }), 5500, 0],
        [(shop) => shop.correct('甘油', 20), undefined, 0],
        [(shop) => shop.received(), [1000], 0],
        // A correction that changes no price leaves them at this cost, whatever its user answers.
        [(shop) => shop.correct('甘油', 20, { recomputesCosts: 0, keepsCosts: 1 }), undefined, 0],
        [(shop) => shop.received(), [1000], 0],
        // Whoever cancels the purchase has them computed anew, too.
        [(shop) => shop.correct('甘油', 60), undefined, 0],
        [(shop) => shop.received(), [2000], 0],
        [(shop) => shop.cancelPurchase(), undefined, 0],
        [(shop) => shop.received(), [1000], 0],
      ],
    },
  'lotion with a normal yield, whose bottles were entered at half as much again': {
    async open(shop) {
      shop.addGoods(['瓶', '乳液体', '乳液'])
      await shop.addTemplate('乳液', '乳液', { 瓶: 1, 乳液体: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 瓶: [1000, 3], 乳液体: [100, 20] }), 5000, 0],
      [(shop) => shop.plan({ 乳液: 400 }), 0, 0],
      [(shop) => shop.pick({ 乳液: 400 }, { 瓶: 400, 乳液体: 40 }), 2000, 2000],
      [(shop) => shop.receivePlanned({ 乳液: 396 }), 1980, 20],
      [(shop) => shop.correct('瓶', 2), undefined, 16],
      [(shop) => shop.received(), [1584], 16],
    ],
  },
  'stands of which the second half is cancelled, and most of its bars come back': {
    async open(shop) {
      shop.addGoods(['方管', '扁钢', '花架'])
    },
    steps: [
      [(shop) => shop.buy({ 方管: [1000, 14], 扁钢: [1000, 6] }), 20_000, 0],
      [(shop) => shop.plan({ 花架: 100 }), 0, 0],
      [(shop) => shop.pick({ 花架: 100 }, { 方管: 500, 扁钢: 300 }), 8800, 8800],
      [(shop) => shop.receivePlanned({ 花架: 50 }), 4400, 4400],
      [(shop) => shop.giveBack({ 方管: 246, 扁钢: 140 }), 4284, 116],
      [(shop) => shop.received(), [4400], 116],
    ],
  },
  'lamps that are taken apart for their parts while the price of the housings is ten times too high': {
    async open(shop) {
      shop.addGoods(['驱动板', '外壳', '灯'])
      await shop.addTemplate('灯', '灯', { 驱动板: 1, 外壳: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 外壳: [10, 140] }), 1400, 0],
      [(shop) => shop.buy({ 驱动板: [10, 20] }), 200, 0],
      [(shop) => shop.plan({ 灯: 10 }), 0, 0],
      [(shop) => shop.pick({ 灯: 10 }, { 驱动板: 10, 外壳: 10 }), 1600, 1600],
      [(shop) => shop.receivePlanned({ 灯: 10 }), 1600, 0],
      [(shop) => shop.convert({ 灯: 2 }, { 驱动板: 2, 外壳: 2 }), [40, 280], 0],
      [(shop) => shop.correct('外壳', 14), undefined, 0],
      [async () => bills.find({ kinds: [disassembly] })[0].id, [40, 28], 0],
    ],
  },
  'a bicycle to order, without a template, beside twenty others': {
    async open(shop) {
      shop.addGoods(['车架', '传动', '铝传动', '通勤车', '定制车'])
      await shop.addTemplate('通勤车', '通勤车', { 车架: 1, 传动: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [30, 100], 传动: [30, 50], 铝传动: [5, 80] }), 4900, 0],
      [(shop) => shop.plan({ 通勤车: 20, 定制车: 1 }), 0, 0],
      [(shop) => shop.pick({ 通勤车: 20, 定制车: 1 }, { 车架: 21, 传动: 20, 铝传动: 1 }), 3180, 3180],
      // Before: 3100 and 80.
      [(shop) => shop.receivePlanned({ 通勤车: 20, 定制车: 1 }), [3000, 180], 0],
    ],
  },
  'flyers with bought stands, whose purchase is noted after they have come in': {
    async open(shop) {
      shop.addGoods(['铜版纸', '宣传单', '海报架'])
      await shop.addTemplate('宣传单', '宣传单', { 铜版纸: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 铜版纸: [20, 200], 海报架: [2, 70] }), 4140, 0],
      [(shop) => shop.pick({}, { 海报架: 2 }), 140, 140],
      [(shop) => shop.plan({ 宣传单: 10, 海报架: 6 }), 0, 140],
      [(shop) => shop.pick({ 宣传单: 10, 海报架: 6 }, { 铜版纸: 5 }), 1000, 1140],
      [
        async (shop) => {
          const noConsent = { compulsory: 0, recomputesCosts: 0 }
          await expect(shop.receivePlanned({ 宣传单: 4, 海报架: 6 }, noConsent)).rejects.toThrow('海报架是采购的商品')
          return shop.receivePlanned({ 宣传单: 4 })
        },
        400,
        740,
      ],
      [(shop) => shop.receivePlanned({ 宣传单: 6 }), 600, 140],
    ],
  },
  'banners of which a customer cancels some, from a roll whose rest comes back': {
    async open(shop) {
      shop.addGoods(['喷绘布', '铜扣', '横幅'])
    },
    steps: [
      [(shop) => shop.buy({ 喷绘布: [100, 6], 铜扣: [100, 0.3] }), 630, 0],
      [(shop) => shop.plan({ 横幅: 6 }), 0, 0],
      [(shop) => shop.pick({ 横幅: 6 }, { 喷绘布: 50, 铜扣: 48 }), 314.4, 314.4],
      // 24 m and 32 eyelets are in the four banners.
      [(shop) => shop.giveBack({ 喷绘布: 26, 铜扣: 16 }), 160.8, 153.6],
      [(shop) => shop.receivePlanned({ 横幅: 4 }), 102.4, 51.2],
      [
        async (shop) => {
          await shop.endPlan()
          return (await shop.received())[0]
        },
        153.6,
        0,
      ],
    ],
  },
  'flyers and a banner from one picking, when half a ream is left over': {
    async open(shop) {
      shop.addGoods(['铜版纸', '油墨', '喷绘布', '宣传单', '横幅'])
      await shop.addTemplate('宣传单', '宣传单', { 铜版纸: 0.5, 油墨: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 铜版纸: [20, 200], 油墨: [10, 100], 喷绘布: [50, 6] }), 5300, 0],
      [(shop) => shop.plan({ 宣传单: 5, 横幅: 1 }), 0, 0],
      [(shop) => shop.pick({ 宣传单: 5, 横幅: 1 }, { 铜版纸: 3, 油墨: 0.5, 喷绘布: 6 }), 686, 686],
      [(shop) => shop.giveBack({ 铜版纸: 0.5 }), 100, 586],
      [(shop) => shop.receivePlanned({ 宣传单: 5, 横幅: 1 }), [550, 36], 0],
    ],
  },
  'flyers and a banner from one picking, when half a ream comes back after them': {
    async open(shop) {
      shop.addGoods(['铜版纸', '油墨', '喷绘布', '宣传单', '横幅'])
      await shop.addTemplate('宣传单', '宣传单', { 铜版纸: 0.5, 油墨: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 铜版纸: [20, 200], 油墨: [10, 100], 喷绘布: [50, 6] }), 5300, 0],
      [(shop) => shop.plan({ 宣传单: 5, 横幅: 1 }), 0, 0],
      [(shop) => shop.pick({ 宣传单: 5, 横幅: 1 }, { 铜版纸: 3, 油墨: 0.5, 喷绘布: 6 }), 686, 686],
      [(shop) => shop.receivePlanned({ 宣传单: 5, 横幅: 1 }), [550, 136], 0],
      [(shop) => shop.giveBack({ 铜版纸: 0.5 }), 100, 0],
      [async (shop) => (await shop.received())[0], [550, 36], 0],
    ],
  },
  'candles in two sizes, of which the small jars were forgotten': {
    async open(shop) {
      shop.addGoods(['蜡', '小罐', '大罐', '小烛', '大烛'])
      await shop.addTemplate('小烛', '小烛', { 蜡: 0.1, 小罐: 1 })
      await shop.addTemplate('大烛', '大烛', { 蜡: 0.2, 大罐: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 蜡: [50, 80], 小罐: [100, 4], 大罐: [200, 6] }), 5600, 0],
      [(shop) => shop.plan({ 小烛: 60, 大烛: 110 }), 0, 0],
      [(shop) => shop.pick({ 小烛: 60, 大烛: 110 }, { 蜡: 28 }), 2240, 2240],
      [(shop) => shop.pick({ 大烛: 110 }, { 大罐: 110 }), 660, 2900],
      [(shop) => shop.receivePlanned({ 小烛: 60 }), 720, 2180],
      [
        async (shop) => {
          await expect(shop.receivePlanned({ 大烛: 110 }, { compulsory: 0 })).rejects.toThrow('小罐没有领料')
          await shop.pick({ 小烛: 60 }, { 小罐: 60 })
          return shop.receivePlanned({ 大烛: 110 }, { compulsory: 0, recomputesCosts: 0 })
        },
        2420,
        0,
      ],
    ],
  },
  'flyers with bought stands, the first of which came in with the products by mistake': {
    async open(shop) {
      shop.addGoods(['铜版纸', '宣传单', '海报架'])
      await shop.addTemplate('宣传单', '宣传单', { 铜版纸: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 铜版纸: [20, 200] }), 4000, 0],
      [(shop) => shop.plan({ 宣传单: 4, 海报架: 2 }), 0, 0],
      [(shop) => shop.pick({ 宣传单: 4 }, { 铜版纸: 2 }), 400, 400],
      // Nobody has bought any yet.
      [(shop) => shop.receivePlanned({ 宣传单: 4, 海报架: 2 }), [400], 0],
      [(shop) => shop.buy({ 海报架: [8, 70] }), 560, 0],
      [(shop) => shop.plan({ 宣传单: 3, 海报架: 6 }), 0, 0],
      [(shop) => shop.pick({ 宣传单: 3, 海报架: 6 }, { 铜版纸: 2 }), 400, 400],
      [
        async (shop) => {
          const noConsent = { compulsory: 0, recomputesCosts: 0 }
          await expect(shop.receivePlanned({ 宣传单: 3, 海报架: 6 }, noConsent)).rejects.toThrow('海报架是采购的商品')
          return shop.receivePlanned({ 宣传单: 3 })
        },
        400,
        0,
      ],
    ],
  },
  'a board that splits, and is fetched again for the planters alone, beside benches': {
    async open(shop) {
      shop.addGoods(['松木', '柚木', '长凳', '花箱'])
      await shop.addTemplate('长凳', '长凳', { 松木: 2.5, 柚木: 0.5 })
      await shop.addTemplate('花箱', '花箱', { 松木: 1.5 })
    },
    steps: [
      [(shop) => shop.buy({ 松木: [100, 32], 柚木: [100, 85] }), 11_700, 0],
      [(shop) => shop.plan({ 长凳: 6, 花箱: 3 }), 0, 0],
      [(shop) => shop.pick({ 长凳: 6, 花箱: 3 }, { 松木: 19.5, 柚木: 3 }), 879, 879],
      [(shop) => shop.pick({ 花箱: 1 }, { 松木: 1.5 }), 48, 927],
      // Without the mend: [771.92, 155.08]
      [(shop) => shop.receivePlanned({ 长凳: 6, 花箱: 3 }), [735, 192], 0],
    ],
  },
  'chairs that a customer cancels whole, beside tables of the same boards, of which some were cut to waste': {
    async open(shop) {
      shop.addGoods(['椅架', '柚板', '桌架', '椅子', '桌子'])
      await shop.addTemplate('椅子', '椅子', { 椅架: 1, 柚板: 1 })
      await shop.addTemplate('桌子', '桌子', { 桌架: 1, 柚板: 3 })
    },
    steps: [
      [(shop) => shop.buy({ 椅架: [10, 66], 柚板: [24, 85], 桌架: [4, 157] }), 3328, 0],
      [(shop) => shop.plan({ 桌子: 4, 椅子: 10 }), 0, 0],
      [(shop) => shop.pick({ 桌子: 4, 椅子: 10 }, { 椅架: 10, 柚板: 24, 桌架: 4 }), 3328, 3328],
      [(shop) => shop.giveBack({ 椅架: 10, 柚板: 10 }), 1510, 1818],
      [(shop) => shop.receivePlanned({ 桌子: 4 }), 1648, 170],
      // Without the mend, 170 stay in production.
      [async (shop) => void (await shop.endPlan()), undefined, 0],
      [async (shop) => (await shop.received())[0], 1818, 0],
    ],
  },
  'noodles without a template, of which the flour of one day was forgotten': {
    async open(shop) {
      shop.addGoods(['面粉', '面袋', '刀削面', '挂面'])
    },
    steps: [
      [(shop) => shop.buy({ 面粉: [100, 10], 面袋: [100, 1] }), 1100, 0],
      [(shop) => shop.plan({ 刀削面: 10, 挂面: 10 }), 0, 0],
      [(shop) => shop.pick({ 刀削面: 2, 挂面: 2 }, { 面粉: 4, 面袋: 4 }), 44, 44],
      [(shop) => shop.receivePlanned({ 刀削面: 2 }), 22, 22],
      [(shop) => shop.pick({ 刀削面: 4 }, { 面袋: 4 }), 4, 26],
      [(shop) => shop.receivePlanned({ 刀削面: 4 }), 4, 22],
      [(shop) => shop.pick({ 刀削面: 4 }, { 面粉: 4, 面袋: 4 }), 44, 66],
      [(shop) => shop.receivePlanned({ 刀削面: 3 }), 33, 33],
      [(shop) => shop.pick({ 刀削面: 1 }, { 面粉: 1 }), 10, 43],
      [
        async (shop) => {
          const last = shop.receivePlanned({ 刀削面: 1 }, { compulsory: 0, recomputesCosts: 0 })
          await expect(last).rejects.toThrow(/刀削面的成本/)
        },
        undefined,
        43,
      ],
    ],
  },
  'a bar whose lamps were sold before its last material was picked': {
    async open(shop) {
      shop.addGoods(['木板', '大理石', '吧台', '射灯'])
    },
    steps: [
      [(shop) => shop.buy({ 木板: [100, 200], 大理石: [5, 900], 射灯: [4, 40] }), 24_660, 0],
      [(shop) => shop.plan({ 吧台: 1, 射灯: 4 }), 0, 0],
      [(shop) => shop.pick({ 吧台: 1, 射灯: 4 }, { 木板: 5 }), 1000, 1000],
      [(shop) => shop.pick({}, { 射灯: 4 }), 160, 1160],
      [(shop) => shop.pick({ 吧台: 1, 射灯: 4 }, { 大理石: 2 }), 1800, 2960],
      [(shop) => shop.receivePlanned({ 吧台: 1 }), 2800, 160],
    ],
  },
  'a wardrobe from whole sheets, whose mirrors are bought after its materials were picked': {
    async open(shop) {
      shop.addGoods(['生态板', '铰链', '衣柜', '镜子'])
      await shop.addTemplate('衣柜', '衣柜', { 生态板: 6.4, 铰链: 10 })
    },
    steps: [
      [(shop) => shop.buy({ 生态板: [20, 240], 铰链: [50, 12] }), 5400, 0],
      [(shop) => shop.plan({ 衣柜: 1, 镜子: 2 }), 0, 0],
      [(shop) => shop.pick({ 衣柜: 1, 镜子: 2 }, { 生态板: 8, 铰链: 12 }, '衣柜'), 2064, 2064],
      [(shop) => shop.buy({ 镜子: [2, 210] }), 420, 2064],
      [(shop) => shop.receivePlanned({ 衣柜: 1 }), 2064, 0],
    ],
  },
  'a counter beside doors by a template, of which the customer cancels two': {
    async open(shop) {
      shop.addGoods(['实木板', '清漆', '木门', '吧台'])
      await shop.addTemplate('木门', '木门', { 实木板: 2, 清漆: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 实木板: [100, 600], 清漆: [100, 80] }), 68_000, 0],
      [(shop) => shop.plan({ 木门: 5, 吧台: 1 }), 0, 0],
      [(shop) => shop.pick({ 木门: 5, 吧台: 1 }, { 实木板: 14, 清漆: 7 }), 8960, 8960],
      [(shop) => shop.giveBack({ 实木板: 4, 清漆: 2 }), 2560, 6400],
      [(shop) => shop.receivePlanned({ 木门: 3 }), 3840, 2560],
      [(shop) => shop.receivePlanned({ 吧台: 1 }), 2560, 0],
    ],
  },
  'a counter and doors that came in before the customer cancelled the other doors': {
    async open(shop) {
      shop.addGoods(['实木板', '清漆', '木门', '吧台'])
      await shop.addTemplate('木门', '木门', { 实木板: 2, 清漆: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 实木板: [100, 600], 清漆: [100, 80] }), 68_000, 0],
      [(shop) => shop.plan({ 木门: 5, 吧台: 1 }), 0, 0],
      [(shop) => shop.pick({ 木门: 5, 吧台: 1 }, { 实木板: 14, 清漆: 7 }), 8960, 8960],
      [(shop) => shop.receivePlanned({ 木门: 3, 吧台: 1 }), [3840, 2560], 2560],
      [(shop) => shop.giveBack({ 实木板: 4, 清漆: 2 }), 2560, 0],
      [(shop) => shop.received(), [3840, 2560], 0],
    ],
  },
  'a sign whose cost is right, when all the skirting boards that were picked with it are cancelled': {
    async open(shop) {
      shop.addGoods(['实木板', '清漆', '踢脚线', '招牌'])
      await shop.addTemplate('踢脚线', '踢脚线', { 实木板: 0.1, 清漆: 0.05 })
    },
    steps: [
      [(shop) => shop.buy({ 实木板: [100, 100], 清漆: [100, 20] }), 12_000, 0],
      [(shop) => shop.plan({ 踢脚线: 30, 招牌: 1 }), 0, 0],
      [(shop) => shop.pick({ 踢脚线: 30, 招牌: 1 }, { 实木板: 8, 清漆: 3.5 }), 870, 870],
      [(shop) => shop.receivePlanned({ 招牌: 1 }), 540, 330],
      [(shop) => shop.giveBack({ 实木板: 3.1, 清漆: 1.5 }), 340, -10],
      [(shop) => shop.received(), [540], -10],
    ],
  },
  'carts of frames, when the price of the screws is corrected after both have come in': {
    async open(shop) {
      shop.addGoods(['螺丝', '钢管', '木板', '支架', '推车'])
      await shop.addTemplate('支架', '支架', { 钢管: 2, 螺丝: 6 })
      await shop.addTemplate('推车', '推车', { 支架: 2, 木板: 1, 螺丝: 24 })
    },
    steps: [
      [(shop) => shop.buy({ 螺丝: [1000, 2] }), 2000, 0],
      [(shop) => shop.buy({ 钢管: [100, 24], 木板: [100, 150] }), 17_400, 0],
      [(shop) => shop.plan({ 支架: 10 }), 0, 0],
      [(shop) => shop.pick({ 支架: 10 }, { 钢管: 20, 螺丝: 60 }), 600, 600],
      [(shop) => shop.receivePlanned({ 支架: 10 }), 600, 0],
      [(shop) => shop.plan({ 推车: 5 }), 0, 0],
      [(shop) => shop.pick({ 推车: 5 }, { 支架: 10, 木板: 5, 螺丝: 120 }), 1590, 1590],
      [(shop) => shop.receivePlanned({ 推车: 5 }), 1590, 0],
      [(shop) => shop.correct('螺丝', 1), undefined, 0],
      [async (shop) => (await shop.received())[0], 1410, 0],
    ],
  },
  'gift sets and cut ribbon in a shop that makes nothing else, whose bags were entered at a hundred times their price':
    {
      async open(shop) {
        shop.addGoods(['礼袋', '礼盒', '套装', '丝带卷', '丝带', '边料'])
      },
      steps: [
        [(shop) => shop.buy({ 礼袋: [10, 100], 丝带卷: [10, 50] }), 1500, 0],
        [(shop) => shop.buy({ 礼盒: [50, 5] }), 250, 0],
        [(shop) => shop.convert({ 礼袋: 2, 礼盒: 2 }, { 套装: 2 }), undefined, 0],
        // The rest has a typed cost, which stays.
        [(shop) => shop.convert({ 丝带卷: 2 }, { 丝带: 20, 边料: 1 }, { 边料: 10 }), undefined, 0],
        [(shop) => shop.correct('礼袋', 1), undefined, 0],
        [(shop) => shop.correct('丝带卷', 20), undefined, 0],
        [(shop) => shop.convert({ 套装: 1 }, { 礼袋: 1, 礼盒: 1 }), [1, 5], 0],
        [(shop) => shop.convert({ 丝带: 10, 边料: 1 }, { 丝带卷: 1 }), [25], 0],
        // The sets keep the cost that they had, if the user says so.
        [(shop) => shop.correct('礼袋', 50, { recomputesCosts: 0, keepsCosts: 1 }), undefined, 0],
        [(shop) => shop.convert({ 套装: 1 }, { 礼盒: 1 }), [6], 0],
        // If he regrets that, he audits the purchase again.
        [(shop) => shop.whileUnaudited(receipt, async () => {}, 0), undefined, 0],
        [async () => bills.find({ kinds: [disassembly] })[0].id, [110], 0],
      ],
    },
  'racks of strips that were cut from boards, two of which became a set before the price of the boards was corrected': {
    async open(shop) {
      shop.addGoods(['大板', '木条', '条架', '条架组'])
      await shop.addTemplate('条架', '条架', { 木条: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 大板: [50, 400] }), 20_000, 0],
      [(shop) => shop.convert({ 大板: 10 }, { 木条: 100 }), undefined, 0],
      [(shop) => shop.plan({ 条架: 10 }), 0, 0],
      [(shop) => shop.pick({ 条架: 10 }, { 木条: 40 }), 1600, 1600],
      [(shop) => shop.receivePlanned({ 条架: 10 }), 1600, 0],
      [(shop) => shop.convert({ 条架: 2 }, { 条架组: 1 }), undefined, 0],
      [(shop) => shop.correct('大板', 200), undefined, 0],
      [(shop) => shop.received(), [800], 0],
      [(shop) => shop.convert({ 条架组: 1 }, { 木条: 8 }), [160], 0],
    ],
  },
  'cabinets that are made while a purchase of their boards is un-audited, which is audited again unchanged': {
    async open(shop) {
      shop.addGoods(['柜板', '灯柜'])
    },
    steps: [
      [(shop) => shop.buy({ 柜板: [5, 200] }), 1000, 0],
      [(shop) => shop.buy({ 柜板: [95, 80] }), 7600, 0],
      [(shop) => shop.plan({ 灯柜: 10 }), 0, 0],
      [
        (shop) =>
          shop.whileUnaudited(receipt, async () => {
            await shop.pick({ 灯柜: 10 }, { 柜板: 10 })
            await shop.receivePlanned({ 灯柜: 10 })
          }),
        7600,
        0,
      ],
      [(shop) => shop.received(), [860], 0],
    ],
  },
  'books of which the last ten come in after a little paper has come back': {
    async open(shop) {
      shop.addGoods(['纸', '封面', '画册'])
    },
    steps: [
      [(shop) => shop.buy({ 纸: [10_000, 1], 封面: [1000, 5] }), 15_000, 0],
      [(shop) => shop.plan({ 画册: 100 }), 0, 0],
      [(shop) => shop.pick({ 画册: 100 }, { 纸: 2000, 封面: 100 }), 2500, 2500],
      [(shop) => shop.receivePlanned({ 画册: 90 }), 2250, 250],
      [(shop) => shop.giveBack({ 纸: 50 }), 50, 200],
      [(shop) => shop.received(), [2250], 200],
      [(shop) => shop.receivePlanned({ 画册: 10 }), 200, 0],
      [(shop) => shop.received(), [2250, 200], 0],
    ],
  },
  'stands of which 40 are cancelled, whose bars come back one after the other, and ten more come in': {
    async open(shop) {
      shop.addGoods(['方管', '扁钢', '花架'])
    },
    steps: [
      [(shop) => shop.buy({ 方管: [1000, 14], 扁钢: [1000, 6] }), 20_000, 0],
      [(shop) => shop.plan({ 花架: 100 }), 0, 0],
      [(shop) => shop.pick({ 花架: 100 }, { 方管: 500, 扁钢: 300 }), 8800, 8800],
      [(shop) => shop.receivePlanned({ 花架: 50 }), 4400, 4400],
      [(shop) => shop.giveBack({ 方管: 196 }), 2744, 1656],
      [(shop) => shop.giveBack({ 扁钢: 112 }), 672, 984],
      [(shop) => shop.receivePlanned({ 花架: 10 }), 895.74, 88.26],
      [(shop) => shop.received(), [4400, 895.74], 88.26],
    ],
  },
  'boats and calendars, and a little resin for which the page has proposed both': {
    async open(shop) {
      shop.addGoods(['船板', '树脂', '纸', '小艇', '台历'])
      await shop.addTemplate('小艇', '小艇', { 船板: 14, 树脂: 22 })
    },
    steps: [
      [(shop) => shop.buy({ 船板: [100, 240], 树脂: [100, 40], 纸: [1000, 1] }), 29_000, 0],
      [(shop) => shop.plan({ 台历: 12, 小艇: 3 }), 0, 0],
      [(shop) => shop.pick({ 台历: 12 }, { 纸: 240 }), 240, 240],
      [(shop) => shop.pick({ 小艇: 3 }, { 船板: 42, 树脂: 66 }), 12_720, 12_960],
      [(shop) => shop.pick({ 小艇: 3, 台历: 12 }, { 树脂: 2 }), 80, 13_040],
      [(shop) => shop.receivePlanned({ 小艇: 3 }), 12_720, 320],
      [(shop) => shop.receivePlanned({ 台历: 12 }), 320, 0],
    ],
  },
  'five cakes of which one is spoiled': {
    async open(shop) {
      shop.addGoods(['奶油', '蛋糕'])
    },
    steps: [
      [(shop) => shop.buy({ 奶油: [10, 40] }), 400, 0],
      [(shop) => shop.plan({ 蛋糕: 5 }), 0, 0],
      [(shop) => shop.pick({ 蛋糕: 5 }, { 奶油: 2 }), 80, 80],
      [(shop) => shop.receivePlanned({ 蛋糕: 4 }), 64, 16],
      [
        async (shop) => {
          await shop.endPlan()
          return shop.received()
        },
        [80],
        0,
      ],
    ],
  },
  'aprons of a darker cloth, picked for by themselves, beside coats whose buttons are fetched apart': {
    async open(shop) {
      shop.addGoods(['蓝布', '深蓝布', '白布', '纽扣', '围裙', '护士服'])
      await shop.addTemplate('围裙', '围裙', { 蓝布: 0.8 })
      await shop.addTemplate('护士服', '护士服', { 白布: 2.1, 纽扣: 6 })
    },
    steps: [
      [(shop) => shop.buy({ 蓝布: [50, 22], 深蓝布: [50, 27], 白布: [100, 18], 纽扣: [500, 0.3] }), 4400, 0],
      [(shop) => shop.plan({ 围裙: 10, 护士服: 20 }), 0, 0],
      [(shop) => shop.pick({ 围裙: 10, 护士服: 20 }, { 纽扣: 120 }), 36, 36],
      [(shop) => shop.pick({ 围裙: 10 }, { 深蓝布: 8 }), 216, 252],
      [(shop) => shop.pick({ 护士服: 20 }, { 白布: 42 }), 756, 1008],
      [(shop) => shop.receivePlanned({ 围裙: 10 }), 216, 792],
      [(shop) => shop.receivePlanned({ 护士服: 20 }), 792, 0],
    ],
  },
  'two kinds of boards, of which one gets substitutes for the chips that ran out': {
    async open(shop) {
      shop.addGoods(['裸板', '芯片', '代用芯片', '驱动板', '控制板'])
      await shop.addTemplate('驱动板', '驱动板', { 裸板: 1, 芯片: 1 })
      await shop.addTemplate('控制板', '控制板', { 裸板: 1, 芯片: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 裸板: [100, 8], 芯片: [55, 6], 代用芯片: [30, 6] }), 1310, 0],
      [(shop) => shop.plan({ 驱动板: 40, 控制板: 20 }), 0, 0],
      [(shop) => shop.pick({ 驱动板: 40, 控制板: 20 }, { 裸板: 60, 芯片: 55 }), 810, 810],
      [(shop) => shop.pick({ 驱动板: 40 }, { 代用芯片: 25 }), 150, 960],
      [(shop) => shop.receivePlanned({ 驱动板: 40, 控制板: 20 }), [560, 400], 0],
    ],
  },
  'explosion-proof motors for one kind of pumps, which are picked alone as the question advises': {
    async open(shop) {
      shop.addGoods(['泵壳', '电机', '防爆电机', '管道泵', '离心泵'])
      for (const pump of ['管道泵', '离心泵']) await shop.addTemplate(pump, pump, { 泵壳: 1, 电机: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 泵壳: [50, 300], 电机: [20, 400], 防爆电机: [20, 1200] }), 47_000, 0],
      [(shop) => shop.plan({ 管道泵: 10, 离心泵: 2 }), 0, 0],
      [(shop) => shop.pick({ 管道泵: 10, 离心泵: 2 }, { 泵壳: 12, 电机: 2 }), 4400, 4400],
      [(shop) => shop.pick({ 管道泵: 10 }, { 防爆电机: 10 }), 12_000, 16_400],
      [(shop) => shop.receivePlanned({ 管道泵: 10, 离心泵: 2 }), [15_000, 1400], 0],
    ],
  },
  'nuts that are short for one blend, when more of the nuts of another one take their place': {
    async open(shop) {
      shop.addGoods(['杏仁', '腰果', '葡萄干', '核桃', '杏仁混合', '腰果混合', '核桃仁'])
      await shop.addTemplate('杏仁混合', '杏仁混合', { 杏仁: 0.5, 葡萄干: 0.5 })
      await shop.addTemplate('腰果混合', '腰果混合', { 腰果: 0.6, 葡萄干: 0.4 })
      await shop.addTemplate('核桃仁', '核桃仁', { 核桃: 1.05 })
    },
    steps: [
      [(shop) => shop.buy({ 杏仁: [300, 45], 葡萄干: [200, 18], 腰果: [60, 52], 核桃: [300, 32] }), 29_820, 0],
      [(shop) => shop.plan({ 杏仁混合: 100, 腰果混合: 100, 核桃仁: 200 }), 0, 0],
      [
        (shop) =>
          shop.pick({ 杏仁混合: 100, 腰果混合: 100, 核桃仁: 200 }, { 杏仁: 65, 葡萄干: 90, 腰果: 45, 核桃: 210 }),
        13_605,
        13_605,
      ],
      [(shop) => shop.receivePlanned({ 杏仁混合: 100, 腰果混合: 100, 核桃仁: 200 }), [3150, 3735, 6720], 0],
    ],
  },
  'a large pump with the motor of the others, as a customer ordered': {
    async open(shop) {
      shop.addGoods(['泵壳', '电机', '大电机', '自吸泵', '离心泵'])
      await shop.addTemplate('自吸泵', '自吸泵', { 泵壳: 2, 大电机: 1 })
      await shop.addTemplate('离心泵', '离心泵', { 泵壳: 1, 电机: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 泵壳: [50, 300], 电机: [20, 400], 大电机: [20, 600] }), 35_000, 0],
      [(shop) => shop.plan({ 自吸泵: 2, 离心泵: 5 }), 0, 0],
      [(shop) => shop.pick({ 自吸泵: 2, 离心泵: 5 }, { 泵壳: 9, 电机: 7 }), 5500, 5500],
      [(shop) => shop.receivePlanned({ 自吸泵: 2, 离心泵: 5 }), [2000, 3500], 0],
    ],
  },
  'blinds by the square metre, of which a small one comes in last': {
    async open(shop) {
      shop.addGoods(['卷帘布', '底杆', '卷帘'])
      await shop.addTemplate('卷帘', '卷帘', { 卷帘布: 1.1, 底杆: 0.8 })
    },
    steps: [
      [(shop) => shop.buy({ 卷帘布: [200, 32], 底杆: [200, 6] }), 7600, 0],
      [(shop) => shop.plan({ 卷帘: 2.5 }), 0, 0],
      [(shop) => shop.pick({ 卷帘: 2.5 }, { 卷帘布: 2.75, 底杆: 2 }, '卷帘'), 100, 100],
      [(shop) => shop.receivePlanned({ 卷帘: 1.8 }, { compulsory: 0, recomputesCosts: 0 }), 72, 28],
      [(shop) => shop.receivePlanned({ 卷帘: 0.7 }, { compulsory: 0, recomputesCosts: 0 }), 28, 0],
    ],
  },
  'two kinds of pumps get better motors, in place of different ones': {
    async open(shop) {
      shop.addGoods(['泵壳', '电机', '大电机', '防爆电机', '管道泵', '离心泵', '自吸泵'])
      for (const pump of ['管道泵', '离心泵']) await shop.addTemplate(pump, pump, { 泵壳: 1, 电机: 1 })
      await shop.addTemplate('自吸泵', '自吸泵', { 泵壳: 1, 大电机: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 泵壳: [50, 300], 电机: [20, 400], 大电机: [5, 600], 防爆电机: [20, 1200] }), 50_000, 0],
      [(shop) => shop.plan({ 管道泵: 3, 离心泵: 2, 自吸泵: 3 }), 0, 0],
      [(shop) => shop.pick({ 管道泵: 3, 离心泵: 2, 自吸泵: 3 }, { 泵壳: 8 }), 2400, 2400],
      [(shop) => shop.pick({ 管道泵: 3 }, { 电机: 3 }), 1200, 3600],
      [(shop) => shop.pick({ 离心泵: 2 }, { 防爆电机: 2 }), 2400, 6000],
      [(shop) => shop.pick({ 自吸泵: 3 }, { 防爆电机: 3 }), 3600, 9600],
      [(shop) => shop.receivePlanned({ 管道泵: 3, 离心泵: 2, 自吸泵: 3 }), [2100, 3000, 4500], 0],
    ],
  },
  'one of the pumps with better motors is spoiled': {
    async open(shop) {
      shop.addGoods(['泵壳', '电机', '防爆电机', '管道泵', '离心泵'])
      for (const pump of ['管道泵', '离心泵']) await shop.addTemplate(pump, pump, { 泵壳: 1, 电机: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 泵壳: [50, 300], 电机: [20, 400], 防爆电机: [20, 1200] }), 47_000, 0],
      [(shop) => shop.plan({ 离心泵: 6, 管道泵: 2 }), 0, 0],
      [(shop) => shop.pick({ 离心泵: 6, 管道泵: 2 }, { 泵壳: 8 }), 2400, 2400],
      [(shop) => shop.pick({ 离心泵: 6 }, { 防爆电机: 6 }), 7200, 9600],
      [(shop) => shop.pick({ 管道泵: 2 }, { 电机: 2 }), 800, 10_400],
      [(shop) => shop.receivePlanned({ 离心泵: 5, 管道泵: 2 }), undefined, 928.57],
      [
        async (shop) => {
          await shop.endPlan()
          return (await shop.received())[0]
        },
        [9000, 1400],
        0,
      ],
    ],
  },
  'repaired pumps get usual motors of their own, and the others better ones': {
    async open(shop) {
      shop.addGoods(['泵壳', '电机', '防爆电机', '修复泵', '离心泵'])
      await shop.addTemplate('离心泵', '离心泵', { 泵壳: 1, 电机: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 泵壳: [50, 300], 电机: [20, 400], 防爆电机: [20, 1200] }), 47_000, 0],
      [(shop) => shop.plan({ 离心泵: 6, 修复泵: 2 }), 0, 0],
      [(shop) => shop.pick({ 离心泵: 6, 修复泵: 2 }, { 泵壳: 6 }), 1800, 1800],
      [(shop) => shop.pick({ 离心泵: 6 }, { 防爆电机: 6 }), 7200, 9000],
      [(shop) => shop.pick({ 修复泵: 2 }, { 电机: 2 }), 800, 9800],
      [(shop) => shop.receivePlanned({ 离心泵: 6, 修复泵: 2 }), [9000, 800], 0],
    ],
  },
  'printed shirts, and unprinted ones of the same kind that are fetched with them': {
    async open(shop) {
      shop.addGoods(['空白T恤', '烫画膜', '校服'])
      await shop.addTemplate('校服', '校服', { 空白T恤: 1, 烫画膜: 0.3 })
    },
    steps: [
      [(shop) => shop.buy({ 空白T恤: [500, 15], 烫画膜: [200, 18] }), 11_100, 0],
      [(shop) => shop.plan({ 校服: 30, 空白T恤: 20 }), 0, 0],
      [(shop) => shop.pick({ 校服: 30, 空白T恤: 20 }, { 空白T恤: 50, 烫画膜: 9 }, '校服'), 912, 912],
      [(shop) => shop.receivePlanned({ 校服: 30, 空白T恤: 20 }, { compulsory: 0 }), [612, 300], 0],
    ],
  },
  'buns with beef in place of minced pork, beside a stew of beef': {
    async open(shop) {
      shop.addGoods(['面团', '肉末', '牛肉', '土豆', '肉包', '土豆牛肉'])
      await shop.addTemplate('肉包', '肉包', { 面团: 0.07, 肉末: 0.04 })
      await shop.addTemplate('土豆牛肉', '土豆牛肉', { 牛肉: 0.06, 土豆: 0.12 })
    },
    steps: [
      [(shop) => shop.buy({ 面团: [100, 5], 肉末: [100, 25], 牛肉: [100, 68], 土豆: [100, 3] }), 10_100, 0],
      [(shop) => shop.plan({ 肉包: 200, 土豆牛肉: 400 }), 0, 0],
      [(shop) => shop.pick({ 肉包: 200 }, { 面团: 14, 牛肉: 8 }), 614, 614],
      [(shop) => shop.pick({ 土豆牛肉: 400 }, { 牛肉: 24, 土豆: 48 }), 1776, 2390],
      [(shop) => shop.receivePlanned({ 肉包: 200, 土豆牛肉: 400 }), [614, 1776], 0],
    ],
  },
  'half of the cabbage is celery, beside dearer dishes': {
    async open(shop) {
      shop.addGoods(['白菜', '芹菜', '木耳', '牛肉', '土豆', '炒白菜', '土豆牛肉'])
      await shop.addTemplate('炒白菜', '炒白菜', { 白菜: 0.15, 木耳: 0.003 })
      await shop.addTemplate('土豆牛肉', '土豆牛肉', { 牛肉: 0.06, 土豆: 0.12 })
    },
    steps: [
      [
        (shop) => shop.buy({ 白菜: [100, 2], 芹菜: [100, 6], 木耳: [10, 70], 牛肉: [100, 68], 土豆: [100, 3] }),
        8600,
        0,
      ],
      [(shop) => shop.plan({ 炒白菜: 200, 土豆牛肉: 400 }), 0, 0],
      [(shop) => shop.pick({ 炒白菜: 200 }, { 白菜: 15, 芹菜: 15, 木耳: 0.6 }), 162, 162],
      [(shop) => shop.pick({ 土豆牛肉: 400 }, { 牛肉: 24, 土豆: 48 }), 1776, 1938],
      [(shop) => shop.receivePlanned({ 炒白菜: 200, 土豆牛肉: 400 }), [162, 1776], 0],
    ],
  },
  'half of the spinach is bean sprouts, which the noodles need, too': {
    async open(shop) {
      shop.addGoods(['菠菜', '豆芽', '面条', '炒菠菜', '炒面'])
      await shop.addTemplate('炒菠菜', '炒菠菜', { 菠菜: 0.15 })
      await shop.addTemplate('炒面', '炒面', { 面条: 0.12, 豆芽: 0.04 })
    },
    steps: [
      [(shop) => shop.buy({ 菠菜: [100, 7], 豆芽: [100, 3], 面条: [100, 6.5] }), 1650, 0],
      [(shop) => shop.plan({ 炒菠菜: 200, 炒面: 150 }), 0, 0],
      [(shop) => shop.pick({ 炒菠菜: 200, 炒面: 150 }, { 菠菜: 15, 豆芽: 21, 面条: 18 }), 285, 285],
      [(shop) => shop.receivePlanned({ 炒菠菜: 200, 炒面: 150 }), [150, 135], 0],
    ],
  },
  'puzzles of pine, since the limewood has run out': {
    async open(shop) {
      shop.addGoods(['椴木板', '松木板', '彩盒', '数字拼图'])
      await shop.addTemplate('数字拼图', '数字拼图', { 椴木板: 0.07, 彩盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 椴木板: [10, 95], 松木板: [10, 60], 彩盒: [100, 2] }), 1750, 0],
      [(shop) => shop.plan({ 数字拼图: 100 }), 0, 0],
      [(shop) => shop.pick({ 数字拼图: 100 }, { 松木板: 7, 彩盒: 100 }), 620, 620],
      [(shop) => shop.receivePlanned({ 数字拼图: 100 }), 620, 0],
    ],
  },
  'buns with pork in place of minced pork, picked alone as the question advises, and weighed': {
    async open(shop) {
      shop.addGoods(['面团', '肉末', '猪肉', '茄子', '肉包', '鱼香茄子'])
      await shop.addTemplate('肉包', '肉包', { 面团: 0.07, 肉末: 0.04 })
      await shop.addTemplate('鱼香茄子', '鱼香茄子', { 茄子: 0.14, 肉末: 0.02 })
    },
    steps: [
      [(shop) => shop.buy({ 面团: [100, 5], 肉末: [100, 25], 猪肉: [100, 26], 茄子: [100, 5] }), 6100, 0],
      [(shop) => shop.plan({ 肉包: 400, 鱼香茄子: 300 }), 0, 0],
      [(shop) => shop.pick({ 肉包: 400, 鱼香茄子: 300 }, { 面团: 28, 茄子: 42, 肉末: 6 }), 500, 500],
      [(shop) => shop.pick({ 肉包: 400 }, { 猪肉: 15 }), 390, 890],
      [(shop) => shop.receivePlanned({ 肉包: 400, 鱼香茄子: 300 }), [530, 360], 0],
    ],
  },
  'all canvas is stretch cloth, for coats and embroidered aprons': {
    async open(shop) {
      shop.addGoods(['帆布', '弹力布', '纽扣', '织带', '厨师服', '围裙'])
      shop.addGoods(['绣花'], { goodsNatureId: '2' })
      await shop.addTemplate('厨师服', '厨师服', { 帆布: 1.9, 纽扣: 8 })
      await shop.addTemplate('围裙', '围裙', { 帆布: 0.8, 织带: 2.2, 绣花: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 帆布: [5, 15], 弹力布: [200, 20], 纽扣: [1000, 0.3], 织带: [1000, 1] }), 5375, 0],
      [(shop) => shop.plan({ 厨师服: 10, 围裙: 80 }), 0, 0],
      [(shop) => shop.pick({ 厨师服: 10, 围裙: 80 }, { 弹力布: 81, 纽扣: 80, 织带: 176 }), 1820, 1820],
      [(shop) => shop.receivePlanned({ 厨师服: 10, 围裙: 80 }), [394.84, 1425.16], 0],
    ],
  },
  'table cloths of another brocade, beside cushions without a template': {
    async open(shop) {
      shop.addGoods(['锦缎', '提花缎', '包边带', '帆布', '海绵', '桌布', '靠垫'])
      await shop.addTemplate('桌布', '桌布', { 锦缎: 0.7, 包边带: 1.4 })
    },
    steps: [
      [
        (shop) => shop.buy({ 锦缎: [10, 26], 提花缎: [100, 32], 包边带: [200, 1], 帆布: [100, 15], 海绵: [100, 11] }),
        6260,
        0,
      ],
      [(shop) => shop.plan({ 桌布: 60, 靠垫: 8 }), 0, 0],
      [(shop) => shop.pick({ 桌布: 60 }, { 提花缎: 42, 包边带: 84 }), 1428, 1428],
      [(shop) => shop.pick({ 靠垫: 8 }, { 帆布: 4, 海绵: 8 }), 148, 1576],
      [(shop) => shop.receivePlanned({ 桌布: 60, 靠垫: 8 }), [1428, 148], 0],
    ],
  },
  'chair covers and coats, whose last coats are of another cloth and picked alone': {
    async open(shop) {
      shop.addGoods(['帆布', '弹力布', '纽扣', '织带', '厨师服', '围裙'])
      await shop.addTemplate('厨师服', '厨师服', { 帆布: 1.9, 纽扣: 8 })
      await shop.addTemplate('围裙', '围裙', { 帆布: 0.8, 织带: 2.2 })
    },
    steps: [
      [(shop) => shop.buy({ 帆布: [200, 15], 弹力布: [200, 20], 纽扣: [1000, 0.3], 织带: [1000, 1] }), 8300, 0],
      [(shop) => shop.plan({ 厨师服: 40, 围裙: 70 }), 0, 0],
      [(shop) => shop.pick({ 厨师服: 20 }, { 弹力布: 40, 纽扣: 160 }), 848, 848],
      [(shop) => shop.receivePlanned({ 厨师服: 20 }), 848, 0],
      [(shop) => shop.pick({ 厨师服: 20, 围裙: 70 }, { 帆布: 97, 纽扣: 160, 织带: 154 }), 1657, 1657],
      [(shop) => shop.receivePlanned({ 厨师服: 20, 围裙: 70 }), [636.19, 1020.81], 0],
    ],
  },
  'wheels of pine, since the beech has run out, that are picked alone as the question advises': {
    async open(shop) {
      shop.addGoods(['榉木板', '松木板', '油漆', '车轮', '积木块'])
      await shop.addTemplate('车轮', '车轮', { 榉木板: 0.004, 油漆: 0.001 })
      await shop.addTemplate('积木块', '积木块', { 松木板: 0.005, 油漆: 0.001 })
    },
    steps: [
      [(shop) => shop.buy({ 榉木板: [10, 160], 松木板: [100, 60], 油漆: [10, 50] }), 8100, 0],
      [(shop) => shop.plan({ 车轮: 2000, 积木块: 6000 }), 0, 0],
      [(shop) => shop.pick({ 车轮: 2000, 积木块: 6000 }, { 松木板: 30.8, 油漆: 8 }), 2248, 2248],
      [(shop) => shop.pick({ 车轮: 2000 }, { 松木板: 8 }), 480, 2728],
      [(shop) => shop.receivePlanned({ 车轮: 2000, 积木块: 6000 }), [580, 2148], 0],
    ],
  },
  'blocks whose second half is of beech, since the pine has run out, and wheels of beech': {
    async open(shop) {
      shop.addGoods(['榉木板', '松木板', '油漆', '车轮', '积木块'])
      await shop.addTemplate('车轮', '车轮', { 榉木板: 0.004, 油漆: 0.001 })
      await shop.addTemplate('积木块', '积木块', { 松木板: 0.005, 油漆: 0.001 })
    },
    steps: [
      [(shop) => shop.buy({ 榉木板: [100, 160], 松木板: [30, 60], 油漆: [10, 50] }), 18_300, 0],
      [(shop) => shop.plan({ 车轮: 1000, 积木块: 12_000 }), 0, 0],
      [(shop) => shop.pick({ 车轮: 500, 积木块: 6000 }, { 榉木板: 2, 松木板: 30, 油漆: 6.5 }), 2445, 2445],
      [(shop) => shop.receivePlanned({ 车轮: 500, 积木块: 6000 }), [345, 2100], 0],
      [(shop) => shop.pick({ 车轮: 500 }, { 榉木板: 2, 油漆: 0.5 }), 345, 345],
      [(shop) => shop.pick({ 积木块: 6000 }, { 榉木板: 30, 油漆: 6 }), 5100, 3945],
      [(shop) => shop.receivePlanned({ 车轮: 500, 积木块: 6000 }), [345, 3600], 0],
      [async (shop) => (await shop.received())[0], [345, 3600], 0],
      [async (shop) => (await shop.received())[1], [345, 3600], 0],
    ],
  },
  'switch boxes that were put together while a mistyped picking had taken the copper': {
    async open(shop) {
      shop.addGoods(['铜排', '箱体', '母线箱', '配电箱'])
      await shop.addTemplate('母线箱', '母线箱', { 铜排: 2, 箱体: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 铜排: [60, 60], 箱体: [100, 100] }), 13_600, 0],
      [(shop) => shop.plan({ 母线箱: 10 }), 0, 0],
      [(shop) => shop.pick({ 母线箱: 10 }, { 铜排: 50, 箱体: 10 }), 4000, 4000],
      [(shop) => shop.convert({ 铜排: 20, 箱体: 20 }, { 配电箱: 20 }), [3200], 4000],
      // Seemingly there is none left, so the owner buys some in a shop.
      [(shop) => shop.buy({ 铜排: [20, 90] }), 1800, 4000],
      [async () => bills.find({ kinds: [disassembly] })[0].id, [3500], 4000],
      [(shop) => shop.correctPieces('铜排', 20), 2200, 2200],
      [async () => bills.find({ kinds: [disassembly] })[0].id, [3200], 2200],
    ],
  },
  'insides and covers of a book, whose card is fetched apart, with 8 % waste of everything': {
    async open(shop) {
      shop.addGoods(['铜版纸', '白卡纸', '覆膜', '内页', '封面'])
      await shop.addTemplate('内页', '内页', { 铜版纸: 4 })
      await shop.addTemplate('封面', '封面', { 白卡纸: 0.25, 覆膜: 0.2 })
    },
    steps: [
      [(shop) => shop.buy({ 铜版纸: [9000, 0.5], 白卡纸: [900, 1], 覆膜: [900, 0.5] }), 5850, 0],
      [(shop) => shop.plan({ 内页: 1000, 封面: 1000 }), 0, 0],
      [(shop) => shop.pick({ 内页: 1000, 封面: 1000 }, { 铜版纸: 4320, 覆膜: 216 }), 2268, 2268],
      [(shop) => shop.pick({ 内页: 1000, 封面: 1000 }, { 白卡纸: 270 }), 270, 2538],
      [(shop) => shop.receivePlanned({ 内页: 1000, 封面: 1000 }), [2160, 378], 0],
    ],
  },
  'two kinds of bags that share no material, when the leather of one is forgotten': {
    async open(shop) {
      shop.addGoods(['黑牛皮', '红羊皮', '手提包', '女包'])
      await shop.addTemplate('手提包', '手提包', { 黑牛皮: 1 })
      await shop.addTemplate('女包', '女包', { 红羊皮: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 黑牛皮: [40, 180], 红羊皮: [20, 240] }), 12_000, 0],
      [(shop) => shop.plan({ 手提包: 10, 女包: 10 }), 0, 0],
      [(shop) => shop.pick({ 手提包: 10, 女包: 10 }, { 黑牛皮: 10 }), 1800, 1800],
      [
        async (shop) => {
          await expect(shop.receivePlanned({ 手提包: 10, 女包: 10 }, { compulsory: 0 })).rejects.toThrow('没有领料')
          await shop.pick({ 女包: 10 }, { 红羊皮: 5 })
          return shop.receivePlanned({ 手提包: 10, 女包: 10 }, { compulsory: 0 })
        },
        [1800, 1200],
        0,
      ],
    ],
  },
  'spare part sets whose tubes lie in another warehouse, beside scooters with lamps that no template names': {
    async open(shop) {
      shop.addGoods(['内胎', '链条', '车架', '电机', '车灯', '备件包', '滑板车'])
      await shop.addTemplate('备件包', '备件包', { 内胎: 2, 链条: 1 })
      await shop.addTemplate('滑板车', '滑板车', { 车架: 1, 电机: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 内胎: [100, 7], 链条: [50, 40], 车架: [50, 470], 电机: [50, 280], 车灯: [50, 14] }),
        40_900,
        0,
      ],
      [(shop) => shop.plan({ 备件包: 50, 滑板车: 50 }), 0, 0],
      [(shop) => shop.pick({ 备件包: 50, 滑板车: 50 }, { 内胎: 100 }), 700, 700],
      [(shop) => shop.pick({ 备件包: 50, 滑板车: 50 }, { 链条: 50, 车架: 50, 电机: 50, 车灯: 50 }), 40_200, 40_900],
      // The lamps are shared by what the products cost.
      [(shop) => shop.receivePlanned({ 备件包: 50, 滑板车: 50 }), [2747.01, 38_152.99], 0],
    ],
  },
  'scooters whose frames were picked apart from the chains of spare part sets, and that get lamps in a common picking':
    {
      async open(shop) {
        shop.addGoods(['链条', '小纸箱', '车架', '电机', '车灯', '备件包', '滑板车'])
        await shop.addTemplate('备件包', '备件包', { 链条: 1, 小纸箱: 1 })
        await shop.addTemplate('滑板车', '滑板车', { 车架: 1, 电机: 1 })
      },
      steps: [
        [
          (shop) => shop.buy({ 链条: [50, 50], 小纸箱: [50, 4], 车架: [50, 470], 电机: [50, 280], 车灯: [50, 14] }),
          40_900,
          0,
        ],
        [(shop) => shop.plan({ 备件包: 50, 滑板车: 50 }), 0, 0],
        [(shop) => shop.pick({ 备件包: 50 }, { 链条: 50 }), 2500, 2500],
        [(shop) => shop.pick({ 滑板车: 50 }, { 车架: 50 }), 23_500, 26_000],
        [(shop) => shop.pick({ 备件包: 50, 滑板车: 50 }, { 小纸箱: 50, 电机: 50, 车灯: 50 }), 14_900, 40_900],
        // The lamps are shared by what the products cost.
        [(shop) => shop.receivePlanned({ 备件包: 50, 滑板车: 50 }), [2747.01, 38_152.99], 0],
      ],
    },
  'covers of another card, beside insides with 8 % waste': {
    async open(shop) {
      shop.addGoods(['铜版纸', '白卡纸', '灰板纸', '覆膜', '内页', '封面'])
      await shop.addTemplate('内页', '内页', { 铜版纸: 4 })
      await shop.addTemplate('封面', '封面', { 白卡纸: 0.25, 覆膜: 0.2 })
    },
    steps: [
      [(shop) => shop.buy({ 铜版纸: [9000, 0.5], 白卡纸: [900, 1], 灰板纸: [900, 0.8], 覆膜: [900, 0.5] }), 6570, 0],
      [(shop) => shop.plan({ 内页: 1000, 封面: 1000 }), 0, 0],
      [(shop) => shop.pick({ 内页: 1000 }, { 铜版纸: 4320 }), 2160, 2160],
      [(shop) => shop.pick({ 封面: 1000 }, { 覆膜: 216, 灰板纸: 270 }), 324, 2484],
      [(shop) => shop.receivePlanned({ 内页: 1000, 封面: 1000 }), [2160, 324], 0],
    ],
  },
  'briefcases on the first day, wallets on the second, when the first picking keeps the proposed numbers': {
    async open(shop) {
      shop.addGoods(['黑牛皮', '公文包', '钱包'])
      await shop.addTemplate('公文包', '公文包', { 黑牛皮: 0.95 })
      await shop.addTemplate('钱包', '钱包', { 黑牛皮: 0.09 })
    },
    steps: [
      [(shop) => shop.buy({ 黑牛皮: [100, 180] }), 18_000, 0],
      [(shop) => shop.plan({ 公文包: 60, 钱包: 120 }), 0, 0],
      [(shop) => shop.pick({ 公文包: 60, 钱包: 120 }, { 黑牛皮: 29.64 }), 5335.2, 5335.2],
      [(shop) => shop.receivePlanned({ 公文包: 30 }, { compulsory: 0 }), 5130, 205.2],
      [(shop) => shop.pick({ 公文包: 30, 钱包: 120 }, { 黑牛皮: 40.87 }), 7356.6, 7561.8],
      [(shop) => shop.receivePlanned({ 公文包: 30, 钱包: 120 }, { compulsory: 0 }), [5540.1, 2021.7], 0],
    ],
  },
  'a chaise in leather, picked for by itself, beside sofas in linen, whose frames were fetched together': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '真皮', '沙发', '贵妃榻'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13 })
      await shop.addTemplate('贵妃榻', '贵妃榻', { 木架: 1, 麻布: 8 })
    },
    steps: [
      [(shop) => shop.buy({ 木架: [20, 300], 麻布: [200, 36], 真皮: [200, 230] }), 59_200, 0],
      [(shop) => shop.plan({ 沙发: 2, 贵妃榻: 1 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 2, 贵妃榻: 1 }, { 木架: 3 }), 900, 900],
      [(shop) => shop.pick({ 沙发: 2 }, { 麻布: 26 }), 936, 1836],
      [(shop) => shop.pick({ 贵妃榻: 1 }, { 真皮: 10 }), 2300, 4136],
      [(shop) => shop.receivePlanned({ 沙发: 2, 贵妃榻: 1 }), [1536, 2600], 0],
    ],
  },
  'a sofa and a chaise in two chosen fabrics, each picked for by itself, beside cushions in linen': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '绒布', '科技布', '沙发', '贵妃榻', '抱枕'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13 })
      await shop.addTemplate('贵妃榻', '贵妃榻', { 木架: 1, 麻布: 8 })
      await shop.addTemplate('抱枕', '抱枕', { 麻布: 0.5, 木架: 0.01 })
    },
    steps: [
      [(shop) => shop.buy({ 木架: [20, 300], 麻布: [200, 36], 绒布: [200, 58], 科技布: [200, 74] }), 39_600, 0],
      [(shop) => shop.plan({ 沙发: 1, 贵妃榻: 1, 抱枕: 4 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 1, 贵妃榻: 1, 抱枕: 4 }, { 木架: 2.04 }), 612, 612],
      [(shop) => shop.pick({ 抱枕: 4 }, { 麻布: 2 }), 72, 684],
      [(shop) => shop.pick({ 贵妃榻: 1 }, { 绒布: 8 }), 464, 1148],
      [(shop) => shop.pick({ 沙发: 1 }, { 科技布: 13 }), 962, 2110],
      [(shop) => shop.receivePlanned({ 沙发: 1, 贵妃榻: 1, 抱枕: 4 }), [1262, 764, 84], 0],
    ],
  },
  'a sofa in leather with all its other materials, beside cushions in linen, when their foam was fetched together': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '真皮', '海绵', '沙发脚', '沙发', '抱枕'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13, 海绵: 6, 沙发脚: 4 })
      await shop.addTemplate('抱枕', '抱枕', { 麻布: 0.6, 海绵: 0.2 })
    },
    steps: [
      [
        (shop) => shop.buy({ 木架: [20, 300], 麻布: [200, 36], 真皮: [200, 230], 海绵: [100, 40], 沙发脚: [100, 5] }),
        63_700,
        0,
      ],
      [(shop) => shop.plan({ 沙发: 1, 抱枕: 4 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 1, 抱枕: 4 }, { 海绵: 6.8 }), 272, 272],
      [(shop) => shop.pick({ 抱枕: 4 }, { 麻布: 2.4 }), 86.4, 358.4],
      [(shop) => shop.pick({ 沙发: 1 }, { 木架: 1, 真皮: 16, 沙发脚: 4 }), 4000, 4358.4],
      [(shop) => shop.receivePlanned({ 沙发: 1, 抱枕: 4 }), [4240, 118.4], 0],
    ],
  },
  'a sofa whose leather is picked for it alone, as the question says, beside a chaise and cushions in linen': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '真皮', '海绵', '沙发脚', '沙发', '贵妃榻', '抱枕'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13, 海绵: 6, 沙发脚: 4 })
      await shop.addTemplate('贵妃榻', '贵妃榻', { 木架: 1, 麻布: 8, 海绵: 4, 沙发脚: 5 })
      await shop.addTemplate('抱枕', '抱枕', { 麻布: 0.6, 海绵: 0.2 })
    },
    steps: [
      [
        (shop) => shop.buy({ 木架: [9, 300], 麻布: [50, 36], 真皮: [50, 230], 海绵: [50, 42], 沙发脚: [50, 5] }),
        18_350,
        0,
      ],
      [(shop) => shop.plan({ 沙发: 1, 贵妃榻: 1, 抱枕: 4 }), 0, 0],
      [
        (shop) => shop.pick({ 沙发: 1, 贵妃榻: 1, 抱枕: 4 }, { 木架: 2, 麻布: 10.4, 海绵: 10.8, 沙发脚: 9 }),
        1473,
        1473,
      ],
      [(shop) => shop.pick({ 沙发: 1 }, { 真皮: 16 }), 3680, 5153],
      [(shop) => shop.receivePlanned({ 沙发: 1, 贵妃榻: 1, 抱枕: 4 }), [4252, 781, 120], 0],
    ],
  },
  'a sofa and its cushions, all in leather': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '真皮', '沙发', '抱枕', '公仔棉'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13 })
      await shop.addTemplate('抱枕', '抱枕', { 麻布: 0.6, 公仔棉: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 木架: [20, 500], 麻布: [200, 36], 真皮: [200, 230], 公仔棉: [100, 13] }), 64_500, 0],
      [(shop) => shop.plan({ 沙发: 1, 抱枕: 4 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 1, 抱枕: 4 }, { 木架: 1, 公仔棉: 2, 真皮: 15.4 }), 4068, 4068],
      [(shop) => shop.receivePlanned({ 沙发: 1, 抱枕: 4 }), [3490, 578], 0],
    ],
  },
  'wooden feet for the sofa and its footstool': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '沙发脚', '实木脚', '沙发', '脚踏'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13, 沙发脚: 4 })
      await shop.addTemplate('脚踏', '脚踏', { 麻布: 2, 沙发脚: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 木架: [20, 500], 麻布: [200, 36], 沙发脚: [100, 5], 实木脚: [100, 16] }), 19_300, 0],
      [(shop) => shop.plan({ 沙发: 1, 脚踏: 1 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 1, 脚踏: 1 }, { 木架: 1, 麻布: 15, 实木脚: 8 }), 1168, 1168],
      [(shop) => shop.receivePlanned({ 沙发: 1, 脚踏: 1 }), [1032, 136], 0],
    ],
  },
  'water and oil paint, when the white of one has run out and more of a weaker one takes its place': {
    async open(shop) {
      shop.addGoods(['乳液', '树脂', '钛白粉', '立德粉', '水漆', '油漆'])
      await shop.addTemplate('水漆', '水漆', { 乳液: 0.5, 钛白粉: 0.2 })
      await shop.addTemplate('油漆', '油漆', { 树脂: 0.6, 钛白粉: 0.2 })
    },
    steps: [
      [(shop) => shop.buy({ 乳液: [100, 9], 树脂: [120, 13], 钛白粉: [60, 18], 立德粉: [100, 9] }), 4440, 0],
      [(shop) => shop.plan({ 水漆: 200, 油漆: 200 }), 0, 0],
      [(shop) => shop.pick({ 水漆: 100, 油漆: 100 }, { 乳液: 50, 树脂: 60, 钛白粉: 40 }), 1950, 1950],
      [(shop) => shop.receivePlanned({ 水漆: 100, 油漆: 100 }), [810, 1140], 0],
      [(shop) => shop.pick({ 水漆: 100 }, { 乳液: 50, 立德粉: 26 }), 684, 684],
      [(shop) => shop.pick({ 油漆: 100 }, { 树脂: 60, 钛白粉: 20 }), 1140, 1824],
      [(shop) => shop.receivePlanned({ 水漆: 100, 油漆: 100 }), [684, 1140], 0],
    ],
  },
  'water and oil paint, of which one gets more of a weaker white on a picking that names nothing else': {
    async open(shop) {
      shop.addGoods(['乳液', '树脂', '钛白粉', '立德粉', '水漆', '油漆'])
      await shop.addTemplate('水漆', '水漆', { 乳液: 0.5, 钛白粉: 0.2 })
      await shop.addTemplate('油漆', '油漆', { 树脂: 0.6, 钛白粉: 0.2 })
    },
    steps: [
      [(shop) => shop.buy({ 乳液: [100, 9], 树脂: [120, 13], 钛白粉: [60, 18], 立德粉: [100, 9] }), 4440, 0],
      [(shop) => shop.plan({ 水漆: 100, 油漆: 100 }), 0, 0],
      [(shop) => shop.pick({ 水漆: 100, 油漆: 100 }, { 乳液: 50, 树脂: 60, 钛白粉: 20 }), 1590, 1590],
      [(shop) => shop.pick({ 水漆: 100 }, { 立德粉: 26 }), 234, 1824],
      [(shop) => shop.receivePlanned({ 水漆: 100, 油漆: 100 }), [684, 1140], 0],
    ],
  },
  'a filler for one glue, when a little less latex was used than the templates say': {
    async open(shop) {
      shop.addGoods(['胶乳', '二甲苯', '填料', '聚乙烯醇', '万能胶', '白胶'])
      await shop.addTemplate('万能胶', '万能胶', { 胶乳: 0.6, 二甲苯: 0.3 })
      await shop.addTemplate('白胶', '白胶', { 胶乳: 0.5, 聚乙烯醇: 0.12 })
    },
    steps: [
      [(shop) => shop.buy({ 胶乳: [400, 10], 二甲苯: [50, 8], 填料: [50, 8], 聚乙烯醇: [100, 20] }), 6800, 0],
      [(shop) => shop.plan({ 万能胶: 100, 白胶: 600 }), 0, 0],
      [(shop) => shop.pick({ 万能胶: 20, 白胶: 300 }, { 胶乳: 160, 二甲苯: 6, 聚乙烯醇: 36 }), 2368, 2368],
      [(shop) => shop.receivePlanned({ 万能胶: 20, 白胶: 300 }), undefined, -20],
      [(shop) => shop.pick({ 万能胶: 80 }, { 胶乳: 48, 二甲苯: 24, 填料: 18 }), 816, 796],
      [(shop) => shop.pick({ 白胶: 300 }, { 胶乳: 148, 聚乙烯醇: 36 }), 2200, 2996],
      [(shop) => shop.receivePlanned({ 万能胶: 80, 白胶: 300 }), [813.07, 2182.93], 0],
    ],
  },
  'cans of two sizes, of which a few were not filled, and some got another label': {
    async open(shop) {
      shop.addGoods(['红漆', '大桶', '小罐', '标签', '外文标签', '红漆大', '红漆小'])
      await shop.addTemplate('红漆大', '红漆大', { 红漆: 20, 大桶: 1, 标签: 1 })
      await shop.addTemplate('红漆小', '红漆小', { 红漆: 1, 小罐: 1, 标签: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 红漆: [180, 15], 大桶: [10, 20], 小罐: [60, 3], 标签: [100, 0.1], 外文标签: [100, 0.2] }),
        3110,
        0,
      ],
      [(shop) => shop.plan({ 红漆大: 7, 红漆小: 60 }), 0, 0],
      [(shop) => shop.pick({ 红漆大: 7, 红漆小: 60 }, { 红漆: 180, 大桶: 7, 小罐: 40, 标签: 27 }), 2962.7, 2962.7],
      [(shop) => shop.pick({ 红漆小: 20 }, { 外文标签: 20 }), 4, 2966.7],
      [(shop) => shop.receivePlanned({ 红漆大: 7, 红漆小: 40 }), [2240.7, 724.96], 1.04],
      [
        async (shop) => {
          await shop.endPlan()
          return (await shop.received())[0]
        },
        [2240.7, 724.96],
        1.04,
      ],
    ],
  },
  'large frames of another profile, picked by themselves as the question advises, beside small ones': {
    async open(shop) {
      shop.addGoods(['素木角线', '黑角线', '浮法玻璃', '大框', '小框'])
      await shop.addTemplate('大框', '大框', { 素木角线: 2, 浮法玻璃: 0.22 })
      await shop.addTemplate('小框', '小框', { 素木角线: 1.6, 浮法玻璃: 0.13 })
    },
    steps: [
      [(shop) => shop.buy({ 素木角线: [200, 12], 黑角线: [400, 13], 浮法玻璃: [50, 22] }), 8700, 0],
      [(shop) => shop.plan({ 大框: 150, 小框: 60 }), 0, 0],
      [(shop) => shop.pick({ 大框: 150, 小框: 60 }, { 素木角线: 100, 浮法玻璃: 40.8 }), 2097.6, 2097.6],
      [(shop) => shop.pick({ 大框: 150 }, { 黑角线: 340 }), 4420, 6517.6],
      // Exact: 4420 + 33 x 22 and 1200 + 7.8 x 22. Today [6055.09, 462.51]
      [(shop) => shop.receivePlanned({ 大框: 150, 小框: 60 }), [5146, 1371.6], 0],
    ],
  },
  'old red paint that goes into the new one, beside a little grey': {
    async open(shop) {
      shop.addGoods(['基料', '红浆', '黑浆', '红漆', '灰漆'])
      await shop.addTemplate('红漆', '红漆', { 基料: 1, 红浆: 0.05 })
      await shop.addTemplate('灰漆', '灰漆', { 基料: 1, 黑浆: 0.01 })
    },
    steps: [
      [(shop) => shop.buy({ 基料: [1000, 10], 红浆: [100, 60], 黑浆: [100, 40] }), 20_000, 0],
      [(shop) => shop.plan({ 红漆: 100 }), 0, 0],
      [(shop) => shop.pick({ 红漆: 100 }, { 基料: 100, 红浆: 5 }), 1300, 1300],
      [(shop) => shop.receivePlanned({ 红漆: 100 }), 1300, 0],
      [(shop) => shop.plan({ 红漆: 600, 灰漆: 50 }), 0, 0],
      [(shop) => shop.pick({ 红漆: 600, 灰漆: 50 }, { 基料: 550, 红浆: 25, 黑浆: 0.5, 红漆: 100 }), 8320, 8320],
      [(shop) => shop.receivePlanned({ 红漆: 600, 灰漆: 50 }), [7800, 520], 0],
    ],
  },
  'better cables for all lamps, beside a sample without a template': {
    async open(shop) {
      shop.addGoods(['充电板', '线', '编织线', '灯头', '屏', '样机', '小夜灯'])
      await shop.addTemplate('小夜灯', '小夜灯', { 灯头: 1, 线: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 充电板: [1, 16], 线: [100, 1.5], 编织线: [100, 4.8], 灯头: [100, 1.8], 屏: [1, 8.5] }),
        834.5,
        0,
      ],
      [(shop) => shop.plan({ 样机: 1, 小夜灯: 100 }), 0, 0],
      [(shop) => shop.pick({ 样机: 1, 小夜灯: 100 }, { 充电板: 1, 屏: 1, 灯头: 100, 编织线: 100 }), 684.5, 684.5],
      [(shop) => shop.receivePlanned({ 样机: 1, 小夜灯: 100 }), [24.5, 660], 0],
    ],
  },
  'a sofa whose customer wants leather after its linen was picked, beside a chaise': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '真皮', '海绵', '沙发脚', '沙发', '贵妃榻'])
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13, 海绵: 6, 沙发脚: 4 })
      await shop.addTemplate('贵妃榻', '贵妃榻', { 木架: 1, 麻布: 8, 海绵: 4, 沙发脚: 5 })
    },
    steps: [
      [
        (shop) => shop.buy({ 木架: [9, 300], 麻布: [50, 36], 真皮: [50, 230], 海绵: [50, 42], 沙发脚: [50, 5] }),
        18_350,
        0,
      ],
      [(shop) => shop.plan({ 沙发: 1, 贵妃榻: 1 }), 0, 0],
      [(shop) => shop.pick({ 沙发: 1, 贵妃榻: 1 }, { 木架: 2, 麻布: 21, 海绵: 10, 沙发脚: 9 }), 1821, 1821],
      [(shop) => shop.giveBack({ 麻布: 13 }), 468, 1353],
      [(shop) => shop.pick({ 沙发: 1 }, { 真皮: 16 }), 3680, 5033],
      [(shop) => shop.receivePlanned({ 沙发: 1, 贵妃榻: 1 }), [4252, 781], 0],
    ],
  },
  'a colour without a template, whose picking still names the red paint that was picked for before': {
    async open(shop) {
      shop.addGoods(['基料', '红浆', '蓝浆', '红漆', '定制紫'])
      await shop.addTemplate('红漆', '红漆', { 基料: 0.95, 红浆: 0.05 })
    },
    steps: [
      [(shop) => shop.buy({ 基料: [500, 10], 红浆: [50, 60], 蓝浆: [50, 60] }), 11_000, 0],
      [(shop) => shop.plan({ 红漆: 200, 定制紫: 200 }), 0, 0],
      [(shop) => shop.pick({ 红漆: 200 }, { 基料: 190, 红浆: 10 }), 2500, 2500],
      [(shop) => shop.pick({ 红漆: 200, 定制紫: 200 }, { 基料: 190, 蓝浆: 4, 红浆: 9 }), 2680, 5180],
      [(shop) => shop.receivePlanned({ 红漆: 200, 定制紫: 200 }), [2500, 2680], 0],
    ],
  },
  'old paint in a new batch, of which too few cans are filled': {
    async open(shop) {
      shop.addGoods(['基料', '红浆', '黑浆', '桶', '小罐', '红漆', '黑漆', '红漆桶', '红漆罐'])
      await shop.addTemplate('红漆', '红漆', { 基料: 1, 红浆: 0.05 })
      await shop.addTemplate('黑漆', '黑漆', { 基料: 1, 黑浆: 0.05 })
      await shop.addTemplate('红漆桶', '红漆桶', { 红漆: 20, 桶: 1 })
      await shop.addTemplate('红漆罐', '红漆罐', { 红漆: 1, 小罐: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 基料: [1000, 10], 红浆: [100, 60], 黑浆: [100, 60], 桶: [40, 20], 小罐: [200, 2] }),
        23_200,
        0,
      ],
      [(shop) => shop.plan({ 红漆: 60 }), 0, 0],
      [(shop) => shop.pick({ 红漆: 60 }, { 基料: 60, 红浆: 3 }), 780, 780],
      [(shop) => shop.receivePlanned({ 红漆: 60 }), 780, 0],
      [(shop) => shop.plan({ 红漆: 200, 黑漆: 200, 红漆桶: 5, 红漆罐: 100 }), 0, 0],
      [(shop) => shop.pick({ 红漆: 200, 黑漆: 200 }, { 基料: 340, 红浆: 7, 黑浆: 10 }), 4420, 4420],
      [(shop) => shop.pick({ 红漆: 200 }, { 红漆: 60 }), 780, 5200],
      [(shop) => shop.receivePlanned({ 红漆: 200, 黑漆: 200 }), [2600, 2600], 0],
      [(shop) => shop.pick({ 红漆桶: 5, 红漆罐: 100 }, { 红漆: 160, 桶: 5, 小罐: 60 }), 2300, 2300],
      [(shop) => shop.receivePlanned({ 红漆桶: 5, 红漆罐: 60 }), [1400, 900], 0],
      [
        async (shop) => {
          await shop.endPlan()
          return shop.received()
        },
        [2600, 2600, 1400, 900],
        0,
      ],
    ],
  },
  'boards of two kinds that are repaired with a second chip': {
    async open(shop) {
      shop.addGoods(['线路板', '充电芯片', '控制线路板', '主控', '充电板', '控制板'])
      await shop.addTemplate('充电板', '充电板', { 线路板: 1, 充电芯片: 1 })
      await shop.addTemplate('控制板', '控制板', { 控制线路板: 1, 主控: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 线路板: [100, 4], 充电芯片: [110, 3], 控制线路板: [100, 12], 主控: [110, 5] }), 2480, 0],
      [(shop) => shop.plan({ 充电板: 100, 控制板: 100 }), 0, 0],
      [
        (shop) => shop.pick({ 充电板: 100, 控制板: 100 }, { 线路板: 100, 充电芯片: 100, 控制线路板: 100, 主控: 100 }),
        2400,
        2400,
      ],
      [(shop) => shop.receivePlanned({ 充电板: 100, 控制板: 100 }), [700, 1700], 0],
      [(shop) => shop.plan({ 充电板: 10, 控制板: 10 }), 0, 0],
      [
        (shop) => shop.pick({ 充电板: 10, 控制板: 10 }, { '充电板#2': 10, 充电芯片: 10, '控制板#2': 10, 主控: 10 }),
        320,
        320,
      ],
      [(shop) => shop.receivePlanned({ 充电板: 10, 控制板: 10 }), [100, 220], 0],
    ],
  },
  'frames with acrylic, which a return of the spare glass shows': {
    async open(shop) {
      shop.addGoods(['铝角线', '浮法玻璃', '亚克力', '相框', '海报框'])
      await shop.addTemplate('相框', '相框', { 铝角线: 2.6, 浮法玻璃: 0.37 })
      await shop.addTemplate('海报框', '海报框', { 铝角线: 3.4, 亚克力: 0.72 })
    },
    steps: [
      [(shop) => shop.buy({ 铝角线: [214, 9], 浮法玻璃: [30, 22], 亚克力: [40, 60] }), 4986, 0],
      [(shop) => shop.plan({ 相框: 30, 海报框: 40 }), 0, 0],
      [(shop) => shop.pick({ 相框: 30, 海报框: 40 }, { 铝角线: 214, 浮法玻璃: 30, 亚克力: 34.35 }), 4647, 4647],
      // This return is to ask '亚克力仍多于生产模板，浮法玻璃不足'. He follows it in the next two steps.
      [(shop) => shop.giveBack({ 浮法玻璃: 24.45 }), 537.9, 4109.1],
      [(shop) => shop.giveBack({ 亚克力: 5.55 }), 333, 3776.1],
      [(shop) => shop.pick({ 相框: 30 }, { 亚克力: 5.55 }), 333, 4109.1],
      [(shop) => shop.receivePlanned({ 相框: 30, 海报框: 40 }), [1157.1, 2952], 0],
    ],
  },
  'armchairs with metal feet, and a sofa in another cloth, both picked for by themselves': {
    async open(shop) {
      shop.addGoods(['木架', '麻布', '科技布', '沙发脚', '金属脚', '单人沙发', '沙发'])
      await shop.addTemplate('单人沙发', '单人沙发', { 木架: 1, 麻布: 6, 沙发脚: 4 })
      await shop.addTemplate('沙发', '沙发', { 木架: 1, 麻布: 13, 沙发脚: 4 })
    },
    steps: [
      [
        (shop) => shop.buy({ 木架: [9, 100], 麻布: [50, 36], 科技布: [50, 74], 沙发脚: [50, 5], 金属脚: [50, 22] }),
        7750,
        0,
      ],
      [(shop) => shop.plan({ 单人沙发: 3, 沙发: 1 }), 0, 0],
      [(shop) => shop.pick({ 单人沙发: 3, 沙发: 1 }, { 木架: 4, 麻布: 18, 沙发脚: 4 }), 1068, 1068],
      [(shop) => shop.pick({ 单人沙发: 3 }, { 金属脚: 12 }), 264, 1332],
      [(shop) => shop.pick({ 沙发: 1 }, { 科技布: 13 }), 962, 2294],
      [(shop) => shop.receivePlanned({ 单人沙发: 3, 沙发: 1 }), [1212, 1082], 0],
    ],
  },
  'aluminium for small frames and better glass for middle ones, each picked by itself': {
    async open(shop) {
      shop.addGoods(['素木角线', '铝角线'], { baseUnit: '米' })
      shop.addGoods(['浮法玻璃', '防反光玻璃'], { baseUnit: '㎡' })
      shop.addGoods(['甲框', '乙框', '丙框'])
      await shop.addTemplate('甲框', '甲框', { 铝角线: 2.6, 浮法玻璃: 0.37 })
      await shop.addTemplate('乙框', '乙框', { 素木角线: 2, 浮法玻璃: 0.22 })
      await shop.addTemplate('丙框', '丙框', { 素木角线: 1.2, 浮法玻璃: 0.07 })
    },
    steps: [
      [
        (shop) => shop.buy({ 素木角线: [160, 12], 铝角线: [226, 9], 浮法玻璃: [24.1, 22], 防反光玻璃: [17.6, 95] }),
        6156.2,
        0,
      ],
      [(shop) => shop.plan({ 甲框: 50, 乙框: 80, 丙框: 80 }), 0, 0],
      [(shop) => shop.pick({ 丙框: 80 }, { 铝角线: 96 }), 864, 864],
      [(shop) => shop.pick({ 甲框: 50, 乙框: 80 }, { 铝角线: 130, 素木角线: 160 }), 3090, 3954],
      [(shop) => shop.pick({ 甲框: 50, 乙框: 80, 丙框: 80 }, { 浮法玻璃: 24.1 }), 530.2, 4484.2],
      [(shop) => shop.pick({ 乙框: 80 }, { 防反光玻璃: 17.6 }), 1672, 6156.2],
      [(shop) => shop.receivePlanned({ 甲框: 50, 乙框: 80, 丙框: 80 }), [1577, 3592, 987.2], 0],
    ],
  },
  'another chip for half of the charger boards, beside controller boards whose resistors nobody has noted': {
    async open(shop) {
      shop.addGoods(['线路板', '充电芯片', '快充芯片', '控制线路板', '电阻', '充电板', '控制板'])
      await shop.addTemplate('充电板', '充电板', { 线路板: 1, 充电芯片: 1 })
      await shop.addTemplate('控制板', '控制板', { 控制线路板: 1, 电阻: 4 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({
            线路板: [300, 4],
            充电芯片: [150, 3],
            快充芯片: [150, 8],
            控制线路板: [10, 17],
            电阻: [1000, 0.01],
          }),
        3030,
        0,
      ],
      [(shop) => shop.plan({ 充电板: 300, 控制板: 10 }), 0, 0],
      [
        (shop) => shop.pick({ 充电板: 300, 控制板: 10 }, { 线路板: 300, 充电芯片: 150, 快充芯片: 150, 控制线路板: 10 }),
        3020,
        3020,
      ],
      [(shop) => shop.receivePlanned({ 充电板: 300, 控制板: 10 }), [2850, 170], 0],
    ],
  },
  'code locks in the place of all plain ones, for lockers with six and cupboards with one, picked apart as the question advises':
    {
      async open(shop) {
        shop.addGoods(['柜体', '普通锁', '密码锁', '六门柜', '工具柜'])
        await shop.addTemplate('六门柜', '六门柜', { 柜体: 1, 普通锁: 6 })
        await shop.addTemplate('工具柜', '工具柜', { 柜体: 2, 普通锁: 1 })
      },
      steps: [
        [(shop) => shop.buy({ 柜体: [200, 200], 普通锁: [500, 3], 密码锁: [500, 60] }), 71_500, 0],
        [(shop) => shop.plan({ 六门柜: 10, 工具柜: 10 }), 0, 0],
        [(shop) => shop.pick({ 六门柜: 10, 工具柜: 10 }, { 柜体: 30, 密码锁: 70 }), 10_200, 10_200],
        [(shop) => shop.receivePlanned({ 六门柜: 10, 工具柜: 10 }), [5600, 4600], 0], // now [3580.7, 6619.3]
      ],
    },
  'stainless bodies that were picked apart, beside others that were picked together with their doors': {
    async open(shop) {
      shop.addGoods(['冷板', '薄板', '不锈钢板', '粉末', '更衣柜体', '文件柜体', '柜门'])
      await shop.addTemplate('更衣柜体', '更衣柜体', { 冷板: 1.6, 粉末: 1 })
      await shop.addTemplate('文件柜体', '文件柜体', { 冷板: 1, 粉末: 1 })
      await shop.addTemplate('柜门', '柜门', { 薄板: 0.1, 粉末: 0.1 })
    },
    steps: [
      [(shop) => shop.buy({ 冷板: [100, 90], 薄板: [100, 70], 不锈钢板: [100, 300], 粉末: [100, 20] }), 48_000, 0],
      [(shop) => shop.plan({ 更衣柜体: 30, 柜门: 180, 文件柜体: 2 }), 0, 0],
      [(shop) => shop.pick({ 更衣柜体: 30, 柜门: 180 }, { 冷板: 51, 薄板: 19 }), 5920, 5920],
      [(shop) => shop.pick({ 文件柜体: 2 }, { 不锈钢板: 2 }), 600, 6520],
      [(shop) => shop.pick({ 更衣柜体: 30, 柜门: 180, 文件柜体: 2 }, { 粉末: 50 }), 1000, 7520],
      [(shop) => shop.receivePlanned({ 更衣柜体: 30, 柜门: 180, 文件柜体: 2 }), [5190, 1690, 640], 0],
    ],
  },
  'galvanised bodies that were picked apart, beside plain ones that were picked together with those of another customer':
    {
      async open(shop) {
        shop.addGoods(['冷板', '镀锌板', '铆钉', '更衣柜体', '文件柜体', '工具柜体'])
        await shop.addTemplate('更衣柜体', '更衣柜体', { 冷板: 1.6, 铆钉: 50 })
        await shop.addTemplate('文件柜体', '文件柜体', { 冷板: 1, 铆钉: 30 })
        await shop.addTemplate('工具柜体', '工具柜体', { 冷板: 1, 铆钉: 30 })
      },
      steps: [
        [(shop) => shop.buy({ 冷板: [100, 90], 镀锌板: [100, 110], 铆钉: [5000, 0.02] }), 20_100, 0],
        [(shop) => shop.plan({ 工具柜体: 10 }), 0, 0],
        [(shop) => shop.plan({ 更衣柜体: 3, 文件柜体: 30 }), 0, 0],
        [(shop) => shop.pick({ 工具柜体: 10, 文件柜体: 30 }, { 冷板: 44 }), 3960, 3960],
        [(shop) => shop.pick({ 更衣柜体: 3 }, { 镀锌板: 6 }), 660, 4620],
        [(shop) => shop.pick({ 工具柜体: 10, 更衣柜体: 3, 文件柜体: 30 }, { 铆钉: 1350 }), 27, 4647],
        [(shop) => shop.receivePlanned({ 更衣柜体: 3, 文件柜体: 30 }), [663, 2988], 996],
        [(shop) => shop.receivePlanned({ 工具柜体: 10 }), 996, 0],
      ],
    },
  'beach umbrellas and covers, all in a cloth that the customer chooses, in place of two others': {
    async open(shop) {
      shop.addGoods(['伞架', '牛津布', '涤纶布', '格子布', '拉链', '沙滩伞', '伞套'])
      await shop.addTemplate('沙滩伞', '沙滩伞', { 伞架: 1, 牛津布: 3.2 })
      await shop.addTemplate('伞套', '伞套', { 涤纶布: 1.5, 拉链: 1.2 })
    },
    steps: [
      [
        (shop) => shop.buy({ 伞架: [50, 35], 牛津布: [10, 14], 涤纶布: [10, 9], 格子布: [300, 21], 拉链: [100, 1.5] }),
        8430,
        0,
      ],
      [(shop) => shop.plan({ 沙滩伞: 50, 伞套: 50 }), 0, 0],
      [(shop) => shop.pick({ 沙滩伞: 50, 伞套: 50 }, { 伞架: 50, 格子布: 235, 拉链: 60 }), 6775, 6775],
      [(shop) => shop.receivePlanned({ 沙滩伞: 50, 伞套: 50 }), [5110, 1665], 0],
    ],
  },
  'umbrellas and covers in a chosen cloth, when one umbrella is repaired with some of the usual one': {
    async open(shop) {
      shop.addGoods(['伞架', '牛津布', '涤纶布', '格子布', '拉链', '沙滩伞', '伞套'])
      await shop.addTemplate('沙滩伞', '沙滩伞', { 伞架: 1, 牛津布: 3.2 })
      await shop.addTemplate('伞套', '伞套', { 涤纶布: 1.5, 拉链: 1.2 })
    },
    steps: [
      [
        (shop) => shop.buy({ 伞架: [50, 35], 牛津布: [10, 14], 涤纶布: [10, 9], 格子布: [300, 21], 拉链: [100, 1.5] }),
        8430,
        0,
      ],
      [(shop) => shop.plan({ 沙滩伞: 50, 伞套: 50 }), 0, 0],
      [(shop) => shop.pick({ 沙滩伞: 50, 伞套: 50 }, { 伞架: 50, 格子布: 235, 拉链: 60 }), 6775, 6775],
      [(shop) => shop.pick({ 沙滩伞: 50 }, { 牛津布: 3 }), 42, 6817],
      [(shop) => shop.receivePlanned({ 沙滩伞: 50, 伞套: 50 }), [5152, 1665], 0],
    ],
  },
  'umbrellas and covers of the same cloth, both in a chosen one, when one umbrella is repaired with some of the usual one':
    {
      async open(shop) {
        shop.addGoods(['伞架', '牛津布', '格子布', '拉链', '沙滩伞', '伞套'])
        await shop.addTemplate('沙滩伞', '沙滩伞', { 伞架: 1, 牛津布: 3.2 })
        await shop.addTemplate('伞套', '伞套', { 牛津布: 1.5, 拉链: 1.2 })
      },
      steps: [
        [(shop) => shop.buy({ 伞架: [50, 35], 牛津布: [10, 14], 格子布: [300, 21], 拉链: [100, 1.5] }), 8340, 0],
        [(shop) => shop.plan({ 沙滩伞: 50, 伞套: 50 }), 0, 0],
        [(shop) => shop.pick({ 沙滩伞: 50, 伞套: 50 }, { 伞架: 50, 格子布: 235, 拉链: 60 }), 6775, 6775],
        [(shop) => shop.pick({ 沙滩伞: 50 }, { 牛津布: 3 }), 42, 6817],
        [(shop) => shop.receivePlanned({ 沙滩伞: 50, 伞套: 50 }), [5152, 1665], 0],
      ],
    },
  'cloth that was forgotten until one of two kinds of tents was in, and is picked for the open one': {
    async open(shop) {
      shop.addGoods(['帐篷杆', '涤纶布', '双人帐篷', '儿童帐篷'])
      await shop.addTemplate('双人帐篷', '双人帐篷', { 帐篷杆: 2, 涤纶布: 8 })
      await shop.addTemplate('儿童帐篷', '儿童帐篷', { 帐篷杆: 1, 涤纶布: 5 })
    },
    steps: [
      [(shop) => shop.buy({ 帐篷杆: [100, 15], 涤纶布: [500, 9] }), 6000, 0],
      [(shop) => shop.plan({ 双人帐篷: 20, 儿童帐篷: 50 }), 0, 0],
      [(shop) => shop.pick({ 双人帐篷: 20, 儿童帐篷: 50 }, { 帐篷杆: 90 }), 1350, 1350],
      [(shop) => shop.receivePlanned({ 双人帐篷: 20, 儿童帐篷: 25 }), [2040, 1500], -2190],
      [(shop) => shop.pick({ 儿童帐篷: 25 }, { 涤纶布: 410 }), 3690, 1500],
      [(shop) => shop.receivePlanned({ 儿童帐篷: 25 }, { compulsory: 0 }), 1500, 0],
    ],
  },
  'cloth for two kinds of tents that is picked for one, after the other is in': {
    async open(shop) {
      shop.addGoods(['帐篷杆', '涤纶布', '双人帐篷', '儿童帐篷'])
      await shop.addTemplate('双人帐篷', '双人帐篷', { 帐篷杆: 2, 涤纶布: 8 })
      await shop.addTemplate('儿童帐篷', '儿童帐篷', { 帐篷杆: 1, 涤纶布: 5 })
    },
    steps: [
      [(shop) => shop.buy({ 帐篷杆: [100, 15], 涤纶布: [500, 9] }), 6000, 0],
      [(shop) => shop.plan({ 双人帐篷: 20, 儿童帐篷: 50 }), 0, 0],
      [(shop) => shop.pick({ 双人帐篷: 20, 儿童帐篷: 50 }, { 帐篷杆: 90 }), 1350, 1350],
      [(shop) => shop.receivePlanned({ 双人帐篷: 20 }), 2040, -690],
      [(shop) => shop.pick({ 儿童帐篷: 50 }, { 涤纶布: 410 }), 3690, 3000],
      [(shop) => shop.receivePlanned({ 儿童帐篷: 50 }, { compulsory: 0 }), 3000, 0],
    ],
  },
  'wine boxes that are picked together with the calendars of another order, which were forgotten': {
    async open(shop) {
      shop.addGoods(['台历', '礼品袋', '红酒', '木盒', '印字台历', '红酒礼盒'])
      await shop.addTemplate('印字台历', '印字台历', { 台历: 1, 礼品袋: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 台历: [10, 9], 礼品袋: [10, 1.5], 红酒: [12, 38], 木盒: [12, 6] }), 633, 0],
      [(shop) => shop.plan({ 印字台历: 10 }), 0, 0],
      [(shop) => shop.plan({ 红酒礼盒: 12 }), 0, 0],
      [(shop) => shop.pick({ 印字台历: 10, 红酒礼盒: 12 }, { 礼品袋: 10, 红酒: 12, 木盒: 12 }), 543, 543],
      [(shop) => shop.receivePlanned({ 红酒礼盒: 12 }), 528, 15],
      [(shop) => shop.pick({ 印字台历: 10 }, { 台历: 10 }), 90, 105],
      [(shop) => shop.receivePlanned({ 印字台历: 10 }), 105, 0],
    ],
  },
  'more beef for one product, on a picking of its own, when a little less than needed was picked for both': {
    async open(shop) {
      shop.addGoods(['牛肉', '芹菜', '豆瓣', '牛肉馅', '肉酱'])
      await shop.addTemplate('牛肉馅', '牛肉馅', { 牛肉: 0.5, 芹菜: 0.5 })
      await shop.addTemplate('肉酱', '肉酱', { 豆瓣: 0.5, 牛肉: 0.2 })
    },
    steps: [
      [(shop) => shop.buy({ 牛肉: [100, 62], 芹菜: [100, 4.5], 豆瓣: [100, 12] }), 7850, 0],
      [(shop) => shop.plan({ 牛肉馅: 40, 肉酱: 40 }), 0, 0],
      [(shop) => shop.pick({ 牛肉馅: 40, 肉酱: 40 }, { 牛肉: 27.5, 芹菜: 20, 豆瓣: 20 }), 2035, 2035],
      [(shop) => shop.pick({ 肉酱: 40 }, { 牛肉: 6 }), 372, 2407],
      [(shop) => shop.receivePlanned({ 牛肉馅: 40, 肉酱: 40 }), [1307.86, 1099.14], 0],
    ],
  },
  'lockers with code locks from whole boxes, whose rest comes back after the first half was finished': {
    async open(shop) {
      shop.addGoods(['柜体', '普通锁', '密码锁', '六门柜'])
      await shop.addTemplate('六门柜', '六门柜', { 柜体: 1, 普通锁: 6 })
    },
    steps: [
      [(shop) => shop.buy({ 柜体: [100, 200], 普通锁: [600, 3], 密码锁: [600, 30] }), 39_800, 0],
      [(shop) => shop.plan({ 六门柜: 20 }), 0, 0],
      [(shop) => shop.pick({ 六门柜: 20 }, { 柜体: 20, 密码锁: 126 }), 7780, 7780],
      [(shop) => shop.receivePlanned({ 六门柜: 10 }), 3890, 3890],
      [(shop) => shop.giveBack({ 密码锁: 6 }), 180, 3710],
      [(shop) => shop.receivePlanned({ 六门柜: 10 }), 3710, 0],
    ],
  },
  'tarps, two more than planned, when cloth and poles were fetched apart': {
    async open(shop) {
      shop.addGoods(['银胶布', '杆', '绳', '大天幕', '小天幕'])
      await shop.addTemplate('大天幕', '大天幕', { 银胶布: 9, 杆: 2, 绳: 20 })
      await shop.addTemplate('小天幕', '小天幕', { 银胶布: 5, 杆: 2, 绳: 12 })
    },
    steps: [
      [(shop) => shop.buy({ 银胶布: [1100, 16], 杆: [240, 18], 绳: [2300, 0.4] }), 22_840, 0],
      [(shop) => shop.plan({ 大天幕: 100, 小天幕: 20 }), 0, 0],
      [(shop) => shop.pick({ 大天幕: 100, 小天幕: 20 }, { 银胶布: 1034 }), 16_544, 16_544],
      [(shop) => shop.pick({ 大天幕: 100, 小天幕: 20 }, { 杆: 240, 绳: 2257.5 }), 5223, 21_767],
      [(shop) => shop.receivePlanned({ 大天幕: 100 }), 18_800, 2967],
      [(shop) => shop.receivePlanned({ 小天幕: 22 }), 2471.15, 0],
    ],
  },
  'gazebos in the usual cloth, side walls and umbrellas in a chosen one, all in one picking': {
    async open(shop) {
      shop.addGoods(['棚架', '伞架', '涤纶布', '牛津布', '迷彩布', '折叠棚', '围布', '广告伞'])
      await shop.addTemplate('折叠棚', '折叠棚', { 棚架: 1, 牛津布: 13 })
      await shop.addTemplate('围布', '围布', { 牛津布: 6 })
      await shop.addTemplate('广告伞', '广告伞', { 伞架: 1, 涤纶布: 3.2 })
    },
    steps: [
      [
        (shop) => shop.buy({ 棚架: [10, 230], 伞架: [25, 35], 牛津布: [200, 14], 涤纶布: [10, 9], 迷彩布: [800, 17] }),
        19_665,
        0,
      ],
      [(shop) => shop.plan({ 折叠棚: 10, 围布: 100, 广告伞: 25 }), 0, 0],
      [
        (shop) => shop.pick({ 折叠棚: 10, 围布: 100, 广告伞: 25 }, { 棚架: 10, 伞架: 25, 牛津布: 130, 迷彩布: 680 }),
        16_555,
        16_555,
      ],
      // An estimate: exact are 4120, 10,200 and 2235.
      [(shop) => shop.receivePlanned({ 折叠棚: 10, 围布: 100, 广告伞: 25 }), [4832.21, 9852.07, 1870.72], 0],
    ],
  },
  'side walls in a chosen cloth beside an awning to measure, which takes the rest, as the picking says': {
    async open(shop) {
      shop.addGoods(['牛津布', '迷彩布', '帆布', '钢管', '拉链', '围布', '雨棚'])
      await shop.addTemplate('围布', '围布', { 牛津布: 6, 拉链: 2 })
    },
    steps: [
      [
        (shop) => shop.buy({ 牛津布: [200, 14], 迷彩布: [800, 17], 帆布: [100, 26], 钢管: [100, 9], 拉链: [100, 1.5] }),
        20_050,
        0,
      ],
      [(shop) => shop.plan({ 围布: 10, 雨棚: 3 }), 0, 0],
      [(shop) => shop.pick({ 围布: 10, 雨棚: 3 }, { 拉链: 20, 迷彩布: 61, 帆布: 64, 钢管: 63 }), 3298, 3298],
      [(shop) => shop.receivePlanned({ 围布: 10, 雨棚: 3 }), [30, 3268], 0],
    ],
  },
  'dumplings with prawns, of which some got chicken on a picking of its own': {
    async open(shop) {
      shop.addGoods(['猪肉', '虾仁', '鸡肉', '白菜', '三鲜箱', '三鲜袋', '白菜箱'])
      await shop.addTemplate('三鲜箱', '三鲜箱', { 猪肉: 1, 虾仁: 0.5 })
      await shop.addTemplate('三鲜袋', '三鲜袋', { 猪肉: 0.1, 虾仁: 0.05 })
      await shop.addTemplate('白菜箱', '白菜箱', { 猪肉: 1, 白菜: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 猪肉: [100, 28], 虾仁: [100, 85], 鸡肉: [100, 16], 白菜: [100, 2] }), 13_100, 0],
      [(shop) => shop.plan({ 三鲜箱: 20, 三鲜袋: 100, 白菜箱: 10 }), 0, 0],
      [(shop) => shop.pick({ 三鲜箱: 20, 三鲜袋: 100, 白菜箱: 10 }, { 猪肉: 40, 虾仁: 5, 白菜: 10 }), 1565, 1565],
      [(shop) => shop.pick({ 三鲜箱: 20 }, { 鸡肉: 10 }), 160, 1725],
      [(shop) => shop.receivePlanned({ 三鲜箱: 20, 三鲜袋: 100, 白菜箱: 10 }), [720, 705, 300], 0],
    ],
  },
  'old dough in the new one, and more beef in a filling than its template says': {
    async open(shop) {
      shop.addGoods(['面粉', '牛肉', '芹菜', '面团', '牛肉馅'])
      await shop.addTemplate('面团', '面团', { 面粉: 0.7 })
      await shop.addTemplate('牛肉馅', '牛肉馅', { 牛肉: 0.5, 芹菜: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 面粉: [100, 4], 牛肉: [100, 62], 芹菜: [100, 5] }), 7100, 0],
      [(shop) => shop.plan({ 面团: 50 }), 0, 0],
      [(shop) => shop.pick({ 面团: 50 }, { 面粉: 35 }), 140, 140],
      [(shop) => shop.receivePlanned({ 面团: 50 }), 140, 0],
      [(shop) => shop.plan({ 面团: 50, 牛肉馅: 40 }), 0, 0],
      [(shop) => shop.pick({ 面团: 50, 牛肉馅: 40 }, { 面团: 15, 面粉: 24.5, 牛肉: 30, 芹菜: 20 }), 2100, 2100],
      // Now 187.1 and 1912.9: a tenth of the beef is in the dough.
      [(shop) => shop.receivePlanned({ 面团: 50, 牛肉馅: 40 }), [140, 1960], 0],
    ],
  },
  'beef dumplings in bags and boxes, of which those of the second day get more beef on a picking of their own': {
    async open(shop) {
      shop.addGoods(['牛肉', '芹菜', '牛肉箱', '牛肉袋'])
      await shop.addTemplate('牛肉箱', '牛肉箱', { 牛肉: 1.4, 芹菜: 1.4 })
      await shop.addTemplate('牛肉袋', '牛肉袋', { 牛肉: 0.28, 芹菜: 0.28 })
    },
    steps: [
      [(shop) => shop.buy({ 牛肉: [100, 62], 芹菜: [100, 5] }), 6700, 0],
      [(shop) => shop.plan({ 牛肉箱: 19, 牛肉袋: 80 }), 0, 0],
      [(shop) => shop.pick({ 牛肉箱: 5, 牛肉袋: 30 }, { 牛肉: 15.3, 芹菜: 15.3 }), 1025.1, 1025.1],
      [(shop) => shop.receivePlanned({ 牛肉箱: 5, 牛肉袋: 30 }), undefined, -6.7],
      [(shop) => shop.pick({ 牛肉袋: 50 }, { 牛肉: 14, 芹菜: 14 }), 938, 931.3],
      [(shop) => shop.pick({ 牛肉箱: 14 }, { 牛肉: 29.6, 芹菜: 19.6 }), 1933.2, 2864.5],
      [(shop) => shop.receivePlanned({ 牛肉箱: 14, 牛肉袋: 50 }), undefined, 0],
      [async (shop) => (await shop.received())[0], undefined, 0],
    ],
  },
  'umbrellas in a cloth of their own, beside gazebos from whole rolls whose rest stays with them': {
    async open(shop) {
      shop.addGoods(['棚架', '伞架', '牛津布', '迷彩布', '折叠棚', '沙滩伞'])
      await shop.addTemplate('折叠棚', '折叠棚', { 棚架: 1, 牛津布: 13 })
      await shop.addTemplate('沙滩伞', '沙滩伞', { 伞架: 1, 牛津布: 3.2 })
    },
    steps: [
      [(shop) => shop.buy({ 棚架: [20, 230], 伞架: [20, 35], 牛津布: [300, 14], 迷彩布: [100, 17] }), 11_200, 0],
      [(shop) => shop.plan({ 折叠棚: 20, 沙滩伞: 20 }), 0, 0],
      [(shop) => shop.pick({ 折叠棚: 20 }, { 牛津布: 300 }), 4200, 4200],
      [(shop) => shop.pick({ 沙滩伞: 20 }, { 迷彩布: 66 }), 1122, 5322],
      [(shop) => shop.pick({ 折叠棚: 20, 沙滩伞: 20 }, { 棚架: 20, 伞架: 20 }), 5300, 10_622],
      [(shop) => shop.receivePlanned({ 折叠棚: 20, 沙滩伞: 20 }), [8800, 1822], 0],
    ],
  },
  'two fillings that come in one by one, of which the second got the mushrooms of the first': {
    async open(shop) {
      shop.addGoods(['鸡肉', '香菇', '猪肉', '韭菜', '鸡肉馅', '韭菜馅'])
      await shop.addTemplate('鸡肉馅', '鸡肉馅', { 鸡肉: 0.6, 香菇: 0.1 })
      await shop.addTemplate('韭菜馅', '韭菜馅', { 猪肉: 0.5, 韭菜: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 鸡肉: [100, 16], 香菇: [100, 32], 猪肉: [100, 28], 韭菜: [100, 6] }), 8200, 0],
      [(shop) => shop.plan({ 鸡肉馅: 40, 韭菜馅: 40 }), 0, 0],
      [(shop) => shop.pick({ 鸡肉馅: 40, 韭菜馅: 40 }, { 鸡肉: 24, 香菇: 8, 猪肉: 20, 韭菜: 20 }), 1320, 1320],
      [(shop) => shop.receivePlanned({ 鸡肉馅: 40 }), 640, 680],
      [
        async (shop) => {
          await expect(shop.receivePlanned({ 韭菜馅: 40 }, { compulsory: 0 })).rejects.toThrow('香菇的领用数量远超所需')
          await shop.giveBack({ 香菇: 4 })
          await shop.pick({ 韭菜馅: 40 }, { 香菇: 4 })
          await shop.receivePlanned({ 韭菜馅: 40 })
          return shop.received()
        },
        [512, 808],
        0,
      ],
    ],
  },
  'two fillings of which one got the mushrooms of the other, when a little less came in than planned': {
    async open(shop) {
      shop.addGoods(['鸡肉', '香菇', '猪肉', '韭菜', '鸡肉馅', '韭菜馅'])
      await shop.addTemplate('鸡肉馅', '鸡肉馅', { 鸡肉: 0.6, 香菇: 0.1 })
      await shop.addTemplate('韭菜馅', '韭菜馅', { 猪肉: 0.5, 韭菜: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 鸡肉: [100, 16], 香菇: [100, 32], 猪肉: [100, 28], 韭菜: [100, 6] }), 8200, 0],
      [(shop) => shop.plan({ 鸡肉馅: 40, 韭菜馅: 40 }), 0, 0],
      [(shop) => shop.pick({ 鸡肉馅: 40, 韭菜馅: 40 }, { 鸡肉: 24, 香菇: 8, 猪肉: 20, 韭菜: 20 }), 1320, 1320],
      [(shop) => shop.receivePlanned({ 鸡肉馅: 41, 韭菜馅: 39.5 }), [640, 671.5], 8.5],
      [
        async (shop) => void (await expect(shop.endPlan({ compulsory: 0 })).rejects.toThrow('香菇的领用数量远超所需')),
        undefined,
        8.5,
      ],
    ],
  },
  'gift sets with another pen beside parcels without a template, which come in first': {
    async open(shop) {
      shop.addGoods(['金属笔', '钢笔', '本子', '台历', '茶叶', '礼品袋', '礼品套装', '新年礼包'])
      await shop.addTemplate('礼品套装', '礼品套装', { 金属笔: 1, 本子: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 金属笔: [10, 8], 钢笔: [50, 25], 本子: [50, 12], 台历: [50, 14], 茶叶: [50, 46] }),
        4930,
        0,
      ],
      [(shop) => shop.plan({ 礼品套装: 50, 新年礼包: 50 }), 0, 0],
      [(shop) => shop.pick({ 礼品套装: 50, 新年礼包: 50 }, { 钢笔: 50, 本子: 50, 台历: 50, 茶叶: 50 }), 4850, 4850],
      // The picking says that all that is left is for the parcels.
      [(shop) => shop.receivePlanned({ 新年礼包: 50 }), 4250, 600],
      [(shop) => shop.receivePlanned({ 礼品套装: 50 }), 600, 0],
    ],
  },
  'suits and shirts, each with a tie that no template names': {
    async open(shop) {
      shop.addGoods(['毛料', '衬衫布', '领带', '西服', '衬衫'])
      await shop.addTemplate('西服', '西服', { 毛料: 2 })
      await shop.addTemplate('衬衫', '衬衫', { 衬衫布: 1.5 })
    },
    steps: [
      [(shop) => shop.buy({ 毛料: [60, 50], 衬衫布: [45, 16], 领带: [60, 9] }), 4260, 0],
      [(shop) => shop.plan({ 西服: 30, 衬衫: 30 }), 0, 0],
      [(shop) => shop.pick({ 西服: 30, 衬衫: 30 }, { 毛料: 60, 衬衫布: 45, 领带: 60 }), 4260, 4260],
      [(shop) => shop.receivePlanned({ 西服: 30, 衬衫: 30 }), [3270, 990], 0],
    ],
  },
  'two creams, of which one got twice as much of a cheap essence in place of rose oil': {
    async open(shop) {
      shop.addGoods(['油脂', '玫瑰精油', '玫瑰香精', '面霜', '护手霜'], { baseUnit: '千克' })
      await shop.addTemplate('面霜', '面霜', { 油脂: 0.3, 玫瑰精油: 0.004 })
      await shop.addTemplate('护手霜', '护手霜', { 油脂: 0.25, 玫瑰精油: 0.002 })
    },
    steps: [
      [(shop) => shop.buy({ 油脂: [100, 40], 玫瑰精油: [5, 2900], 玫瑰香精: [10, 160] }), 20_100, 0],
      [(shop) => shop.plan({ 面霜: 20, 护手霜: 40 }), 0, 0],
      // Without a question now: [368.80, 528.80]
      [(shop) => shop.pick({ 面霜: 20, 护手霜: 40 }, { 油脂: 16, 玫瑰精油: 0.08, 玫瑰香精: 0.16 }), 897.6, 897.6],
    ],
  },
  'a wheelchair with the wheels of the carts that are picked with it': {
    async open(shop) {
      shop.addGoods(['车架', '车轮', '铝管', '坐垫', '平板推车', '定制轮椅'])
      await shop.addTemplate('平板推车', '平板推车', { 车架: 1, 车轮: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [50, 110], 车轮: [200, 60], 铝管: [50, 30], 坐垫: [5, 60] }), 19_300, 0],
      [(shop) => shop.plan({ 平板推车: 30, 定制轮椅: 1 }), 0, 0],
      [(shop) => shop.pick({ 平板推车: 30, 定制轮椅: 1 }, { 车架: 30, 车轮: 122, 铝管: 6, 坐垫: 1 }), 10_860, 10_860],
      [(shop) => shop.receivePlanned({ 平板推车: 30, 定制轮椅: 1 }), [10_500, 360], 0],
    ],
  },
  'suits and shirts with the badge of a school, when only the template of the shirts names another one': {
    async open(shop) {
      shop.addGoods(['毛料', '衬衫布', '通用校徽', '一中校徽', '西服', '衬衫'])
      await shop.addTemplate('西服', '西服', { 毛料: 2 })
      await shop.addTemplate('衬衫', '衬衫', { 衬衫布: 1.5, 通用校徽: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 毛料: [300, 50], 衬衫布: [150, 16], 一中校徽: [250, 5], 通用校徽: [10, 3] }), 18_680, 0],
      [(shop) => shop.plan({ 西服: 150, 衬衫: 100 }), 0, 0],
      [(shop) => shop.pick({ 西服: 150, 衬衫: 100 }, { 毛料: 300, 衬衫布: 150, 一中校徽: 250 }), 18_650, 18_650],
      [(shop) => shop.receivePlanned({ 西服: 150, 衬衫: 100 }), [15_750, 2900], 0],
    ],
  },
  'trailers for two customers, of which some were picked with a wheelchair': {
    async open(shop) {
      shop.addGoods(['车架', '车轮', '铝管', '坐垫', '拖车', '定制轮椅'])
      await shop.addTemplate('拖车', '拖车', { 车架: 1, 车轮: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [50, 110], 车轮: [200, 60], 铝管: [50, 30], 坐垫: [5, 60] }), 19_300, 0],
      [(shop) => shop.plan({ 拖车: 30 }), 0, 0],
      [(shop) => shop.plan({ '拖车#2': 10 }), 0, 0],
      [(shop) => shop.plan({ 定制轮椅: 1 }), 0, 0],
      [(shop) => shop.pick({ 拖车: 15, 定制轮椅: 1 }, { 车架: 15, 车轮: 32, 铝管: 6, 坐垫: 1 }), 3810, 3810],
      [(shop) => shop.receivePlanned({ 拖车: 15, 定制轮椅: 1 }), [3450, 360], 0],
      [(shop) => shop.pick({ 拖车: 15, '拖车#2': 10 }, { 车架: 25, 车轮: 50 }), 5750, 5750],
      [(shop) => shop.receivePlanned({ 拖车: 15, '拖车#2': 10 }), [3450, 2300], 0],
    ],
  },
  'a few trailers with a wheelchair, then the others': {
    async open(shop) {
      shop.addGoods(['车架', '车轮', '铝管', '坐垫', '拖车', '定制轮椅'])
      await shop.addTemplate('拖车', '拖车', { 车架: 1, 车轮: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [50, 110], 车轮: [200, 60], 铝管: [50, 30], 坐垫: [5, 60] }), 19_300, 0],
      [(shop) => shop.plan({ 拖车: 10, 定制轮椅: 1 }), 0, 0],
      [(shop) => shop.pick({ 拖车: 2, 定制轮椅: 1 }, { 车架: 2, 车轮: 6, 铝管: 6, 坐垫: 1 }), 820, 820],
      [(shop) => shop.receivePlanned({ 拖车: 2, 定制轮椅: 1 }), [460, 360], 0],
      [(shop) => shop.pick({ 拖车: 8 }, { 车架: 8, 车轮: 16 }), 1840, 1840],
      [(shop) => shop.receivePlanned({ 拖车: 8 }), 1840, 0],
    ],
  },
  'most trailers alone, then the last with a wheelchair': {
    async open(shop) {
      shop.addGoods(['车架', '车轮', '铝管', '坐垫', '拖车', '定制轮椅'])
      await shop.addTemplate('拖车', '拖车', { 车架: 1, 车轮: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [50, 110], 车轮: [200, 60], 铝管: [50, 30], 坐垫: [5, 60] }), 19_300, 0],
      [(shop) => shop.plan({ 拖车: 30, 定制轮椅: 1 }), 0, 0],
      [(shop) => shop.pick({ 拖车: 25 }, { 车架: 25, 车轮: 50 }), 5750, 5750],
      [(shop) => shop.receivePlanned({ 拖车: 25 }), 5750, 0],
      [(shop) => shop.pick({ 拖车: 5, 定制轮椅: 1 }, { 车架: 5, 车轮: 12, 铝管: 6, 坐垫: 1 }), 1510, 1510],
      [(shop) => shop.receivePlanned({ 拖车: 5, 定制轮椅: 1 }), [1150, 360], 0],
    ],
  },
  'a few trailers with a wheelchair, then the others, and the first picking is corrected': {
    async open(shop) {
      shop.addGoods(['车架', '车轮', '铝管', '坐垫', '拖车', '定制轮椅'])
      await shop.addTemplate('拖车', '拖车', { 车架: 1, 车轮: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [50, 110], 车轮: [200, 60], 铝管: [50, 30], 坐垫: [5, 60] }), 19_300, 0],
      [(shop) => shop.plan({ 拖车: 10, 定制轮椅: 1 }), 0, 0],
      [(shop) => shop.pick({ 拖车: 2, 定制轮椅: 1 }, { 车架: 2, 车轮: 6, 铝管: 6, 坐垫: 1 }), 820, 820],
      [(shop) => shop.pick({ 拖车: 8 }, { 车架: 8, 车轮: 16 }), 1840, 2660],
      [async (shop) => void (await shop.whileUnaudited(picking, async () => {}, 0)), undefined, 2660],
      [(shop) => shop.receivePlanned({ 拖车: 10, 定制轮椅: 1 }), [2300, 360], 0],
    ],
  },
  'trailers for two customers, of which the last are picked with a wheelchair': {
    async open(shop) {
      shop.addGoods(['车架', '车轮', '铝管', '坐垫', '拖车', '定制轮椅'])
      await shop.addTemplate('拖车', '拖车', { 车架: 1, 车轮: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 车架: [50, 110], 车轮: [200, 60], 铝管: [50, 30], 坐垫: [5, 60] }), 19_300, 0],
      [(shop) => shop.plan({ 拖车: 10 }), 0, 0],
      [(shop) => shop.plan({ '拖车#2': 20 }), 0, 0],
      [(shop) => shop.plan({ 定制轮椅: 1 }), 0, 0],
      [(shop) => shop.pick({ 拖车: 5, '拖车#2': 20 }, { 车架: 25, 车轮: 50 }), 5750, 5750],
      [(shop) => shop.receivePlanned({ 拖车: 5, '拖车#2': 20 }), [1150, 4600], 0],
      [(shop) => shop.pick({ 拖车: 5, 定制轮椅: 1 }, { 车架: 5, 车轮: 12, 铝管: 6, 坐垫: 1 }), 1510, 1510],
      [(shop) => shop.receivePlanned({ 拖车: 5, 定制轮椅: 1 }), [1150, 360], 0],
    ],
  },
  'rose soap and hand cream, of which the soap gets more of a cheap essence on a picking of its own': {
    async open(shop) {
      shop.addGoods(['皂液', '油脂', '玫瑰精油', '玫瑰香精', '玫瑰皂', '护手霜'], { baseUnit: '千克' })
      await shop.addTemplate('玫瑰皂', '玫瑰皂', { 皂液: 1, 玫瑰精油: 0.01 })
      await shop.addTemplate('护手霜', '护手霜', { 油脂: 0.25, 玫瑰精油: 0.005 })
    },
    steps: [
      [(shop) => shop.buy({ 皂液: [100, 16], 油脂: [100, 40], 玫瑰精油: [5, 2900], 玫瑰香精: [10, 160] }), 21_700, 0],
      [(shop) => shop.plan({ 玫瑰皂: 40, 护手霜: 80 }), 0, 0],
      [(shop) => shop.pick({ 玫瑰皂: 10, 护手霜: 20 }, { 皂液: 10, 油脂: 5, 玫瑰精油: 0.2 }), 940, 940],
      [(shop) => shop.pick({ 玫瑰皂: 30 }, { 皂液: 30, 玫瑰香精: 0.6 }), 576, 1516],
      [(shop) => shop.pick({ 护手霜: 60 }, { 油脂: 15, 玫瑰精油: 0.3 }), 1470, 2986],
      [(shop) => shop.receivePlanned({ 玫瑰皂: 40, 护手霜: 80 }), [1026, 1960], 0],
    ],
  },
  'hand cream in glass jars that was picked together with soap, and in usual ones the next day': {
    async open(shop) {
      shop.addGoods(['护手霜', '皂液', '罐子', '玻璃罐', '包装纸', '护手霜罐', '皂块'])
      await shop.addTemplate('护手霜罐', '护手霜罐', { 护手霜: 0.05, 罐子: 1 })
      await shop.addTemplate('皂块', '皂块', { 皂液: 0.1, 包装纸: 1 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({ 护手霜: [100, 28], 皂液: [100, 16], 罐子: [500, 1.4], 玻璃罐: [500, 3.6], 包装纸: [500, 0.2] }),
        7000,
        0,
      ],
      [(shop) => shop.plan({ 护手霜罐: 300, 皂块: 150 }), 0, 0],
      [(shop) => shop.pick({ 护手霜罐: 100, 皂块: 150 }, { 护手霜: 5, 玻璃罐: 100, 皂液: 15, 包装纸: 150 }), 770, 770],
      [(shop) => shop.receivePlanned({ 护手霜罐: 100, 皂块: 150 }), [500, 270], 0],
      [(shop) => shop.pick({ 护手霜罐: 200 }, { 护手霜: 10, 罐子: 200 }), 560, 560],
      [(shop) => shop.receivePlanned({ 护手霜罐: 200 }), 560, 0],
      [async (shop) => (await shop.received())[0], [500, 270], 0],
    ],
  },
  'oak doors whose fittings were forgotten': {
    async open(shop) {
      shop.addGoods(['松木板', '橡木板', '密度板'], { baseUnit: '平方米' })
      shop.addGoods(['门锁', '拉手', '铰链', '大门'])
      await shop.addTemplate('大门', '大门', { 松木板: 2.34, 密度板: 1.89, 门锁: 1, 拉手: 2, 铰链: 3 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({
            松木板: [100, 62],
            橡木板: [100, 168],
            密度板: [100, 26],
            门锁: [100, 38],
            拉手: [100, 11],
            铰链: [100, 5.5],
          }),
        31050,
        0,
      ],
      [(shop) => shop.plan({ 大门: 2 }), 0, 0],
      [(shop) => shop.pick({ 大门: 2 }, { 橡木板: 5, 密度板: 3.78 }), 938.28, 938.28],
      [
        async (shop) => {
          await expect(shop.receivePlanned({ 大门: 2 }, { compulsory: 0 })).rejects.toThrow('门锁、拉手、铰链没有领料')
          return []
        },
        0,
        938.28,
      ],
    ],
  },
  'two creams and soap, of which a cream got some of the cheap oil of the soap in place of shea butter': {
    async open(shop) {
      shop.addGoods(['乳木果油', '霍霍巴油', '甘油', '葵花油', '皂基', '面霜', '护手霜', '皂液'], { baseUnit: '千克' })
      await shop.addTemplate('面霜', '面霜', { 乳木果油: 0.1, 霍霍巴油: 0.05 })
      await shop.addTemplate('护手霜', '护手霜', { 乳木果油: 0.15, 甘油: 0.2 })
      await shop.addTemplate('皂液', '皂液', { 皂基: 0.8, 葵花油: 0.2 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({ 乳木果油: [100, 88], 霍霍巴油: [100, 190], 甘油: [100, 9], 葵花油: [100, 12], 皂基: [100, 14] }),
        31_300,
        0,
      ],
      [(shop) => shop.plan({ 面霜: 20, 护手霜: 20, 皂液: 25 }), 0, 0],
      [
        (shop) =>
          shop.pick({ 面霜: 20, 护手霜: 20, 皂液: 25 }, { 乳木果油: 3, 霍霍巴油: 1, 甘油: 4, 葵花油: 7, 皂基: 20 }),
        854,
        854,
      ],
    ],
  },
  'diffuser liquid and body wash with a cheap essence, when a little less alcohol was weighed': {
    async open(shop) {
      shop.addGoods(['酒精', '表活', '薰衣草精油', '薰衣草香精', '香薰液', '沐浴露'], { baseUnit: '千克' })
      await shop.addTemplate('香薰液', '香薰液', { 酒精: 0.7, 薰衣草精油: 0.1 })
      await shop.addTemplate('沐浴露', '沐浴露', { 表活: 0.35, 薰衣草精油: 0.008 })
    },
    steps: [
      [(shop) => shop.buy({ 酒精: [100, 9], 表活: [100, 17], 薰衣草精油: [10, 620], 薰衣草香精: [10, 60] }), 9400, 0],
      [(shop) => shop.plan({ 香薰液: 15, 沐浴露: 15 }), 0, 0],
      [
        (shop) =>
          shop.pick({ 香薰液: 15, 沐浴露: 15 }, { 酒精: 10.44, 表活: 5.2, 薰衣草精油: 1.505, 薰衣草香精: 0.12 }),
        1122.66,
        1122.66,
      ],
    ],
  },
  'skylight blinds whose cloth was typed too cheap, and that came in with the blinds of another order': {
    async open(shop) {
      shop.addGoods(['遮光布', '卷帘布', '天窗帘', '卷帘'])
      await shop.addTemplate('天窗帘', '天窗帘', { 遮光布: 2 })
      await shop.addTemplate('卷帘', '卷帘', { 卷帘布: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 遮光布: [40, 3] }), 120, 0],
      [(shop) => shop.buy({ 遮光布: [40, 30], 卷帘布: [54, 10] }), 1740, 0],
      [(shop) => shop.plan({ 天窗帘: 20 }), 0, 0],
      [(shop) => shop.plan({ 卷帘: 27 }), 0, 0],
      [(shop) => shop.pick({ 天窗帘: 20 }, { 遮光布: 40 }), 660, 660],
      [(shop) => shop.pick({ 卷帘: 27 }, { 卷帘布: 54 }), 540, 1200],
      [(shop) => shop.receivePlanned({ 天窗帘: 20, 卷帘: 27 }), [660, 540], 0],
      [(shop) => shop.correct('遮光布', 30), undefined, 0],
      [async (shop) => (await shop.received())[0], [1200, 540], 0],
    ],
  },
  'coffees of a week, of which one is roasted from the beans of the other on the second day': {
    async open(shop) {
      shop.addGoods(['埃塞生豆', '哥伦比亚生豆', '埃塞熟豆', '哥伦比亚熟豆'], { baseUnit: '千克' })
      await shop.addTemplate('埃塞熟豆', '埃塞熟豆', { 埃塞生豆: 1.2 })
      await shop.addTemplate('哥伦比亚熟豆', '哥伦比亚熟豆', { 哥伦比亚生豆: 1.2 })
    },
    steps: [
      [(shop) => shop.buy({ 埃塞生豆: [100, 60], 哥伦比亚生豆: [200, 50] }), 16_000, 0],
      [(shop) => shop.plan({ 埃塞熟豆: 60, 哥伦比亚熟豆: 60 }), 0, 0],
      [(shop) => shop.pick({ 埃塞熟豆: 30, 哥伦比亚熟豆: 30 }, { 埃塞生豆: 36, 哥伦比亚生豆: 36 }), 3960, 3960],
      [(shop) => shop.receivePlanned({ 埃塞熟豆: 30, 哥伦比亚熟豆: 30 }), [2160, 1800], 0],
      [
        async (shop) => {
          const both = shop.pick({ 埃塞熟豆: 30, 哥伦比亚熟豆: 30 }, { 哥伦比亚生豆: 72 }, '', '1', { compulsory: 0 })
          await expect(both).rejects.toThrow('如果用哥伦比亚生豆代替埃塞生豆')
          for (const coffee of ['埃塞熟豆', '哥伦比亚熟豆']) await shop.pick({ [coffee]: 30 }, { 哥伦比亚生豆: 36 })
        },
        undefined,
        3600,
      ],
      [(shop) => shop.receivePlanned({ 埃塞熟豆: 30, 哥伦比亚熟豆: 30 }), [1800, 1800], 0],
    ],
  },
  'blinds in another cloth and rails for ten others, both picked by themselves as the question advises': {
    async open(shop) {
      shop.addGoods(['卷帘布', '阳光布', '侧轨'], { baseUnit: '米' })
      shop.addGoods(['制头', '卷帘', '大卷帘'])
      await shop.addTemplate('卷帘', '卷帘', { 卷帘布: 1.8, 制头: 1 })
      await shop.addTemplate('大卷帘', '大卷帘', { 卷帘布: 2.7, 制头: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 卷帘布: [200, 22], 阳光布: [100, 39], 侧轨: [100, 16], 制头: [100, 6] }), 10_500, 0],
      [(shop) => shop.plan({ 卷帘: 10, 大卷帘: 30 }), 0, 0],
      [(shop) => shop.pick({ 卷帘: 10, 大卷帘: 30 }, { 卷帘布: 81, 制头: 40 }), 2022, 2022],
      [(shop) => shop.pick({ 卷帘: 10 }, { 阳光布: 19 }), 741, 2763],
      [(shop) => shop.pick({ 大卷帘: 10 }, { 侧轨: 32 }), 512, 3275],
      [(shop) => shop.receivePlanned({ 卷帘: 10, 大卷帘: 30 }), [801, 2474], 0],
    ],
  },
  'slippers of leather and of fleece, of which the second ones use the rest of the first bag of soles': {
    async open(shop) {
      shop.addGoods(['二层皮', '珊瑚绒', '拖鞋底', '皮拖鞋', '棉拖鞋'])
      await shop.addTemplate('皮拖鞋', '皮拖鞋', { 二层皮: 1.6, 拖鞋底: 1 })
      await shop.addTemplate('棉拖鞋', '棉拖鞋', { 珊瑚绒: 0.22, 拖鞋底: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 二层皮: [200, 9], 珊瑚绒: [20, 18], 拖鞋底: [200, 4.5] }), 3060, 0],
      [(shop) => shop.plan({ 皮拖鞋: 100, 棉拖鞋: 50 }), 0, 0],
      [(shop) => shop.pick({ 皮拖鞋: 60 }, { 二层皮: 96, 拖鞋底: 100 }), 1314, 1314],
      [(shop) => shop.pick({ 皮拖鞋: 40, 棉拖鞋: 50 }, { 二层皮: 64, 珊瑚绒: 11, 拖鞋底: 50 }), 999, 2313],
      [(shop) => shop.receivePlanned({ 皮拖鞋: 100, 棉拖鞋: 50 }), [1890, 423], 0],
    ],
  },
  'blinds of a cancelled order, whose materials come back with the rests of the rolls': {
    async open(shop) {
      shop.addGoods(['卷帘布', '卷管', '粗卷管', '制头', '卷帘', '大卷帘'])
      await shop.addTemplate('卷帘', '卷帘', { 卷帘布: 1.8, 卷管: 1.2, 制头: 1 })
      await shop.addTemplate('大卷帘', '大卷帘', { 卷帘布: 2.7, 粗卷管: 1.8, 制头: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 卷帘布: [100, 22], 卷管: [100, 9], 粗卷管: [100, 15], 制头: [100, 6] }), 5200, 0],
      [(shop) => shop.plan({ 卷帘: 10 }), 0, 0],
      [(shop) => shop.plan({ 大卷帘: 8 }), 0, 0],
      [(shop) => shop.pick({ 卷帘: 10, 大卷帘: 8 }, { 卷帘布: 60, 卷管: 12, 粗卷管: 17.4, 制头: 18 }), 1797, 1797],
      [
        async (shop) => {
          const back = { 卷帘布: 42, 粗卷管: 17.4, 制头: 8 }
          await expect(shop.giveBack(back, { compulsory: 0 })).rejects.toThrow('其中一张计划取消了大卷帘')
          return []
        },
        0,
        1797,
      ],
    ],
  },
  'gift boxes for two customers, for some of which the materials are fetched with a roll of labels': {
    async open(shop) {
      shop.addGoods(['咖啡', '巧克力', '礼盒', '标签', '小礼盒'])
      await shop.addTemplate('小礼盒', '小礼盒', { 咖啡: 1, 巧克力: 1, 礼盒: 1, 标签: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 咖啡: [300, 15], 巧克力: [300, 12], 礼盒: [300, 9], 标签: [1000, 0.1] }), 10_900, 0],
      [(shop) => shop.plan({ 小礼盒: 100 }), 0, 0],
      [(shop) => shop.plan({ '小礼盒#2': 50 }), 0, 0],
      [
        async (shop) => {
          const materials = { 咖啡: 125, 巧克力: 125, 礼盒: 125, 标签: 500 }
          const proposed = shop.pick({ 小礼盒: 100, '小礼盒#2': 50 }, materials, '', '1', { compulsory: 0 })
          await expect(proposed).rejects.toThrow('不足以生产各计划的全部小礼盒')
        },
        undefined,
        0,
      ],
    ],
  },
  'counters that get lamps beside showcases, whose template alone names lamps': {
    async open(shop) {
      shop.addGoods(['板材', '射灯', '收银台', '展示柜'])
      await shop.addTemplate('收银台', '收银台', { 板材: 9 })
      await shop.addTemplate('展示柜', '展示柜', { 板材: 16, 射灯: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 板材: [500, 38], 射灯: [100, 35] }), 22500, 0],
      [(shop) => shop.plan({ 收银台: 5, 展示柜: 10 }), 0, 0],
      [(shop) => shop.pick({ 收银台: 5, 展示柜: 10 }, { 板材: 205, 射灯: 30 }), 8840, 8840],
      [(shop) => shop.receivePlanned({ 收银台: 2, 展示柜: 5 }, { compulsory: 0 }), undefined, 4766],
      [
        async (shop) => {
          await expect(shop.receivePlanned({ 收银台: 3, 展示柜: 5 }, { compulsory: 0 })).rejects.toThrow(
            '射灯的领用数量远超所需',
          )
          return []
        },
        0,
        4766,
      ],
    ],
  },
  'pads of a cancelled order, whose materials come back with the rest of a roll of leather, while the other pads had some waste':
    {
      async open(shop) {
        shop.addGoods(['多层板', '泡棉', '高密棉', '皮革', '加厚靠垫', '坐垫'])
        await shop.addTemplate('加厚靠垫', '加厚靠垫', { 多层板: 0.3, 高密棉: 0.36, 皮革: 0.65 })
        await shop.addTemplate('坐垫', '坐垫', { 多层板: 0.12, 泡棉: 0.12, 皮革: 0.25 })
      },
      steps: [
        [(shop) => shop.buy({ 多层板: [100, 48], 泡棉: [100, 40], 高密棉: [100, 72], 皮革: [200, 38] }), 23_600, 0],
        [(shop) => shop.plan({ 加厚靠垫: 120 }), 0, 0],
        [(shop) => shop.plan({ 坐垫: 60 }), 0, 0],
        [
          (shop) => shop.pick({ 加厚靠垫: 120, 坐垫: 60 }, { 多层板: 45, 泡棉: 7.5, 高密棉: 45, 皮革: 120 }),
          10_260,
          10_260,
        ],
        // The roll had 27 m more than both need, of which the others have wasted 4.
        [(shop) => shop.giveBack({ 多层板: 7.5, 泡棉: 7.5, 皮革: 38 }), 2104, 8156],
        [async (shop) => void (await shop.endPlan()), undefined, 8156],
        [(shop) => shop.receivePlanned({ 加厚靠垫: 120 }), 8156, 0],
      ],
    },
  'pads of a cancelled order, whose boards had been fetched a day before the leather': {
    async open(shop) {
      shop.addGoods(['多层板', '皮革', '螺母', '坐垫', '靠垫'])
      await shop.addTemplate('坐垫', '坐垫', { 多层板: 0.1, 皮革: 0.25, 螺母: 4 })
      await shop.addTemplate('靠垫', '靠垫', { 多层板: 0.3, 皮革: 0.5, 螺母: 6 })
    },
    steps: [
      [(shop) => shop.buy({ 多层板: [100, 50], 皮革: [200, 40], 螺母: [2000, 0.5] }), 14_000, 0],
      [(shop) => shop.plan({ 坐垫: 100 }), 0, 0],
      [(shop) => shop.plan({ 靠垫: 40 }), 0, 0],
      [(shop) => shop.pick({ 坐垫: 100, 靠垫: 40 }, { 多层板: 22 }), 1100, 1100],
      // The leather has not been fetched when the customer cancels.
      [(shop) => shop.giveBack({ 多层板: 12 }, { compulsory: 0 }), 600, 500],
      [async (shop) => void (await shop.endPlan()), undefined, 500],
      [(shop) => shop.pick({ 坐垫: 100 }, { 皮革: 25, 螺母: 400 }), 1200, 1700],
      [(shop) => shop.receivePlanned({ 坐垫: 100 }), 1700, 0],
    ],
  },
  'pet food for two shops, one of which has its own stickers': {
    async open(shop) {
      shop.addGoods(['猫粮', '袋子', '贴纸', '店贴', '小包'])
      await shop.addTemplate('小包', '小包', { 猫粮: 1, 袋子: 1, 贴纸: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 猫粮: [500, 9], 袋子: [500, 1.1], 贴纸: [500, 0.1], 店贴: [500, 0.2] }), 5200, 0],
      [(shop) => shop.plan({ 小包: 200 }), 0, 0],
      [(shop) => shop.plan({ '小包#2': 100 }), 0, 0],
      [
        (shop) => {
          const materials = { 猫粮: 300, 袋子: 300, 贴纸: 200, 店贴: 100 }
          return shop.pick({ 小包: 200, '小包#2': 100 }, materials, '', '1', { compulsory: 0 })
        },
        3070,
        3070,
      ],
    ],
  },
  'washstands and a mirror cabinet for two customers, whose boards are cut on the first day, from whole sheets': {
    async open(shop) {
      shop.addGoods(['防水板', '镜片', '铰链', '浴室柜', '镜柜'])
      await shop.addTemplate('浴室柜', '浴室柜', { 防水板: 4, 铰链: 4 })
      await shop.addTemplate('镜柜', '镜柜', { 防水板: 1.5, 镜片: 0.9, 铰链: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 防水板: [100, 65], 镜片: [10, 70], 铰链: [100, 6] }), 7800, 0],
      [(shop) => shop.plan({ 浴室柜: 16 }), 0, 0],
      [(shop) => shop.plan({ 镜柜: 1 }), 0, 0],
      // Nothing is missing for either: the hinges are fetched later.
      [(shop) => shop.pick({ 浴室柜: 16, 镜柜: 1 }, { 防水板: 72, 镜片: 4 }, '', '1', { compulsory: 0 }), 4960, 4960],
    ],
  },
  'pads of which some are cancelled after a common picking, and whose materials come back': {
    async open(shop) {
      shop.addGoods(['多层板', '皮革', '靠垫', '坐垫'])
      await shop.addTemplate('靠垫', '靠垫', { 多层板: 0.3, 皮革: 0.5 })
      await shop.addTemplate('坐垫', '坐垫', { 多层板: 0.1, 皮革: 0.25 })
    },
    steps: [
      [(shop) => shop.buy({ 多层板: [100, 49], 皮革: [100, 40] }), 8900, 0],
      [(shop) => shop.plan({ 靠垫: 60, 坐垫: 40 }), 0, 0],
      [(shop) => shop.pick({ 靠垫: 60, 坐垫: 40 }, { 多层板: 25, 皮革: 45 }), 3025, 3025],
      [(shop) => shop.giveBack({ 多层板: 1, 皮革: 2.5 }), 149, 2876],
      [(shop) => shop.receivePlanned({ 靠垫: 60, 坐垫: 30 }), [2082, 447], 347],
      [async (shop) => void (await shop.endPlan()), undefined, 0],
      // The materials of ten seats are not for the other thirty.
      [async (shop) => (await shop.received())[0], [2368, 508], 0],
    ],
  },
  'cushions and beds of two days, of which the second uses the rest of the first roll of canvas': {
    async open(shop) {
      shop.addGoods(['帆布', '绒布', '填充棉', '狗垫', '小窝'])
      await shop.addTemplate('狗垫', '狗垫', { 帆布: 1.6, 填充棉: 1.2 })
      await shop.addTemplate('小窝', '小窝', { 绒布: 0.9, 填充棉: 0.6 })
    },
    steps: [
      [(shop) => shop.buy({ 帆布: [300, 15], 绒布: [200, 22], 填充棉: [300, 14] }), 13_100, 0],
      [(shop) => shop.plan({ 狗垫: 100, 小窝: 100 }), 0, 0],
      [(shop) => shop.pick({ 狗垫: 50, 小窝: 50 }, { 帆布: 95, 绒布: 40, 填充棉: 90 }), 3565, 3565],
      [(shop) => shop.pick({ 狗垫: 50, 小窝: 50 }, { 帆布: 65, 绒布: 60, 填充棉: 90 }), 3555, 7120],
      [(shop) => shop.receivePlanned({ 狗垫: 100, 小窝: 100 }), [4080, 3040], 0],
    ],
  },
  'spare taps beside washstands, which were once fetched with the materials and came in with the products': {
    async open(shop) {
      shop.addGoods(['防水板', '铰链', '普通龙头', '浴室柜'])
      await shop.addTemplate('浴室柜', '浴室柜', { 防水板: 4, 铰链: 4, 普通龙头: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 防水板: [100, 65], 铰链: [100, 6], 普通龙头: [100, 95] }), 16_600, 0],
      [(shop) => shop.plan({ 浴室柜: 8, 普通龙头: 2 }), 0, 0],
      [(shop) => shop.pick({ 浴室柜: 8, 普通龙头: 2 }, { 防水板: 32, 铰链: 32, 普通龙头: 10 }), 3222, 3222],
      [(shop) => shop.receivePlanned({ 浴室柜: 8, 普通龙头: 2 }), [3032, 190], 0],
      [(shop) => shop.plan({ 浴室柜: 8, 普通龙头: 2 }), 0, 0],
      // They are still bought goods, so the waste of the washstands is not theirs.
      [
        (shop) =>
          shop.pick({ 浴室柜: 8, 普通龙头: 2 }, { 防水板: 33, 铰链: 32, 普通龙头: 8 }, '', '1', { compulsory: 0 }),
        3097,
        3097,
      ],
      [
        async (shop) => {
          const receipt = shop.receivePlanned({ 浴室柜: 8, 普通龙头: 2 }, { compulsory: 0 })
          await expect(receipt).rejects.toThrow('普通龙头是采购的商品')
          return []
        },
        0,
        3097,
      ],
    ],
  },
  'crystal bracelets of which 20 get larger agates, beside agate necklaces': {
    async open(shop) {
      shop.addGoods(['水晶珠', '玛瑙珠', '水晶手链', '玛瑙项链'])
      await shop.addTemplate('水晶手链', '水晶手链', { 水晶珠: 18 })
      await shop.addTemplate('玛瑙项链', '玛瑙项链', { 玛瑙珠: 40 })
    },
    steps: [
      [(shop) => shop.buy({ 水晶珠: [900, 1], 玛瑙珠: [3000, 4] }), 12_900, 0],
      [(shop) => shop.plan({ 水晶手链: 50, 玛瑙项链: 50 }), 0, 0],
      [
        async (shop) => {
          const materials = { 水晶珠: 540, 玛瑙珠: 2220 }
          const both = shop.pick({ 水晶手链: 50, 玛瑙项链: 50 }, materials, '', '1', { compulsory: 0 })
          await expect(both).rejects.toThrow('如果用玛瑙珠代替水晶珠')
          await shop.pick({ 水晶手链: 50 }, { 水晶珠: 540, 玛瑙珠: 220 })
          await shop.pick({ 玛瑙项链: 50 }, { 玛瑙珠: 2000 })
        },
        undefined,
        9420,
      ],
      [(shop) => shop.receivePlanned({ 水晶手链: 50, 玛瑙项链: 50 }), [1420, 8000], 0],
    ],
  },
  'washstands for two customers, of which one wants better taps for some': {
    async open(shop) {
      shop.addGoods(['防水板', '铰链', '普通龙头', '感应龙头', '浴室柜'])
      await shop.addTemplate('浴室柜', '浴室柜', { 防水板: 4, 铰链: 4, 普通龙头: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 防水板: [100, 65], 铰链: [100, 6], 普通龙头: [100, 95], 感应龙头: [20, 460] }), 25_800, 0],
      [(shop) => shop.plan({ 浴室柜: 10 }), 0, 0],
      [(shop) => shop.plan({ '浴室柜#2': 10 }), 0, 0],
      [
        async (shop) => {
          const materials = { 防水板: 80, 铰链: 80, 普通龙头: 16, 感应龙头: 4 }
          const together = shop.pick({ 浴室柜: 10, '浴室柜#2': 10 }, materials, '', '1', { compulsory: 0 })
          await expect(together).rejects.toThrow('感应龙头不在生产模板中')
        },
        undefined,
        0,
      ],
    ],
  },
  'cat trees and beds, which get what the trees have left of the velvet': {
    async open(shop) {
      shop.addGoods(['木板', '绒布', '填充棉', '猫爬架', '大窝'])
      await shop.addTemplate('猫爬架', '猫爬架', { 木板: 1.2, 绒布: 1.6 })
      await shop.addTemplate('大窝', '大窝', { 绒布: 1.8, 填充棉: 1.6 })
    },
    steps: [
      [(shop) => shop.buy({ 木板: [200, 38], 绒布: [300, 22], 填充棉: [100, 14] }), 15_600, 0],
      [(shop) => shop.plan({ 猫爬架: 100, 大窝: 40 }), 0, 0],
      [(shop) => shop.pick({ 猫爬架: 100 }, { 木板: 120, 绒布: 200 }), 8960, 8960],
      [(shop) => shop.pick({ 大窝: 40 }, { 绒布: 32, 填充棉: 64 }), 1600, 10_560],
      [(shop) => shop.receivePlanned({ 猫爬架: 100, 大窝: 40 }, { compulsory: 0 }), [8080, 2480], 0],
    ],
  },
  'zip bags for two customers, of whom one orders fewer after they were picked, when the thread stays': {
    async open(shop) {
      shop.addGoods(['帆布', '拉链', '织带', '缝线', '拉链袋'])
      await shop.addTemplate('拉链袋', '拉链袋', { 帆布: 0.7, 拉链: 1, 织带: 1.4, 缝线: 0.01 })
    },
    steps: [
      [(shop) => shop.buy({ 帆布: [1000, 9], 拉链: [1000, 1.5], 织带: [1000, 0.8], 缝线: [100, 4] }), 11_700, 0],
      [(shop) => shop.plan({ '拉链袋#2': 500 }), 0, 0],
      [(shop) => shop.plan({ 拉链袋: 100 }), 0, 0],
      [(shop) => shop.pick({ '拉链袋#2': 500, 拉链袋: 100 }, { 帆布: 420, 拉链: 600, 织带: 840, 缝线: 6 }), 5376, 5376],
      [
        async (shop) => {
          const back = { 帆布: 21, 拉链: 30, 织带: 42 }
          await expect(shop.giveBack(back, { compulsory: 0 })).rejects.toThrow('其中一张计划取消了拉链袋')
          return []
        },
        0,
        5376,
      ],
    ],
  },
  'pallets of which half got treated boards, before boards of the same kind are sawn with much waste': {
    async open(shop) {
      shop.addGoods(['原木', '板条', '热处理板条', '底方', '托盘'])
      await shop.addTemplate('板条', '板条', { 原木: 0.003 })
      await shop.addTemplate('托盘', '托盘', { 板条: 13, 底方: 3 })
    },
    steps: [
      [(shop) => shop.buy({ 原木: [60, 1500], 板条: [2000, 4], 热处理板条: [2000, 6], 底方: [1000, 16] }), 126_000, 0],
      [(shop) => shop.plan({ 托盘: 100 }), 0, 0],
      [(shop) => shop.pick({ 托盘: 50 }, { 热处理板条: 650, 底方: 150 }, '托盘'), 6300, 6300],
      [(shop) => shop.receivePlanned({ 托盘: 50 }), 6300, 0],
      [(shop) => shop.pick({ 托盘: 50 }, { 板条: 650, 底方: 150 }, '托盘'), 5000, 5000],
      [(shop) => shop.receivePlanned({ 托盘: 50 }), 5000, 0],
      [(shop) => shop.plan({ 板条: 2000 }), 0, 0],
      [(shop) => shop.pick({ 板条: 2000 }, { 原木: 7 }, '板条'), 10_500, 10_500],
      [(shop) => shop.receivePlanned({ 板条: 1500 }), 6750, 3750],
      [(shop) => shop.receivePlanned({ 板条: 500 }), 2625, 0],
      [async () => bills.find({ kinds: [finishedGoods] }).map(({ id }) => id), [6300, 5000, 7875, 2625], 0],
    ],
  },
  'jam with the rest of the last batch, which costs as usual': {
    async open(shop) {
      shop.addGoods(['草莓', '白糖', '草莓酱'], { baseUnit: '千克' })
      await shop.addTemplate('草莓酱', '草莓酱', { 草莓: 1, 白糖: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 草莓: [200, 18], 白糖: [200, 6] }), 4800, 0],
      [(shop) => shop.plan({ 草莓酱: 40 }), 0, 0],
      [(shop) => shop.pick({ 草莓酱: 40 }, { 草莓: 40, 白糖: 20 }), 840, 840],
      [(shop) => shop.receivePlanned({ 草莓酱: 40 }), 840, 0],
      [(shop) => shop.plan({ 草莓酱: 40 }), 0, 0],
      [(shop) => shop.pick({ 草莓酱: 40 }, { 草莓: 29, 白糖: 14.5, 草莓酱: 11 }), 840, 840],
      [(shop) => shop.receivePlanned({ 草莓酱: 40 }, { compulsory: 0 }), 840, 0],
    ],
  },
  'a part of an order is cancelled, whose materials come back with the rests of the drums': {
    async open(shop) {
      shop.addGoods(['三芯电缆', '普通插头', '端子', '插座', '电源线', '延长线'])
      await shop.addTemplate('电源线', '电源线', { 三芯电缆: 1.8, 普通插头: 1, 端子: 3 })
      await shop.addTemplate('延长线', '延长线', { 三芯电缆: 5, 普通插头: 1, 插座: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 三芯电缆: [1000, 2.6], 普通插头: [500, 0.9], 端子: [1000, 0.12], 插座: [200, 2.2] }),
        3610,
        0,
      ],
      [(shop) => shop.plan({ 电源线: 100 }), 0, 0],
      [(shop) => shop.plan({ 延长线: 50 }), 0, 0],
      [
        (shop) => shop.pick({ 电源线: 100, 延长线: 50 }, { 三芯电缆: 500, 普通插头: 200, 端子: 300, 插座: 100 }),
        1736,
        1736,
      ],
      [
        async (shop) => {
          const back = { 三芯电缆: 170, 普通插头: 70, 插座: 70 }
          await expect(shop.giveBack(back, { compulsory: 0 })).rejects.toThrow('其中一张计划取消了延长线')
        },
        undefined,
        1736,
      ],
    ],
  },
  'a tank to measure whose glass was picked apart, and lamps for the usual ones': {
    open: async (shop) => {
      shop.addGoods(['厚玻璃', '薄玻璃', '硅胶', '纸箱', '灯', '定制缸', '鱼缸'])
      await shop.addTemplate('鱼缸', '鱼缸', { 薄玻璃: 1, 硅胶: 0.5, 纸箱: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 厚玻璃: [100, 58], 薄玻璃: [100, 28], 硅胶: [100, 14], 纸箱: [100, 7], 灯: [50, 85] }),
        14_950,
        0,
      ],
      [(shop) => shop.plan({ 定制缸: 1, 鱼缸: 20 }), 0, 0],
      [(shop) => shop.pick({ 定制缸: 1 }, { 厚玻璃: 4 }), 232, 232],
      [(shop) => shop.pick({ 鱼缸: 20 }, { 薄玻璃: 20 }), 560, 792],
      [
        async (shop) => {
          const together = shop.pick({ 定制缸: 1, 鱼缸: 20 }, { 硅胶: 12, 纸箱: 20, 灯: 20 }, '', '1', {
            compulsory: 0,
          })
          await expect(together).rejects.toThrow('本单剩下的材料（包括其他成品的损耗和代用材料）也会计入其成本')
        },
        undefined,
        792,
      ],
      // The silicone of the tank to measure is picked by itself.
      [(shop) => shop.pick({ 鱼缸: 20 }, { 硅胶: 10, 纸箱: 20, 灯: 20 }), 1980, 2772],
      [(shop) => shop.pick({ 定制缸: 1 }, { 硅胶: 2 }), 28, 2800],
      [(shop) => shop.receivePlanned({ 定制缸: 1, 鱼缸: 20 }), [260, 2540], 0],
    ],
  },
  'noodles that lose weight when they dry, of which the first picking named both kinds, but had the flour for one': {
    async open(shop) {
      shop.addGoods(['面粉', '荞麦粉', '细面', '荞麦面', '盐'])
      await shop.addTemplate('细面', '细面', { 面粉: 1, 盐: 0.02 })
      await shop.addTemplate('荞麦面', '荞麦面', { 荞麦粉: 0.4, 面粉: 0.6, 盐: 0.02 })
    },
    steps: [
      [(shop) => shop.buy({ 面粉: [2000, 4], 荞麦粉: [500, 10], 盐: [500, 2] }), 14_000, 0],
      [(shop) => shop.plan({ 细面: 500, 荞麦面: 150 }), 0, 0],
      [(shop) => shop.pick({ 细面: 500, 荞麦面: 150 }, { 面粉: 505, 盐: 10 }), 2040, 2040],
      [(shop) => shop.receivePlanned({ 细面: 460 }), 1858.4, 181.6],
      [(shop) => shop.pick({ 荞麦面: 150 }, { 荞麦粉: 60, 面粉: 90, 盐: 3 }), 966, 1147.6],
      [(shop) => shop.receivePlanned({ 荞麦面: 138 }), 888.72, 258.88],
      [async (shop) => void (await shop.endPlan()), undefined, 0],
      [async (shop) => shop.received(), [2040, 966], 0],
    ],
  },
  'a sleeve of two metres round each cable, whose last roll comes back': {
    async open(shop) {
      shop.addGoods(['三芯电缆', '双芯电缆', '编织管', '电源线', '灯线'])
      await shop.addTemplate('电源线', '电源线', { 三芯电缆: 2 })
      await shop.addTemplate('灯线', '灯线', { 双芯电缆: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 三芯电缆: [100, 3], 双芯电缆: [50, 2], 编织管: [400, 3] }), 1600, 0],
      [(shop) => shop.plan({ 电源线: 50, 灯线: 100 }), 0, 0],
      [(shop) => shop.pick({ 电源线: 50, 灯线: 100 }, { 三芯电缆: 100, 双芯电缆: 50, 编织管: 350 }), 1450, 1450],
      [(shop) => shop.giveBack({ 编织管: 50 }), 150, 1300],
      [(shop) => shop.receivePlanned({ 电源线: 50, 灯线: 100 }), [600, 700], 0],
    ],
  },
  'umbrellas whose frames come in boxes, beside bags with better zips': {
    async open(shop) {
      shop.addGoods(['黑胶布', '大骨架', '帆布', '拉链', '防水拉链', '高尔夫伞', '拉链袋'])
      await shop.addTemplate('高尔夫伞', '高尔夫伞', { 黑胶布: 1.6, 大骨架: 1 })
      await shop.addTemplate('拉链袋', '拉链袋', { 帆布: 0.7, 拉链: 1 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({ 黑胶布: [1000, 10], 大骨架: [600, 18], 帆布: [100, 9], 拉链: [100, 1.5], 防水拉链: [100, 5] }),
        22_350,
        0,
      ],
      [(shop) => shop.plan({ 高尔夫伞: 500, 拉链袋: 100 }), 0, 0],
      [
        (shop) =>
          shop.pick({ 高尔夫伞: 500, 拉链袋: 100 }, { 黑胶布: 800, 大骨架: 540, 帆布: 70, 防水拉链: 100 }, '', '1', {
            compulsory: 0,
          }),
        18_850,
        18_850,
      ],
    ],
  },
  'a small spice mix, whose picking also named the base, of which two per cent more came in than planned': {
    async open(shop) {
      shop.addGoods(['辣椒', '盐', '菜油', '香辣粉', '清油底料'])
      await shop.addTemplate('香辣粉', '香辣粉', { 辣椒: 0.5, 盐: 0.5 })
      await shop.addTemplate('清油底料', '清油底料', { 菜油: 0.6, 辣椒: 0.15 })
    },
    steps: [
      [(shop) => shop.buy({ 辣椒: [500, 30], 盐: [100, 2], 菜油: [500, 13] }), 21_700, 0],
      [(shop) => shop.plan({ 香辣粉: 10, 清油底料: 350 }), 0, 0],
      [(shop) => shop.pick({ 香辣粉: 10, 清油底料: 350 }, { 辣椒: 5, 盐: 5 }), 160, 160],
      [(shop) => shop.pick({ 清油底料: 350 }, { 菜油: 210, 辣椒: 52.5 }), 4305, 4465],
      [(shop) => shop.receivePlanned({ 香辣粉: 10 }), 160, 4305],
      [(shop) => shop.receivePlanned({ 清油底料: 357 }), 4305, 0],
      [async (shop) => shop.received(), [160, 4305], 0],
    ],
  },
  'lamps of which the first ones are old ones with a new shade, which costs as usual': {
    async open(shop) {
      shop.addGoods(['灯座', '灯罩', '台灯'])
      await shop.addTemplate('台灯', '台灯', { 灯座: 1, 灯罩: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 灯座: [200, 24], 灯罩: [200, 15] }), 7800, 0],
      [(shop) => shop.plan({ 台灯: 50 }), 0, 0],
      [(shop) => shop.pick({ 台灯: 50 }, { 灯座: 50, 灯罩: 50 }), 1950, 1950],
      [(shop) => shop.receivePlanned({ 台灯: 50 }), 1950, 0],
      [(shop) => shop.plan({ 台灯: 80 }), 0, 0],
      [(shop) => shop.pick({ 台灯: 50 }, { 台灯: 50, 灯罩: 50 }), 2700, 2700],
      [(shop) => shop.receivePlanned({ 台灯: 50 }, { compulsory: 0 }), 2700, 0],
    ],
  },
  'tables of one restaurant that shall have oak after the pine was fetched for two': {
    async open(shop) {
      shop.addGoods(['松木板', '橡木板'], { baseUnit: '平方米' })
      shop.addGoods(['椅架', '桌架', '餐椅', '方桌'])
      await shop.addTemplate('餐椅', '餐椅', { 椅架: 1, 松木板: 0.22 })
      await shop.addTemplate('方桌', '方桌', { 桌架: 1, 松木板: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 椅架: [40, 40], 桌架: [12, 66], 松木板: [100, 110], 橡木板: [50, 340] }), 30_392, 0],
      [(shop) => shop.plan({ 餐椅: 40 }), 0, 0],
      [(shop) => shop.plan({ 方桌: 12 }), 0, 0],
      [(shop) => shop.pick({ 餐椅: 40, 方桌: 12 }, { 椅架: 40, 桌架: 12, 松木板: 14.8 }), 4020, 4020],
      [(shop) => shop.giveBack({ 松木板: 6 }), 660, 3360],
      [(shop) => shop.pick({ 方桌: 12 }, { 橡木板: 6 }), 2040, 5400],
      [(shop) => shop.receivePlanned({ 餐椅: 40, 方桌: 12 }), [2568, 2832], 0],
    ],
  },
  'blinds of one order in another cloth, picked by itself, whose usual cloth was fetched in whole rolls with that of another order':
    {
      async open(shop) {
        shop.addGoods(['卷帘布', '阳光布'], { baseUnit: '米' })
        shop.addGoods(['制头', '卷帘', '大卷帘'])
        await shop.addTemplate('卷帘', '卷帘', { 卷帘布: 1.8, 制头: 1 })
        await shop.addTemplate('大卷帘', '大卷帘', { 卷帘布: 2.7, 制头: 1 })
      },
      steps: [
        [(shop) => shop.buy({ 卷帘布: [100, 22], 阳光布: [100, 39], 制头: [100, 6] }), 6700, 0],
        [(shop) => shop.plan({ 卷帘: 10 }), 0, 0],
        [(shop) => shop.plan({ 大卷帘: 10 }), 0, 0],
        [(shop) => shop.pick({ 卷帘: 10, 大卷帘: 10 }, { 卷帘布: 60, 制头: 20 }), 1440, 1440],
        [(shop) => shop.pick({ 卷帘: 10 }, { 阳光布: 30 }), 1170, 2610],
        [(shop) => shop.giveBack({ 卷帘布: 33, 阳光布: 11.5 }), 1174.5, 1435.5],
        [(shop) => shop.receivePlanned({ 卷帘: 10, 大卷帘: 10 }), [781.5, 654], 0],
      ],
    },
  'rails for the blinds of one order, picked by themselves, whose cloth was fetched with that of another order': {
    async open(shop) {
      shop.addGoods(['卷帘布', '侧轨'], { baseUnit: '米' })
      shop.addGoods(['制头', '卷帘', '大卷帘'])
      await shop.addTemplate('卷帘', '卷帘', { 卷帘布: 1.8, 制头: 1 })
      await shop.addTemplate('大卷帘', '大卷帘', { 卷帘布: 2.7, 制头: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 卷帘布: [100, 22], 侧轨: [100, 16], 制头: [100, 6] }), 4400, 0],
      [(shop) => shop.plan({ 卷帘: 10 }), 0, 0],
      [(shop) => shop.plan({ 大卷帘: 10 }), 0, 0],
      [(shop) => shop.pick({ 卷帘: 10, 大卷帘: 10 }, { 卷帘布: 45, 制头: 20 }), 1110, 1110],
      [(shop) => shop.pick({ 大卷帘: 10 }, { 侧轨: 32 }), 512, 1622],
      [(shop) => shop.receivePlanned({ 卷帘: 10, 大卷帘: 10 }), [456, 1166], 0],
    ],
  },
  'a restaurant that orders two tables with their eight chairs less, after materials were fetched for two': {
    async open(shop) {
      shop.addGoods(['松木板'], { baseUnit: '平方米' })
      shop.addGoods(['椅架', '桌架', '餐椅', '方桌'])
      await shop.addTemplate('餐椅', '餐椅', { 椅架: 1, 松木板: 0.22 })
      await shop.addTemplate('方桌', '方桌', { 桌架: 1, 松木板: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 椅架: [40, 40], 桌架: [12, 66], 松木板: [100, 110] }), 13_392, 0],
      [(shop) => shop.plan({ '餐椅#2': 24, '方桌#2': 4 }), 0, 0],
      [(shop) => shop.plan({ 餐椅: 16, 方桌: 8 }), 0, 0],
      [
        (shop) => shop.pick({ 餐椅: 16, 方桌: 8, '餐椅#2': 24, '方桌#2': 4 }, { 椅架: 40, 桌架: 12, 松木板: 14.8 }),
        4020,
        4020,
      ],
      [
        async (shop) => {
          const back = shop.giveBack({ 椅架: 8, 桌架: 2, 松木板: 2.76 }, { compulsory: 0 })
          await expect(back).rejects.toThrow('如果是其中一张计划取消了餐椅、方桌，请不要退料')
        },
        undefined,
        4020,
      ],
    ],
  },
  'cables of an order that is cancelled in part, whose materials come back with the rests of the drum and bags': {
    async open(shop) {
      shop.addGoods(['电缆', '插头', '端子', '插座', '电源线', '延长线'])
      await shop.addTemplate('电源线', '电源线', { 电缆: 1.8, 插头: 1, 端子: 3 })
      await shop.addTemplate('延长线', '延长线', { 电缆: 5, 插头: 1, 插座: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 电缆: [1000, 2.6], 插头: [500, 0.9], 端子: [1000, 0.12], 插座: [200, 2.2] }), 3610, 0],
      [(shop) => shop.plan({ 电源线: 100 }), 0, 0],
      [(shop) => shop.plan({ 延长线: 50 }), 0, 0],
      [(shop) => shop.pick({ 电源线: 100, 延长线: 50 }, { 电缆: 500, 插头: 200, 端子: 300, 插座: 100 }), 1736, 1736],
      [(shop) => shop.giveBack({ 电缆: 220, 插头: 80, 插座: 80 }), 820, 916],
      [
        async (shop) => {
          await shop.receivePlanned({ 延长线: 20 })
          await shop.endPlan()
          return shop.received()
        },
        322,
        594,
      ],
      [(shop) => shop.receivePlanned({ 电源线: 100 }, { compulsory: 0 }), 594, 0],
    ],
  },
  'lamps that are repaired with a second battery, beside the new ones of another customer': {
    async open(shop) {
      shop.addGoods(['电池', '灯壳', '壁灯'])
      await shop.addTemplate('壁灯', '壁灯', { 电池: 1, 灯壳: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 电池: [60, 26], 灯壳: [50, 70], 壁灯: [6, 96] }), 5636, 0],
      [(shop) => shop.plan({ '壁灯#2': 6 }), 0, 0],
      [(shop) => shop.plan({ 壁灯: 50 }), 0, 0],
      [(shop) => shop.pick({ '壁灯#2': 6, 壁灯: 50 }, { 壁灯: 6, 电池: 56, 灯壳: 50 }), 5532, 5532],
      [(shop) => shop.receivePlanned({ '壁灯#2': 6 }), [732], 4800],
      [(shop) => shop.receivePlanned({ 壁灯: 50 }), [4800], 0],
    ],
  },
  'spare reels beside rod sets, when one more than needed is fetched': {
    async open(shop) {
      shop.addGoods(['竿坯', '渔轮', '套装'])
      await shop.addTemplate('套装', '套装', { 竿坯: 1, 渔轮: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 竿坯: [50, 40], 渔轮: [50, 36] }), 3800, 0],
      [(shop) => shop.plan({ 套装: 10, 渔轮: 9 }), 0, 0],
      [(shop) => shop.pick({ 套装: 10, 渔轮: 9 }, { 竿坯: 10, 渔轮: 20 }), 1120, 1120],
      // Now it says "渔轮是采购的商品，没有为它领料", and books 1120 and 324.
      [(shop) => shop.receivePlanned({ 套装: 10, 渔轮: 9 }, { compulsory: 0 }), 1120, 0],
    ],
  },
  'stickers on another foil beside many paper bags with some waste': {
    async open(shop) {
      shop.addGoods(['牛皮纸', '不干胶纸', '透明不干胶'], { baseUnit: '米' })
      shop.addGoods(['纸袋', '封口贴'])
      await shop.addTemplate('纸袋', '纸袋', { 牛皮纸: 0.75 })
      await shop.addTemplate('封口贴', '封口贴', { 不干胶纸: 0.01 })
    },
    steps: [
      [(shop) => shop.buy({ 牛皮纸: [1000, 1], 不干胶纸: [10, 2], 透明不干胶: [10, 5] }), 1070, 0],
      [(shop) => shop.plan({ 纸袋: 600, 封口贴: 300 }), 0, 0],
      [(shop) => shop.pick({ 纸袋: 600, 封口贴: 300 }, { 牛皮纸: 485, 透明不干胶: 3 }), 500, 500],
      // Before: [450, 50]
      [(shop) => shop.receivePlanned({ 纸袋: 600, 封口贴: 300 }), [485, 15], 0],
    ],
  },
  'spare inserts that are fetched with those for gift boxes by the whole bag, whose rest comes back': {
    async open(shop) {
      shop.addGoods(['灰板', '内托', '礼盒'])
      await shop.addTemplate('礼盒', '礼盒', { 灰板: 0.5, 内托: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 灰板: [1000, 3], 内托: [1000, 1.2] }), 4200, 0],
      [(shop) => shop.plan({ 礼盒: 500, 内托: 60 }), 0, 0],
      [(shop) => shop.pick({ 礼盒: 500, 内托: 60 }, { 灰板: 250, 内托: 600 }, '礼盒'), 1470, 1470],
      [(shop) => shop.giveBack({ 内托: 40 }), 48, 1422],
      [(shop) => shop.receivePlanned({ 礼盒: 500, 内托: 60 }, { compulsory: 0 }), [1350, 72], 0],
    ],
  },
  'waist bags in another colour, beside school bags whose lining has some waste': {
    async open(shop) {
      shop.addGoods(['黑布', '灰布', '里布', '牛津布', '腰包', '书包'])
      await shop.addTemplate('腰包', '腰包', { 黑布: 0.3, 里布: 0.3 })
      await shop.addTemplate('书包', '书包', { 牛津布: 0.9, 里布: 0.7 })
    },
    steps: [
      [(shop) => shop.buy({ 黑布: [10, 14], 灰布: [16, 14], 里布: [170, 4], 牛津布: [180, 10] }), 2844, 0],
      [(shop) => shop.plan({ 腰包: 50, 书包: 200 }), 0, 0],
      [(shop) => shop.pick({ 腰包: 50, 书包: 200 }, { 灰布: 16, 里布: 170, 牛津布: 180 }), 2704, 2704],
      // 170 m of lining for 155: the waste is shared by the needs.
      [(shop) => shop.receivePlanned({ 腰包: 50, 书包: 200 }), [289.81, 2414.19], 0],
    ],
  },
  'travel bags of which a customer cancels some, after they were picked for with the backpacks of another': {
    async open(shop) {
      shop.addGoods(['尼龙布', '织带', '插扣', '双肩包', '旅行包'])
      await shop.addTemplate('双肩包', '双肩包', { 尼龙布: 1, 织带: 2, 插扣: 2 })
      await shop.addTemplate('旅行包', '旅行包', { 尼龙布: 2, 织带: 4, 插扣: 2 })
    },
    steps: [
      [(shop) => shop.buy({ 尼龙布: [250, 14], 织带: [500, 1], 插扣: [300, 1] }), 4300, 0],
      [(shop) => shop.plan({ 双肩包: 100 }), 0, 0],
      [(shop) => shop.plan({ 旅行包: 50 }), 0, 0],
      [(shop) => shop.pick({ 双肩包: 100, 旅行包: 50 }, { 尼龙布: 250, 织带: 450, 插扣: 300 }), 4250, 4250],
      // The materials of 20 travel bags, and the rests of the rolls.
      [(shop) => shop.giveBack({ 尼龙布: 88.7, 织带: 127.5, 插扣: 40 }), 1409.3, 2840.7],
      [
        async (shop) => {
          await shop.receivePlanned({ 双肩包: 100, 旅行包: 30 })
          await shop.endPlan()
          return shop.received()
        },
        [1812.94, 1027.76],
        0,
      ],
    ],
  },
  'a roll of grey cloth in the place of the black one, with as many metres as there are products': {
    async open(shop) {
      shop.addGoods(['黑布', '灰布', '帆布', '旅行包', '帆布袋'])
      await shop.addTemplate('旅行包', '旅行包', { 黑布: 1.4 })
      await shop.addTemplate('帆布袋', '帆布袋', { 帆布: 0.5 })
    },
    steps: [
      [(shop) => shop.buy({ 黑布: [10, 14], 灰布: [100, 14], 帆布: [25, 16] }), 1940, 0],
      [(shop) => shop.plan({ 旅行包: 50, 帆布袋: 50 }), 0, 0],
      [(shop) => shop.pick({ 旅行包: 50, 帆布袋: 50 }, { 灰布: 100, 帆布: 25 }), 1800, 1800],
      [(shop) => shop.receivePlanned({ 旅行包: 50, 帆布袋: 50 }), [1400, 400], 0],
    ],
  },
  'rods of which some get better seats, when a grip that costs about as much is missing for others': {
    async open(shop) {
      shop.addGoods(['竿坯', '轮座', '进口轮座', '软木握把', '溪流竿', '路亚竿'])
      await shop.addTemplate('溪流竿', '溪流竿', { 竿坯: 1, 轮座: 1 })
      await shop.addTemplate('路亚竿', '路亚竿', { 竿坯: 4, 轮座: 1, 软木握把: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 竿坯: [300, 25], 轮座: [100, 5], 进口轮座: [50, 14], 软木握把: [60, 13] }), 9480, 0],
      [(shop) => shop.plan({ 溪流竿: 20, 路亚竿: 50 }), 0, 0],
      [
        async (shop) => {
          const materials = { 竿坯: 220, 轮座: 50, 进口轮座: 20, 软木握把: 49 }
          const together = shop.pick({ 溪流竿: 20, 路亚竿: 50 }, materials, '', '1', { compulsory: 0 })
          await expect(together).rejects.toThrow('进口轮座不在生产模板中')
        },
        undefined,
        0,
      ],
    ],
  },
  'ganache with the rest of an old batch, whose whole block of chocolate was enough for other coats, too': {
    async open(shop) {
      shop.addGoods(['黑巧', '奶油', '杏仁膏', '小袋', '黑甘纳许', '黑松露袋', '杏仁巧袋'], { baseUnit: '千克' })
      await shop.addTemplate('黑甘纳许', '黑甘纳许', { 黑巧: 0.55, 奶油: 0.45 })
      await shop.addTemplate('黑松露袋', '黑松露袋', { 黑甘纳许: 0.07, 黑巧: 0.03, 小袋: 1 })
      await shop.addTemplate('杏仁巧袋', '杏仁巧袋', { 杏仁膏: 0.07, 黑巧: 0.03, 小袋: 1 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({ 黑巧: [200, 95], 奶油: [100, 28], 杏仁膏: [50, 40], 小袋: [1000, 0.4], 黑甘纳许: [10, 65] }),
        24_850,
        0,
      ],
      [(shop) => shop.plan({ 黑甘纳许: 10, 黑松露袋: 100, 杏仁巧袋: 300 }), 0, 0],
      [(shop) => shop.pick({ 黑甘纳许: 10 }, { 黑巧: 10, 奶油: 3.15, 黑甘纳许: 3 }), 1233.2, 1233.2],
      [(shop) => shop.receivePlanned({ 黑甘纳许: 10 }), 1233.2, 0],
      [
        (shop) => shop.pick({ 黑松露袋: 100, 杏仁巧袋: 300 }, { 黑甘纳许: 7, 黑巧: 5.85, 杏仁膏: 21, 小袋: 400 }),
        undefined,
        2250.89,
      ],
      [(shop) => shop.receivePlanned({ 黑松露袋: 100, 杏仁巧袋: 300 }), undefined, 0],
      // Now 805.70, 804.92 and 1697.44.
      [async (shop) => shop.received(), [648.95, 779.57, 1815], 0],
    ],
  },
  'pralines of which half get a printed tin, when another picking has fetched the couverture for the bags': {
    async open(shop) {
      shop.addGoods(['黑巧', '奶油', '牛奶巧', '黑甘纳许', '奶甘纳许'], { baseUnit: '千克' })
      shop.addGoods(['小袋', '铁盒', '印刷铁盒', '黑松露袋', '奶松露罐'], { baseUnit: '个' })
      await shop.addTemplate('黑甘纳许', '黑甘纳许', { 黑巧: 0.5, 奶油: 0.5 })
      await shop.addTemplate('黑松露袋', '黑松露袋', { 黑甘纳许: 0.075, 黑巧: 0.025, 小袋: 1 })
      await shop.addTemplate('奶松露罐', '奶松露罐', { 奶甘纳许: 0.2, 牛奶巧: 0.05, 铁盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 黑巧: [100, 100], 奶油: [100, 30], 牛奶巧: [100, 80], 奶甘纳许: [100, 60] }), 27_000, 0],
      [(shop) => shop.buy({ 小袋: [1000, 0.5], 铁盒: [1000, 6.5], 印刷铁盒: [1000, 8] }), 15_000, 0],
      [(shop) => shop.plan({ 黑甘纳许: 20, 黑松露袋: 200, 奶松露罐: 200 }), 0, 0],
      [(shop) => shop.pick({ 黑甘纳许: 20 }, { 黑巧: 15, 奶油: 10 }), 1800, 1800],
      [(shop) => shop.receivePlanned({ 黑甘纳许: 20 }), 1800, 0],
      [
        (shop) =>
          shop.pick(
            { 黑松露袋: 200, 奶松露罐: 200 },
            { 黑甘纳许: 15, 小袋: 200, 奶甘纳许: 40, 牛奶巧: 10, 铁盒: 100, 印刷铁盒: 100 },
            '',
            '1',
            { compulsory: 0 },
          ),
        6100,
        6100,
      ],
      [(shop) => shop.receivePlanned({ 黑松露袋: 200, 奶松露罐: 200 }), undefined, 0],
      [async (shop) => shop.received(), [1300, 1575, 4650], 0],
    ],
  },
  'panels of which a customer takes only half, when the materials of the others have come back': {
    async open(shop) {
      shop.addGoods(['方管', '细管', '油漆', '门锁', '护栏板', '单开门'])
      await shop.addTemplate('护栏板', '护栏板', { 方管: 5, 细管: 20, 油漆: 0.5 })
      await shop.addTemplate('单开门', '单开门', { 方管: 10, 细管: 10, 油漆: 0.5, 门锁: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 方管: [100, 14], 细管: [300, 6.5], 油漆: [10, 38], 门锁: [5, 48] }), 3970, 0],
      [(shop) => shop.plan({ 护栏板: 10, 单开门: 3 }), 0, 0],
      [(shop) => shop.pick({ 护栏板: 10, 单开门: 3 }, { 方管: 80, 细管: 230, 油漆: 6.5, 门锁: 3 }), 3006, 3006],
      [(shop) => shop.giveBack({ 方管: 25, 细管: 100, 油漆: 2.5 }), 1095, 1911],
      [(shop) => shop.receivePlanned({ 护栏板: 5, 单开门: 3 }), [1095, 816], 0],
      [
        async (shop) => {
          await shop.endPlan({ compulsory: 0 })
          return (await shop.received())[0]
        },
        [1095, 816],
        0,
      ],
    ],
  },
  'scarves of which some are to be black instead of red, after the wool was fetched for them and for the gloves of another shop':
    {
      async open(shop) {
        shop.addGoods(['毛线', '织唛', '围巾', '手套'])
        await shop.addTemplate('围巾', '围巾', { 毛线: 0.2, 织唛: 1 })
        await shop.addTemplate('手套', '手套', { 毛线: 0.06, 织唛: 1 })
      },
      steps: [
        [(shop) => shop.buy({ 毛线: [100, 90], 织唛: [500, 0.5] }), 9250, 0],
        [(shop) => shop.plan({ 围巾: 100 }), 0, 0],
        [(shop) => shop.plan({ 手套: 100 }), 0, 0],
        [(shop) => shop.pick({ 围巾: 100, 手套: 100 }, { 毛线: 26, 织唛: 200 }), 2440, 2440],
        [(shop) => shop.giveBack({ 毛线: 10 }), 900, 1540],
        [(shop) => shop.pick({ 围巾: 50 }, { 毛线: 10 }), 900, 2440],
        [(shop) => shop.receivePlanned({ 围巾: 100, 手套: 100 }, { compulsory: 0 }), [1850, 590], 0],
      ],
    },
  'scarves of which some are to be black instead of red, in one plan with gloves': {
    async open(shop) {
      shop.addGoods(['毛线', '织唛', '围巾', '手套'])
      await shop.addTemplate('围巾', '围巾', { 毛线: 0.2, 织唛: 1 })
      await shop.addTemplate('手套', '手套', { 毛线: 0.06, 织唛: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 毛线: [100, 90], 织唛: [500, 0.5] }), 9250, 0],
      [(shop) => shop.plan({ 围巾: 100 }), 0, 0],
      [(shop) => shop.plan({ 手套: 100 }), 0, 0],
      [(shop) => shop.pick({ 围巾: 100, 手套: 100 }, { 毛线: 26, 织唛: 200 }), 2440, 2440],
      [(shop) => shop.giveBack({ 毛线: 10 }), 900, 1540],
      [(shop) => shop.pick({ 围巾: 50 }, { 毛线: 10 }), 900, 2440],
      [(shop) => shop.receivePlanned({ 围巾: 100, 手套: 100 }, { compulsory: 0 }), [1850, 590], 0],
    ],
  },
  'boxes of two sizes of one plan, of which two large ones are cancelled, and their materials come back': {
    async open(shop) {
      shop.addGoods(['钢板', '油漆', '小炉箱', '大炉箱'])
      await shop.addTemplate('小炉箱', '小炉箱', { 钢板: 42, 油漆: 0.25 })
      await shop.addTemplate('大炉箱', '大炉箱', { 钢板: 68, 油漆: 0.4 })
    },
    steps: [
      [(shop) => shop.buy({ 钢板: [592, 6], 油漆: [3.5, 80] }), 3832, 0],
      [(shop) => shop.plan({ 小炉箱: 6, 大炉箱: 5 }), 0, 0],
      [(shop) => shop.pick({ 小炉箱: 6, 大炉箱: 5 }, { 钢板: 592, 油漆: 3.5 }), 3832, 3832],
      [(shop) => shop.giveBack({ 钢板: 136, 油漆: 0.8 }), 880, 2952],
      [(shop) => shop.receivePlanned({ 小炉箱: 6, 大炉箱: 3 }), [1632, 1320], 0],
      [
        async (shop) => {
          await shop.endPlan()
          return shop.received()
        },
        [1632, 1320],
        0,
      ],
    ],
  },
  'cups for two customers, of which the one with the small order wants better boxes': {
    async open(shop) {
      shop.addGoods(['杯体', '纸盒', '锦盒', '奖杯'])
      await shop.addTemplate('奖杯', '奖杯', { 杯体: 1, 纸盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 杯体: [100, 13], 纸盒: [100, 5], 锦盒: [10, 12] }), 1920, 0],
      [(shop) => shop.plan({ 奖杯: 20 }), 0, 0],
      [(shop) => shop.plan({ '奖杯#2': 2 }), 0, 0],
      [
        async (shop) => {
          const materials = { 杯体: 22, 纸盒: 20, 锦盒: 2 }
          const together = shop.pick({ 奖杯: 20, '奖杯#2': 2 }, materials, '', '1', { compulsory: 0 })
          await expect(together).rejects.toThrow('锦盒不在生产模板中')
        },
        undefined,
        0,
      ],
    ],
  },
  'a fence and gates of one order in stainless tubes, whose usual ones were fetched with those of another order': {
    async open(shop) {
      shop.addGoods(['方管', '不锈钢管', '细管', '油漆', '门锁', '护栏板', '单开门'])
      await shop.addTemplate('护栏板', '护栏板', { 方管: 5, 细管: 20, 油漆: 0.5 })
      await shop.addTemplate('单开门', '单开门', { 方管: 10, 细管: 10, 油漆: 0.5, 门锁: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 方管: [100, 14], 不锈钢管: [50, 40], 细管: [340, 6.5], 油漆: [9, 38], 门锁: [2, 48] }),
        6048,
        0,
      ],
      [(shop) => shop.plan({ 护栏板: 10 }), 0, 0],
      [(shop) => shop.plan({ '护栏板#2': 6, 单开门: 2 }), 0, 0],
      [
        (shop) => shop.pick({ 护栏板: 10, '护栏板#2': 6, 单开门: 2 }, { 方管: 100, 细管: 340, 油漆: 9, 门锁: 2 }),
        4048,
        4048,
      ],
      [(shop) => shop.giveBack({ 方管: 50 }), 700, 3348],
      [(shop) => shop.pick({ '护栏板#2': 6, 单开门: 2 }, { 不锈钢管: 50 }), 2000, 5348],
      [(shop) => shop.receivePlanned({ 护栏板: 10 }), 2190, 3158],
    ],
  },
  'pizzas of a plan for two days whose second day is cancelled, when spare boxes have come back': {
    async open(shop) {
      shop.addGoods(['面团', '奶酪', '火腿'], { baseUnit: '千克' })
      shop.addGoods(['披萨盒', '奶酪披萨', '火腿披萨'])
      await shop.addTemplate('奶酪披萨', '奶酪披萨', { 面团: 0.25, 奶酪: 0.12, 披萨盒: 1 })
      await shop.addTemplate('火腿披萨', '火腿披萨', { 面团: 0.25, 奶酪: 0.1, 火腿: 0.05, 披萨盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 面团: [200, 8], 奶酪: [100, 50], 火腿: [20, 46], 披萨盒: [1000, 1] }), 8520, 0],
      [(shop) => shop.plan({ 奶酪披萨: 400, 火腿披萨: 100 }), 0, 0],
      [(shop) => shop.pick({ 奶酪披萨: 200, 火腿披萨: 100 }, { 面团: 75, 奶酪: 34, 火腿: 5, 披萨盒: 400 }), 2930, 2930],
      [(shop) => shop.giveBack({ 披萨盒: 100 }), 100, 2830],
      [(shop) => shop.receivePlanned({ 奶酪披萨: 200, 火腿披萨: 100 }), 2830, 0],
      [
        async (shop) => {
          await shop.endPlan()
          return shop.received()
        },
        [1800, 1030],
        0,
      ],
    ],
  },
  'ducts of two orders cut with usual waste, of which one takes half, and his sheets come back with the rests': {
    async open(shop) {
      shop.addGoods(['镀锌板', '密封条', '大风管', '小风管'])
      await shop.addTemplate('大风管', '大风管', { 镀锌板: 5.6, 密封条: 1 })
      await shop.addTemplate('小风管', '小风管', { 镀锌板: 3.6, 密封条: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 镀锌板: [291, 7], 密封条: [70, 2] }), 2177, 0],
      [(shop) => shop.plan({ 大风管: 30 }), 0, 0],
      [(shop) => shop.plan({ 小风管: 20 }), 0, 0],
      [(shop) => shop.pick({ 大风管: 30, 小风管: 20 }, { 镀锌板: 291, 密封条: 70 }), 2177, 2177],
      [(shop) => shop.giveBack({ 镀锌板: 56.4, 密封条: 30 }), 454.8, 1722.2],
      [
        async (shop) => {
          await shop.receivePlanned({ 大风管: 30, 小风管: 10 })
          await shop.endPlan()
          return shop.received()
        },
        [1412.4, 309.8],
        0,
      ],
    ],
  },
  'sweaters and cardigans whose rest is cancelled, after a different part of each has come in': {
    async open(shop) {
      shop.addGoods(['毛衣片', '罗纹带', '钮扣', '毛衣', '开衫'])
      await shop.addTemplate('毛衣', '毛衣', { 毛衣片: 1, 罗纹带: 1 })
      await shop.addTemplate('开衫', '开衫', { 毛衣片: 1, 罗纹带: 1.5, 钮扣: 6 })
    },
    steps: [
      [(shop) => shop.buy({ 毛衣片: [200, 38], 罗纹带: [300, 8], 钮扣: [600, 0.5] }), 10300, 0],
      [(shop) => shop.plan({ 毛衣: 100, 开衫: 100 }), 0, 0],
      [(shop) => shop.pick({ 毛衣: 100, 开衫: 100 }, { 毛衣片: 200, 罗纹带: 250, 钮扣: 600 }), 9900, 9900],
      [(shop) => shop.receivePlanned({ 毛衣: 25, 开衫: 50 }), [1150, 2650], 6100],
      [(shop) => shop.giveBack({ 毛衣片: 125, 罗纹带: 150, 钮扣: 300 }), 6100, 0],
      [
        async (shop) => {
          await shop.endPlan({ compulsory: 0 })
          return (await shop.received())[0]
        },
        [1150, 2650],
        0,
      ],
    ],
  },
  'a stove with a panorama door that was fetched with the stove of another order, and whose glass breaks': {
    async open(shop) {
      shop.addGoods(['小炉箱', '小炉门', '大炉箱', '大炉门', '全景门', '小壁炉', '大壁炉'])
      await shop.addTemplate('小壁炉', '小壁炉', { 小炉箱: 1, 小炉门: 1 })
      await shop.addTemplate('大壁炉', '大壁炉', { 大炉箱: 1, 大炉门: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 小炉箱: [1, 280], 小炉门: [1, 120], 大炉箱: [1, 450], 全景门: [2, 780] }), 2410, 0],
      [(shop) => shop.plan({ 小壁炉: 1 }), 0, 0],
      [(shop) => shop.plan({ 大壁炉: 1 }), 0, 0],
      [(shop) => shop.pick({ 小壁炉: 1, 大壁炉: 1 }, { 小炉箱: 1, 小炉门: 1, 大炉箱: 1, 全景门: 1 }), 1630, 1630],
      [(shop) => shop.pick({ 大壁炉: 1 }, { 全景门: 1 }), 780, 2410],
      [(shop) => shop.receivePlanned({ 小壁炉: 1, 大壁炉: 1 }), [400, 2010], 0],
    ],
  },
  'mugs for two firms, after two others that shared a picking cost alike': {
    async open(shop) {
      shop.addGoods(['白杯', '变色杯', '定制杯'])
    },
    steps: [
      [(shop) => shop.buy({ 白杯: [1000, 4.5], 变色杯: [1000, 9] }), 13_500, 0],
      [(shop) => shop.plan({ 定制杯: 50 }), 0, 0],
      [(shop) => shop.plan({ '定制杯#2': 50 }), 0, 0],
      [(shop) => shop.pick({ 定制杯: 50, '定制杯#2': 50 }, { 白杯: 100 }), 450, 450],
      [(shop) => shop.receivePlanned({ 定制杯: 50, '定制杯#2': 50 }), [225, 225], 0],
      [(shop) => shop.plan({ 定制杯: 50 }), 0, 0],
      [(shop) => shop.plan({ '定制杯#2': 50 }), 0, 0],
      [
        async (shop) => {
          const both = { 定制杯: 50, '定制杯#2': 50 }
          // Before: no question, and both cost 337.50
          await expect(shop.pick(both, { 白杯: 50, 变色杯: 50 }, '', '1', { compulsory: 0 })).rejects.toThrow(
            '请为每张计划分别领料',
          )
          return shop.pick({ 定制杯: 50 }, { 白杯: 50 })
        },
        225,
        225,
      ],
      [(shop) => shop.pick({ '定制杯#2': 50 }, { 变色杯: 50 }), 450, 675],
      [(shop) => shop.receivePlanned({ 定制杯: 50, '定制杯#2': 50 }), [225, 450], 0],
    ],
  },
  'banners and cups of one plan, whose cups are cancelled while their materials stay in the workshop': {
    async open(shop) {
      shop.addGoods(['杯体', '横幅布', '奖杯', '横幅'])
      await shop.addTemplate('奖杯', '奖杯', { 杯体: 1 })
      await shop.addTemplate('横幅', '横幅', { 横幅布: 4 })
    },
    steps: [
      [(shop) => shop.buy({ 杯体: [100, 37], 横幅布: [100, 5] }), 4200, 0],
      [(shop) => shop.plan({ 横幅: 5, 奖杯: 5 }), 0, 0],
      [(shop) => shop.pick({ 横幅: 5, 奖杯: 5 }, { 横幅布: 20, 杯体: 5 }), 285, 285],
      [(shop) => shop.receivePlanned({ 横幅: 5 }), 100, 185],
      [
        async (shop) => {
          await expect(shop.endPlan({ compulsory: 0 })).rejects.toThrow('杯体已领用，但没有成品入库')
        },
        undefined,
        185,
      ],
    ],
  },
  'flags for two customers, of whom the one with the small order takes fewer, when the waste stays': {
    async open(shop) {
      shop.addGoods(['旗布', '旗杆', '队旗'])
      await shop.addTemplate('队旗', '队旗', { 旗布: 2.4, 旗杆: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 旗布: [1000, 6.5], 旗杆: [1000, 9] }), 15_500, 0],
      [(shop) => shop.plan({ '队旗#2': 100 }), 0, 0],
      [(shop) => shop.plan({ 队旗: 10 }), 0, 0],
      // 5 % waste: 277.2 m for 110 flags
      [(shop) => shop.pick({ '队旗#2': 100, 队旗: 10 }, { 旗布: 277.2, 旗杆: 110 }), 2791.8, 2791.8],
      [(shop) => shop.giveBack({ 旗布: 20.16, 旗杆: 8 }), 203.04, 2588.76],
      [(shop) => shop.receivePlanned({ '队旗#2': 100, 队旗: 2 }), undefined, 188.27],
      [async (shop) => void (await shop.endPlan({ compulsory: 0 })), undefined, 0],
      [(shop) => shop.received(), [2538, 50.76], 0],
    ],
  },
  'large cups and small ones of one plan, of which half of the large ones are cancelled': {
    async open(shop) {
      shop.addGoods(['底座', '大杯体', '小杯体', '大奖杯', '小奖杯'])
      await shop.addTemplate('大奖杯', '大奖杯', { 底座: 1, 大杯体: 1 })
      await shop.addTemplate('小奖杯', '小奖杯', { 底座: 1, 小杯体: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 底座: [100, 20], 大杯体: [50, 34], 小杯体: [50, 15] }), 4450, 0],
      [(shop) => shop.plan({ 大奖杯: 50, 小奖杯: 50 }), 0, 0],
      [(shop) => shop.pick({ 大奖杯: 50, 小奖杯: 50 }, { 底座: 100, 大杯体: 50, 小杯体: 50 }), 4450, 4450],
      [(shop) => shop.giveBack({ 底座: 25, 大杯体: 25 }), 1350, 3100],
      [(shop) => shop.receivePlanned({ 大奖杯: 25, 小奖杯: 50 }), [1350, 1750], 0],
      [async (shop) => void (await shop.endPlan({ compulsory: 0 })), undefined, 0],
      [(shop) => shop.received(), [1350, 1750], 0],
    ],
  },
  'candles that are fetched by the whole box beside mugs without a template': {
    async open(shop) {
      shop.addGoods(['玻璃杯', '蜡', '烛芯', '烛盒', '白杯', '蜡烛', '定制杯'])
      await shop.addTemplate('蜡烛', '蜡烛', { 玻璃杯: 1, 蜡: 0.2, 烛芯: 1, 烛盒: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 玻璃杯: [100, 3], 蜡: [100, 20], 烛芯: [100, 1], 烛盒: [100, 2], 白杯: [100, 4.5] }),
        3050,
        0,
      ],
      [(shop) => shop.plan({ 蜡烛: 20 }), 0, 0],
      [(shop) => shop.plan({ 定制杯: 10 }), 0, 0],
      [
        (shop) => shop.pick({ 蜡烛: 20, 定制杯: 10 }, { 玻璃杯: 48, 蜡: 20, 烛芯: 100, 烛盒: 100, 白杯: 36 }),
        1006,
        1006,
      ],
      [(shop) => shop.giveBack({ 玻璃杯: 28, 蜡: 16, 烛芯: 80, 烛盒: 80, 白杯: 26 }), 761, 245],
      [(shop) => shop.receivePlanned({ 蜡烛: 20 }), 200, 45],
      // Before: 245, and -200 left in production
      [(shop) => shop.receivePlanned({ 定制杯: 10 }), 45, 0],
    ],
  },
  'spoons for one of two orders of the same mug': {
    async open(shop) {
      shop.addGoods(['白杯', '杯盒', '勺子', '印花杯'])
      await shop.addTemplate('印花杯', '印花杯', { 白杯: 1, 杯盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 白杯: [1000, 4.5], 杯盒: [1000, 1.6], 勺子: [100, 3] }), 6400, 0],
      [(shop) => shop.plan({ 印花杯: 200 }), 0, 0],
      [(shop) => shop.plan({ '印花杯#2': 20 }), 0, 0],
      [
        async (shop) => {
          const all = { 白杯: 220, 杯盒: 220, 勺子: 20 }
          // Before: no question, and each costs 6.37
          await expect(shop.pick({ 印花杯: 200, '印花杯#2': 20 }, all, '', '1', { compulsory: 0 })).rejects.toThrow(
            '勺子不在生产模板中',
          )
          return shop.pick({ 印花杯: 200 }, { 白杯: 200, 杯盒: 200 })
        },
        1220,
        1220,
      ],
      [(shop) => shop.pick({ '印花杯#2': 20 }, { 白杯: 20, 杯盒: 20, 勺子: 20 }), 182, 1402],
      [(shop) => shop.receivePlanned({ 印花杯: 200, '印花杯#2': 20 }), [1220, 182], 0],
    ],
  },
  'spare doors beside stoves, when a whole box is fetched for both and the rest comes back': {
    async open(shop) {
      shop.addGoods(['炉箱', '炉门', '壁炉'])
      await shop.addTemplate('壁炉', '壁炉', { 炉箱: 1, 炉门: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 炉箱: [4, 450], 炉门: [10, 120] }), 3000, 0],
      [(shop) => shop.plan({ 壁炉: 4, 炉门: 2 }), 0, 0],
      [(shop) => shop.pick({ 壁炉: 4, 炉门: 2 }, { 炉箱: 4, 炉门: 10 }), 3000, 3000],
      [(shop) => shop.giveBack({ 炉门: 4 }), 480, 2520],
      [(shop) => shop.receivePlanned({ 壁炉: 4, 炉门: 2 }, { compulsory: 0 }), [2280, 240], 0],
    ],
  },
  'a wrong price that is corrected after two orders of the same mug came in together': {
    async open(shop) {
      shop.addGoods(['白杯', '印花杯'])
      await shop.addTemplate('印花杯', '印花杯', { 白杯: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 白杯: [410, 50] }), 20_500, 0],
      [(shop) => shop.plan({ 印花杯: 400 }), 0, 0],
      [(shop) => shop.plan({ '印花杯#2': 10 }), 0, 0],
      [(shop) => shop.pick({ 印花杯: 400 }, { 白杯: 400 }), 20_000, 20_000],
      [(shop) => shop.pick({ '印花杯#2': 10 }, { 白杯: 10 }), 500, 20_500],
      [(shop) => shop.receivePlanned({ 印花杯: 400, '印花杯#2': 10 }), [20_000, 500], 0],
      // Before: [2000, 500], and -450 left in production
      [
        async (shop) => {
          await shop.correct('白杯', 5)
          return shop.received()
        },
        [2000, 50],
        0,
      ],
    ],
  },
  'leather gloves that were picked for with sweaters, whose order is cancelled after some wool was cut': {
    async open(shop) {
      shop.addGoods(['毛线', '皮料', '毛衣片', '皮手套'])
      await shop.addTemplate('毛衣片', '毛衣片', { 毛线: 0.5 })
      await shop.addTemplate('皮手套', '皮手套', { 皮料: 0.2 })
    },
    steps: [
      [(shop) => shop.buy({ 毛线: [100, 90], 皮料: [50, 60] }), 12_000, 0],
      [(shop) => shop.plan({ 皮手套: 200 }), 0, 0],
      [(shop) => shop.plan({ 毛衣片: 200 }), 0, 0],
      [(shop) => shop.pick({ 毛衣片: 200, 皮手套: 200 }, { 毛线: 100, 皮料: 40 }), 11_400, 11_400],
      [(shop) => shop.receivePlanned({ 皮手套: 200 }), 2400, 9000],
      [(shop) => shop.giveBack({ 毛线: 85 }), 7650, 1350],
      [async (shop) => void (await shop.endPlan()), undefined, 1350],
    ],
  },
  'a special house that was picked for with sheds, of which a customer cancels one': {
    async open(shop) {
      shop.addGoods(['墙板', '方木', '木板', '木棚', '定制木屋'])
      await shop.addTemplate('木棚', '木棚', { 墙板: 4, 方木: 14 })
    },
    steps: [
      [(shop) => shop.buy({ 墙板: [100, 200], 方木: [100, 7], 木板: [200, 9] }), 22_500, 0],
      [(shop) => shop.plan({ 定制木屋: 1 }), 0, 0],
      [(shop) => shop.plan({ 木棚: 2 }), 0, 0],
      [(shop) => shop.pick({ 定制木屋: 1, 木棚: 2 }, { 墙板: 8, 方木: 68, 木板: 100 }), 2976, 2976],
      [(shop) => shop.giveBack({ 墙板: 4, 方木: 14 }), 898, 2078],
      [(shop) => shop.receivePlanned({ 定制木屋: 1, 木棚: 1 }), undefined, 0],
      // Before: 2078 for the house, and -898 left in production
      [async (shop) => void (await shop.endPlan()), undefined, 0],
      [(shop) => shop.received(), [1180, 898], 0],
    ],
  },
  'steak knives that get oak handles after they were picked together with chef knives': {
    async open(shop) {
      shop.addGoods(['小刀坯', '大刀坯', '塑料柄', '橡木柄', '刀盒', '牛排刀', '厨师刀'])
      await shop.addTemplate('牛排刀', '牛排刀', { 小刀坯: 1, 塑料柄: 1 })
      await shop.addTemplate('厨师刀', '厨师刀', { 大刀坯: 1, 塑料柄: 1, 刀盒: 1 })
    },
    steps: [
      [
        (shop) => shop.buy({ 小刀坯: [50, 3], 大刀坯: [50, 8], 塑料柄: [100, 2], 橡木柄: [50, 6.5], 刀盒: [50, 1.6] }),
        1155,
        0,
      ],
      [(shop) => shop.plan({ 牛排刀: 50, 厨师刀: 50 }), 0, 0],
      [(shop) => shop.pick({ 牛排刀: 50, 厨师刀: 50 }, { 小刀坯: 50, 大刀坯: 50, 塑料柄: 100, 刀盒: 50 }), 830, 830],
      [(shop) => shop.giveBack({ 塑料柄: 50 }), 100, 730],
      [(shop) => shop.pick({ 牛排刀: 50 }, { 橡木柄: 50 }), 325, 1055],
      [(shop) => shop.receivePlanned({ 牛排刀: 50, 厨师刀: 50 }), [475, 580], 0],
    ],
  },
  'taps and filters of one order, whose customer wants brass handles after the materials were fetched': {
    async open(shop) {
      shop.addGoods(['龙头本体', '阀芯', '镀铬手柄', '铜手柄', '滤瓶', '滤芯', '彩盒', '龙头', '净水器'])
      await shop.addTemplate('龙头', '龙头', { 龙头本体: 1, 阀芯: 1, 镀铬手柄: 1, 彩盒: 1 })
      await shop.addTemplate('净水器', '净水器', { 滤瓶: 1, 滤芯: 1, 彩盒: 1 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({
            龙头本体: [60, 34],
            阀芯: [60, 11],
            镀铬手柄: [60, 8],
            铜手柄: [60, 21],
            滤瓶: [60, 38],
            滤芯: [60, 12],
            彩盒: [120, 4],
          }),
        7920,
        0,
      ],
      [(shop) => shop.plan({ 龙头: 60, 净水器: 60 }), 0, 0],
      [
        (shop) =>
          shop.pick({ 龙头: 60, 净水器: 60 }, { 龙头本体: 60, 阀芯: 60, 镀铬手柄: 60, 滤瓶: 60, 滤芯: 60, 彩盒: 120 }),
        6660,
        6660,
      ],
      [(shop) => shop.giveBack({ 镀铬手柄: 60 }), 480, 6180],
      [(shop) => shop.pick({ 龙头: 60 }, { 铜手柄: 60 }), 1260, 7440],
      [(shop) => shop.receivePlanned({ 龙头: 60, 净水器: 60 }), [4200, 3240], 0],
    ],
  },
  'filters, and two of their parts as spare parts, fetched together': {
    async open(shop) {
      shop.addGoods(['滤瓶', '滤芯', '彩盒', '净水器'])
      await shop.addTemplate('净水器', '净水器', { 滤瓶: 1, 滤芯: 1, 彩盒: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 滤瓶: [60, 38], 滤芯: [70, 12], 彩盒: [50, 4] }), 3320, 0],
      [(shop) => shop.plan({ 净水器: 50, 滤芯: 20, 滤瓶: 10 }), 0, 0],
      [(shop) => shop.pick({ 净水器: 50, 滤芯: 20, 滤瓶: 10 }, { 滤瓶: 60, 滤芯: 70, 彩盒: 50 }), 3320, 3320],
      [(shop) => shop.receivePlanned({ 净水器: 50, 滤芯: 20, 滤瓶: 10 }), [2700, 240, 380], 0],
    ],
  },
  'filters beside pens without a template, of which some are cancelled and their materials come back': {
    async open(shop) {
      shop.addGoods(['滤瓶', '滤芯', '检测笔', '净水器'])
      await shop.addTemplate('净水器', '净水器', { 滤瓶: 1, 滤芯: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 滤瓶: [40, 38], 滤芯: [40, 12], 检测笔: [10, 18] }), 2180, 0],
      [(shop) => shop.plan({ 检测笔: 10 }), 0, 0],
      [(shop) => shop.plan({ 净水器: 40 }), 0, 0],
      // one picking for both plans: 40 净水器, 10 检测笔
      [(shop) => shop.pick({ 净水器: 40, 检测笔: 10 }, { 滤瓶: 40, 滤芯: 40, 检测笔: 10 }), 2180, 2180],
      [(shop) => shop.giveBack({ 滤瓶: 10, 滤芯: 10 }), 500, 1680],
      [(shop) => shop.receivePlanned({ 净水器: 30, 检测笔: 10 }), [1500, 180], 0],
      [async (shop) => void (await shop.endPlan()), undefined, 0],
      [(shop) => shop.received(), [1500, 180], 0],
    ],
  },
  'half of some guitars with other strings and their cases is cancelled': {
    async open(shop) {
      shop.addGoods(['琴颈', '琴体', '琴弦', '高级琴弦', '胶合板', '纸箱', '电吉他', '吉他箱'])
      await shop.addTemplate('电吉他', '电吉他', { 琴颈: 1, 琴体: 1, 琴弦: 1, 纸箱: 1 })
      await shop.addTemplate('吉他箱', '吉他箱', { 胶合板: 2, 纸箱: 1 })
    },
    steps: [
      [
        (shop) =>
          shop.buy({
            琴颈: [10, 117],
            琴体: [10, 97],
            琴弦: [10, 22],
            高级琴弦: [10, 62],
            胶合板: [20, 35],
            纸箱: [20, 14],
          }),
        3960,
        0,
      ],
      [(shop) => shop.plan({ 电吉他: 4, 吉他箱: 4 }), 0, 0],
      [(shop) => shop.pick({ 电吉他: 4, 吉他箱: 4 }, { 纸箱: 8 }), 112, 112],
      [(shop) => shop.pick({ 电吉他: 4 }, { 琴颈: 4, 琴体: 4, 高级琴弦: 4 }), 1104, 1216],
      [(shop) => shop.pick({ 吉他箱: 4 }, { 胶合板: 8 }), 280, 1496],
      [(shop) => shop.giveBack({ 纸箱: 4 }), 56, 1440],
      [(shop) => shop.giveBack({ 琴颈: 2, 琴体: 2, 高级琴弦: 2 }), 552, 888],
      [(shop) => shop.giveBack({ 胶合板: 4 }), 140, 748],
      [(shop) => shop.receivePlanned({ 电吉他: 2, 吉他箱: 2 }), [580, 168], 0],
      [
        async (shop) => {
          await shop.endPlan()
          return shop.received()
        },
        [580, 168],
        0,
      ],
    ],
  },
  'bread knives in the own boxes of a customer, after they were picked together, when the rest of a box of handles comes back':
    {
      async open(shop) {
        shop.addGoods(['小刀坯', '大刀坯', '塑料柄', '刀盒', '客户刀盒', '水果刀', '面包刀'])
        await shop.addTemplate('水果刀', '水果刀', { 小刀坯: 1, 塑料柄: 1, 刀盒: 1 })
        await shop.addTemplate('面包刀', '面包刀', { 大刀坯: 1, 塑料柄: 1, 刀盒: 1 })
      },
      steps: [
        [
          (shop) =>
            shop.buy({ 小刀坯: [50, 3], 大刀坯: [30, 8], 塑料柄: [90, 2], 刀盒: [80, 1.6], 客户刀盒: [30, 4.8] }),
          842,
          0,
        ],
        [(shop) => shop.plan({ 水果刀: 50, 面包刀: 30 }), 0, 0],
        [(shop) => shop.pick({ 水果刀: 50, 面包刀: 30 }, { 小刀坯: 50, 大刀坯: 30, 塑料柄: 90, 刀盒: 80 }), 698, 698],
        [(shop) => shop.giveBack({ 刀盒: 30 }), 48, 650],
        [(shop) => shop.pick({ 面包刀: 30 }, { 客户刀盒: 30 }), 144, 794],
        [(shop) => shop.giveBack({ 塑料柄: 10 }), 20, 774],
        [(shop) => shop.receivePlanned({ 水果刀: 50, 面包刀: 30 }), [330, 444], 0],
      ],
    },
  'pans in the own boxes of a customer, after they were picked together, when as many spare handles of a box come back':
    {
      async open(shop) {
        shop.addGoods(['小锅坯', '大锅坯', '锅柄', '锅盒', '客户锅盒', '小煎锅', '大煎锅'])
        await shop.addTemplate('小煎锅', '小煎锅', { 小锅坯: 1, 锅柄: 1, 锅盒: 1 })
        await shop.addTemplate('大煎锅', '大煎锅', { 大锅坯: 1, 锅柄: 1, 锅盒: 1 })
      },
      steps: [
        [
          (shop) => shop.buy({ 小锅坯: [40, 12], 大锅坯: [30, 22], 锅柄: [100, 3], 锅盒: [70, 3], 客户锅盒: [30, 6] }),
          1830,
          0,
        ],
        [(shop) => shop.plan({ 小煎锅: 40, 大煎锅: 30 }), 0, 0],
        [(shop) => shop.pick({ 小煎锅: 40, 大煎锅: 30 }, { 小锅坯: 40, 大锅坯: 30, 锅柄: 100, 锅盒: 70 }), 1650, 1650],
        [(shop) => shop.giveBack({ 锅盒: 30 }), 90, 1560],
        [(shop) => shop.pick({ 大煎锅: 30 }, { 客户锅盒: 30 }), 180, 1740],
        [(shop) => shop.giveBack({ 锅柄: 30 }), 90, 1650],
        [(shop) => shop.receivePlanned({ 小煎锅: 40, 大煎锅: 30 }), [720, 930], 0],
      ],
    },
  'swings whose order has a shed, too, that is cancelled after the rest of a box of screws has come back': {
    async open(shop) {
      shop.addGoods(['墙板', '方木', '螺丝', '秋千', '木棚'])
      await shop.addTemplate('秋千', '秋千', { 方木: 18, 螺丝: 30 })
      await shop.addTemplate('木棚', '木棚', { 墙板: 4, 方木: 14, 螺丝: 120 })
    },
    steps: [
      [(shop) => shop.buy({ 墙板: [10, 200], 方木: [100, 10], 螺丝: [1000, 0.1] }), 3100, 0],
      [(shop) => shop.plan({ 秋千: 3, 木棚: 1 }), 0, 0],
      [(shop) => shop.pick({ 秋千: 3, 木棚: 1 }, { 墙板: 4, 方木: 68, 螺丝: 260 }), 1506, 1506],
      [(shop) => shop.giveBack({ 螺丝: 50 }), 5, 1501],
      [(shop) => shop.receivePlanned({ 秋千: 3 }), 549, 952],
      // Now: all 1501 lie on the swings
      [async (shop) => void (await shop.endPlan()), undefined, 952],
      [(shop) => shop.received(), [549], 952],
    ],
  },
  'brushes of which half were picked, and whose rest is cancelled after some have come in': {
    async open(shop) {
      shop.addGoods(['木刷体', '短木柄', '猪鬃', '鞋刷', '油漆刷'])
      await shop.addTemplate('鞋刷', '鞋刷', { 木刷体: 1, 猪鬃: 0.02 })
      await shop.addTemplate('油漆刷', '油漆刷', { 短木柄: 1, 猪鬃: 0.04 })
    },
    steps: [
      [(shop) => shop.buy({ 木刷体: [1000, 2], 短木柄: [1000, 1], 猪鬃: [100, 80] }), 11_000, 0],
      [(shop) => shop.plan({ 鞋刷: 300, 油漆刷: 300 }), 0, 0],
      [(shop) => shop.pick({ 鞋刷: 150, 油漆刷: 300 }, { 木刷体: 150, 短木柄: 300, 猪鬃: 15 }), 1800, 1800],
      [(shop) => shop.receivePlanned({ 鞋刷: 100, 油漆刷: 100 }), [360, 420], 1020],
      [(shop) => shop.giveBack({ 木刷体: 50, 短木柄: 200, 猪鬃: 9 }), 1020, 0],
      [
        async (shop) => {
          await shop.endPlan()
          return (await shop.received())[0]
        },
        [360, 420],
        0,
      ],
    ],
  },
  'a trial tea beside mixes by template, of which one has taken a little less than it needs, when the rest of a sack has come back':
    {
      async open(shop) {
        shop.addGoods(['维C粉', '柠檬皮', '红椒粉', '食盐', '玫瑰花', '维C冲剂', '烧烤香料', '定制茶'], {
          baseUnit: '千克',
        })
        await shop.addTemplate('维C冲剂', '维C冲剂', { 维C粉: 0.8, 柠檬皮: 0.2 })
        await shop.addTemplate('烧烤香料', '烧烤香料', { 红椒粉: 0.7, 食盐: 0.3 })
      },
      steps: [
        [
          (shop) => shop.buy({ 维C粉: [50, 60], 柠檬皮: [10, 50], 红椒粉: [10, 40], 食盐: [10, 2], 玫瑰花: [5, 120] }),
          4520,
          0,
        ],
        [(shop) => shop.plan({ 维C冲剂: 20, 烧烤香料: 10, 定制茶: 1 }), 0, 0],
        [
          (shop) =>
            shop.pick(
              { 维C冲剂: 20, 烧烤香料: 10, 定制茶: 1 },
              { 维C粉: 25, 柠檬皮: 4, 红椒粉: 6.9, 食盐: 3, 玫瑰花: 1 },
            ),
          2102,
          2102,
        ],
        [(shop) => shop.giveBack({ 维C粉: 9 }), 540, 1562],
        [
          async (shop) => {
            await shop.receivePlanned({ 维C冲剂: 20, 烧烤香料: 10, 定制茶: 1 })
            return shop.received()
          },
          [1160, 282, 120],
          0,
        ],
      ],
    },
  'scooters with better brakes, picked together with spare part sets that keep the usual ones': {
    async open(shop) {
      shop.addGoods(['刹车', '碟刹', '链条', '车架', '备件包', '滑板车'])
      await shop.addTemplate('备件包', '备件包', { 刹车: 1, 链条: 1 })
      await shop.addTemplate('滑板车', '滑板车', { 车架: 1, 刹车: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 刹车: [20, 16], 碟刹: [20, 36], 链条: [20, 38], 车架: [20, 734] }), 16_480, 0],
      [(shop) => shop.plan({ 备件包: 20, 滑板车: 20 }), 0, 0],
      [(shop) => shop.pick({ 备件包: 20, 滑板车: 20 }, { 刹车: 20, 碟刹: 20, 链条: 20, 车架: 20 }), 16_480, 16_480],
      // The better brakes make up for the missing ones of both. What they cost beyond these is shared by what the products cost.
      [(shop) => shop.receivePlanned({ 备件包: 20, 滑板车: 20 }), [1106.87, 15_373.13], 0],
    ],
  },
  'spare part sets with tubes of another brand, beside bicycles with baskets and lamps that no template names': {
    async open(shop) {
      shop.addGoods(['内胎', '乙内胎', '链条', '车架', '车筐', '车灯', '备件包', '城市车'])
      await shop.addTemplate('备件包', '备件包', { 内胎: 2, 链条: 1 })
      await shop.addTemplate('城市车', '城市车', { 车架: 1 })
    },
    steps: [
      [(shop) => shop.buy({ 内胎: [10, 7], 乙内胎: [200, 8], 链条: [100, 40] }), 5670, 0],
      [(shop) => shop.buy({ 车架: [25, 450], 车筐: [25, 28], 车灯: [25, 14] }), 12_300, 0],
      [(shop) => shop.plan({ 备件包: 100, 城市车: 25 }), 0, 0],
      [(shop) => shop.pick({ 备件包: 100 }, { 乙内胎: 200, 链条: 100 }), 5600, 5600],
      [(shop) => shop.pick({ 城市车: 25 }, { 车架: 25, 车筐: 25, 车灯: 25 }), 12_300, 17_900],
      [(shop) => shop.receivePlanned({ 备件包: 100, 城市车: 25 }), [5600, 12_300], 0],
    ],
  },
  'lager and ale, of which the first brew was made of wheat malt, when the yield was low': {
    async open(shop) {
      shop.addGoods(['淡色麦芽', '小麦麦芽', '酒花', '拉格', '艾尔'])
      await shop.addTemplate('拉格', '拉格', { 淡色麦芽: 0.2, 酒花: 1 })
      await shop.addTemplate('艾尔', '艾尔', { 淡色麦芽: 0.2, 酒花: 5 })
    },
    steps: [
      [(shop) => shop.buy({ 淡色麦芽: [500, 6], 小麦麦芽: [500, 8], 酒花: [5000, 0.2] }), 8000, 0],
      [(shop) => shop.plan({ 拉格: 500, 艾尔: 1000 }), 0, 0],
      // The pale malt has run out, so this brew has a picking of its own.
      [(shop) => shop.pick({ 艾尔: 500 }, { 小麦麦芽: 100, 酒花: 2500 }), 1300, 1300],
      [(shop) => shop.receivePlanned({ 艾尔: 460 }), 1196, 104],
      [(shop) => shop.pick({ 拉格: 500, 艾尔: 500 }, { 淡色麦芽: 200, 酒花: 3000 }), 1800, 1904],
      [(shop) => shop.receivePlanned({ 拉格: 460, 艾尔: 460 }), undefined, 0],
      [
        async (shop) => {
          await shop.endPlan()
          return (await shop.received())[1]
        },
        [700, 1200],
        0,
      ],
    ],
  },
  'lager of which the first brew was made of wheat malt beside much ale, when 4 % are lost': {
    async open(shop) {
      shop.addGoods(['淡色麦芽', '小麦麦芽', '酒花', '拉格', '艾尔'])
      await shop.addTemplate('拉格', '拉格', { 淡色麦芽: 0.2, 酒花: 1 })
      await shop.addTemplate('艾尔', '艾尔', { 淡色麦芽: 0.2, 酒花: 5 })
    },
    steps: [
      [(shop) => shop.buy({ 淡色麦芽: [500, 6], 小麦麦芽: [500, 8], 酒花: [9000, 0.2] }), 8800, 0],
      [(shop) => shop.plan({ 拉格: 200, 艾尔: 1200 }), 0, 0],
      [(shop) => shop.pick({ 拉格: 50 }, { 小麦麦芽: 10, 酒花: 50 }), 90, 90],
      [(shop) => shop.receivePlanned({ 拉格: 48 }), 86.4, 3.6],
      [(shop) => shop.pick({ 拉格: 150, 艾尔: 1200 }, { 淡色麦芽: 270, 酒花: 6150 }), 2850, 2853.6],
      [(shop) => shop.receivePlanned({ 拉格: 144, 艾尔: 1152 }), undefined, 60],
      [
        async (shop) => {
          await shop.endPlan()
          return (await shop.received())[1]
        },
        [225, 2640],
        0,
      ],
    ],
  },
  'a gift basket that is taken apart, and whose cake is thrown away': {
    async open(shop) {
      shop.addGoods(['果酱', '礼盒', '蛋糕', '礼篮'])
    },
    steps: [
      [(shop) => shop.buy({ 果酱: [20, 10], 礼盒: [10, 20], 蛋糕: [5, 40] }), 600, 0],
      [(shop) => shop.convert({ 果酱: 4, 礼盒: 2, 蛋糕: 2 }, { 礼篮: 2 }), [160], 0],
      [(shop) => shop.convert({ 礼篮: 1 }, { 果酱: 2, 礼盒: 1 }), [40, 40], 0],
    ],
  },
  'bread from flour and yeast, whose first purchase is entered after the bread has come in': {
    async open(shop) {
      shop.addGoods(['面粉', '酵母', '面包'])
      await shop.addTemplate('面包', '面包', { 面粉: 0.5, 酵母: 1 })
    },
    steps: [
      [(shop) => shop.plan({ 面包: 100 }), 0, 0],
      [(shop) => shop.pick({ 面包: 100 }, { 面粉: 50, 酵母: 100 }), 0, 0],
      [(shop) => shop.receivePlanned({ 面包: 100 }), 0, 0],
      [(shop) => shop.buy({ 面粉: [500, 4], 酵母: [1000, 0.5] }), 2500, 0],
      [async (shop) => (await shop.received())[0], 250, 0],
    ],
  },
  'oars of which half are cancelled before they are made, and nearly half of their materials come back': {
    async open(shop) {
      shop.addGoods(['船板', '船漆', '桨'])
    },
    steps: [
      [(shop) => shop.buy({ 船板: [100, 240], 船漆: [100, 90] }), 33_000, 0],
      [(shop) => shop.plan({ 桨: 10 }), 0, 0],
      [(shop) => shop.pick({ 桨: 10 }, { 船板: 10, 船漆: 2 }), 2580, 2580],
      [(shop) => shop.giveBack({ 船板: 4.9, 船漆: 0.97 }), 1263.3, 1316.7],
      [(shop) => shop.receivePlanned({ 桨: 5 }), 1316.7, 0],
    ],
  },
}

const figures = () =>
  [
    'SELECT posting, line, storehouse, number, value FROM movement ORDER BY posting, line, storehouse',
    'SELECT posting, ledger, subject, amount FROM entry ORDER BY posting, ledger, subject',
    'SELECT goods, storehouse, number, value, cost FROM stock',
  ].map((query) => sql(query).all())

/** Un-audits a bill and audits it again, the latest first, unless another bill calls it. */
function repeatAudits({ owner }: Workshop): void {
  const accepted = { negativeInventory: true, allowZeroCost: true }
  const audited = bills.find({
    kinds: [picking, materialReturn, finishedGoods],
    status: [billStatus.audited],
  })
  for (const { id } of audited.reverse()) {
    try {
      owner.command(id, commandCodes.unaudit, accepted)
    } catch (error) {
      expect(String(error)).toMatch('调用')
      continue
    }
    owner.command(id, commandCodes.audit, accepted)
  }
}

const cases = Object.keys(workshops).flatMap((name) => [true, false].map((isOwner) => ({ name, isOwner })))

test.for(cases)('products are worth what was picked for them: $name (owner: $isOwner)', async ({ name, isOwner }) => {
  const shop = openWorkshop(isOwner)
  const { open, steps } = workshops[name]
  await open(shop)
  for (const [index, [does, value, inProduction]] of steps.entries()) {
    const values = [await does(shop)].flat().flatMap(valuesOf)
    const booked = Array.isArray(value)
      ? values.filter((one) => one > 0)
      : value !== undefined && Math.abs(Math.round(100 * values.reduce((sum, one) => sum + one, 0)) / 100)
    expect([index, booked, fromUnits(balance('production', ''))]).toEqual([index, value ?? false, inProduction])
  }
  const before = figures()
  repeatAudits(shop)
  expect(figures()).toEqual(before)
  expect(findLedgerFaults()).toEqual([])
})
