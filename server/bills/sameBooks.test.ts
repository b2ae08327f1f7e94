/*
 * Drives the page components of the phone against the server app within one process, and compares
 * the database tables that two clerks leave behind. `pages` says how to open each bill page and
 * fill its head, and `roads` lists the ways by which goods get onto a page; their combinations
 * make up the largest test. `expectSameBooks` runs a scenario through `booksAfter` twice, first
 * for a clerk who sees costs and then for one who does not, each time in a new shop. The
 * preparation has to come first, since the id that it returns is handed to the step under test.
 * The later tests cover single cases with amounts worked out by hand, and some of them need just
 * one clerk.
 */
import { getAction, postAction } from '@/common/http/interface'
import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import { changeLine, changePrice } from '@/features/lines/billLine'
import StorehouseRow from '@/features/lines/StorehouseRow.vue'
import type { BillEditor } from '@/features/bill/editor'
import { records, type Wire } from '@/features/bill/wire'
import { entriesPicked, invoiceSources, linesOf, withMarks } from '@/features/invoice/entryChoice'
import { countColorSizes, countSerialNumbers, enterPrice } from '@/features/goods/pickedLine'
import type { countedBy, GoodsPickerParams } from '@/features/goods/picking'
import type { Entry, Invoice } from '@/features/invoice/invoice'
import InvoiceBill from '@/features/invoice/InvoiceBill.vue'
import InvoiceEntries from '@/features/invoice/InvoiceEntries.vue'
import type { OpeningBill } from '@/features/opening/stock'
import OpeningStock from '@/pages/opening/qichukucun.vue'
import { invoiceSides, invoiceWay } from '@rules/bill/invoice'
import { changeBookState } from '../access/books'
import { otherInbound, otherOutbound } from '@/features/stock/otherMoves'
import { loss, overflow } from '@/features/stock/lossAndOverflow'
import LossOrOverflowBill from '@/features/stock/LossOrOverflowBill.vue'
import OtherMoveBill from '@/features/stock/OtherMoveBill.vue'
import { pickings, plans, salesOrders } from '@/features/production/sourceKinds'
import { templatePath, type Template } from '@/features/production/template'
import { assembles, takesApart, templateFrom } from '@/features/production/templateLines'
import TemplateOffer from '@/features/production/TemplateOffer.vue'
import { analyseText } from '@/features/orderEntry/recognition'
import { billsOf, type Suggestion } from '@/features/replenishment/suggestions'
import ReplenishmentTabs from '@/features/trade/ReplenishmentTabs.vue'
import TradeBill from '@/features/trade/TradeBill.vue'
import Identify from '@/pages/AIInvoice/identify/identify.vue'
import Result from '@/pages/AIInvoice/result/result.vue'
import GoodsSelect from '@/pages/goods_info/goods_select.vue'
import { definition as purchaseExchange } from '@/pages/purchaseBills/purchaseExchange/purchaseExchange'
import { definition as purchaseOrder } from '@/pages/purchaseBills/purchaseOrder/purchaseOrder'
import { definition as purchaseReturn } from '@/pages/purchaseBills/purchaseReturn/purchaseReturn'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { definition as salesExchange } from '@/pages/salesBills/salesExchange/salesExchange'
import { definition as salesReturn } from '@/pages/salesBills/salesReturn/salesReturn'
import { definition as salesOrder } from '@/pages/salesBills/salesOrder/salesOrder'
import FinishedGoods from '@/pages/productionManage/finishedProductWarehousing/finishedProductWarehousing.vue'
import Picking from '@/pages/productionManage/productionPicking/productionPicking.vue'
import Plan from '@/pages/productionManage/productionPlan/productionPlan.vue'
import TemplateAdd from '@/pages/productionManage/productionTemplate/productionTemplateAdd.vue'
import MaterialReturn from '@/pages/productionManage/productionReturn/productionReturn.vue'
import Disassembly from '@/pages/stockManage/stockBill/billDisassemble.vue'
import StockCount from '@/pages/stockManage/stockBill/billInventoryOrder.vue'
import Transfer from '@/pages/stockManage/stockBill/billTransferOrder.vue'
import type { TransferLine } from '@/features/stock/transfer'

import { answer, emitToTop } from '@/platform/events'
import { navigateBack, navigateTo, topPage } from '@/platform/stack'
import { storage } from '@/platform/storage'
import { delays } from '@/platform/timing'
import { messages, open, run, settled, signIn } from '@/testing/phone'
import { sumOfLines } from '@rules/bill/amounts'
import { billKinds, type BillKind } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type TradeBill as Trade } from '@rules/bill/types'
import type { Goods, GoodsLine, SerialNumber } from '@rules/goods/types'
import { allPermissions } from '@rules/menus'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { sql, transaction } from '../core/database'
import { toUnits } from '../ledger/units'
import { formulas } from '../records/formulas'
import { goods, goodsCategories } from '../records/goods'
import { otherTypes } from '../records/otherTypes'
import { templates } from '../records/productionTemplates'
import { seededRandom } from '../sample/seededRandom'
import { bill, createBusiness, line } from '../testing'
import { generateFrom } from './trade/generation'
import { bills } from './bill/store'

/**
 * The same taps leave the same books, whether or not the user may see costs: each bill is entered twice, on equal data,
 * with the pages of the phone.
 */

const app = createApp('')
/**
 * The permission in which the two compared clerks differ. `booksAfter` sets it to an empty list
 * for the one who may not see costs.
 */
const costData = '查看商品成本价及经营数据'
/**
 * These are the ids of the partners that `createShop` adds first, so 甲厂 has to be added before 乙店,
 * and other partners after both.
 */
const [supplier, customer] = ['1', '2']

/**
 * A box sells for 300, not for 12 × 30 = 360. A price that was converted from the piece can
 * therefore be told from the box's own price.
 */
const units = [
  { id: '1', unit: '个', scale: 1, retailPrice: 30, barCode: '111' },
  { id: '12', unit: '箱', scale: 12, retailPrice: 300, barCode: '222' },
]
/**
 * Spread into a line to count it in boxes of 12 instead of in pieces.
 */
const boxes = { unit_id: '12', unitScale: 12 }

/**
 * Builds the same starting point for each run. Later code names the goods by the literal ids 1 for
 * 圆钉 and 2 for 木螺丝, so their order here matters, as does the order of the two receipts, of which
 * the second is the last purchase.
 */
function createShop() {
  const shop = createBusiness()
  // Tracking of prices and discounts is on by default here. Roads and tests that need it off set
  // the parameter to 0 in their own preparation, before a page is opened.
  shop.setParameter('enable_price_tracking', '1')
  shop.setParameter('enable_discount_tracking', '1')
  shop.setParameter('allow_negative_inventory', '1')
  for (const name of ['甲厂', '乙店']) shop.addPartner(name)
  const category = goodsCategories.add({ goodsTypeName: '五金' }).id
  // Gives the box, but not the piece, a preset purchase price. Only 圆钉 has bar codes, 111 for the
  // piece and 222 for the box, which is why the scanning tests use these goods. The limit of 200
  // gives the replenishment road something to suggest.
  const addGoods = (name: string, presetBidPrice: number) =>
    shop.addGoods(name, {
      defaultUnit: '个',
      hmxGoodsTypeId: category,
      goodsWarnings: [{ id: '1', hmxStorehouseId: '', miniStock: 200, highStock: 200 }],
      barCodes: name === '圆钉' ? ' 111  222 ' : '',
      goodsManyNorms: [units[0], { ...units[1], presetBidPrice }],
    })
  const nails = addGoods('圆钉', 180)
  addGoods('木螺丝', 200)
  // Creates the incoming type first and the outgoing one second. The pages 其他入库 and 其他出库 refer to
  // them by the ids 1 and 2.
  for (const [type, code] of [
    ['in', 1],
    ['out', 2],
  ] as const)
    otherTypes.add({ description: type, type: code } as never)
  // Saves and audits in one step, without a phone page, so that the bill counts as stock and as a
  // last price at once. It returns the id of the bill.
  const enter = (kind: number, partner: string, lines: BillLine[], more: Partial<Trade> = {}) => {
    const { id } = shop.save(kind, bill(partner, lines, more))
    shop.command(id, commandCodes.audit)
    return id
  }
  // The box has a list price of 190 and 80 percent of it is paid, 152. Together with 50 pieces at
  // 14 the stock costs 700 + 5 × 152 = 1460 for 110 pieces, about 13.27 each. Several expected
  // amounts below rest on these figures.
  const prices = { discountRate: 80, discountUnitPrice: 152, taxUnitPrice: 152 }
  enter(billTypes.receipt, supplier, [line(nails, 50, 14, { side: 'in' })])
  enter(billTypes.receipt, supplier, [line(nails, 5, 190, { side: 'in', ...boxes, ...prices })])
  return { ...shop, category, enter }
}
type Shop = ReturnType<typeof createShop>

/** What a page gives to the components within it. */
const Inside = { setup: () => ({ editor: useBill<Trade>(), goods: useBillGoods() }) } as Component
/**
 * What a test holds of an open page: the editor for the head, the lines and the commands, and the
 * goods lists with their picking, scanning and unit changes.
 */
type BillPage = { editor: ReturnType<typeof useBill<Trade>>; goods: ReturnType<typeof useBillGoods> }

interface Page {
  component: Component
  props?: object
  /** The fields of the head that the user fills in. */
  head: object
}
/**
 * Fills both warehouse fields, so the same head serves pages whose goods come in, go out, or do
 * both.
 */
const trade = (definition: object, partner: string): Page => ({
  component: TradeBill,
  props: { definition },
  head: { hmxCompanyId: partner, hmxStorehouseId: '1', hmxOutStorehouseId: '1' },
})
const other = (definition: object, typeId: string): Page => ({
  component: OtherMoveBill,
  props: { definition },
  head: { hmxCompanyId: supplier, hmxStorehouseId: '1', typeId },
})
const difference = (definition: object): Page => ({
  component: LossOrOverflowBill,
  props: { definition },
  head: { hmxStorehouseId: '1' },
})
const production = (component: Component): Page => ({
  component,
  head: { hmxCompanyId: customer, hmxStorehouseId: '1', hmxOutStorehouseId: '1' },
})
/**
 * Moves goods from warehouse 1 to warehouse 2. The `commitType` tells apart the two transfer
 * pages, which share one kind of bill.
 */
const transfer = (commitType: string): Page => ({
  component: Transfer,
  head: { hmxOutStorehouseId: '1', hmxStorehouseId: '2', commitType },
})

/**
 * The keys are used in the test titles, in the `only` lists of the roads and in `goodsFor`. A road
 * without `only` runs on each page in this table, so a new entry here adds a case to each such
 * road.
 */
const pages: Record<string, [kind: number, page: Page]> = {
  采购订单: [billTypes.purchaseOrder, trade(purchaseOrder, supplier)],
  采购入库: [billTypes.receipt, trade(receipt, supplier)],
  采购退货: [billTypes.purchaseReturn, trade(purchaseReturn, supplier)],
  采购换货: [billTypes.purchaseExchange, trade(purchaseExchange, supplier)],
  销售订单: [billTypes.salesOrder, trade(salesOrder, customer)],
  销售出库: [billTypes.delivery, trade(delivery, customer)],
  销售退货: [billTypes.salesReturn, trade(salesReturn, customer)],
  销售换货: [billTypes.salesExchange, trade(salesExchange, customer)],
  其他入库: [billTypes.otherIn, other(otherInbound, '1')],
  其他出库: [billTypes.otherOut, other(otherOutbound, '2')],
  生产计划: [billTypes.plan, production(Plan)],
  生产领料: [billTypes.picking, production(Picking)],
  生产退料: [billTypes.materialReturn, production(MaterialReturn)],
  成品入库: [billTypes.finishedGoods, production(FinishedGoods)],
  拆装: [billTypes.disassembly, production(Disassembly)],
  报损: [billTypes.loss, difference(loss)],
  报溢: [billTypes.overflow, difference(overflow)],
  同价调拨: [billTypes.transfer, transfer('1')],
  变价调拨: [billTypes.transfer, transfer('2')],
}

