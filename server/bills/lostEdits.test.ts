/*
 * Opens bill pages as a phone would show them and lets replies get lost, requests arrive late or
 * colleagues change the same bill, then compares the page with what is stored. The variables lost
 * and delayed hold a part of a URL, and the send function of beforeEach reads them at each
 * request, so a test can switch a fault on and off midway. Colleagues are played by shop.save and
 * shop.command, which bypass the page, or by a second open page. What the user was told or asked
 * is read from messages, which some tests empty first so that older texts do not count.
 */
import BillHead from '@/features/bill/BillHead.vue'
import { useBill } from '@/features/bill/editor'
import { useBillGoods } from '@/features/lines/billGoods'
import { atNewCost } from '@/features/stock/costAdjustment'
import { loss, overflow } from '@/features/stock/lossAndOverflow'
import LossOrOverflowBill from '@/features/stock/LossOrOverflowBill.vue'
import BillLogistics from '@/features/trade/BillLogistics.vue'
import BillMoney from '@/features/trade/BillMoney.vue'
import ReplenishmentTabs from '@/features/trade/ReplenishmentTabs.vue'
import TradeBill from '@/features/trade/TradeBill.vue'
import { definition as purchaseOrder } from '@/pages/purchaseBills/purchaseOrder/purchaseOrder'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { definition as salesOrder } from '@/pages/salesBills/salesOrder/salesOrder'
import GoodsAdjust from '@/pages/goods_info/goods_adjust.vue'
import CostAdjustment from '@/pages/stockManage/stockBill/billCostAdjustment.vue'
import Transfer from '@/pages/stockManage/stockBill/billTransferOrder.vue'
import { storePermissions } from '@/common/utils/permissions'
import { emitToTop, on } from '@/platform/events'
import { noteForegroundReturn } from '@/platform/page'
import { pressBack } from '@/platform/stack'
import { messages, open, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, execution, type BillLine, type TradeBill as Trade } from '@rules/bill/types'
import { allPermissions } from '@rules/menus'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { Component } from 'vue'
import { costData } from '../access/books'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { carriers } from '../records/carriers'
import { goods, type StoredGoods } from '../records/goods'
import { savePartnerCode } from '../records/partnerCodes'
import { bill, createBusiness, line } from '../testing'
import { bills } from './bill/store'

/**
 * Shared by the tests, while the business in it is made anew before each one.
 */
const app = createApp('')
/** The actions whose replies are lost, and whose requests arrive late. */
let [lost, delayed] = ['', '']
let shop: ReturnType<typeof createBusiness>

beforeEach(async () => {
  // Both outlive a test, so a fault left on would disturb the next one.
  lost = delayed = ''
  shop = createBusiness()
  shop.addPartner('甲厂')
  // The goods are named after their barcodes, which lets tests recognise lines by goodsName. Nine
  // of each are received at a cost of 2 and retail at 3.
  const barCodes = ['111', '222', '333']
  const lines = barCodes.map((barCode) => {
    const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, retailPrice: 3, barCode }]
    return line(shop.addGoods(barCode, { barCodes: ` ${barCode} `, goodsWarnings: [], goodsManyNorms }), 9, 2, {
      side: 'in',
    })
  })
  shop.command(shop.save(billTypes.receipt, bill('1', lines)).id, commandCodes.audit)
  const send = async (url: unknown, init?: RequestInit) => {
    // The delay comes before the app sees the request, so until then nothing is stored. An empty
    // text is part of any URL, hence the check that one is set.
    if (delayed && String(url).includes(delayed)) await new Promise((resolve) => setTimeout(resolve, 50))
    const reply = await app.request(String(url), init)
    // Thrown after the app has done its work: the change is stored, though the page sees a failed
    // connection.
    if (lost && String(url).includes(lost)) throw new TypeError('The reply was lost')
    return reply
  }
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
})

