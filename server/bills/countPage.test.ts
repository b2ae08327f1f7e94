import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import { getAction } from '@/common/http/interface'
import type { Command } from '@/features/bill/definition'
import { changeLine } from '@/features/lines/billLine'
import { confirm, generate, generated, preAudit, type Count } from '@/features/stock/count'
import StockCount from '@/pages/stockManage/stockBill/billInventoryOrder.vue'
import { modal } from '@/platform/dialogs'
import { emitToTop } from '@/platform/events'
import { messages, open, settled, signIn } from '@/testing/phone'
import { delays } from '@/platform/timing'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, preAudited } from '@rules/bill/types'
import { expect, onTestFinished, test, vi } from 'vitest'
import { watch, type Component } from 'vue'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { stockOf } from '../ledger/stock'
import { attributes } from '../records/attributes'
import { goods as goodsRecords } from '../records/goods'
import { bill, createBusiness, line } from '../testing'

const { count, receipt, delivery } = billTypes
type Page = { editor: ReturnType<typeof useBill<Count>> }

/** Signs the owner in, so that the pages reach the server in this process. */
async function signInToPages(shop: ReturnType<typeof createBusiness>) {
  const app = createApp('')
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send)
}

test('goods that are sold while the quantities of a saved stock count are typed are asked about until they are corrected', async () => {
  const shop = createBusiness()
  const [goods, partner] = [['钉子', '螺丝'].map((name) => shop.addGoods(name)), shop.addPartner('甲')]
  const trade = (kind: number, number: number, side: 'in' | 'out') => {
    const lines = goods.map((one) => line(one, number, 5, { side }))
    shop.command(shop.save(kind, bill(partner, lines)).id, commandCodes.audit)
  }
  trade(receipt, 50, 'in')
  await signInToPages(shop)
  onTestFinished(watch(modal, (question) => question?.answer(false), { flush: 'sync' }))

  // A list of the goods is prepared before the shop opens.
  const { id } = await shop.ask(`POST ${billKinds[count].path}/add`, {
    hmxStorehouseId: '1',
    hmxCheckOrderInfoList: goods.map((goodsId) => ({ goodsId, number: 0, unitId: '1' })),
  })
  const { editor } = await open<Page>(billKinds[count].page, { id }, StockCount)
  async function enter(number: number) {
    for (const counted of editor.bill.value.lines) changeLine(counted, { number })
    await editor.confirmSave()
    await editor.updateOrder(preAudit)
    await settled()
    return editor.bill.value.status
  }
  trade(delivery, 2, 'out')
  expect(await enter(50)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('钉子、螺丝在盘点期间有出入库')
  // One piece is missing besides those that were sold.
  expect(await enter(47)).toBe(preAudited)

  // The stock is the same again, but the goods may have been counted in between.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const other = await shop.ask(`POST ${billKinds[count].path}/add`, {
    hmxStorehouseId: '1',
    hmxCheckOrderInfoList: goods.map((goodsId) => ({ goodsId, number: 0, unitId: '1' })),
  })
  const page = await open<Page>(billKinds[count].page, { id: other.id }, StockCount)
  await settled()
  vi.setSystemTime(Date.now() + 60_000)
  trade(delivery, 2, 'out')
  trade(receipt, 2, 'in')
  for (const counted of page.editor.bill.value.lines) changeLine(counted, { number: 46 })
  await page.editor.confirmSave()
  vi.setSystemTime(Date.now() + 60_000)
  await page.editor.updateOrder(preAudit)
  await settled()
  expect(messages.at(-1)).toContain('钉子、螺丝在盘点期间有出入库')
})

const Inside = { setup: () => ({ editor: useBill<Count>(), goods: useBillGoods() }) } as Component
const openCount = async (id?: string) =>
  (await open<Page>(billKinds[count].page, { id }, StockCount, {}, [Inside, {}])).editor