/**
 * Opens the page that belongs to the kind of bill, with an inner component through which the test
 * reaches its state. Without another choice, this is `Inside`.
 */
async function openBill(name: string, params = {}, inner: [Component, object] = [Inside, {}]): Promise<BillPage> {
  const [kind, { component, props, head }] = pages[name]
  const page = await open<BillPage>(billKinds[kind].page, params, component, props, inner)
  // An existing bill brings its own head, so the fields are filled in only for a new one. Writing
  // them over a stored bill would change what the test wants to keep.
  if (!('id' in params)) Object.assign(page.editor.bill.value, head)
  await settled()
  return page
}

/**
 * Picks the same goods into every list of the page. An exchange or a 拆装 has more than one list, so
 * one call gives it goods on both sides.
 */
async function pick({ goods }: BillPage, names: string[], unit?: string) {
  for (const list of goods.lists) {
    // Not awaited, since `pickOnPage` has to work the picker that this opens.
    goods.goToChooseGoods(list)
    await pickOnPage(names, unit)
  }
}

/**
 * One piece of the first colour and two of the second, in one size. Their sum has to agree with
 * the `totalNumber` of 3 that is passed to `countColorSizes`.
 */
const colors = [1, 2].map((number) => ({ colorId: String(number), sizeList: [{ sizeId: '3', number }] }))
const numbered = (names: string[]) => names.map((hmxSerialNumber1) => ({ hmxSerialNumber1 }) as SerialNumber)
const newSerials = numbered(['N1', 'N2'])
/**
 * Goods that leave can only name serial numbers which are in stock. They are asked for in
 * warehouse 1, the one from which the heads of the bill pages take their goods.
 */
async function serialsInStock(goodsId: string) {
  const query = { goodsId, hmxStorehouseId: '1' }
  return (await getAction<SerialNumber[]>('/hmxserialnumber/hmxSerialNumber/listSerailNumber', query)).result
}

/** Picks goods on the page in front, in their default unit or in another, and with the prices that are `typed`. */
async function pickOnPage(names: string[], unit?: string, typed?: (line: GoodsLine) => Partial<GoodsLine>) {
  interface Picker {
    params: GoodsPickerParams
    countMethodOf(goods: Goods): ReturnType<typeof countedBy>
    start(goods: Goods): GoodsLine
    change(line: GoodsLine, changes: Partial<GoodsLine>): void
    add(goods: Goods): void
    chooseUnit(line: GoodsLine, id: string): void
    handOver(lines: () => unknown): Promise<void>
    cart: { value: GoodsLine[] }
  }
  const picker = await run<Picker>(GoodsSelect)
  // Only the first ten goods are read. A scenario whose goods do not fit on that page would fail
  // at the lookup by name below.
  const query = { pageNo: 1, pageSize: 10, storehouseId: '1' }
  const { result } = await getAction<{ records: Goods[] }>('/hmxGoods/hmxGoods/listYouHua', query)
  for (const name of names) {
    const goods = result.records.find(({ goodsName }) => goodsName === name)!
    const countMethod = picker.countMethodOf(goods)
    // Goods that are counted by hand go straight into the cart. Those with colours and sizes or
    // with serial numbers need a line first, which then gets its details and their number
    // together.
    if (countMethod === 'hand') {
      picker.add(goods)
      continue
    }
    const line = picker.start(goods)
    // Where the list adds serial numbers, two new ones are entered. Otherwise two of those in
    // stock are taken.
    const serials = picker.params.sertialType === 'add' ? newSerials : await serialsInStock(goods.id)
    const counted =
      countMethod === 'colorSizes'
        ? countColorSizes(line, { goodsId: goods.id, list: colors, totalNumber: 3 })
        : countSerialNumbers(line, serials.slice(0, 2))
    picker.change(line, counted)
  }
  await settled()
  // The unit is changed once the whole cart is filled, as a choice for all of its lines.
  if (unit) for (const line of picker.cart.value) picker.chooseUnit(line, unit)
  await settled()
  // Prices are typed last, so that they belong to the chosen unit and are not replaced when the
  // unit changes.
  if (typed) for (const line of picker.cart.value) picker.change(line, typed(line))
  await picker.handOver(() => picker.cart.value)
  await settled()
}

/** Goods that were never in stock cannot leave it, and as a product their cost would be asked for. */
const outgoing = [
  '采购退货',
  '采购换货',
  '销售出库',
  '销售换货',
  '其他出库',
  '生产领料',
  '拆装',
  '报损',
  '同价调拨',
  '变价调拨',
]
/**
 * A sales delivery, for example, gets just 圆钉, of which there are 110 pieces. A purchase order
 * gets 木螺丝 as well, which have no last price and no stock.
 */
const goodsFor = (name: string) => ([...outgoing, '成品入库'].includes(name) ? ['圆钉'] : ['圆钉', '木螺丝'])

/**
 * Takes a page through save and audit as a user would, and returns the bill as the page shows it
 * afterwards.
 */
async function saveAndAudit({ editor }: BillPage) {
  await editor.confirmSave()
  await settled()
  await editor.onToExamine()
  await settled()
  // Without this check, a refusal that hits both clerks alike would leave equal books, and the
  // comparison would pass although nothing was booked. The messages of the page become the text of
  // the error.
  if (editor.bill.value.status !== billStatus.audited) throw new Error(messages.join('\n'))
  return editor.bill.value
}

/** Enters a bill by hand. The user types another price than the proposed one for the first goods. */
async function enterByHand(name: string, goods = goodsFor(name)) {
  const page = await openBill(name)
  await pick(page, goods)
  const [first] = page.editor.bill.value.lines
  // Lines of a transfer carry an `allotPrice` of their own, which is set directly. On other pages
  // the typed price goes through `changePrice`, so that the fields which depend on it follow.
  if ('allotPrice' in first) Object.assign(first, { allotPrice: 77.7 })
  else changePrice(first, 'discountUnitPrice', '77.7')
  await page.editor.confirmSave()
  await settled()
  return page
}

/**
 * Enters an order from its text. The recognised items and the settings of the goods list are
 * handed over through the phone's storage, so both have to be there before the page that matches
 * them is opened.
 */
async function enterText(name: string, text: string) {
  const page = await openBill(name)
  // Tells the matching page what a picker for this list would know, and whether prices are hidden
  // from the user.
  const context = { ...page.goods.lists[0].pickerParams(), pricesHidden: page.goods.pricesHidden.value }
  const { result } = await analyseText(text)
  storage.set('AIInvoiceResult', result!.items)
  storage.set('AIInvoiceGoodsSelect', context)
  navigateTo('/pages/AIInvoice/index')
  const identify = await open<{ match(): Promise<void> }>('/pages/AIInvoice/identify/identify', {}, Identify)
  await identify.match()
  await (await run<{ confirm(): Promise<void> }>(Result)).confirm()
  await settled()
  return page
}

/**
 * One way to get goods onto a page. What `before` returns reaches `enter` unchanged: mostly the id
 * of a bill, for the generation an order number, and an empty string where nothing is needed.
 */
interface Road {
  /** The pages that offer it; by default all. */
  only?: string[]
  /** What a user who sees costs has entered before. */
  before?(name: string, shop: Shop): Promise<string>
  /**
   * Leaves the page open with its lines. The caller does the final save and audit, so a road need
   * not save, though some do so on the way.
   */
  enter(name: string, id: string, shop: Shop): Promise<BillPage>
}

const purchases = ['采购订单', '采购入库']

/**
 * Makes a title and a road, ready to become an entry of `roads`. Some later tests take the road
 * out of the pair and run it on pages that are not in that table.
 */
const calledIn = (source: string, only: string[]): [string, Road] => [
  `lines of a ${source}`,
  {
    only,
    // A source from which goods leave decides itself what it can contain. Otherwise the calling
    // page decides: a receipt that is to be called into a purchase return contains just 圆钉.
    before: async (name) =>
      (await saveAndAudit(await enterByHand(source, goodsFor(outgoing.includes(source) ? source : name)))).id,
    async enter(name, billId) {
      const page = await openBill(name)
      const kind = billKinds[pages[source][0]]
      // Production pages expect whole bills in which the goods are already chosen. The other pages
      // get the id and the name of the bill and fetch its lines themselves.
      const isPicked = [...costed, '生产计划'].includes(name)
      emitToTop('transferBill', isPicked ? await billsToCall(kind) : { billId, billName: kind.name })
      await settled()
      return page
    },
  },
]

/** The bills of today, with all their goods chosen, as production bills call them in. */
async function billsToCall({ path, type }: BillKind) {
  // The first day of the list is the one to which the clock is set below, so bills entered during
  // the test are found.
  const { result } = await getAction<Wire[]>(`${path}/list`, { createTime_begin: '2026-06-01' })
  const { lines } = [salesOrders, plans, pickings].find(({ kind }) => kind.type === type)!
  // A line without a `claimMaterialType` counts as type 2 and is chosen. Lines of another type are
  // left out of the copy altogether.
  const isChosen = ({ claimMaterialType = 2 }: Wire) => claimMaterialType === 2
  return result.map((source) => ({
    ...source,
    [lines]: records(source[lines]).flatMap((one) => (isChosen(one) ? { ...one, selected: true } : [])),
  }))
}

/**
 * The keys become the second half of the test titles. `before` runs as a clerk who sees costs,
 * `enter` as the one who is being compared.
 */
