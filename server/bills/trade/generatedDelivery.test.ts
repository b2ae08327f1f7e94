/*
 * Runs the phone's delivery pages against the real server app, to check how the rebate of an order
 * is shared among its deliveries. `createOrder` prepares an order that is partly delivered,
 * `signInTo` connects the page to the app, and `generateOnPage` opens the page, saves, and reads
 * the bill back from the store. The expected amounts mostly rest on the default order, which has
 * 160 of goods and 16 of rebate left. The last test edits a stored delivery and looks at the
 * page's own state instead.
 */
import type { BillEditor } from '@/features/bill/editor'
import { changeLine } from '@/features/lines/billLine'
import GeneratedDelivery from '@/features/trade/GeneratedDelivery.vue'
import TradeBillPage from '@/features/trade/TradeBill.vue'
import { definition } from '@/pages/salesBills/salesDelivery/salesDelivery'
import { messages, open, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { billStatus, type BillLine, type TradeBill } from '@rules/bill/types'
import { allPermissions } from '@rules/menus'
import { expect, test } from 'vitest'
import { startSession } from '../../access/users'
import { createApp } from '../../app'
import { transaction } from '../../core/database'
import { bill, createBusiness, line } from '../../testing'
import { generateFrom } from './generation'
import { bills } from '../bill/store'

const app = createApp('')
const { salesOrder, delivery } = billTypes

/** An order of 40 × 3 and 60 × 2, less `rebate`, of which 80 of the first goods have been delivered, less `taken`. */
function createOrder(rebate = 24, taken = 8) {
  const shop = createBusiness()
  // No goods are ever received in this business, so its deliveries can be audited only with
  // negative inventory.
  shop.setParameter('allow_negative_inventory', '1')
  const [customer, nails, hinges] = [shop.addPartner('客户'), shop.addGoods('钉子'), shop.addGoods('合页')]
  const audited = (kind: number, ...given: Parameters<typeof bill>) => {
    const saved = shop.save(kind, bill(...given), { negativeInventory: true })
    // The result is the bill as it was saved, before the audit. Its line ids are what the tests
    // need for calling.
    return shop.command(saved.id, commandCodes.audit, { negativeInventory: true, allowZeroCost: true }) && saved
  }
  const ordered = [line(nails, 3, 40, { side: 'none' }), line(hinges, 2, 60, { side: 'none' })]
  const order = audited(salesOrder, customer, ordered, { rebate })
  const calling = { callDocumentId: order.lines[0].id, callDocumentType: String(salesOrder) }
  // Delivers 2 of the 3 nails with a rebate of `taken`. This leaves 1 × 40 + 2 × 60 = 160 open
  // and, by default, 24 - 8 = 16 of the rebate.
  audited(delivery, customer, [line(nails, 2, 40, calling)], { rebate: taken })
  return { shop, order }
}

async function signInTo(shop: ReturnType<typeof createBusiness>) {
  const { user } = shop.hire(allPermissions)
  // Requests of the page go straight into the app, without a network.
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init) as Promise<Response>
  await signIn(user, startSession(user.id), shop.id, send)
}

/**
 * `openLines` names the request that fetches the lines, and `ids` has order ids or line ids to
 * match it. A `number` replaces the quantity of the last line only, which is the hinges in these
 * tests.
 */
async function generateOnPage(
  { shop, order }: ReturnType<typeof createOrder>,
  openLines: string,
  ids: string,
  number?: number,
) {
  await signInTo(shop)
  const params = { billId: order.id, billSaleOrderInfoId: ids }
  type Page = { editor: BillEditor<TradeBill> }
  const props = { definition, openLines }
  const { editor } = await open<Page>(billKinds[delivery].page, params, GeneratedDelivery, props)
  if (number) changeLine(editor.bill.value.lines.at(-1)!, { number })
  await editor.saveUnasked()
  await settled()
  // The bill is read from the store, so the tests compare what the server kept. If nothing was
  // saved, the messages that the page showed become the error.
  const made = bills
    .find<TradeBill>({ kinds: [delivery], status: [billStatus.saved] })
    .find(({ id }) => id === editor.bill.value.id)
  if (!made) throw new Error(messages.join('\n'))
  return made
}