/** A shop on a phone where each question before a pre-audit is declined. `later` lets an hour pass. */
async function openShop() {
  const shop = createBusiness()
  shop.setParameter('allow_negative_inventory', '1')
  const partner = shop.addPartner('甲')
  await signInToPages(shop)
  const decline = (question: typeof modal.value) => question?.content?.includes('预审核') && question.answer(false)
  onTestFinished(watch(modal, decline, { flush: 'sync' }))
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  return {
    later: () => vi.setSystemTime(Date.now() + 3_600_000),
    addGoods(name: string, barCode: string, more = {}) {
      const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, retailPrice: 3, barCode }]
      return shop.addGoods(name, { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms, ...more })
    },
    trade(goods: string, kind: number, number: number, isAudited = true, more = {}) {
      const lines = [line(goods, number, 5, { side: kind === receipt ? 'in' : 'out', ...more })]
      const consent = { negativeInventory: true, compulsory: true }
      const { id } = shop.save(kind, bill(partner, lines, { isSupplement: false }), consent)
      if (isAudited) shop.command(id, commandCodes.audit, consent)
      return id
    },
    unaudit: (id: string) => shop.command(id, commandCodes.unaudit),
    cancel: (id: string) => shop.command(id, commandCodes.cancel),
  }
}

async function scan(barCode: string, times: number) {
  for (; times; times--) emitToTop('scanCodeByPda', { code: barCode })
  await settled()
}

async function finish({ bill, confirmSave, updateOrder }: Page['editor'], ...commands: Command<Count>[]) {
  await confirmSave()
  for (const command of [preAudit, ...commands]) await updateOrder(command)
  await settled()
  return bill.value.status
}