const roads: Record<string, Road> = {
  'picked goods': {
    async enter(name) {
      const page = await openBill(name)
      await pick(page, goodsFor(name))
      return page
    },
  },
  'goods with colours, whose box costs half a cent, and with serial numbers': {
    // A box of twelve shirts costs 12 × 14.29375 = 171.525, which is half a cent more than 171.52.
    // Whoever rounds such a price at another step than the other clerk gets another amount.
    async before(_name, { addGoods, enter }) {
      const record = { defaultUnit: '箱', goodsManyNorms: units, goodsWarnings: [], specialFunctionType: '1' }
      const shirts = addGoods('衬衫', { ...record, specialFunctionColorId: '1,2', specialFunctionSizeId: '3' })
      const drills = addGoods('电钻', { goodsManyNorms: [units[0]], goodsWarnings: [], specialFunctionType: '2' })
      // Two colours with 80 pieces each have to make up the 160 pieces of the receipt line.
      const cells = ['1', '2'].map((colorId) => ({ goodsId: shirts, colorId, sizeId: '3', number: 80 }))
      return enter(billTypes.receipt, supplier, [
        line(shirts, 160, 14.29375, { side: 'in', attributeOrderInfoRequest: cells }),
        line(drills, 3, 55.55, { side: 'in', serialNumberList: numbered(['S1', 'S2', 'S3']) }),
      ])
    },
    async enter(name) {
      const page = await openBill(name)
      await pick(page, ['衬衫', '电钻'])
      return page
    },
  },
  'scanned goods': {
    async enter(name) {
      const page = await openBill(name)
      // Each scan is awaited before the next one, so that the piece and the box reach every list
      // in this order.
      for (const list of page.goods.lists) for (const code of ['111', '222']) await list.handlePDAGoods(code)
      return page
    },
  },
  'goods without price tracking': {
    async before(_name, shop) {
      // Switched off only after `createShop` has entered its receipts, so there are last prices
      // that the page could propose.
      shop.setParameter('enable_price_tracking', '0')
      return ''
    },
    // Looked up when the road runs, because `roads` cannot be read while the object is still being
    // built.
    enter: (name, id, shop) => roads['picked goods'].enter(name, id, shop),
  },
  'goods without discount tracking, which were last bought with a discount': {
    only: [...purchases, '采购退货', '其他入库'],
    async before(_name, shop) {
      // The last receipt of `createShop` already has the discount of 80 percent that this road
      // needs, so no other bill is entered here.
      shop.setParameter('enable_discount_tracking', '0')
      return ''
    },
    enter: (name, id, shop) => roads['picked goods'].enter(name, id, shop),
  },
  'thousands of screws at a few cents, with a discount and tax': {
    only: [...purchases, '采购退货', '销售订单'],
    async before(_name, { addGoods, enter }) {
      // The prices are so small that rounding one of them to a whole cent changes the amount
      // visibly once it is multiplied by thousands.
      const screws = addGoods('自攻螺丝', { goodsManyNorms: [{ ...units[0], retailPrice: 0.05 }], goodsWarnings: [] })
      return enter(billTypes.receipt, supplier, [line(screws, 20000, 0.03, { side: 'in' })])
    },
    async enter(name) {
      const page = await openBill(name)
      await pick(page, ['自攻螺丝'])
      const [screws] = page.editor.bill.value.lines
      changeLine(screws, { number: 10000 })
      // The discount is typed before the tax, each as a step of its own, as a user would do it.
      for (const [field, rate] of [['discountRate', '95'] as const, ['taxRate', '13'] as const])
        changePrice(screws, field, rate)
      await page.editor.confirmSave()
      const [{ allPrice }] = bills.get<Trade>(page.editor.bill.value.id)!.lines
      // A purchase comes to 10000 × 0.03 × 0.95 × 1.13 = 322.05 and a sale at 0.05 to 536.75. If
      // the discounted price of 0.0285 were rounded to 0.03 first, the purchase would come to 339.
      expect(allPrice).toBe(name === '销售订单' ? 536.75 : 322.05)
      return page
    },
  },
  'another unit': {
    async enter(name) {
      const page = await openBill(name)
      await pick(page, goodsFor(name))
      for (const { lines, unitChange } of page.goods.lists)
        for (const one of lines.value) await unitChange(one, one.unit_id === '1' ? '12' : '1')
      return page
    },
  },
  'a copy': {
    only: Object.keys(pages).filter((name) => pages[name][1].component === TradeBill),
    async before(name) {
      const { editor } = await enterByHand(name)
      // The rebate and the typed price of 77.7 are values that the page would not propose by
      // itself. If the copy lost them for just one of the clerks, the books would differ.
      editor.bill.value.rebate = 3
      await editor.confirmSave()
      return editor.bill.value.id
    },
    async enter(name, id) {
      const page = await openBill(name, { id })
      await page.editor.handleCopyBill()
      return page
    },
  },
  'goods in another unit than on the bill before': {
    // Audited, so that its lines are the last ones of these goods when the new page asks for
    // prices in boxes.
    before: async (name) => (await saveAndAudit(await enterByHand(name))).id,
    async enter(name) {
      const page = await openBill(name)
      await pick(page, goodsFor(name), '12')
      return page
    },
  },
  'pieces of what was last entered by the box, so that their price has to be rounded': {
    async before(name) {
      const page = await openBill(name)
      await pick(page, goodsFor(name), '12')
      // A box for 77.5 makes 6.458333… for a piece. The seven pieces that are entered later show
      // whether both clerks get the same amount from that.
      for (const one of page.editor.bill.value.lines) changePrice(one, 'salePrice', '77.5')
      return (await saveAndAudit(page)).id
    },
    async enter(name) {
      const page = await openBill(name)
      await pick(page, goodsFor(name), '1')
      for (const one of page.editor.bill.value.lines) changeLine(one, { number: 7 })
      return page
    },
  },
  'a changed remark': {
    // The typed price is stored by somebody who sees it. The second clerk then saves the bill with
    // nothing but another remark, and the price has to survive that even if it was hidden from
    // him.
    before: async (name) => (await enterByHand(name)).editor.bill.value.id,
    async enter(name, id) {
      const page = await openBill(name, { id })
      page.editor.bill.value.remark = '已核对'
      return page
    },
  },
  'lines that another user has entered': {
    only: [...purchases, '采购退货', '采购换货', '其他入库'],
    before: async (name) => (await enterByHand(name)).editor.bill.value.id,
    async enter(name, id) {
      const page = await openBill(name, { id })
      const { lines } = page.editor.bill.value
      // Tax, number and unit change on lines whose prices the second clerk may not have been
      // shown. The save has to work out the new amounts from the stored terms.
      changePrice(lines[0], 'taxRate', '13')
      changeLine(lines[0], { number: 5 })
      // Takes the last list for the last line. On an exchange page, which has two lists, the unit
      // change has to come from the list to which the line belongs.
      const { unitChange } = page.goods.lists.at(-1)!
      const last = lines.at(-1)!
      await unitChange(last, last.unit_id === '1' ? '12' : '1')
      return page
    },
  },
  'a box and a piece that are scanned into a saved bill after the goods got another price': {
    // Where only the cost counts, the bill shows the present one to users who may not see it.
    only: Object.keys(pages).filter((name) => !['报损', '报溢', '同价调拨', '变价调拨'].includes(name)),
    async before(name, { enter }) {
      const { editor } = await enterByHand(name)
      // Raises the last price of a piece to 21 while the saved bill still has its older one. The
      // scans that follow therefore meet two different prices for the same goods.
      enter(billTypes.receipt, supplier, [line('1', 50, 21, { side: 'in' })])
      return editor.bill.value.id
    },
    async enter(name, id) {
      const page = await openBill(name, { id })
      for (const list of page.goods.lists) for (const code of ['222', '111']) await list.handlePDAGoods(code)
      return page
    },
  },
  'the text of an order': {
    only: [...purchases, '采购退货', '销售订单', '销售出库'],
    enter: (name) => enterText(name, '圆钉3箱\n圆钉2个'),
  },
  // What a purchase costs is not told to everybody, so there a named price does not count for those who may not see it.
  'the text of an order that names prices': {
    only: ['销售订单', '销售出库'],
    // A price of 0 that is written in the text is a named price too, and has to be told from a
    // line that names none.
    enter: (name) => enterText(name, '圆钉3箱 单价165\n圆钉5个 单价0'),
  },
  'suggestions to buy, also goods that were never bought and have only a cost': {
    only: purchases,
    async before(_name, { addGoods, enter, category }) {
      const goodsWarnings = [{ id: '1', hmxStorehouseId: '', miniStock: 200, highStock: 200 }]
      // The washers come in by 其他入库 at 7 each and are not bought, so they have a cost but no last
      // purchase. With 10 in stock and an upper limit of 200, there are 190 too few.
      const washers = addGoods('垫圈', { hmxGoodsTypeId: category, goodsWarnings, goodsManyNorms: [units[0]] })
      return enter(billTypes.otherIn, supplier, [line(washers, 10, 7, { side: 'in' })], { typeId: '1' } as object)
    },
    async enter(name, _id, { category }) {
      // The three requests build on each other: the first analyses the category, the second sets
      // the suggested quantities, and the third reads the result.
      await postAction('/smartReplenishment/analyse', { goodType: category, replenishmentType: 2 })
      await getAction('/smartReplenishment/setSuggestCount', { goodsTypeIds: category })
      const query = { pageNo: 1, pageSize: 10, goodsTypeIds: category }
      const { result } = await getAction<{ records: Suggestion[] }>('/smartReplenishment/getAnalyseResult', query)
      // Goods without a purchase are suggested with an empty partner. With one supplier for all
      // rows, they land on the same bill.
      const rows = result.records.map((row) => ({ ...row, companyId: supplier }))
      // Turns the suggestions into plain data, as they would be after passing from one page to the
      // next. Fields that are undefined disappear on the way.
      const suggestions = JSON.parse(JSON.stringify(billsOf(rows, '1')))
      return openBill(name, { from: 'smart', params: suggestions }, [ReplenishmentTabs, { suggestions }])
    },
  },
  'the generation from an order': {
    only: ['采购入库'],
    // Returns the order number instead of the id, because the request for the generation asks for
    // that.
    before: async () => (await saveAndAudit(await enterByHand('采购订单'))).orderNumber,
    async enter(name, purchaseOrderNumbers) {
      const path = `${billKinds[billTypes.receipt].path}/addBuyOrderByPurchaseOrderNumbers`
      const { result } = await getAction<{ buyOrderPage: { id: string } }[]>(path, { purchaseOrderNumbers })
      return openBill(name, { id: result[0].buyOrderPage.id })
    },
  },
  ...Object.fromEntries([
    calledIn('采购订单', ['采购入库', '采购退货']),
    // Not into a delivery or 其他出库: their prices are shown to everybody, so they cannot be those of the purchase.
    calledIn('采购入库', ['采购订单', '采购入库', '采购退货']),
    calledIn('销售订单', ['采购订单', '销售出库']),
    calledIn('销售出库', ['采购订单', '采购入库']),
    calledIn('其他出库', ['其他入库']),
  ]),
}

/** All tables of the account book, except for the replies to repeated requests, and for what each request makes up. */
function books() {
  // These values are made up anew with each request, so they would differ between two runs that
  // booked the same.
  const madeUp = ['draft', 'firstDraft', '_metadata']
  // Returning undefined from the reviver removes the key, at whatever depth it is found.
  const read = (text: string) => JSON.parse(text, (key, value) => (madeUp.includes(key) ? undefined : value))
  // The `doc` column contains JSON as text. It is parsed as well, so that the keys above are
  // removed there too, and a difference shows up as a field instead of as one long string.
  const rowsOf = (table: string) =>
    (sql(`SELECT * FROM "${table}"`).all() as Record<string, unknown>[]).map((row) =>
      read(JSON.stringify({ ...row, doc: typeof row.doc === 'string' ? read(row.doc) : undefined })),
    )
  const tables = sql("SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT IN ('sqlite_sequence', 'reply')")
  return Object.fromEntries((tables.all() as { name: string }[]).map(({ name }) => [name, rowsOf(name)]))
}

// Fixes only the date, so both runs write the same times. Timers keep running, since the pages and
// `settled` could otherwise wait for ever.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-06-01T12:00:00') }))
afterEach(() => void vi.useRealTimers())

/**
 * Starts a session for the user and passes the phone's requests straight to the app, so no server
 * has to listen.
 */
const signInTo = ({ id }: Shop, user: { id: string }) =>
  signIn(user, startSession(user.id), id, (url, init) => app.request(String(url), init) as Promise<Response>)

/** Enters something as a clerk who may see costs or not. Another clerk, who may, prepares it. */
async function booksAfter(seesCosts: boolean, enter: (shop: Shop, id: string) => Promise<unknown>, before?: Before) {
  // Each run starts from a new business, so the ids count from the same point and rows can be
  // compared one by one.
  const shop = createShop()
  // Both clerks are hired before anything is entered, also if both may see costs. The number and
  // order of users is thus the same in either run.
  const clerks = [true, seesCosts].map((sees) => shop.hire({ ...allPermissions, [costData]: sees ? ['view'] : [] }))
  await signInTo(shop, clerks[0].user)
  const id = (await before?.(shop)) ?? ''
  // Signs in the second clerk after the preparation, so what `before` has entered belongs to
  // another user.
  await signInTo(shop, clerks[1].user)
  await enter(shop, id)
  return books()
}
type Before = (shop: Shop) => Promise<string>

/** The bills themselves. Materials and products are booked at costs of their own, not at the prices in these tables. */
const billTables = ['bill', 'bill_head', 'bill_lines', 'line']
const costed = ['生产领料', '生产退料', '成品入库', '拆装']

/**
 * `ignored` names tables in which the clerks may differ, such as those with the bills themselves
 * where just the movements should agree. Everything else has to be equal, row by row.
 */
async function expectSameBooks(
  enter: (shop: Shop, id: string) => Promise<unknown>,
  before?: Before,
  ignored: string[] = [],
) {
  // The second run starts when the first has ended. Both use the same signed-in phone and the same
  // message list, so they must not overlap.
  const [withCosts, without] = [await booksAfter(true, enter, before), await booksAfter(false, enter, before)]
  // The tables are emptied on both sides, so the names of the tables are still compared.
  for (const table of ignored) withCosts[table] = without[table] = []
  expect(without).toEqual(withCosts)
}

/**
 * Pairs each road with the pages that offer it, or with all pages if it names none.
 */
const cases = Object.entries(roads).flatMap(([road, { only = Object.keys(pages) }]) => only.map((name) => [name, road]))

test.each(cases)('%s with %s', (name, road) => {
  const { before, enter } = roads[road]
  return expectSameBooks(
    async (shop, id) => saveAndAudit(await enter(name, id, shop)),
    before && ((shop) => before(name, shop)),
    costed.includes(name) ? billTables : [],
  )
})

const purchasePages = ['采购订单', '采购入库', '采购换货', '其他入库']