/**
 * Goes inside the page under test, where useBill and useBillGoods give it the bill of that page,
 * and so hands the editor to the test.
 */
const Inside = { setup: () => ({ editor: useBill<Trade>(), goods: useBillGoods() }) } as Component

/**
 * The path remains that of the delivery for other kinds too. The component and its props decide
 * which page is tested.
 */
const openBill = (params = {}, page: Component = TradeBill, props: object = { definition: delivery }) =>
  open<{ editor: ReturnType<typeof useBill<Trade>> }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    params,
    page,
    props,
    [Inside, {}],
  )

test.each<[string, Component, object?]>([
  ['delivery', TradeBill, delivery],
  ['loss', LossOrOverflowBill, loss],
  ['overflow', LossOrOverflowBill, overflow],
  ['transfer', Transfer],
  ['cost adjustment', CostAdjustment],
])(
  '%s: after a lost reply to an edit, the user can go on changing the bill and save it',
  async (_, page, definition) => {
    const { editor } = await openBill({}, page, { definition })
    Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1', hmxOutStorehouseId: '1' })
    // A transfer needs two different warehouses. The other bills can have '1' in both fields.
    if (page === Transfer) editor.bill.value.hmxStorehouseId = '2'

    /** Adds the goods with this barcode, removes others, and saves. */
    async function change(barCode: string, removed?: string) {
      emitToTop('scanCodeByPda', { code: barCode })
      await settled()
      const { value } = editor.bill
      // Without a name to remove, no line equals undefined and they all stay.
      value.lines = value.lines.filter(({ goodsName }) => goodsName !== removed)
      value.remark = barCode
      // The goods were received at 2, so a new cost of 5 gives the adjustment something to adjust.
      if (page === CostAdjustment) for (const one of value.lines) Object.assign(one, atNewCost(one, 5))
      // A lost reply makes the save fail here. The test goes on, as it judges by what is stored.
      await editor.confirmSave().catch(() => undefined)
      await settled()
    }
    // This save gets its reply, so the page knows the bill by its id before edits begin to lose
    // theirs.
    await change('111')
    lost = '/edit'
    await change('222')
    // Read from the store, because the page also shows what may never have arrived.
    const stored = () => {
      const { remark, lines } = bills.get<Trade>(editor.bill.value.id)!
      return [remark, ...lines.map(({ goodsName }) => goodsName)]
    }
    // What was added is stored once, however often the user tries.
    for (let attempt = 0; attempt < 2; attempt++) await editor.confirmSave().catch(() => undefined)
    await settled()
    expect(stored()).toEqual(['222', '111', '222'])
    lost = ''
    // Works only if the page and the store agree again: 111 goes, 333 comes, and 222 stays a
    // single line.
    await change('333', '111')
    expect(stored()).toEqual(['333', '222', '333'])
  },
)

test('a new bill whose reply was lost is neither stored twice nor overwritten after somebody else has changed it', async () => {
  const { editor } = await openBill()
  Object.assign(editor.bill.value, { hmxCompanyId: '1', hmxStorehouseId: '1', hmxOutStorehouseId: '1' })
  emitToTop('scanCodeByPda', { code: '111' })
  await settled()
  // Returns the remarks of all stored deliveries, so the length of the result also shows whether a
  // bill was stored twice.
  const save = async (remark: string) => {
    editor.bill.value.remark = remark
    await editor.confirmSave().catch(() => undefined)
    await settled()
    return bills.find<Trade>({ kinds: [billTypes.delivery] }).map((one) => one.remark)
  }
  lost = '/add'
  expect(await save('上午送')).toEqual(['上午送'])
  const [{ id }] = bills.find({ kinds: [billTypes.delivery] })
  // The other draft name marks this as the save of somebody else, and not as a repeated attempt of
  // the page.
  shop.save(billTypes.delivery, { ...bills.get<Trade>(id)!, remark: '自提', draft: 'theirs' })
  lost = ''
  // Still one bill, and with the colleague's remark: the repeated save must not pass for the first
  // one.
  expect(await save('下午送')).toEqual(['自提'])
  expect(messages.at(-1)).toContain('已被')
})

