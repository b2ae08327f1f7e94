/*
 * Changes parameters, warehouses or partners in the shop while a bill page is open on an emulated
 * phone, and checks that the page acts on the present state and not on what it read when it
 * opened. A typical test creates a business, signs a user in, opens the page and then makes the
 * change, an order that matters because a change made earlier would be read on opening. The
 * outcome is taken from the messages shown, the page on top and the stored bill. Other tests cover
 * who is asked for a cost, and how often a question appears. The tests share one app, but each
 * creates its own business.
 */
import { useBill, type BillEditor } from '@/features/bill/editor'
import { changeLine } from '@/features/lines/billLine'
import { loss } from '@/features/stock/lossAndOverflow'
import LossOrOverflowBill from '@/features/stock/LossOrOverflowBill.vue'
import TradeBill from '@/features/trade/TradeBill.vue'
import { definition as receipt } from '@/pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'
import { definition as delivery } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { emitToTop } from '@/platform/events'
import FinishedGoods from '@/pages/productionManage/finishedProductWarehousing/finishedProductWarehousing.vue'
import { noteForegroundReturn } from '@/platform/page'
import { topPage } from '@/platform/stack'
import { delays } from '@/platform/timing'
import { messages, open, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { billStatus, type TradeBill as Trade } from '@rules/bill/types'
import { allPermissions } from '@rules/menus'
import { partnerState, warehouseState } from '@rules/states'
import { expect, test } from 'vitest'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { partners } from '../records/partners'
import { warehouses } from '../records/warehouses'
import { bill, createBusiness, line } from '../testing'
import { bills } from './bill/store'

/** Another user may change the parameters and the warehouses while a bill is open, which has read them before. */

const app = createApp('')

/**
 * Rendered within a bill page, so that `useBill` in its setup returns that page's editor, through
 * which the tests press its buttons.
 */
const Inside = { setup: () => ({ editor: useBill() }) }

/**
 * Two bill kinds that take goods out of stock through different page components, so that both have
 * to obey the parameter.
 */
const kinds = [
  { name: '销售出库', kind: billTypes.delivery, component: TradeBill, definition: delivery },
  { name: '报损', kind: billTypes.loss, component: LossOrOverflowBill, definition: loss },
]

// Each kind runs in both directions, which makes four cases. If negative stock is allowed now, the
// user is asked and the save goes through with 5; if it is forbidden now, the save is refused and
// the stored number stays 1.
test.each(
  kinds.flatMap((one) => [
    { ...one, before: '0', after: '1', expected: { question: '是否继续保存', number: 5 } },
    { ...one, before: '1', after: '0', expected: { question: '不允许负库存', number: 1 } },
  ]),
)('$name: negative stock is allowed or refused as the parameter says now ($before, then $after)', async (given) => {
  const { kind, component, definition, before, after, expected } = given
  const { id, addGoods, addPartner, hire, save, command, setParameter } = createBusiness()
  const [partner, goods] = [addPartner('客户'), addGoods('钉子')]
  // Only 2 pieces are in stock: the saved bill of 1 is covered, while the 5 entered later would
  // leave -3.
  command(save(billTypes.receipt, bill(partner, [line(goods, 2, 10, { side: 'in' })])).id, 5)
  const saved = save(kind, bill(partner, [line(goods, 1, 10)]))
  setParameter('allow_negative_inventory', before)

  let requests = 0
  const send = (url: unknown, init?: RequestInit) => {
    // A page that keeps repeating a refused save would hang the test; after 100 requests it fails
    // with a clear error instead.
    if (++requests > 100) throw new Error('The phone sends its requests without end.')
    return app.request(String(url), init) as Promise<Response>
  }
  const { user } = hire(allPermissions)
  await signIn(user, startSession(user.id), id, send)
  type Page = { editor: BillEditor<Trade> }
  const { editor } = await open<Page>(billKinds[kind].page, { id: saved.id }, component, { definition }, [Inside, {}])
  changeLine(editor.bill.value.lines[0], { number: 5 })
  // Set after the page was opened with the old value and before the save, which is the moment at
  // which the new value has to count.
  setParameter('allow_negative_inventory', after)
  await editor.confirmSave()
  await settled()

  expect(messages[0]).toContain(expected.question)
  // Read from the store and not from the editor, which holds the 5 in either case.
  expect(bills.get<Trade>(saved.id)!.lines[0].number).toBe(expected.number)
})

// The goods were never received, so they have neither stock nor cost. Both parameters must
// therefore be on for the delivery to be saved at all; the zero cost is then forbidden while the
// page is open.
test('goods without a cost are no longer sold at a cost of 0 once the parameter forbids it', async () => {
  const { id, call, addGoods, addPartner, save, setParameter } = createBusiness()
  for (const code of ['allow_negative_inventory', 'allow_zero_cost'] as const) setParameter(code, '1')
  const sold = bill(addPartner('客户'), [line(addGoods('钉子'), 1, 10)])
  const saved = save(billTypes.delivery, sold, { negativeInventory: true })

  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(call.user, startSession(call.user.id), id, send)
  const { page } = billKinds[billTypes.delivery]
  type Page = { editor: BillEditor<Trade> }
  const props = { definition: delivery }
  const { editor } = await open<Page>(page, { id: saved.id }, TradeBill, props, [Inside, {}])
  setParameter('allow_zero_cost', '0')
  // Not awaited, because the test looks at the moment when the cost page is in front and the bill
  // is still unaudited.
  void editor.onToExamine()
  await settled()

  expect(topPage.value!.path).toContain('CostPriceInput')
  expect(bills.get(saved.id)!.status).toBe(billStatus.saved)
})

// The receipt holds 2 pieces of paid goods at 96 and a gift of 5 at 8.5. Un-auditing must go
// straight through: no cost page comes up and the status returns to saved.
test('who un-audits a receipt with a gift is asked for no cost, which the gift would keep', async () => {
  const { id, call, addGoods, addPartner, save, command } = createBusiness()
  const gift = line(addGoods('营养土'), 5, 8.5, { side: 'in', isGive: true })
  const saved = save(
    billTypes.receipt,
    bill(addPartner('农资'), [line(addGoods('复合肥'), 2, 96, { side: 'in' }), gift]),
  )
  command(saved.id, 5)

  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(call.user, startSession(call.user.id), id, send)
  const { page } = billKinds[billTypes.receipt]
  type Page = { editor: BillEditor<Trade> }
  const props = { definition: receipt }
  const { editor } = await open<Page>(page, { id: saved.id }, TradeBill, props, [Inside, {}])
  void editor.updateOrder(editor.definition.commands.unaudit!)
  await settled()

  expect(topPage.value!.path).not.toContain('CostPriceInput')
  expect(bills.get(saved.id)!.status).toBe(billStatus.saved)
})

// Both bills are entered on one page that is never reopened, so a parameter remembered from the
// first save would wrongly audit the second. The 5 pieces received cover both deliveries of 1,
// which keeps questions about stock out of the way.
test('a phone that stays on its bill page audits what it saves only as long as the parameter says so', async () => {
  const { id, call, addGoods, addPartner, save, command, setParameter } = createBusiness()
  const [partner, goods] = [addPartner('客户'), addGoods('钉子')]
  command(save(billTypes.receipt, bill(partner, [line(goods, 5, 2, { side: 'in' })])).id, 5)
  const automatic = (on: boolean) => setParameter('verify_order_after_document_saved', on ? '1' : '0')
  automatic(true)

  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(call.user, startSession(call.user.id), id, send)
  type Page = { editor: BillEditor<Trade> }
  const { page } = billKinds[billTypes.delivery]
  const { editor } = await open<Page>(page, {}, TradeBill, { definition: delivery }, [Inside, {}])
  const enter = async () => {
    // Starts a new bill on the same page, which keeps whatever the page has already read.
    editor.startAnew(bill(partner, [line(goods, 1, 10)]))
    await settled()
    await editor.confirmSave()
    // The automatic audit starts only after this delay. The wait matters for the second bill too:
    // without it, the status would be saved simply because an unwanted audit had not yet begun.
    await new Promise((resolve) => setTimeout(resolve, delays.autoAudit))
    await settled()
    return bills.get(editor.bill.value.id)!.status
  }
  expect(await enter()).toBe(billStatus.audited)
  automatic(false)
  expect(await enter()).toBe(billStatus.saved)
})

// The price of 0 calls for a question of its own besides the general one before saving.
test('who wants to be asked before each save is asked about a price of 0 only once', async () => {
  const { id, call, addGoods, addPartner, save, setParameter } = createBusiness()
  const saved = save(billTypes.receipt, bill(addPartner('甲厂'), [line(addGoods('钉子'), 5, 0, { side: 'in' })]))
  setParameter('prompt_on_save', '1')
  await signIn(call.user, startSession(call.user.id), id, async (url, init) => app.request(String(url), init))
  type Page = { editor: BillEditor<Trade> }
  const { page } = billKinds[billTypes.receipt]
  const { editor } = await open<Page>(page, { id: saved.id }, TradeBill, { definition: receipt }, [Inside, {}])
  await editor.confirmSave()
  const asked = [/确定要保存当前单据吗/, /钉子.采购单价为0, 是否继续保存/, /修改成功/]
  // Compares the whole list, so a repeated question about the price, or a different order of the
  // messages, fails the test.
  expect(messages).toEqual(asked.map((text) => expect.stringMatching(text)))
})

// The warehouse is added after the delivery page was opened, so the page cannot have it from its
// first reading. It has to arrive both in the head of the bill and in its line.
test('an order for a warehouse that is newer than the open page can be delivered', async () => {
  const { editor, enterOrder, callIn } = await openDelivery()
  const hmxStorehouseId = warehouses.add({ storehouseName: '新仓', disableStatus: '1' }).id
  await callIn(enterOrder(hmxStorehouseId))
  await editor.confirmSave()
  expect(bills.get<Trade>(editor.bill.value.id)).toMatchObject({ hmxStorehouseId, lines: [{ hmxStorehouseId }] })
})

// Runs once for the warehouse and once for the partner. `state` names the field that holds the
// status and its values for in use and stopped, so one body serves both kinds of record.
test.each([
  { name: 'warehouse', records: warehouses, state: warehouseState },
  { name: 'partner', records: partners, state: partnerState },
])('a bill can be saved once its stopped $name is in use again', async ({ records, state: { field, on, off } }) => {
  const { editor, partner, enterOrder, callIn } = await openDelivery()
  const hmxStorehouseId = warehouses.add({ storehouseName: '新仓', disableStatus: '1' }).id
  // The order is entered while both records are in use; one of them is stopped only afterwards,
  // before the order is called in.
  const order = enterOrder(hmxStorehouseId)
  const id = records === partners ? partner : hmxStorehouseId
  records.change(id, { [field]: off })
  await callIn(order)
  expect(editor.usable.value).toBe(false)
  records.change(id, { [field]: on })
  // The record was changed behind the page, so the test signals a return to the foreground and
  // expects the page to read the status again. The bill itself is not touched in between.
  noteForegroundReturn()
  await settled()
  expect(editor.usable.value).toBe(true)
})

/** An empty delivery, into which orders can be called. */
async function openDelivery() {
  const { id, call, addGoods, addPartner, save, command } = createBusiness()
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  const [partner, goods] = [addPartner('客户'), addGoods('钉子')]
  await signIn(call.user, startSession(call.user.id), id, send)
  type Page = { editor: BillEditor<Trade> }
  const { page } = billKinds[billTypes.delivery]
  const { editor } = await open<Page>(page, {}, TradeBill, { definition: delivery }, [Inside, {}])

  // Receives 2 pieces into the warehouse before ordering 2 from it, so the delivery called in
  // later is covered by stock. The id returned is that of the order, not of the receipt.
  function enterOrder(hmxStorehouseId: string) {
    const enter = (kind: number, side: 'in' | 'none') => {
      const saved = save(kind, bill(partner, [line(goods, 2, 10, { side, hmxStorehouseId })], { hmxStorehouseId }))
      command(saved.id, 5)
      return saved.id
    }
    enter(billTypes.receipt, 'in')
    return enter(billTypes.salesOrder, 'none')
  }
  async function callIn(billId: string) {
    // The event goes to the page on top, so the delivery must be in front when this is called.
    emitToTop('transferBill', { billId, billName: '销售订单' })
    await settled()
  }
  return { editor, partner, enterOrder, callIn }
}

// The product has a cost of 0 and the hired user holds only the rights to view and verify this
// kind of bill. The audit must end with a message that refers to someone who may see costs, and
// not open a cost page this user may not fill in.
test('who may not enter costs cannot let a product come in without one', async () => {
  const { id, addGoods, hire, save } = createBusiness()
  const { finishedGoods } = billTypes
  const saved = save(finishedGoods, bill('', [line(addGoods('木凳'), 4, 0, { side: 'in', isPriceTyped: false })]))
  const { user } = hire({ [billKinds[finishedGoods].menu]: ['view', 'verify'] })
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(user, startSession(user.id), id, send)
  type Page = { editor: BillEditor }
  const { editor } = await open<Page>(billKinds[finishedGoods].page, { id: saved.id }, FinishedGoods, {}, [Inside, {}])
  await editor.onToExamine()
  await settled()

  // The full list is compared, so the refusal has to be the only message: no question comes before
  // it and no success after it.
  expect(messages).toEqual(['木凳没有成本单价，请由可查看成本价的人员录入'])
  expect(topPage.value!.path).not.toContain('CostPriceInput')
})