test.each(purchasePages.flatMap((name) => ['0', '1'].map((tracking) => [name, tracking])))(
  '%s of goods that were never bought: they have their cost or no price, not the selling price (tracking: %s)',
  (name, tracking) =>
    expectSameBooks(
      async () => {
        const { editor, goods } = await openBill(name)
        await pick({ editor, goods }, ['垫圈', '新品'])
        // The second line of each list, 新品, changes to boxes. The first one, 垫圈, stays in pieces.
        for (const { lines, unitChange } of goods.lists) await unitChange(lines.value[1], '12')
        await editor.confirmSave()
        await settled()
        const prices = bills.get<Trade>(editor.bill.value.id)!.lines.map(({ salePrice, unit }) => [unit, salePrice])
        // 垫圈 has its cost of 7. 新品 has no cost, and its price is 0 although a box sells for 300.
        // Just two lines are compared, since the exchange page has a second list with the same
        // goods.
        expect(prices.slice(0, 2)).toEqual([
          ['个', 7],
          ['箱', 0],
        ])
      },
      async ({ addGoods, enter, setParameter }) => {
        // Set before the page is opened. Both parameters get the same value, so the test runs once
        // with all tracking and once with none.
        for (const parameter of ['enable_price_tracking', 'enable_discount_tracking'] as const)
          setParameter(parameter, tracking)
        const record = { defaultUnit: '个', goodsManyNorms: units, goodsWarnings: [] }
        const [washers] = ['垫圈', '新品'].map((one) => addGoods(one, record))
        return enter(billTypes.otherIn, supplier, [line(washers, 10, 7, { side: 'in' })], { typeId: '1' } as object)
      },
    ),
)

test.each(['采购入库', '采购退货', '销售出库', '其他入库', '成品入库'])(
  '%s of buttons that are priced only by the box of 144: as many cost what the box costs, not 144 times a whole cent',
  (name) =>
    expectSameBooks(
      async () => {
        const page = await openBill(name)
        await pick(page, ['纽扣'], name === '销售出库' ? undefined : '1')
        // 1440 pieces are ten boxes of 144.
        changeLine(page.editor.bill.value.lines[0], { number: 1440 })
        const { id } = await saveAndAudit(page)
        // Ten boxes cost 24.1 at 2.41 each and sell for 37.5 at 3.75. A piece costs about 0.0167,
        // and if that were rounded to 0.02, the purchase would come to 28.8.
        expect(bills.get<Trade>(id)!.lines).toMatchObject([{ unit: '粒', allPrice: name === '销售出库' ? 37.5 : 24.1 }])
      },
      async ({ addGoods, enter }) => {
        const [piece, box] = [
          { id: '1', unit: '粒', scale: 1 },
          { id: '144', unit: '包', scale: 144, retailPrice: 3.75 },
        ]
        const buttons = addGoods('纽扣', { defaultUnit: '粒', goodsManyNorms: [piece, box], goodsWarnings: [] })
        const boxed = { side: 'in' as const, unit_id: '144', unitScale: 144 }
        // 成品入库 gets an earlier bill of its own kind, the other pages get a receipt, so that there
        // is something from which a price can be proposed.
        const kind = name === '成品入库' ? billTypes.finishedGoods : billTypes.receipt
        return enter(kind, supplier, [line(buttons, 20, 2.41, boxed)])
      },
    ),
)

test.each(['其他入库', '其他出库'].flatMap((name) => ['00', '01', '10', '11'].map((tracking) => [name, ...tracking])))(
  '%s: picked and scanned goods, and those that got another unit and back, cost the same',
  async (name, ...tracked) => {
    const shop = createShop()
    shop.setParameter('enable_price_tracking', tracked[0])
    shop.setParameter('enable_discount_tracking', tracked[1])
    // 87.5 percent of 30 is 26.25. The delivery and the receipt both get these terms, so the
    // incoming and the outgoing page each find a discounted last line.
    const discounted = { discountRate: 87.5, discountUnitPrice: 26.25, taxUnitPrice: 26.25 }
    shop.enter(billTypes.delivery, supplier, [line('1', 1, 30, { side: 'out', ...discounted })])
    shop.enter(billTypes.receipt, supplier, [line('1', 1, 30, { side: 'in', ...discounted })])
    const { user } = shop.hire(allPermissions)
    await signIn(user, startSession(user.id), shop.id, async (url, init) => app.request(String(url), init))
    const terms: object[] = []
    // The three bills are entered one after the other in the same shop, and each is audited before
    // the next is opened. The terms therefore also must not drift because of the bills before.
    for (const road of ['picked', 'scanned', 'other unit']) {
      const page = await openBill(name)
      const [list] = page.goods.lists
      if (road === 'scanned') await list.handlePDAGoods('111')
      else await pick(page, ['圆钉'], '1')
      // Changes to boxes and back. If the price were rounded on the way, the piece would not get
      // its old price again.
      if (road === 'other unit') for (const unit of ['12', '1']) await list.unitChange(list.lines.value[0], unit)
      const { lines } = await saveAndAudit(page)
      terms.push(
        lines.map(({ unit, salePrice, discountRate, allPrice }) => ({ unit, salePrice, discountRate, allPrice })),
      )
    }
    // The first road serves as the measure for the other two, so the test holds under all four
    // settings without an expected price for each.
    expect(terms).toEqual(Array(3).fill(terms[0]))
    // These bills have no discount, so it is a part of the price.
    if (tracked[0] === '1') expect(terms[0]).toMatchObject([{ salePrice: 26.25, discountRate: 100 }])
  },
)

test.each(['报损', '报溢', '同价调拨'])('%s: a scanned service, which has no stock, is left out', async (name) => {
  const shop = createShop()
  const unit = { id: '1', unit: '次', scale: 1, barCode: '333' }
  shop.addGoods('调音', {
    goodsNatureId: '2',
    barCodes: ' 333 ',
    defaultUnit: '次',
    goodsWarnings: [],
    goodsManyNorms: [unit],
  })
  await signInTo(shop, shop.hire(allPermissions).user)
  const { editor, goods } = await openBill(name)
  // The service is scanned first and 圆钉 after it. One line with one piece shows that the refused
  // scan left nothing behind and did not stop the next one.
  for (const code of ['333', '111']) await goods.lists[0].handlePDAGoods(code)
  expect(editor.bill.value.lines).toMatchObject([{ goodsName: '圆钉', number: 1 }])
  expect(messages.join()).toContain('调音是服务，没有库存')
})

test.each([1, 2])('a random series of bills, some of them changed after their audit: %s', (seed) => {
  const names = Object.keys(pages).filter((name) => !costed.includes(name) && name !== '生产退料')
  const owned = ['圆钉', '木螺丝', '垫圈', '胶水']
  return expectSameBooks(
    async () => {
      // Created within the scenario, so the run for the second clerk draws the same numbers in the
      // same order. Otherwise the two books would come from different bills.
      const { roll, pick: choose } = seededRandom(seed)
      for (let count = 0; count < 15; count++) {
        const page = await openBill(choose(names))
        const { editor, goods } = page
        // The second goods are one to three places further in the list of four, so they differ
        // from the first. An empty unit leaves the one that the picker proposes.
        await pick(page, [owned[count % 4], owned[(count + 1 + roll(3)) % 4]], choose(['', '1', '12']))
        await saveAndAudit(page)
        const { unaudit } = editor.definition.commands
        // Kinds without such a command are skipped, as is a part of the others, so that changed
        // and unchanged bills follow each other.
        if (!unaudit || roll(2)) continue
        await editor.updateOrder(unaudit)
        for (const { lines, unitChange } of goods.lists) await unitChange(lines.value[0], choose(['1', '12']))
        changeLine(editor.bill.value.lines[1], { number: 1 + roll(5) })
        await saveAndAudit(page)
      }
    },
    async ({ addGoods, enter }) => {
      // A retail price of 0 in all units but the box of 胶水 makes the pages fall back on other
      // prices now and then.
      const [piece, box] = units.map((unit) => ({ ...unit, retailPrice: 0 }))
      const added = [
        addGoods('垫圈', { defaultUnit: '个', goodsManyNorms: [piece, box], goodsWarnings: [] }),
        addGoods('胶水', { defaultUnit: '个', goodsManyNorms: [piece, units[1]], goodsWarnings: [] }),
      ]
      // All goods but 圆钉, which have stock already, get 100 pieces, so that the outgoing bills
      // have something with a cost to take.
      return enter(
        billTypes.receipt,
        supplier,
        ['2', ...added].map((id) => line(id, 100, 7, { side: 'in' })),
      )
    },
    billTables,
  )
})

test('拆装 into boxes, after the goods were picked in packs: they are worth what has left, not what boxes cost before', () =>
  expectSameBooks(
    async () => {
      const page = await openBill('拆装')
      await pick(page, ['果酱'], '6')
      // The page has a list for what goes in and one for what comes out. Just the incoming line
      // changes from packs of 6 to boxes of 48.
      const incoming = page.goods.lists.find(({ side }) => side === 'in')!
      await incoming.unitChange(incoming.lines.value[0], '48')
      const { id } = await saveAndAudit(page)
      // Sorted by number, so that the outgoing movement with its negative number comes first.
      const moved = sql('SELECT number, value FROM movement WHERE bill = ? ORDER BY number').all(id)
      // Six bottles at 5/13 are worth 2.3077, rounded 2.31. The 48 bottles that come in get
      // exactly this amount, however many they are.
      expect(moved).toEqual([
        { number: toUnits(-6), value: toUnits(-2.31) },
        { number: toUnits(48), value: toUnits(2.31) },
      ])
    },
    async ({ addGoods, enter }) => {
      const goodsManyNorms = [1, 6, 48].map((scale) => ({ id: String(scale), unit: `${scale}瓶`, scale }))
      const jam = addGoods('果酱', { defaultUnit: '6瓶', goodsManyNorms, goodsWarnings: [] })
      // A bottle costs 5/13, so that its price in each unit is rounded.
      const bought = [line(jam, 1200, 0.25, { side: 'in' }), line(jam, 100, 2, { side: 'in' })]
      return enter(billTypes.receipt, supplier, bought)
    },
    billTables,
  ))

/** Makes a nail from one and a half screws, which have cost 4 each. */
async function addTemplate({ enter }: Shop) {
  const hmxProductionMaterialList = [{ goodsId: '2', goodsUnit: '个', count: 1.5, price: 9 }]
  const template = { templateName: '圆钉', goodsId: '1', goodsUnit: '个', price: 1, hmxProductionMaterialList }
  await postAction('/hmxProductionTemplate/hmxProductionTemplate/add', template)
  return enter(billTypes.receipt, supplier, [line('2', 50, 4, { side: 'in' })])
}

test('who calls in the same receipt each week, to buy the same again, is not asked', async () => {
  const [, { before, enter }] = calledIn('采购入库', ['采购入库'])
  await booksAfter(
    true,
    async (shop, id) => {
      // Calls in the same bill three times and audits each receipt before the next one, so from
      // the second time on there is an earlier one that a warning could point to.
      for (let week = 0; week < 3; week++) await saveAndAudit(await enter('采购入库', id, shop))
      expect(messages.join()).not.toContain('会重复')
    },
    (shop) => before!('采购入库', shop),
  )
})

/** Adds goods that are made of three screws each, and enters a plan for them. */
const planFor =
  (made: string[]) =>
  async ({ addGoods, enter }: Shop) => {
    // Each product takes three screws. The price of 9 differs from their cost of 4, so a value
    // that came from the template would be noticed.
    const hmxProductionMaterialList = [{ goodsId: '2', goodsUnit: '个', count: 3, price: 9 }]
    for (const templateName of made) {
      const goodsId = addGoods(templateName, { defaultUnit: '个', goodsManyNorms: [units[0]], goodsWarnings: [] })
      const template = { templateName, goodsId, goodsUnit: '个', price: 1, hmxProductionMaterialList }
      await postAction(`${templatePath}/add`, template)
    }
    enter(billTypes.receipt, supplier, [line('2', 50, 4, { side: 'in' })])
    // The plan is entered by hand and audited, so that the pages for picking and for finished
    // goods can call it in.
    return (await saveAndAudit(await enterByHand('生产计划', made))).id
  }