test('who corrects a bill on a bad line while somebody else audits it sees that it is audited', async () => {
  const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 2, 3)]))
  const { editor } = await openBill({ id })
  editor.bill.value.remark = '少送一个'
  shop.command(id, commandCodes.audit)
  lost = '/edit'
  await editor.confirmSave().catch(() => undefined)
  await settled()
  // The page gives up its own remark and shows the stored bill, whose remark is empty.
  expect(editor.bill.value).toMatchObject({ status: billStatus.audited, remark: '' })
})

// Each row names the change, gives the page, enters a bill and returns its id, and then changes
// that bill behind the page's back.
test.each<[string, object, Component, () => string | Promise<string>, (id: string) => Promise<unknown>]>([
  [
    'the postscript of a delivery',
    delivery,
    TradeBill,
    () => shop.save(billTypes.delivery, bill('1', [line('1', 1, 3)])).id,
    (orderId) => {
      // Read at the moment of the change, so the postscript is accepted although the page has just
      // saved.
      const { revision } = bills.get(orderId)!
      const path = `${billKinds[billTypes.delivery].path}/addPostScript`
      return shop.ask(`GET ${path}`, { orderId, postscript: '已付', revision })
    },
  ],
])('%s is not overwritten by the page that had saved the bill before', async (_, definition, page, enter, change) => {
  const id = await enter()
  const { editor } = await openBill({ id }, page, { definition })
  const save = async (remark: string) => {
    editor.bill.value.remark = remark
    await editor.confirmSave()
    await settled()
  }
  await save('上午')
  await change(id)
  // Taken before the second save, to prove that the refused one leaves nothing behind.
  const changed = bills.get<Trade>(id)!
  await save('下午')
  expect(messages.at(-1)).toContain('已被修改')
  // The remark is that of the first save, and the postscript is still there.
  expect(bills.get(id)).toEqual({ ...changed, remark: '上午' })
})

test.each(['changed', 'audited with another price', 'voided'])(
  'a bill that somebody else has %s is printed and shared as it is now',
  async (change) => {
    const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 2, 3)]))
    const { editor } = await openBill({ id })
    if (change === 'voided') shop.command(id, commandCodes.cancel)
    else shop.save(billTypes.delivery, { ...bills.get<Trade>(id)!, lines: [line('1', 2, 4)], draft: 'theirs' })
    // Applies to the second case alone, which has its price changed just like the first and is
    // audited on top.
    if (change.startsWith('audited')) shop.command(id, commandCodes.audit)
    const printed: object[] = []
    // Notes what would be printed. The bill is read inside the callback, when withStored has
    // brought the page up to date.
    const print = () => editor.withStored(() => printed.push(editor.stored()))
    await print()
    if (change === 'voided') {
      // The first attempt prints nothing and just reports that the bill is void. Now that the user
      // knows, the second one goes through.
      expect([printed, messages.at(-1)]).toEqual([[], '单据已作废'])
      await print()
    }
    const { status, total } = bills.get<Trade>(id)!
    // The page was opened with 2 × 3 = 6. After the price has changed, 2 × 4 = 8 must be printed.
    expect(printed).toMatchObject([{ status, lines: [{ allPrice: total }] }])
  },
)

test('who copies a bill with unsaved corrections is told that it does not get them', async () => {
  const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 2, 3)]))
  const { editor } = await openBill({ id })
  // Empties the messages first, so that the first one left belongs to this copy.
  const questionBeforeCopy = async () => {
    messages.length = 0
    await editor.handleCopyBill()
    return messages[0]
  }
  // Left unsaved on purpose: it is this difference from the stored bill that calls for the
  // warning.
  editor.bill.value.lines[0].number = 5
  expect(await questionBeforeCopy()).toContain('原单据不变')
  // The copy is a new bill, and loses nothing when it is copied in turn.
  expect(await questionBeforeCopy()).not.toContain('原单据不变')
  // Loads the original again, without the correction, so there is nothing left to warn of.
  await editor.getOrderDetailById(id)
  expect(await questionBeforeCopy()).not.toContain('原单据不变')
})