test('pieces that are scanned into a saved stock count leave the others counted when they were', async () => {
  const { addGoods, trade, later } = await openShop()
  const nails = addGoods('钉子', '111')
  trade(nails, receipt, 25)
  // 20 pieces lie in the shop, and 5 in the storeroom, which is counted after the shop has sold 2.
  const shopFloor = await openCount()
  shopFloor.bill.value.hmxStorehouseId = '1'
  await settled()
  await scan('111', 20)
  await shopFloor.confirmSave()
  later()
  trade(nails, delivery, 2)
  later()
  const storeroom = await openCount(shopFloor.bill.value.id)
  await scan('111', 5)
  expect(storeroom.bill.value.lines).toMatchObject([{ number: 25 }])
  expect(await finish(storeroom)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('钉子在盘点期间有出入库')

  // Who has been asked corrects the quantity, also to a higher one, and is not asked again.
  trade(nails, receipt, 10)
  expect(await finish(storeroom)).toBe(billStatus.saved)
  changeLine(storeroom.bill.value.lines[0], { number: 32 })
  expect(await finish(storeroom)).toBe(preAudited)
})

test('a stock count that is copied to correct one goods asks about the others that were sold meanwhile', async () => {
  const { addGoods, trade, later } = await openShop()
  const [nails, screws] = [addGoods('钉子', '111'), addGoods('螺丝', '222')]
  for (const goods of [nails, screws]) trade(goods, receipt, 5)
  later()
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  await scan('111', 4)
  await scan('222', 5)
  later()
  expect(await finish(editor, confirm)).toBe(billStatus.audited)

  async function copyWith(quantity: number) {
    later()
    await editor.handleCopyBill()
    await settled()
    changeLine(editor.bill.value.lines[0], { number: quantity })
    later()
    return finish(editor, confirm)
  }
  // Nothing has moved, so nothing is asked.
  expect(await copyWith(3)).toBe(billStatus.audited)
  trade(screws, delivery, 1)
  messages.length = 0
  expect(await copyWith(5)).toBe(billStatus.saved)
  expect(messages.join()).toContain('螺丝在盘点期间有出入库')
  expect(messages.join()).not.toMatch(/钉子|也盘点过/)
  changeLine(editor.bill.value.lines[1], { number: 4 })
  expect(await finish(editor, confirm)).toBe(billStatus.audited)
})

test('a stock count asks about serial numbers that are missing, as after scans and copies, or that the books do not know', async () => {
  const { addGoods, trade, later } = await openShop()
  const [nails, drill] = [addGoods('钉子', '111'), addGoods('电钻', '222', { specialFunctionType: '2' })]
  const serialNumberList = ['S1', 'S2'].map((hmxSerialNumber1) => ({ hmxSerialNumber1 }))
  trade(nails, receipt, 3)
  trade(drill, receipt, 2, true, { serialNumberList })
  later()
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  await scan('111', 2)
  await scan('222', 2)
  later()
  expect(await finish(editor)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('电钻的盘点数量为0')
  const enterSerials = (entered = serialNumberList) =>
    changeLine(editor.bill.value.lines[1], { number: 2, serialNumberList: entered })
  enterSerials([serialNumberList[0], { hmxSerialNumber1: 'S3' }])
  expect(await finish(editor)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('账面库存中没有电钻（S3）')
  enterSerials()
  expect(await finish(editor, confirm)).toBe(billStatus.audited)

  later()
  await editor.handleCopyBill()
  changeLine(editor.bill.value.lines[0], { number: 3 })
  expect(await finish(editor)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('电钻的盘点数量为0')
  enterSerials()
  expect(await finish(editor, confirm)).toBe(billStatus.audited)
})

test('a stock count asks about a colour or size of which nothing was entered', async () => {
  const { addGoods, trade, later } = await openShop()
  const [red, blue, small, large] = ['红色', '蓝色', '38', '39'].map(
    (attributeValue, index) =>
      attributes.add({ attributeType: index < 2 ? '1' : '2', attributeGroupId: '', attributeValue, sort: 1 }).id,
  )
  const boots = addGoods('雨靴', '111', {
    specialFunctionType: '1',
    specialFunctionColorId: `${red},${blue}`,
    specialFunctionSizeId: `${small},${large}`,
  })
  const pieces = (...rows: [colorId: string, sizeId: string, number: number][]) => ({
    number: rows.reduce((sum, [, , number]) => sum + number, 0),
    attributeOrderInfoRequest: rows.map(([colorId, sizeId, number]) => ({ goodsId: boots, colorId, sizeId, number })),
  })
  trade(boots, receipt, 12, true, pieces([red, small, 5], [red, large, 1], [blue, small, 4], [blue, large, 2]))
  later()
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  await scan('111', 1)
  later()
  const enter = (...rows: Parameters<typeof pieces>) => changeLine(editor.bill.value.lines[0], pieces(...rows))
  enter([red, small, 5], [red, large, 0], [blue, small, 0])
  expect(await finish(editor)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('雨靴（红色 39、蓝色）的盘点数量为0')
  enter([red, small, 4], [red, large, 1], [blue, small, 1], [blue, large, 3])
  expect(await finish(editor, confirm)).toBe(billStatus.audited)
  expect(stockOf(boots, '1').number).toBe(9)
})

test.each([true, false])(
  'a stock count that was begun without reception asks about sales since: %s',
  async (isSold) => {
    const { addGoods, trade, later } = await openShop()
    const nails = addGoods('钉子', '111')
    trade(nails, receipt, 5)
    later()
    const { fetch } = globalThis
    let [isReadable, readings] = [false, 0]
    globalThis.fetch = async (url, ...rest) => {
      if (!String(url).includes('getByMap')) return fetch(url, ...rest)
      if (!isReadable) throw new TypeError('The reply was lost')
      readings++
      return fetch(url, ...rest)
    }
    delays.askAgain = 5
    const editor = await openCount()
    editor.bill.value.hmxStorehouseId = '1'
    await settled()
    await scan('111', 5)
    later()
    if (isSold) trade(nails, delivery, 1)
    later()
    isReadable = true
    await vi.waitFor(() => expect(readings).toBeGreaterThan(0))
    await settled()
    messages.length = 0
    await finish(editor)
    expect(messages.join().includes('钉子在盘点期间有出入库')).toBe(isSold)
  },
)

test.each([0, 4])('a stock count corrects a book stock below zero: %s pieces are counted', async (counted) => {
  const { addGoods, trade, later } = await openShop()
  const nails = addGoods('钉子', '111')
  trade(nails, receipt, 5)
  trade(nails, delivery, 8)
  later()
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  await scan('111', 1)
  changeLine(editor.bill.value.lines[0], { number: counted })
  later()
  expect(await finish(editor, confirm), messages.join()).toBe(billStatus.audited)
  expect(stockOf(nails, '1').number).toBe(counted)
})

test('new goods that come and leave during a stock count are asked about', async () => {
  const { addGoods, trade, later } = await openShop()
  const [nails, screws] = [addGoods('钉子', '111'), addGoods('螺丝', '222')]
  trade(nails, receipt, 5)
  later()
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  later()
  trade(screws, receipt, 2)
  await scan('222', 2)
  later()
  trade(screws, delivery, 2)
  later()
  expect(await finish(editor)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain('螺丝在盘点期间有出入库')
})

type Editor = Page['editor']
type Step = (editor: Editor) => Promise<Editor | void>

const scanned =
  (times: number): Step =>
  () =>
    scan('111', times)
const typed =
  (number: number): Step =>
  async ({ bill }) =>
    changeLine(bill.value.lines[0], { number })

async function reopened(editor: Editor) {
  await editor.confirmSave()
  return openCount(editor.bill.value.id)
}

async function copied(editor: Editor) {
  await editor.confirmSave()
  const { path } = billKinds[count]
  const params = { id: editor.bill.value.id, compulsory: '1', negativeInventory: '1' }
  for (const action of ['preAudit', 'audit']) await getAction(`${path}/${action}`, params)
  vi.setSystemTime(Date.now() + 60_000)
  const page = await openCount(params.id)
  await page.handleCopyBill()
  await settled()
  return page
}

/** The roads by which a quantity gets into a stock count. It is first counted in the first step. */
const roads: Record<string, Step[]> = {
  'typed over a 0 of a prepared list': [typed(5), reopened],
  'scanned in two parts': [scanned(4), reopened, scanned(1)],
  'raised after a save': [scanned(4), reopened, typed(5)],
  'lowered after a save': [scanned(4), reopened, typed(3)],
  'corrected twice': [scanned(4), reopened, typed(3), reopened, typed(5)],
  copied: [scanned(5), copied],
  'copied before it was saved': [scanned(5), (editor) => editor.handleCopyBill()],
  'copied, with more scans': [scanned(4), copied, scanned(1)],
  'copied and lowered': [scanned(6), copied, typed(5)],
  'copied, saved and lowered': [scanned(6), copied, reopened, typed(5)],
  'copied twice': [scanned(4), copied, typed(3), copied, typed(5)],
}

test.each(Object.entries(roads))(
  'a counted quantity that is %s is asked about if goods were sold since it was first counted',
  async (road, steps) => {
    const asked: boolean[] = []
    for (let sale = 0; sale <= steps.length + 1; sale++) {
      const { addGoods, trade, later } = await openShop()
      const nails = addGoods('钉子', '111')
      trade(nails, receipt, 5)
      const pass = (moment: number) => {
        later()
        if (sale === moment) trade(nails, delivery, 1)
        later()
      }
      pass(0)
      let editor = await openCount()
      editor.bill.value.hmxStorehouseId = '1'
      await settled()
      if (road.includes('prepared')) {
        await scan('111', 1)
        await typed(0)(editor)
        editor = await reopened(editor)
      }
      for (const [index, step] of steps.entries()) {
        editor = (await step(editor)) ?? editor
        await settled()
        pass(index + 1)
      }
      messages.length = 0
      const status = await finish(editor)
      if (sale === steps.length + 1) expect(status, messages.join()).toBeGreaterThan(billStatus.saved)
      asked.push(messages.join().includes('钉子在盘点期间有出入库'))
    }
    // Neither if the sale was before the count, nor if there was none.
    expect(asked).toEqual([false, ...steps.map(() => true), false])
  },
)

test('a copied stock count asks about goods that another count has covered since, and about deliveries of those counted as 0', async () => {
  const { addGoods, trade, later } = await openShop()
  const [nails, screws] = [addGoods('钉子', '111'), addGoods('螺丝', '222')]
  trade(nails, receipt, 5)
  trade(screws, receipt, 1)
  trade(screws, delivery, 1)
  later()
  async function countNails(quantity: number) {
    const editor = await openCount()
    editor.bill.value.hmxStorehouseId = '1'
    await settled()
    await scan('111', quantity)
    later()
    return editor
  }
  const first = await countNails(4)
  await scan('222', 1)
  changeLine(first.bill.value.lines[1], { number: 0 })
  expect(await finish(first, confirm)).toBe(billStatus.audited)
  later()
  // The other count includes the pieces of a second shelf.
  const other = await countNails(9)
  expect(await finish(other, confirm)).toBe(billStatus.audited)
  later()
  trade(screws, receipt, 5)
  later()
  messages.length = 0
  await first.handleCopyBill()
  await settled()
  expect(await finish(first)).toBe(billStatus.saved)
  expect(messages.at(-1)).toContain(`钉子在${other.bill.value.orderNumber}中也盘点过`)
  expect(messages.at(-1)).toContain('螺丝在盘点期间有出入库')
})

test('a pre-audited stock count that is copied at once is not taken for another count', async () => {
  const { addGoods, trade, later } = await openShop()
  trade(addGoods('钉子', '111'), receipt, 5)
  later()
  const editor = await openCount()
  editor.bill.value.hmxStorehouseId = '1'
  await settled()
  await scan('111', 4)
  expect(await finish(editor)).toBe(preAudited)
  await editor.handleCopyBill()
  await settled()
  await typed(3)(editor)
  expect(await finish(editor)).toBe(preAudited)
})

test.each([0, 20])(
  'two people who count with copies of one list are told that their quantities are not added up: %s in the list',
  async (prepared) => {
    const { addGoods, trade, later } = await openShop()
    trade(addGoods('钉子', '111'), receipt, 25)
    later()
    const shopFloor = await openCount()
    shopFloor.bill.value.hmxStorehouseId = '1'
    await settled()
    await scan('111', 1)
    await typed(prepared)(shopFloor)
    const storeroom = await reopened(shopFloor)
    await storeroom.handleCopyBill()
    await settled()
    later()
    await typed(20)(shopFloor)
    expect(await finish(shopFloor, confirm)).toBe(billStatus.audited)
    later()
    await typed(5)(storeroom)
    expect(await finish(storeroom)).toBe(billStatus.saved)
    expect(messages.at(-1)).toContain(`钉子在${shopFloor.bill.value.orderNumber}中也盘点过`)
  },
)

test.each([
  { isContinued: true, isAudited: true, asked: '钉子在盘点期间有出入库' },
  { isContinued: true, isAudited: false, asked: '钉子在未审核的' },
  { isContinued: false, isAudited: true, asked: '钉子在盘点期间有出入库' },
  { isContinued: true, isCorrection: true, asked: '钉子在未审核的' },
])(
  'goods that are sold, or whose sale is un-audited, while the user looks at the shelf before he answers are asked about again: %o',
  async ({ isContinued, isAudited, isCorrection, asked }) => {
    let answer: ((isConfirmed: boolean) => void) | undefined
    const keepOpen = (question: typeof modal.value) => {
      if (answer || !question?.content?.includes('预审核')) return
      answer = question.answer
      question.answer = () => undefined
    }
    onTestFinished(watch(modal, keepOpen, { flush: 'sync' }))
    const { addGoods, trade, unaudit, later } = await openShop()
    const nails = addGoods('钉子', '111')
    trade(nails, receipt, 5)
    const earlierSale = trade(nails, delivery, 1)
    later()
    const editor = await openCount()
    editor.bill.value.hmxStorehouseId = '1'
    await settled()
    await scan('111', 4)
    later()
    trade(nails, delivery, 1)
    later()
    const finished = finish(editor)
    await vi.waitFor(() => expect(answer).toBeDefined())
    await settled()
    later()
    if (isCorrection) unaudit(earlierSale)
    else trade(nails, delivery, 1, isAudited)
    later()
    messages.length = 0
    answer!(isContinued)
    await finished
    if (!isContinued) {
      await typed(3)(editor)
      await finish(editor)
    }
    expect(editor.bill.value.status).toBe(billStatus.saved)
    expect(messages.at(-1)).toContain(asked)
  },
)

test.each([
  { isContinued: false, left: 5 },
  { isContinued: true, left: 6 },
])(
  'who un-audits the bill that explains a difference is asked before the count corrects it once more: %o',
  async ({ isContinued, left }) => {
    const answer = (question: typeof modal.value) =>
      question?.content?.includes('最终确认') && question.answer(isContinued)
    onTestFinished(watch(modal, answer, { flush: 'sync' }))
    const { addGoods, trade, unaudit, cancel, later } = await openShop()
    const nails = addGoods('钉子', '111')
    trade(nails, receipt, 5)
    const enteredTwice = trade(nails, delivery, 1)
    later()
    const editor = await openCount()
    editor.bill.value.hmxStorehouseId = '1'
    await settled()
    await scan('111', 5)
    expect(await finish(editor, generate)).toBe(generated)
    later()
    unaudit(enteredTwice)
    later()
    trade(nails, receipt, 2)
    trade(nails, delivery, 2)

    messages.length = 0
    await editor.updateOrder(confirm)
    await settled()
    expect(messages.join()).toContain('钉子在预审核后录入或更正的')
    if (!isContinued) {
      expect(editor.bill.value.status).toBe(generated)
      cancel(editor.bill.value.plusOrMinusList[0].id)
      await editor.updateOrder(confirm)
      await settled()
    }
    expect(editor.bill.value.status).toBe(billStatus.audited)
    expect(stockOf(nails, '1').number).toBe(left)
  },
)

test('goods that a stock count finds are asked about until their cost is known', async () => {
  const shop = createBusiness()
  const [plugs, partner] = [shop.addGoods('耳塞'), shop.addPartner('甲')]
  await signInToPages(shop)
  onTestFinished(watch(modal, (question) => question?.answer(false), { flush: 'sync' }))
  const { id } = await shop.ask(`POST ${billKinds[count].path}/add`, {
    hmxStorehouseId: '1',
    hmxCheckOrderInfoList: [{ goodsId: plugs, number: 50, unitId: '1' }],
  })
  const { editor } = await open<Page>(billKinds[count].page, { id }, StockCount)
  await editor.updateOrder(preAudit)
  expect([messages.at(-1), editor.bill.value.status]).toEqual([
    expect.stringContaining('耳塞没有成本价'),
    billStatus.saved,
  ])

  goodsRecords.change(plugs, { goodsManyNorms: [{ id: '1', unit: '个', scale: 1, presetBidPrice: 2 }] } as never)
  await editor.updateOrder(preAudit)
  expect(editor.bill.value.status).toBe(preAudited)
  await shop.ask(`GET ${billKinds[count].path}/audit`, { id })
  shop.command(shop.save(receipt, bill(partner, [line(plugs, 10, 2, { side: 'in' })])).id, commandCodes.audit, {
    compulsory: true,
  })
  expect(stockOf(plugs, '1')).toMatchObject({ number: 60, costPrice: 2 })
})