test('materials by a template for a plan that was called in: the planned product takes them all', () =>
  booksAfter(
    true,
    async (shop, id) => {
      const callPlan = (name: string) => calledIn('生产计划', [name])[1].enter(name, id, shop)
      const picking = (await callPlan('生产领料')) as BillPage & { chooseTemplate(): Promise<void> }
      // The promise stays open until the page for choosing a template has answered. Awaiting it
      // here would block the test before the answer is given.
      const chosen = picking.chooseTemplate()
      const templates = await getAction<{ records: Wire[] }>(`${templatePath}/list`, { type: 2, pageSize: 1 })
      navigateBack(
        answer(topPage.value!, 'billSelectTemplate', [{ ...templates.result.records[0], operationQuantity: 2 }]),
      )
      await chosen
      const { lines } = await saveAndAudit(picking)
      // The plan brings the box itself, which moves no stock, and 3 screws. The template for 2
      // boxes adds 2 × 3 = 6 screws as a line of its own.
      expect(lines.map(({ side, goodsName, number }) => [side, goodsName, number])).toEqual([
        ['none', '木盒', 1],
        ['out', '木螺丝', 3],
        ['out', '木螺丝', 6],
      ])
      // This asks for no cost of the box, which has not moved.
      void picking.editor.updateOrder(picking.editor.definition.commands.unaudit!)
      await settled()
      // The command above was not awaited. If it were still waiting for a cost to be typed, the
      // bill would not be back in the saved state here.
      expect(picking.editor.bill.value.status).toBe(billStatus.saved)
      await saveAndAudit(picking)
      const received = await saveAndAudit(await callPlan('成品入库'))
      // The one planned box takes the value of all 9 screws, 9 × 4 = 36, and not just that of the
      // 3 from the plan.
      expect(sql('SELECT value FROM movement WHERE bill = ?').all(received.id)).toEqual([{ value: toUnits(9 * 4) }])
    },
    planFor(['木盒']),
  ).then(() => undefined))

test('成品入库 after somebody has typed a cost: it is proposed, but the next product costs its materials', () =>
  expectSameBooks(
    async ({ enter }) => {
      // Enters a nail at a typed cost of 10, which is the last cost that the page can propose for
      // the next one.
      enter(billTypes.finishedGoods, '', [line('1', 1, 10, { side: 'in' })])
      const page = await openBill('成品入库')
      await pick(page, ['圆钉'])
      const { id } = await saveAndAudit(page)
      // The new nail is worth its one and a half screws at 4 each, so 6 and not the 10 from
      // before.
      expect(sql('SELECT value FROM movement WHERE bill = ?').all(id)).toEqual([{ value: toUnits(1.5 * 4) }])
    },
    addTemplate,
    billTables,
  ))

test('成品入库 of a product that somebody else buys meanwhile: it is worth its materials, not its cost of before', () =>
  expectSameBooks(
    async ({ enter }) => {
      const page = await openBill('成品入库')
      await pick(page, ['圆钉'], '12')
      // Comes between the picking and the save, so the cost that the page has read is out of date
      // when the bill is audited.
      enter(billTypes.receipt, supplier, [line('1', 50, 33, { side: 'in' })])
      const { id } = await saveAndAudit(page)
      // A box of 12 nails takes 18 screws at 4 each, so 72. Neither the purchase at 33 nor the
      // earlier cost of the nails plays a part.
      expect(sql('SELECT value FROM movement WHERE bill = ?').all(id)).toEqual([{ value: toUnits(12 * 1.5 * 4) }])
    },
    addTemplate,
    billTables,
  ))

test('变价调拨 of goods whose unit has no retail price: they keep that of another unit, else their cost', () =>
  expectSameBooks(
    async () => {
      const page = await openBill('变价调拨')
      await pick(page, ['垫圈', '胶水'], '12')
      const { lines } = await saveAndAudit(page)
      const prices = bills.get<Trade>(page.editor.bill.value.id)!.lines.map((one) => (one as TransferLine).allotPrice)
      // A box of 垫圈 has no retail price in any unit and gets its cost, 12 × 7 = 84. For 胶水 the
      // piece sells for 3, so the box gets 12 × 3 = 36.
      expect([lines.length, ...prices]).toEqual([2, 84, 36])
    },
    async ({ addGoods, enter }) => {
      // The box has no retail price for either goods, and the piece has one only if it is passed.
      const units = (retailPrice?: number) => ({
        defaultUnit: '个',
        goodsManyNorms: [
          { id: '1', unit: '个', scale: 1, retailPrice },
          { id: '12', unit: '箱', scale: 12 },
        ],
        goodsWarnings: [],
      })
      const goods = [addGoods('垫圈', units()), addGoods('胶水', units(3))]
      const lines = goods.map((one) => line(one, 100, 7, { side: 'in' }))
      return enter(billTypes.receipt, supplier, lines)
    },
  ))

test.each([true, false])(
  '变价调拨 in boxes with a price of their own, chosen after the save (with costs: %s)',
  async (seesCosts) => {
    await booksAfter(seesCosts, async () => {
      const page = await openBill('变价调拨')
      await pick(page, ['圆钉'], '1')
      await page.editor.confirmSave()
      await settled()
      const [list] = page.goods.lists
      // Changes the unit on a bill that is already stored, where the price for pieces has been
      // saved.
      await list.unitChange(list.lines.value[0], '12')
      const { id } = await saveAndAudit(page)
      // The box has its own retail price of 300. Twelve times the price of a piece would be 360.
      expect(bills.get<Trade>(id)!.lines).toMatchObject([{ unit: '箱', allotPrice: 300 }])
    })
  },
)

test.each([false, true])(
  '变价调拨 from another warehouse than the one where the goods were picked: they arrive at their cost there (saved before: %s)',
  (isSaved) =>
    expectSameBooks(
      async () => {
        const page = await openBill('变价调拨')
        await pick(page, ['垫圈'])
        // With the save, the bill is stored with its first warehouse before that changes. Without
        // it, the change happens on a new page.
        if (isSaved) await page.editor.confirmSave()
        await settled()
        // The goods first go to warehouse 2, which is about to become their origin. The target is
        // emptied before, so that both fields do not name the same warehouse in between.
        page.editor.bill.value.hmxStorehouseId = ''
        const { changeOrigin } = page as unknown as { changeOrigin(bill: object, id: string, field: string): unknown }
        await changeOrigin(page.editor.bill.value, '2', 'hmxOutStorehouseId')
        page.editor.bill.value.hmxStorehouseId = '1'
        const { id } = await saveAndAudit(page)
        const values = sql('SELECT value FROM movement WHERE bill = ? ORDER BY number').all(id)
        // A washer costs 14 in warehouse 1 and 20 in warehouse 2. The value that moves has to be
        // the 20 of the warehouse which they leave in the end.
        expect(values).toEqual([{ value: toUnits(-20) }, { value: toUnits(20) }])
      },
      async ({ addGoods, enter }) => {
        const washers = addGoods('垫圈', { goodsManyNorms: [{ id: '1', unit: '个', scale: 1 }], goodsWarnings: [] })
        enter(billTypes.receipt, supplier, [line(washers, 9, 14, { side: 'in' })])
        // Used for the line and for the head, since each has a warehouse field.
        const inSecond = { hmxStorehouseId: '2' }
        return enter(billTypes.receipt, supplier, [line(washers, 9, 20, { side: 'in', ...inSecond })], inSecond)
      },
    ),
)

test('变价调拨 of goods whose cost is a fraction of a cent: without another price they keep it', () =>
  expectSameBooks(
    async () => {
      const page = await openBill('变价调拨')
      await pick(page, ['钛白粉'])
      changeLine(page.editor.bill.value.lines[0], { number: 1000 })
      const { id } = await saveAndAudit(page)
      const values = sql('SELECT value FROM movement WHERE bill = ? ORDER BY number').all(id)
      // 1000 grams at 0.0064 are worth 6.4. A price that is rounded to a whole cent would make 10
      // of it and book a gain that nobody wanted.
      expect(values).toEqual([{ value: toUnits(-6.4) }, { value: toUnits(6.4) }])
    },
    async ({ addGoods, enter }) => {
      const powder = addGoods('钛白粉', { goodsManyNorms: [{ id: '1', unit: '克', scale: 1 }], goodsWarnings: [] })
      return enter(billTypes.receipt, supplier, [line(powder, 25_000, 0.0064, { side: 'in' })])
    },
  ))

test('变价调拨 at retail prices that the page rounds to whole yuan', () =>
  expectSameBooks(
    async () => {
      const page = await openBill('变价调拨')
      await pick(page, ['奶油'])
      await saveAndAudit(page)
      const [one] = bills.get<Trade>(page.editor.bill.value.id)!.lines
      // The retail price of 15.9 becomes 16. The stored price has to be the one that the page
      // shows, also for the clerk who sees no costs.
      expect((one as TransferLine).allotPrice).toBe(16)
    },
    async ({ addGoods, enter, setParameter }) => {
      // Lets the page show unit prices without decimals. It is set in the preparation, before the
      // page is opened.
      setParameter('unit_price', '0')
      const cream = addGoods('奶油', { goodsManyNorms: [{ ...units[0], retailPrice: 15.9 }], goodsWarnings: [] })
      return enter(billTypes.receipt, supplier, [line(cream, 30, 11, { side: 'in' })])
    },
  ))

test.each([
  ['销售出库', 300],
  ['其他出库', 97.13],
])(
  'lines of a purchase in a %s have the price %s for users who see costs, and the retail price for others',
  async (name, priceAtCost) => {
    // Takes the road out of the pair and runs it on a page for which `roads` does not list it,
    // because there the clerks are meant to see different prices.
    const [, { before, enter }] = calledIn('采购入库', [name])
    const pricesFor = async (seesCosts: boolean) => {
      // Filled from within the scenario, as `booksAfter` itself returns the tables and not the
      // page.
      let prices: number[] = []
      await booksAfter(
        seesCosts,
        async (shop, id) =>
          (prices = (await enter(name, id, shop)).editor.bill.value.lines.map((one) => one.salePrice)),
        (shop) => before!(name, shop),
      )
      return prices
    }
    // 其他出库 takes over the purchase price: 77.7 was typed after a discount of 80 percent, and 77.7
    // / 0.8 = 97.125 is rounded to 97.13. 销售出库 has the retail price of a box, 300, for this clerk
    // too.
    expect(await pricesFor(true)).toEqual([priceAtCost])
    expect(await pricesFor(false)).toEqual([300])
  },
)

test.each([
  ['采购订单', '销售订单'],
  ['采购入库', '销售出库'],
  ['销售订单', '采购订单'],
  ['销售出库', '采购入库'],
])('%s: a line of a %s that changes to boxes has the price of picked boxes, before and after a save', (name, source) =>
  expectSameBooks(
    async (_shop, billId) => {
      // This bill is the measure: boxes that were picked in the usual way, and saved. The bill
      // with the called line is compared to its stored terms.
      const picked = await openBill(name)
      await pick(picked, ['圆钉'], '12')
      await picked.editor.confirmSave()
      const { editor, goods } = await openBill(name)
      emitToTop('transferBill', { billId, billName: billKinds[pages[source][0]].name })
      await settled()
      // Prices depend on the partner, so both bills have to name the same one before the unit
      // changes.
      editor.bill.value.hmxCompanyId = picked.editor.bill.value.hmxCompanyId
      const [{ unitChange }] = goods.lists
      const termsOf = (page: BillPage) => {
        const [{ salePrice, discountRate, taxRate }] = bills.get<Trade>(page.editor.bill.value.id)!.lines
        return { salePrice, discountRate, taxRate }
      }
      // Goes to boxes, back to pieces and to boxes again, with a save after each step. Terms that
      // were rounded or forgotten by one of the saves would show at the end.
      for (const unit of ['12', '1', '12']) {
        await unitChange(editor.bill.value.lines[0], unit)
        await editor.confirmSave()
        await settled()
      }
      expect(termsOf({ editor, goods })).toEqual(termsOf(picked))
    },
    async (shop) => (await roads['picked goods'].enter(source, '', shop).then(saveAndAudit)).id,
  ),
)