test('a replenishment bill that was corrected after its save asks before another one is shown', async () => {
  const list = [{ goodsId: '1', baseUnit_dictText: '个', purchaseNumber: 5, purchasePrice: 2 }]
  const suggestions = ['单据1', '单据2'].map((title) => ({ title, companyId: '1', companyName: '甲厂', list }))
  const { editor, choose } = await open<{
    editor: ReturnType<typeof useBill<Trade>>
    choose(index: number): Promise<void>
  }>('/pages/purchaseBills/purchaseOrder/purchaseOrder', {}, TradeBill, { definition: purchaseOrder }, [
    ReplenishmentTabs,
    { suggestions },
  ])
  // Waits before emptying the messages, or one from the save before would be counted as a
  // question.
  const questionsBefore = async (index: number) => {
    await settled()
    messages.length = 0
    await choose(index)
    await settled()
    return messages.length
  }
  await editor.confirmSave()
  expect(await questionsBefore(1)).toBe(0)
  await editor.confirmSave()
  // The correction comes after the save, so having been saved once must not be enough to skip the
  // question.
  editor.bill.value.lines[0].number = 7
  expect(await questionsBefore(0)).toBe(1)
  expect(await questionsBefore(1)).toBe(0)
})

test('a corrected payment stays on its account', async () => {
  // Differs from 一仓现金, the account that a newly paid freight gets in the next test. A payment that
  // fell back to that one would show.
  const accounts = [{ bankId: '2', bankName: '二仓现金', price: 3 }]
  const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 2, 3)], { accounts, paid: 3 }))
  const { editor, billCollectionPriceChange: pay } = await open<{
    editor: ReturnType<typeof useBill<Trade>>
    billCollectionPriceChange(typed: string): void
  }>('/pages/salesBills/salesDelivery/salesDelivery', { id }, TradeBill, { definition: delivery }, [BillMoney, {}])
  pay('2')
  expect(editor.bill.value.accounts).toMatchObject([{ bankName: '二仓现金', price: 2 }])
})

test('a corrected freight is still owed to the carrier, and is paid when the user says so', async () => {
  const hmxExpressId = carriers.add({ expressName: '快运', expressStatus: '0' }).id
  const unpaid = { hmxExpressId, expressNumber: '', expressPrice: 45, expressPayStatus: false, expressPayPrice: 0 }
  const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 2, 3)], { logistics: { ...unpaid, accounts: [] } }))
  const { editor, setFreight, setPaid } = await open<{
    editor: ReturnType<typeof useBill<Trade>>
    setFreight(price: number): void
    setPaid(paid: boolean): void
  }>('/pages/salesBills/salesDelivery/salesDelivery', { id }, TradeBill, { definition: delivery }, [
    BillLogistics,
    { carried: '物流代收' },
  ])
  // Typing a price must not count as paying it, so the freight is still unpaid at 50.
  setFreight(50)
  expect(editor.bill.value.logistics).toMatchObject({ expressPrice: 50, expressPayStatus: false })
  // The payment covers the corrected 50, and not the 45 that was stored.
  setPaid(true)
  const accounts = [{ bankName: '一仓现金', price: 50 }]
  expect(editor.bill.value.logistics).toMatchObject({ expressPayStatus: true, accounts })
})