test('a delivery that is generated on the phone has the rebate of one that the server generates', async () => {
  const { shop, order } = createOrder()
  const expected = transaction(() => generateFrom(shop.call, salesOrder, order.orderNumber)) as unknown as TradeBill
  const made = await generateOnPage(createOrder(), 'querySaleOrderDetailByOrderIds', order.id)
  // The rebate is the remaining 16, so 160 - 16 = 144 is due.
  expect(made).toMatchObject({ total: 160, due: 144, rebate: expected.rebate })
})

test('a delivery takes no more than its own amount of a rebate from which earlier ones have taken nothing', async () => {
  const business = createOrder(200, 0)
  const made = await generateOnPage(business, 'querySaleOrderDetailByOrderIds', business.order.id)
  // The whole rebate of 200 is still left, but the open goods amount to just 160.
  expect(made).toMatchObject({ total: 160, rebate: 160 })
})

// The share follows the open amount: 120 of 160 gives 16 × 120 / 160 = 12, and 60 of 160 gives 6.
test.each([
  { number: undefined, expected: { total: 120, rebate: 12 } },
  { number: 1, expected: { total: 60, rebate: 6 } },
])('a delivery of $number pieces of one line of the order takes their share of the rebate', async (given) => {
  const business = createOrder()
  const [, hinges] = business.order.lines
  const made = await generateOnPage(business, 'querySaleOrderDetailByIds', hinges.id, given.number)
  expect(made).toMatchObject(given.expected)
})

// A saved delivery claims its rebate before its audit, although its lines stay open. In the first
// case 16 - 6 = 10 is left for 40 + 60 = 100 of goods. In the second, the saved one has taken all
// 16.
test.each([
  { saved: 'other goods', number: 1, rebate: 6, expected: { total: 100, rebate: 10 } },
  { saved: 'the same goods', number: 2, rebate: 16, expected: { total: 160, rebate: 0 } },
])(
  'a delivery has what a saved one with $saved has left of the rebate',
  async ({ saved, number, rebate, expected }) => {
    const business = createOrder()
    const { shop, order } = business
    const deliver = ({ id, goodsId, salePrice }: BillLine, count: number) =>
      line(goodsId, count, salePrice, { callDocumentId: id, callDocumentType: String(salesOrder) })
    const [nails, hinges] = order.lines
    const lines = saved === 'other goods' ? [deliver(hinges, 1)] : [deliver(nails, 1), deliver(hinges, 2)]
    shop.save(delivery, bill(order.hmxCompanyId, lines, { rebate }), { negativeInventory: true })
    const made = await generateOnPage(business, 'querySaleOrderDetailByOrderIds', order.id, number)
    expect(made).toMatchObject(expected)
  },
)

test('the rebate of a stored delivery follows its quantities until the user types another', async () => {
  const { shop, order } = createOrder()
  const [, hinges] = order.lines
  const called = { callDocumentId: hinges.id, callDocumentType: String(salesOrder) }
  const lines = [line(hinges.goodsId, 2, 60, called)]
  const { id } = shop.save(delivery, bill(order.hmxCompanyId, lines, { rebate: 12 }), { negativeInventory: true })
  await signInTo(shop)
  const page = await open<{ editor: BillEditor<TradeBill> }>(billKinds[delivery].page, { id }, TradeBillPage, {
    definition,
  })
  const { bill: shown, isEdited } = page.editor
  // Opening the page must neither recalculate the rebate nor count as an edit.
  expect([shown.value.rebate, isEdited()]).toEqual([12, false])
  const rebateFor = async (number: number) => {
    changeLine(shown.value.lines[0], { number })
    await settled()
    return shown.value.rebate
  }
  // One of the two hinges gets half of 12. A third piece exceeds the order, so it brings no
  // further rebate.
  expect([await rebateFor(1), await rebateFor(2), await rebateFor(3)]).toEqual([6, 12, 12])
  shown.value.rebate = 5
  // By its share one piece would get 6, but the typed 5 stays.
  expect(await rebateFor(1)).toBe(5)
})