test.each(['销售订单', '销售出库'])(
  'lines of a purchase in a %s cost what the chosen customer has last paid, as picked goods do',
  async (name) => {
    await booksAfter(
      true,
      async (_shop, billId) => {
        const { editor } = await openBill(name)
        emitToTop('transferBill', { billId, billName: '采购入库单' })
        await settled()
        // The customer has last paid 25, so ten pieces come to 250. The purchase price of 14 and
        // the later price of 26 for another partner must not be used.
        expect(editor.bill.value.lines).toMatchObject([{ salePrice: 25, allPrice: 250 }])
      },
      async ({ enter }) => {
        enter(billTypes.delivery, customer, [line('1', 1, 25)])
        enter(billTypes.delivery, supplier, [line('1', 1, 26)])
        return enter(billTypes.receipt, supplier, [line('1', 10, 14, { side: 'in' })])
      },
    )
  },
)

interface TemplateEditor {
  template: { value: Template }
  load(): Promise<void>
  chooseMaterials(): Promise<void>
  save(id: string): Promise<boolean>
}
const openTemplate = (params = {}) =>
  open<TemplateEditor>('/pages/productionManage/productionTemplate/productionTemplateAdd', params, TemplateAdd)

/**
 * Enters a template on its own page. The product is 木螺丝, whatever the template is called, and the
 * materials come from the goods picker.
 */
async function saveTemplateOf(...materials: string[]) {
  const editor = await openTemplate()
  editor.template.value.templateName = '木盒'
  editor.template.value.main.goodsId = '2'
  // The promise is resolved when the picker hands over its goods, so it is awaited only after
  // these have been picked.
  const chosen = editor.chooseMaterials()
  await pickOnPage(materials)
  await chosen
  // A refused save would leave equal books for both clerks, so it is turned into an error with the
  // messages of the page.
  if (!(await editor.save(''))) throw new Error(messages.join('\n'))
}

test('a picking that is un-audited shows the stock that it had taken', async () => {
  const shop = createShop()
  await signInTo(shop, shop.hire({ ...allPermissions, [costData]: ['view'] }).user)
  const { editor } = await enterByHand('生产领料')
  // A function, since un-auditing may replace the lines of the bill. It reads the last line, which
  // is a material and not the product.
  const usable = () => editor.bill.value.lines.at(-1)!.useNumber
  const before = usable()
  await editor.onToExamine()
  await settled()
  await editor.updateOrder(editor.definition.commands.unaudit!)
  await settled()
  // Before the audit the picking had taken nothing yet. After it is taken back, the page has to
  // show the same usable stock as then, without being opened again.
  expect([editor.bill.value.status, usable()]).toEqual([billStatus.saved, before])
})

test('a production template with a material that never was in stock', () =>
  expectSameBooks(
    () => saveTemplateOf('圆钉', '木螺丝'),
    async ({ addGoods }) => addGoods('木盒', { goodsWarnings: [] }),
  ))

test('a production template with a material that is in stock in another warehouse', () =>
  expectSameBooks(
    async () => {
      await saveTemplateOf('圆钉', '铰链')
      const { result } = await getAction<{ records: Template[] }>(`${templatePath}/list`)
      // The hinge is in stock only in warehouse 2, where it costs 7. The template has to find that
      // cost although it names no warehouse itself.
      expect(templates.get(result.records[0].id)!.materials.at(-1)!.price).toBe(7)
    },
    async ({ addGoods, enter }) => {
      const hinge = addGoods('铰链', { goodsWarnings: [] })
      return enter(billTypes.receipt, supplier, [line(hinge, 9, 7, { side: 'in', hmxStorehouseId: '2' })])
    },
  ))

/**
 * Two ways to get a second template from a stored one. Each returns whether it has been saved,
 * which the test checks before it compares the books.
 */
const copyingRoads: Record<string, (template: Wire) => Promise<unknown>> = {
  async copied({ id }) {
    const editor = await openTemplate({ templateId: id })
    await editor.load()
    return editor.save('')
  },
  async 'saved again from a disassembly by it'(template) {
    const page = (await openBill('拆装')) as BillPage & { chooseTemplate(): Promise<void> }
    const chosen = page.chooseTemplate()
    // Answers in place of the page on which the user chooses a template. The disassembly then gets
    // the product and the parts as its lines.
    answer(topPage.value!, 'billSelectTemplate', [{ ...template, commitType: '1', quantity: 1 }])
    await chosen
    await page.editor.confirmSave()
    // Makes a template again from the lines of the saved disassembly, so the typed prices have to
    // survive the way through a bill.
    return (await postAction(`${templatePath}/add`, templateFrom(page.editor.bill.value.lines))).success
  },
}
test.each(Object.keys(copyingRoads))('a production template that is %s keeps its typed prices', (road) =>
  expectSameBooks(
    async () => {
      const { result } = await getAction<{ records: Wire[] }>(`${templatePath}/list`)
      if (!(await copyingRoads[road](result.records[0]))) throw new Error(messages.join('\n'))
    },
    async ({ addGoods }) => {
      // The parts have not been bought and are not in stock. Their prices of 3000 and 300 exist
      // just in the template, so there is no cost from which a lost price could be restored.
      const part = (name: string, price: number) => ({ goodsId: addGoods(name), goodsUnit: '1个', count: 1, price })
      const hmxProductionMaterialList = [part('缸盖', 3000), part('起动机', 300)]
      const template = { templateName: '发动机', goodsId: '1', goodsUnit: '个', price: 3300, hmxProductionMaterialList }
      return (await postAction<string>(`${templatePath}/add`, template)).result!
    },
    billTables,
  ),
)

test('parts of goods that were put together in another warehouse than the default one share what these cost', () =>
  expectSameBooks(
    async () => {
      const assembly = await openBill('拆装', {}, [TemplateOffer, {}])
      const [before, after] = assembly.goods.lists
      // The two lists get different goods here, which `pick` cannot do: the frame and the cloth go
      // out, and the umbrella comes in.
      for (const [list, names] of [[before, ['伞架', '伞布']] as const, [after, ['雨伞']] as const]) {
        assembly.goods.goToChooseGoods(list)
        await pickOnPage([...names])
      }
      await saveAndAudit(assembly)
      const { result } = await getAction<{ records: Wire[] }>(`${templatePath}/list`)

      const page = (await openBill('拆装')) as BillPage & { chooseTemplate(): Promise<void> }
      const chosen = page.chooseTemplate()
      // Takes the umbrella apart by the template that the first bill has left behind. It is the
      // first record in the list.
      answer(topPage.value!, 'billSelectTemplate', [{ ...result.records[0], commitType: '1', quantity: 1 }])
      await chosen
      const { id } = await saveAndAudit(page)
      const received = sql('SELECT sum(value) AS value FROM movement WHERE bill = ? AND number > 0').all(id)
      // The umbrella was made in warehouse 1 from a frame for 7 and a cloth for 8, so its parts
      // share 15. With the cloth's cost of 12 in the default warehouse it would be 19.
      expect(received).toEqual([{ value: toUnits(7 + 8) }])
    },
    async ({ addGoods, enter, setParameter }) => {
      // With this parameter the first 拆装 also saves a template, which the second one reads from
      // the list.
      setParameter('enable_auto_save_czd_template', '1')
      const [frame, cloth] = ['伞架', '伞布', '雨伞'].map((name) => addGoods(name, { goodsWarnings: [] }))
      const inShop = { hmxStorehouseId: '2' }
      // Makes warehouse 2 the default one, while both bills work in warehouse 1. The cloth has
      // different costs in the two, so a mix-up changes the sum.
      changeBookState({ defaultStorehouseId: '2' })
      enter(billTypes.receipt, supplier, [line(cloth, 9, 12, { side: 'in', ...inShop })], inShop)
      const lines = [line(frame, 9, 7, { side: 'in' }), line(cloth, 9, 8, { side: 'in' })]
      return enter(billTypes.receipt, supplier, lines)
    },
    [...billTables, 'production_template'],
  ))

test.each([takesApart, assembles])(
  'the parts of a disassembly by templates follow their wholes: %s',
  async (commitType) => {
    const shop = createShop()
    await signInTo(shop, shop.hire(allPermissions).user)
    const [hinge, chest] = ['铰链', '大箱子'].map((name) => shop.addGoods(name, { goodsWarnings: [] }))
    // The two counts are the screws and the hinges that go into one whole. The price of the
    // template is their sum, as each part has a price of 1.
    const addTemplate = async (goodsId: string, goodsUnit: string, ...counts: number[]) => {
      const part = (id: string, unit: string, count: number) => ({ goodsId: id, goodsUnit: unit, count, price: 1 })
      const hmxProductionMaterialList = [part('2', '个', counts[0]), part(hinge, '1个', counts[1])]
      const price = counts[0] + counts[1]
      const template = { templateName: goodsId, goodsId, goodsUnit, price, hmxProductionMaterialList }
      await postAction(`${templatePath}/add`, template)
    }
    await addTemplate('1', '个', 4, 0.5)
    await addTemplate(chest, '1个', 6, 1)
    const { result } = await getAction<{ records: Wire[] }>(`${templatePath}/list`)
    const page = (await openBill('拆装')) as BillPage & { chooseTemplate(): Promise<void> }
    const call = async (goodsId: string, quantity: number, type: string) => {
      const template = result.records.find((one) => one.goodsId === goodsId)
      const chosen = page.chooseTemplate()
      answer(topPage.value!, 'billSelectTemplate', [{ ...template, commitType: type, quantity }])
      await chosen
    }
    /** Changes a whole, and returns the quantities of all others. */
    const change = async ({ editor }: BillPage, id: string, number: number) => {
      const { lines } = editor.bill.value
      changeLine(
        lines.find(({ goodsId }) => goodsId === id)!,
        { number },
      )
      await settled()
      const others = lines.filter(({ goodsId }) => goodsId !== id).map((one) => one.number)
      // Sorts by value, because the default order compares numbers as text and would put 32 before
      // 4.
      return others.sort((one, other) => one - other)
    }
    await call('1', 10, commitType)
    // Eight wholes with 4 screws and half a hinge each take 32 screws and 4 hinges.
    expect(await change(page, '1', 8)).toEqual([4, 32])
    await page.editor.confirmSave()
    expect(await change(page, '1', 6)).toEqual([3, 24])
    // Opened as a second page, which has to know the link between whole and parts from the stored
    // bill and not from the template that was chosen before.
    const saved = await openBill('拆装', { id: page.editor.bill.value.id })
    expect(await change(saved, '1', 5)).toEqual([2.5, 20])
    // What comes out of one can go into another.
    await call(chest, 2, commitType === assembles ? takesApart : assembles)
    // Three chests need 18 screws and 3 hinges. On this page there are still 6 of the first whole
    // with their 3 hinges and 24 screws, and these do not change although they are the same goods.
    expect(await change(page, chest, 3)).toEqual([3, 3, 6, 18, 24])
    // Now the first whole changes to 8 and takes its own 4 hinges and 32 screws along. The three
    // chests keep 3 hinges and 18 screws.
    expect(await change(page, '1', 8)).toEqual([3, 3, 4, 18, 32])
  },
)

test('a stock count that finds goods that never were in stock', () =>
  expectSameBooks(async () => {
    // The stock count has no entry in `pages`, so its page is opened directly and the warehouse is
    // filled in by hand.
    const page = await open<BillPage>(billKinds[billTypes.count].page, {}, StockCount, {}, [Inside, {}])
    const { bill, confirmSave } = page.editor
    bill.value.hmxStorehouseId = '1'
    await settled()
    await pick(page, ['圆钉', '木螺丝'])
    for (const counted of bill.value.lines) changeLine(counted, { number: 3 })
    await confirmSave()
    // A count is audited in two steps, and the order matters. The commands go straight to the
    // server, and a refusal is thrown, since it would otherwise leave equal books.
    for (const command of ['preAudit', 'audit']) {
      const { success, message } = await getAction(`${billKinds[billTypes.count].path}/${command}`, {
        id: bill.value.id,
      })
      if (!success) throw new Error(message)
    }
  }))