test('who types a postscript on a page that does not show the one of a colleague yet is asked before he replaces it', async () => {
  const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 1, 3)]))
  shop.command(id, commandCodes.audit)
  // Both pages are opened before anybody types, so the second one does not know what the first is
  // about to store.
  const [colleague, { editor }] = [await openBill({ id }), await openBill({ id })]
  colleague.editor.bill.value.postscript = '欠空桶3个'
  await colleague.editor.updatePostScript()
  messages.length = 0
  editor.bill.value.postscript = '已收押金'
  await editor.updatePostScript()
  expect(messages.join()).toContain('现在的附记是“欠空桶3个”，是否改为“已收押金”？')
  // The user was asked and the new text is stored, so the question does not block the change.
  expect(bills.get(id)!.postscript).toBe('已收押金')

  // Nobody else has changed this one.
  messages.length = 0
  // The page now knows the stored postscript, as it is its own. The success message is therefore
  // the only one.
  editor.bill.value.postscript = '已收押金60元'
  await editor.updatePostScript()
  expect(messages).toEqual(['附记修改成功！'])
})

test('an audited bill is printed with codes of the partner that are newer than it, and with a postscript on its way', async () => {
  const { id } = shop.save(billTypes.delivery, bill('1', [line('1', 2, 3)]))
  shop.command(id, commandCodes.audit)
  // Saved after the audit, so the bill itself cannot contain this code.
  savePartnerCode({ companyId: '1', goodsId: '1', outerGoodsName: '货号1' })
  const { editor } = await openBill({ id })
  delayed = '/addPostScript'
  editor.bill.value.postscript = '已付'
  // Not awaited, so printing starts while the request is still held up for 50 milliseconds.
  void editor.updatePostScript()
  const printed: object[] = []
  // Has to wait for the postscript, or the print would lack it.
  await editor.withStored(() => printed.push(editor.stored()))
  expect(printed).toMatchObject([{ postscript: '已付', lines: [{ outerGoodsName: '货号1' }] }])
})

test('an order is open again after its delivery was un-audited on the page above', async () => {
  // An order moves no stock, hence the side 'none'.
  const order = shop.save(billTypes.salesOrder, bill('1', [line('1', 2, 3, { side: 'none' })]))
  shop.command(order.id, commandCodes.audit)
  // Points to the line of the order that it delivers. Its 2 pieces are all that was ordered, so
  // the audit completes the order.
  const called = line('1', 2, 3, { callDocumentId: order.lines[0].id, callDocumentType: String(billTypes.salesOrder) })
  const { id } = shop.save(billTypes.delivery, bill('1', [called]))
  shop.command(id, commandCodes.audit)

  // Opened first, so that it lies below the delivery and is the page to which the user returns.
  const { editor: ofOrder } = await openBill({ id: order.id }, TradeBill, { definition: salesOrder })
  expect(ofOrder.bill.value.execution).toBe(execution.completed)
  const { editor } = await openBill({ id })
  await editor.updateOrder(editor.definition.commands.unaudit!)
  // The test does not reload the order. Returning to its page has to be enough to show the new
  // state.
  pressBack()
  await settled()
  expect(ofOrder.bill.value.execution).toBe(execution.open)
})

test('the list of goods reads new prices although the reply to their change was lost', async () => {
  const list = [{ id: '1', goodsName: '111', retailPrice: 3 }]
  const { enterValue, saveAdjust } = await open<{ enterValue(typed: string): void; saveAdjust(): Promise<void> }>(
    '/pages/goods_info/goods_adjust',
    { list },
    GoodsAdjust,
  )
  const prices: unknown[] = []
  // Reads the stored price at the moment of the event, so an event that came before the change
  // would note 3. The listener is removed when the test ends.
  onTestFinished(on('update-adjust', () => prices.push((goods.get('1') as StoredGoods).goodsManyNorms[0].retailPrice)))
  // The typed value is added to the old price: 3 + 2 = 5.
  enterValue('2')
  lost = '/updatePriceInfoById'
  // The save still fails for the user, but the list has been told to read again, since the price
  // may have changed.
  await expect(saveAdjust()).rejects.toThrow()
  expect(prices).toEqual([5])
})

