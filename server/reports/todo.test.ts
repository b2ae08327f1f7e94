/*
 * Follows bills through their states and checks which lists still have them. The first test moves
 * a receipt, an order and two deliveries through auditing and payment, and compares four lists
 * after each step, so its statements depend on their order. The second sends the very requests
 * that the pages define, to prove that client and server agree about stock counts.
 */
import { domainTabs } from '@/features/documents/domains'
import { todoTabs } from '@/features/documents/todo'
import { toAudit, todoDomains } from '@/features/documents/waitingStates'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import { expect, test } from 'vitest'
import { bill, createBusiness, line } from '../testing'

const orders = 'GET /hmxSaleOrder/hmxSaleOrder/queryPageList'
const todo = 'GET /home/home/todayNeedDo'
const sales = 'GET /hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/queryPageList'
const all = { pageSize: 100_000_000 }

test('the to-do lists contain each bill until it is audited, delivered and paid', async () => {
  const shop = createBusiness()
  const [partner, nails] = [shop.addPartner('老街'), shop.addGoods('钉子')]
  const reads = ['getUnCheckedByPage', 'getUnSentByPage', 'getUnPayedByPage', 'getUnPaymentByPage']
  // Joins the kinds in a list: '5' is one bill of kind 5, '5,5' would be two, and an empty text
  // means that the list is empty.
  const typesIn = async (read: string, { ask }: Pick<typeof shop, 'ask'>) =>
    (await ask(`${todo}/${read}`, all)).records.map(({ billType }: { billType: string }) => billType).join()
  const waiting = (phone: Pick<typeof shop, 'ask'> = shop) => Promise.all(reads.map((read) => typesIn(read, phone)))

  shop.command(shop.save(billTypes.receipt, bill(partner, [line(nails, 9, 1, { side: 'in' })])).id, commandCodes.audit)
  const order = shop.save(billTypes.salesOrder, bill(partner, [line(nails, 4, 2, { side: 'none' })]))
  expect(await waiting()).toEqual(['5', '', '', '2'])
  shop.command(order.id, commandCodes.audit)
  expect(await waiting()).toEqual(['', '5', '', '2'])

  // Each delivery takes 2 of the 4 nails ordered, so both together complete the order and it
  // leaves the unsent list.
  const delivered = [line(nails, 2, 2, { callDocumentId: order.lines[0].id, callDocumentType: '5' })]
  const cash = (paid: number) => ({ paid, accounts: [{ bankId: '1', bankName: '', price: paid }] })
  // Each delivery is worth 2 × 2 = 4. Paying 1 leaves 3 owed, while paying 4 settles the bill, so
  // only the first stays in the unpaid list.
  const [owed, paid] = [1, 4].map((money) =>
    shop.command(shop.save(billTypes.delivery, bill(partner, delivered, cash(money))).id, commandCodes.audit),
  )
  expect(await waiting()).toEqual(['', '', '6', '2'])
  // The employee may view deliveries but not receipts, so kind 2 disappears from the last list.
  expect(await waiting(shop.hire({ 今日要办: ['view'], 销售出库: ['view'] }))).toEqual(['', '', '6', ''])

  const toCollect = {
    createTime_begin: '',
    orderType: 6,
    closingStatus: 0,
    orderStatus: 5,
    collectionState: 0,
    orderState: 0,
  }
  expect((await shop.ask(sales, toCollect)).records).toMatchObject([{ id: owed.id }])
  expect((await shop.ask(sales, { ...toCollect, collectionState: 1 })).records).toMatchObject([{ id: paid.id }])
  // The order is audited but fully delivered, so a filter for open orders must not find it.
  expect(await shop.ask(orders, { createTime_begin: '', closingStatus: 0, orderStatus: 5 })).toMatchObject({ total: 0 })
  expect(await shop.ask(sales, { createTime_begin: '', orderState: 5, performState: 0 })).toMatchObject({ total: 0 })
  expect(await shop.ask(sales, { outTime_begin: '', closingStatus: 0 })).toMatchObject({ total: 0 })
})

test('stock counts are waiting until they are confirmed, and the lists of stock bills have them', async () => {
  const { ask, addGoods } = createBusiness()
  const { path } = billKinds[billTypes.count]
  const hmxCheckOrderInfoList = [{ goodsId: addGoods('钉子'), number: 2, unitId: '1' }]
  const [first, second] = [1, 2].map(() => ask(`POST ${path}/add`, { hmxStorehouseId: '1', hmxCheckOrderInfoList }))
  // Only the second count is pre-audited. Both must still be listed, since saved and pre-audited
  // bills are equally unaudited.
  await ask(`GET ${path}/preAudit`, { id: (await second).id })
  expect(await ask(`${todo}/getUnCheckedByPage`, all)).toMatchObject({ total: 2 })

  const waiting = todoTabs(todoDomains.stock, toAudit, true).at(-1)!
  const known = domainTabs(3, true).at(-1)!
  // The request of the to-do tab is completed by its sourceAfter, as it is for a first page,
  // whereas the request of the ordinary tab is used as it is.
  for (const { request, target } of [{ ...waiting, ...waiting.sourceAfter!(undefined, false) }, known]) {
    const { records } = await ask(`${request.method} ${request.path}`, request.fixed as object)
    // The second count is expected first, so the order of the records matters here, too.
    expect(records.map(target)).toMatchObject(
      [await second, await first].map(({ id }) => [billKinds[billTypes.count].page, { id }]),
    )
  }
})