test('the opening stock of goods that were picked', () =>
  expectSameBooks(async () => {
    // Puts the books back to the time before their opening, in which the opening stock is entered.
    changeBookState({ opened: false })
    type Opening = { bill: { value: OpeningBill }; chooseGoods(): Promise<void>; onSubmit(): Promise<void> }
    const opening = await open<Opening>('/pages/opening/qichukucun', {}, OpeningStock)
    opening.bill.value.hmxStorehouseId = '2'
    const chosen = opening.chooseGoods()
    await pickOnPage(['圆钉', '木螺丝'])
    await chosen
    await opening.onSubmit()
    // A bill without an id was not saved. The error then shows what the page has told the user.
    if (!opening.bill.value.id) throw new Error(messages.join('\n'))
  }))

test.each(Object.values(invoiceWay).filter((way) => way !== invoiceWay.none))(
  'an invoice for a receipt, by way %s',
  (way) =>
    expectSameBooks(
      async () => {
        const register = { type: invoiceSides.input }
        type Invoices = {
          editor: BillEditor<Invoice>
          change(entry: Entry, changes: Partial<Entry>): void
        }
        const { editor, change } = await open<Invoices>('/pages/invoice/InputInvoice', {}, InvoiceBill, { register }, [
          InvoiceEntries,
          register,
        ])
        Object.assign(editor.bill.value, { hmxCompanyId: supplier, invoiceNumber: 'FP1', invoiceWay: way })
        const [source] = invoiceSources
        const query = { hmxCompanyId: supplier, buyType: '2', invoiceType: '' }
        const { result } = await getAction<Wire[]>('/hmxBuyOrder/hmxBuyOrder/list', query)
        const [bill] = result.map((row) => withMarks(row, source))
        // The lines are marked as well as the bill, since `entriesPicked` gets both and the way of
        // invoicing decides what becomes an entry.
        linesOf(bill, source).forEach((one) => (one.check = true))
        emitToTop('selectedOrders', entriesPicked([{ ...bill, check: true }], source, way))
        // 113 is the whole amount of the receipt: one piece for 100 with a tax of 13 percent.
        change(editor.bill.value.entries[0], { nowInvoiceAmount: 113 })
        await editor.confirmSave()
        if (!editor.bill.value.id) throw new Error(messages.join('\n'))
      },
      async ({ enter }) => {
        const taxed = { side: 'in' as const, taxRate: 13, taxUnitPrice: 113 }
        return enter(billTypes.receipt, supplier, [line('1', 1, 100, taxed)])
      },
    ),
)

/** What somebody else corrects in the units of new goods, and the unit that has been picked on an open page. */
const correctedUnits = [
  { picked: '12', corrected: [units[0], { ...units[1], scale: 10 }], refusal: '“箱”的换算比例已更改' },
  {
    picked: '12',
    corrected: [units[0], { ...units[1], unit: '旧箱' }, { ...units[1], id: '10', scale: 10 }],
    refusal: '“箱”的换算比例已更改，请删除该商品后重新选择',
  },
  { picked: '1', corrected: [{ ...units[0], unit: '包' }, units[1]], refusal: '基本单位已由“个”改为“包”' },
]

// Tries each of the three corrections on each page in `pages`: a box with another scale, a box
// that was replaced by one with another id, and a renamed basic unit.
test.each(Object.keys(pages).flatMap((name) => correctedUnits.map((one) => ({ name, ...one }))))(
  '$name is refused after its goods were picked: $refusal',
  async ({ name, picked, corrected, refusal }) => {
    const shop = createShop()
    const { user } = shop.hire(allPermissions)
    await signInTo(shop, user)
    const page = await openBill(name)
    await pick(page, ['木螺丝'], picked)
    const screws = goods.first({ goodsName: '木螺丝' })!
    const countBills = () => bills.find({ kinds: [pages[name][0]] }).length

    // Happens while the page is open, so its line still has the units from the time of the
    // picking.
    goods.change(screws.id, { goodsManyNorms: corrected })
    // Somebody noticed the wrong unit on a bill of his own, and has saved that since.
    shop.enter(billTypes.receipt, supplier, [line(screws.id, 5, 14, { side: 'in' })])
    // Counted after the receipt above, which on the page 采购入库 is a bill of the same kind and would
    // otherwise look like the one that had to be refused.
    const before = countBills()
    await page.editor.confirmSave()
    await settled()
    expect(messages.join()).toContain(refusal)
    expect(countBills()).toBe(before)
    // With the old units back, the same page can save. The refusal was thus due to the units, and
    // has not damaged what was entered.
    goods.change(screws.id, { goodsManyNorms: units })
    await page.editor.confirmSave()
    await settled()
    expect(countBills()).toBe(before + 1)
  },
)

test.each(['采购入库', '销售订单', '其他入库', '变价调拨', '成品入库'])(
  '%s: who types a postscript on an outdated page is told so, and does not overwrite the changes of others afterwards',
  async (name) => {
    const shop = createShop()
    const { user } = shop.hire(allPermissions)
    await signInTo(shop, user)
    const page = await openBill(name)
    await pick(page, ['圆钉'])
    const { id } = await saveAndAudit(page)
    // Loaded before the other page changes the bill, and kept open meanwhile.
    const outdated = (await openBill(name, { id })).editor
    const { unaudit } = page.editor.definition.commands
    await page.editor.updateOrder(unaudit!)
    changeLine(page.editor.bill.value.lines[0], { number: 9 })
    // The bill is audited again, so its status is the same as on the outdated page. Only the
    // change itself can tell that this page is behind.
    await saveAndAudit(page)

    outdated.bill.value.postscript = '已送到'
    await outdated.updatePostScript()
    expect(messages.join()).toContain('附记没有保存 单据已被修改')
    await outdated.updateOrder(unaudit!)
    outdated.bill.value.remark = '已核对'
    await outdated.confirmSave()
    await settled()
    // The number 9 comes from the other page, the remark and the postscript from this one. After
    // the refusal, the page must have taken over the newer lines, or its save would bring back the
    // old number.
    expect(bills.get<Trade>(id)).toMatchObject({ postscript: '已送到', remark: '已核对', lines: [{ number: 9 }] })
  },
)

test('who changes the partner and the warehouse of a bill changes neither prices nor warehouses of its goods', async () => {
  const shop = createShop()
  // The other partner has paid 42 for a piece. If the change of partner proposed prices again, the
  // line would show it.
  shop.enter(billTypes.delivery, supplier, [line('1', 1, 42, { side: 'out' })])
  await signInTo(shop, shop.hire(allPermissions).user)
  type WarehouseRow = { choose(id: string): Promise<void> }
  const page = (await openBill('销售出库', {}, [StorehouseRow, { field: 'hmxStorehouseId' }])) as BillPage &
    WarehouseRow
  await pick(page, ['圆钉'])
  const { bill } = page.editor
  const [{ salePrice, hmxStorehouseId }] = bill.value.lines
  bill.value.hmxCompanyId = supplier
  await page.choose('2')
  await settled()
  // Waits for as long as the page itself delays its work after a picker closes, so that a late
  // change of the lines would be seen. This works because just the date is faked.
  await new Promise((resolve) => setTimeout(resolve, delays.afterPicker))
  // The head names the new warehouse, while the line keeps the price and the warehouse with which
  // it was picked.
  expect(bill.value).toMatchObject({ hmxStorehouseId: '2', lines: [{ salePrice, hmxStorehouseId }] })
  expect(messages).toEqual([])
})

test.each([
  ['销售订单', 'edited'],
  ['采购订单', 'copied'],
])(
  '%s: who changes the date of an order that is %s leaves goods with a date of their own as they are',
  async (name, state) => {
    const shop = createShop()
    await signInTo(shop, shop.hire(allPermissions).user)
    const page = await openBill(name)
    await pick(page, ['圆钉', '木螺丝'])
    const { editor } = page
    editor.bill.value.dueDate = '2026-06-10'
    // The first line has a date of its own, two days before that of the order. The second one has
    // none and follows the head.
    editor.bill.value.lines[0].dueDate = '2026-06-08'
    await editor.confirmSave()
    await settled()
    if (state === 'copied') await editor.handleCopyBill()
    editor.bill.value.dueDate = '2026-07-10'
    await saveAndAudit(page)
    // After the order moves to July, the first line still has its own date. The second one stores
    // none, so neither the old nor the new date of the head was written into it.
    expect(bills.get<Trade>(editor.bill.value.id)!.lines.map(({ dueDate }) => dueDate)).toEqual([
      '2026-06-08',
      undefined,
    ])
  },
)

test.each([
  ['其他入库', 'salePrice', 45],
  ['其他入库', 'discountUnitPrice', 45],
  ['其他入库', 'discountRate', 76],
  ['拆装', 'salePrice', 45],
  ['拆装', 'discountUnitPrice', 45],
] as const)('%s: a %s that is typed in the goods picker counts', async (name, field, cost) => {
  const shop = createShop()
  await signInTo(shop, shop.hire(allPermissions).user)
  const page = await openBill(name)
  for (const list of page.goods.lists) {
    page.goods.goToChooseGoods(list)
    const typed = field === 'discountRate' ? '50' : '45'
    // Types into a line within the picker, before the goods reach the bill. The rest of the price
    // fields is worked out by `enterPrice`.
    await pickOnPage(['圆钉'], undefined, (line) => enterPrice(line, line.selectNumber, field, typed))
  }
  // A typed price of 45 is the cost itself. A typed discount of 50 percent halves the 152 that was
  // last paid for a box, which gives 76.
  expect(page.editor.bill.value.lines.at(-1)).toMatchObject({ salePrice: cost, allPrice: cost })
  // The outgoing side of a 拆装 keeps the average cost of a piece, 1460 / 110 = 13.27, although 45
  // was typed for it too.
  if (name === '拆装') expect(page.editor.bill.value.lines[0].allPrice).toBe(13.27)
  const { id } = await saveAndAudit(page)
  const received = sql('SELECT value FROM movement WHERE bill = ? AND number > 0').all(id)
  expect(received).toEqual([{ value: toUnits(cost) }])
})

test('each line of the same goods has the code that its customer uses for them', async () => {
  const shop = createShop()
  const code = { companyId: customer, goodsId: '1', outerGoodsName: '铁钉', outerGoodsNumber: 'T-1' }
  await shop.ask('POST /hmxCustomerMaterialCode/hmxCustomerMaterialCode/add', code)
  await signInTo(shop, shop.hire(allPermissions).user)
  const page = await openBill('销售出库')
  await pick(page, ['圆钉'])
  // Picks the same goods again in boxes, so the bill has two lines of them. Both have to get the
  // code, not just the first one that is found.
  await pick(page, ['圆钉'], '12')
  const { lines } = await saveAndAudit(page)
  expect(lines).toMatchObject([{ outerGoodsNumber: 'T-1' }, { outerGoodsNumber: 'T-1' }])
  await page.editor.handleCopyBill()
  page.editor.bill.value.hmxCompanyId = supplier
  // The copy goes to a partner who has no code for these goods. An empty code and a missing one
  // count as the same here.
  expect((await saveAndAudit(page)).lines.map(({ outerGoodsNumber }) => outerGoodsNumber || '')).toEqual(['', ''])
})

test('the code of a customer does not stay on an order to a supplier, but on his audited bill, even after its deletion', async () => {
  const shop = createShop()
  const codes = '/hmxCustomerMaterialCode/hmxCustomerMaterialCode'
  const code = { companyId: customer, goodsId: '1', outerGoodsName: '铁钉', outerGoodsNumber: 'T-1' }
  const id = await shop.ask(`POST ${codes}/add`, code)
  await signInTo(shop, shop.hire(allPermissions).user)
  const sale = await openBill('销售订单')
  await pick(sale, ['圆钉'])
  const sold = await saveAndAudit(sale)
  const { bill: purchase } = (await openBill('采购订单')).editor
  // The line arrives from a sales order, where it carries the customer's name and number for the
  // goods. Neither belongs on a purchase from somebody else.
  emitToTop('transferBill', { billId: sold.id, billName: '销售订单' })
  await settled()
  purchase.value.hmxCompanyId = supplier
  await settled()
  expect(purchase.value.lines).toMatchObject([{ goodsId: '1', outerGoodsName: undefined, outerGoodsNumber: undefined }])

  await shop.ask(`DELETE ${codes}/delete`, { id })
  const { editor } = await openBill('销售订单', { id: sold.id })
  // The code has been deleted from the records by now, so what the audited order shows has to come
  // from the bill itself.
  expect(editor.bill.value.lines).toMatchObject([{ outerGoodsName: '铁钉', outerGoodsNumber: 'T-1' }])
})