/**
 * Opens a cost adjustment for the goods with this barcode. The line is taken from the page's bill,
 * so what enterCost changes can be read from it.
 */
async function openAdjustment(code: string) {
  type Page = { editor: ReturnType<typeof useBill<Trade>>; handlePrice(line: BillLine): (typed: string) => void }
  const path = '/pages/stockManage/stockBill/billCostAdjustment'
  const { editor, handlePrice } = await open<Page>(path, {}, CostAdjustment, {}, [Inside, {}])
  Object.assign(editor.bill.value, { hmxStorehouseId: '1' })
  emitToTop('scanCodeByPda', { code })
  await settled()
  const [one] = editor.bill.value.lines
  return { editor, one, enterCost: handlePrice(one) }
}

test('a cost adjustment of screws at fractions of a cent books the cost that was typed, and the amount that it shows', async () => {
  const goodsManyNorms = [{ id: '1', unit: '个', scale: 1, barCode: '444' }]
  const screws = shop.addGoods('螺丝', { barCodes: ' 444 ', goodsWarnings: [], goodsManyNorms })
  const received = bill('1', [line(screws, 500_000, 0.0185, { side: 'in' })])
  shop.command(shop.save(billTypes.receipt, received).id, commandCodes.audit)
  const { editor, one, enterCost } = await openAdjustment('444')
  enterCost('0.0195')
  // The amount is the change in value: 500,000 × (0.0195 − 0.0185) = 500. A cost rounded to 0.02
  // would make it 750.
  expect(one).toMatchObject({ salePrice: 0.0195, allPrice: 500 })
  await editor.confirmSave()
  await editor.onToExamine()
  await settled()
  // Booking must arrive at the same amount that the page worked out before.
  expect(editor.bill.value).toMatchObject({ status: billStatus.audited, lines: [{ allPrice: 500 }] })
})

test('a new bill that stays open overnight shows the day on which it will be booked, a back-dated one its own', async () => {
  onTestFinished(() => void vi.useRealTimers())
  // Only the date is faked. Timers stay real, so that waiting for the page still works. Months
  // count from 0, so 11 is December.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 11, 30, 18) })
  const { bill, supplementChange } = await open<{ bill: { value: Trade }; supplementChange(): void }>(
    '/pages/salesBills/salesDelivery/salesDelivery',
    {},
    TradeBill,
    { definition: delivery },
    [BillHead, {}],
  )
  const nextMorning = async (day: number) => {
    vi.setSystemTime(new Date(2026, 11, day, 8))
    // Tells the page that the user has come back to it, which is when it looks at the date again.
    noteForegroundReturn()
    await settled()
    return bill.value.date
  }
  expect(bill.value.date).toBe('2026-12-30')
  expect(await nextMorning(31)).toBe('2026-12-31')
  // From here on the bill is back-dated, so its date belongs to the user and no longer follows the
  // clock.
  supplementChange()
  // Day 32 of December is 1 January 2027, and the bill still keeps 31 December.
  expect(await nextMorning(32)).toBe('2026-12-31')
})

test('a page that was opened without costs changes none, also if its user has got the right to see them since', async () => {
  const { id } = shop.save(billTypes.receipt, bill('1', [line('1', 2, 7, { side: 'in' })]))
  // Takes the right away on the phone alone. The app still lets this user change costs, so it
  // would accept a wrong price from the page.
  storePermissions({ ...allPermissions, [costData]: [] })
  const { editor } = await openBill({ id }, TradeBill, { definition: receipt })
  editor.bill.value.remark = '加急'
  await editor.confirmSave()
  await settled()
  // The remark is saved, while the price stays 7 and the amount due 2 × 7 = 14.
  expect(bills.get<Trade>(id)).toMatchObject({ remark: '加急', due: 14, lines: [{ salePrice: 7 }] })
})