test.each([
  { source: '销售订单', page: '销售出库', side: 'none' },
  { source: '销售出库单', page: '销售退货', side: 'out' },
] as const)('lines with the same goods name the $source that they are from', async ({ source, page, side }) => {
  const shop = createShop()
  const kind = side === 'none' ? billTypes.salesOrder : billTypes.delivery
  // Two sources with the same goods and price, which differ only in their number. The lines can be
  // told apart just by the bill that they name.
  const sources = [1, 2].map((number) => shop.enter(kind, customer, [line('1', number, 30, { side })]))
  await signInTo(shop, shop.hire(allPermissions).user)
  const calling = await openBill(page)
  for (const billId of sources) {
    // The first bill is called in completely before the second one, so the lines stand in the
    // order of `sources`.
    emitToTop('transferBill', { billId, billName: source })
    await settled()
  }
  const named = sources.map((id) => ({ callDocumentId_dictText: bills.get(id)!.orderNumber }))
  expect(calling.editor.bill.value.lines).toMatchObject(named)
  const { id } = await saveAndAudit(calling)
  // The names also have to be right when the saved bill is opened again, not just on the page that
  // called the lines in.
  expect((await openBill(page, { id })).editor.bill.value.lines).toMatchObject(named)
})

test('the loss of returned goods does not include a service that was refunded with them', async () => {
  const shop = createShop()
  const returned = ['1', shop.addGoods('安装费', { goodsNatureId: '2' })].map((goodsId) =>
    line(goodsId, 2, 30, { side: 'in' }),
  )
  // The line itself has to say that it is a service, in addition to the record of the goods.
  returned[1].goodsNatureId = '2'
  const billId = shop.enter(billTypes.salesReturn, customer, returned)
  await signInTo(shop, shop.hire(allPermissions).user)
  const page = await openBill('报损')
  emitToTop('transferBill', { billId, billName: '销售退货单' })
  await settled()
  const { id, lines } = await saveAndAudit(page)
  const [{ value }] = sql('SELECT SUM(value) AS value FROM movement WHERE bill = ?').all(id) as { value: number }[]
  // The movement of a loss is negative, so the sign is turned. Had the service been taken over,
  // the lines would be worth more than the stock that has left.
  expect(toUnits(sumOfLines(lines))).toBe(-value)
})

test('who calls a sales return into a second loss is asked, unless the first one was voided', async () => {
  const shop = createShop()
  const billId = shop.enter(billTypes.salesReturn, customer, [line('1', 2, 30, { side: 'in' })])
  await signInTo(shop, shop.hire(allPermissions).user)
  const callReturn = async () => {
    const page = await openBill('报损')
    // Cleared after the page is open, so that what is read afterwards comes from this call and not
    // from an earlier one.
    messages.length = 0
    emitToTop('transferBill', { billId, billName: '销售退货单' })
    await settled()
    // Noted before the save, which may add messages of its own.
    const asked = messages.join().includes('会重复')
    await page.editor.confirmSave()
    await settled()
    return [asked, page.editor.bill.value.id] as const
  }
  const [asked, first] = await callReturn()
  shop.command(first, commandCodes.cancel)
  // The first call finds no earlier loss. The second finds one that was voided, which does not
  // count. The third finds the second, which is saved but not audited, and that is enough to ask.
  // The calls run from left to right.
  expect([asked, (await callReturn())[0], (await callReturn())[0]]).toEqual([false, false, true])
})

test('a line keeps its unit and its price if too little stock is left', async () => {
  const shop = createShop()
  shop.setParameter('allow_negative_inventory', '0')
  await signInTo(shop, shop.hire(allPermissions).user)
  const page = await openBill('销售出库')
  await pick(page, ['圆钉'], '12')
  const [box] = page.editor.bill.value.lines
  // A price of 0 is typed on purpose. It must not be taken for a missing one and replaced when the
  // number is reduced.
  changePrice(box, 'salePrice', '0')
  changeLine(box, { number: 50 })
  page.goods.lists[0].keepWithinStock(box)
  // There are 110 pieces in stock, so 50 boxes are reduced to the 9 that fit in whole, which are
  // 108 pieces. The line does not change to pieces to use up the last two.
  expect(box).toMatchObject({ unit: '箱', number: 9, salePrice: 0 })
})

test.each([
  ['销售订单', '采购订单'],
  ['销售出库', '采购入库'],
])(
  'lines of a %s in a %s have the last terms of the chosen supplier, without the tax of the customer and his gifts',
  (source, name) =>
    expectSameBooks(
      async (_shop, id) => {
        const page = await openBill(name)
        emitToTop('transferBill', { billId: id, billName: billKinds[pages[source][0]].name })
        await settled()
        const { lines } = await saveAndAudit(page)
        const stored = bills.get<Trade>(page.editor.bill.value.id)!.lines
        // 甲厂 has last sold single pieces for 14, without discount or tax. The gift becomes a
        // normal purchase: 10 × 14 = 140 and 2 × 14 = 28.
        const bought = { salePrice: 14, discountRate: 100, taxRate: 0, isGive: false }
        expect([lines.length, stored]).toMatchObject([
          2,
          [
            { ...bought, allPrice: 140 },
            { ...bought, allPrice: 28 },
          ],
        ])
      },
      async ({ enter, addPartner }) => {
        // A third partner has sold the same goods for 20 more recently. This price must not be
        // used, since the bill names 甲厂.
        enter(billTypes.receipt, addPartner('丙厂'), [line('1', 50, 20, { side: 'in' })])
        const taxed = { side: source === '销售订单' ? 'none' : 'out', taxRate: 13, taxUnitPrice: 33.9 } as const
        const lines = [line('1', 10, 30, taxed), line('1', 2, 30, { ...taxed, isGive: true })]
        return enter(pages[source][0], customer, lines)
      },
    ),
)

test.each([
  ['采购订单', '销售订单'],
  ['采购入库', '销售出库'],
])(
  '%s: goods of a %s that are bought back from its customer have the price at which he last sold them',
  (name, source) =>
    expectSameBooks(
      async (_shop, billId) => {
        const { editor } = await openBill(name)
        // The partner is set before the lines are called in, so that their prices are looked up
        // for him and not for the supplier from the head.
        editor.bill.value.hmxCompanyId = customer
        emitToTop('transferBill', { billId, billName: billKinds[pages[source][0]].name })
        await settled()
        await saveAndAudit({ editor } as BillPage)
        const stored = bills.get<Trade>(editor.bill.value.id)!
        // Four pieces at the 50 that this partner was last paid make 200. The price of 99 at which
        // he bought them plays no part.
        expect(stored).toMatchObject({ hmxCompanyId: customer, lines: [{ salePrice: 50, allPrice: 200 }] })
      },
      async ({ enter }) => {
        // The purchase from the supplier for 20 is entered last. A search for the latest price
        // that overlooked the partner would find this one.
        for (const [partner, paid] of [
          [customer, 50],
          [supplier, 20],
        ] as const)
          enter(billTypes.receipt, partner, [line('1', 10, paid, { side: 'in' })])
        return enter(pages[source][0], customer, [line('1', 4, 99, { side: source === '销售订单' ? 'none' : 'out' })])
      },
    ),
)

test.each([
  ['采购入库', '采购订单', 'called in', '120'],
  ['采购入库', '采购订单', 'generated', '120'],
  ['采购退货', '采购入库', 'called in', '120'],
  ['采购订单', '销售订单', 'called in', '56'],
  ['销售出库', '销售订单', 'generated', '120'],
])('%s with 4 of the 10 pieces of a %s, %s: their formula is calculated again', (name, source, road, extendValue1) =>
  expectSameBooks(
    async ({ call }, id) => {
      const { kind, orderNumber } = bills.get<Trade>(id)!
      // The generation is done on the server and its bill is then opened. On the other road, a new
      // page calls the lines in and the number is changed by hand.
      const generated = road === 'generated' && transaction(() => generateFrom(call, kind, orderNumber))
      const page = await openBill(name, generated ? { id: generated.id } : {})
      if (!generated) {
        emitToTop('transferBill', { billId: id, billName: billKinds[kind].name })
        await settled()
        // Calling in brings all ten pieces. The change to four has to work out the formula again,
        // as its stored result is for ten.
        changeLine(page.editor.bill.value.lines[0], { number: 4 })
      }
      await saveAndAudit(page)
      // Four pieces at 30 make 120. The purchase order for a sales order has the supplier's price
      // of 14 instead, which makes 56.
      expect(bills.get<Trade>(page.editor.bill.value.id)!.lines).toMatchObject([{ number: 4, extendValue1 }])
    },
    async ({ enter }) => {
      // A formula that multiplies number and price and puts the result into `extendValue1`. The
      // source line stores 300 for its 10 × 30, so a result that was merely copied would show.
      const keys = ['number', '*', 'salePrice', '=', 'extendValue1'].map((props) => ({ text: props, props }))
      const formulaId = formulas.add({ goodsId: '1', name: '合计', formulaJson: JSON.stringify(keys) }).id
      const [kind, called] = [pages[source][0], pages[name][0]]
      const partner = billKinds[kind].trade === 'buys' ? supplier : customer
      const side = kind === billTypes.receipt ? 'in' : 'none'
      const id = enter(kind, partner, [line('1', 10, 30, { side, formulaId, extendValue1: '300' })])
      const [{ id: callDocumentId }] = bills.get<Trade>(id)!.lines
      // Another bill takes six of the ten pieces first, so the generation has just four left. Its
      // line must not keep the result for ten.
      if (road === 'generated')
        enter(called, partner, [
          line('1', 6, 30, { side: called === billTypes.receipt ? 'in' : 'out', callDocumentId }),
        ])
      return id
    },
  ),
)

test('成品入库 whose cost was worked out: who un-audits it can correct it on the same page', async () => {
  const shop = createShop()
  shop.addGoods('木盒', { goodsWarnings: [] })
  shop.enter(billTypes.receipt, supplier, [line('2', 100, 4, { side: 'in' })])
  await signInTo(shop, shop.hire(allPermissions).user)
  const planPage = await openBill('生产计划')
  await pick(planPage, ['木盒'])
  changeLine(planPage.editor.bill.value.lines[0], { number: 10 })
  await saveAndAudit(planPage)
  // Opens a page and calls in today's plan with all its goods chosen.
  const call = async (name: string) => {
    const page = await openBill(name)
    emitToTop('transferBill', await billsToCall(billKinds[billTypes.plan]))
    await settled()
    return page
  }
  let page: BillPage
  // Two rounds, each with a picking and a receipt for half of the ten planned boxes. The materials
  // cost 5 × 4 = 20 in the first and 50 × 4 = 200 in the second, so the cost of a box has to be
  // worked out anew in between.
  for (const screws of [5, 50]) {
    const picked = await call('生产领料')
    // The second list of a picking is the one for materials. The first one has the planned
    // product.
    picked.goods.goToChooseGoods(picked.goods.lists[1])
    await pickOnPage(['木螺丝'])
    changeLine(picked.editor.bill.value.lines.at(-1)!, { number: screws })
    await saveAndAudit(picked)
    page = await call('成品入库')
    changeLine(page.editor.bill.value.lines[0], { number: 5 })
    await saveAndAudit(page)
  }
  const { id } = page!.editor.bill.value
  const opened = await openBill('成品入库', { id })
  await opened.editor.updateOrder(opened.editor.definition.commands.unaudit!)
  await settled()
  // Corrects the number directly after un-auditing, without opening the bill again. The cost that
  // was worked out for five boxes must not stand in the way of the second audit.
  changeLine(opened.editor.bill.value.lines[0], { number: 4 })
  await saveAndAudit(opened)
  expect(bills.get<Trade>(id)!.lines).toMatchObject([{ number: 4 }])
})
