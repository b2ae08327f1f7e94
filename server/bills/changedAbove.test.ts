/*
 * Opens pages on an emulated phone whose requests are answered by the app in the same process, and
 * checks that a page shows current figures after bills changed behind its back. `startBusiness`
 * prepares the shop, and its `enter` stores bills directly in the shop instead of typing them into
 * a page. In three of the tests `correct` then changes such a bill while the page under test lies
 * beneath another one, and the same value is read before and after. The other two tests audit from
 * the open page itself.
 */
import { announceBillChange } from '@/common/utils/billChanges'
import { useBill, type BillEditor } from '@/features/bill/editor'
import type { useSettlementEditor } from '@/features/settlement/editor'
import { collection } from '@/features/settlement/partners'
import PartnerSettlement from '@/features/settlement/PartnerSettlement.vue'
import TradeBill from '@/features/trade/TradeBill.vue'
import ExecutionView from '@/features/trade/ExecutionView.vue'
import { definition } from '@/pages/salesBills/salesDelivery/salesDelivery'
import OtherMoves from '@/pages/baobiao/importAndExportStatisticsDetails.vue'
import { navigateBack, navigateTo } from '@/platform/stack'
import { open, settled, signIn } from '@/testing/phone'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { TradeBill as Trade } from '@rules/bill/types'
import { expect, test } from 'vitest'
import type { Ref } from 'vue'
import { startSession } from '../access/users'
import { createApp } from '../app'
import { bill, createBusiness, line } from '../testing'

const { receipt, salesOrder, delivery, otherOut } = billTypes

/**
 * Signs the phone in with `send` as its fetch, so this has to finish before a test opens a page.
 * The receipt of 100 plates is audited at the end, which gives the deliveries of the tests stock
 * to draw on.
 */
async function startBusiness() {
  const shop = createBusiness()
  const app = createApp('')
  const send = (url: unknown, init?: RequestInit) => app.request(String(url), init)
  await signIn(shop.call.user, startSession(shop.call.user.id), shop.id, send as typeof fetch)
  const customer = shop.addPartner('客户')
  const plates = shop.addGoods('盘子')

  /** Enters an audited bill with plates for 5 yuan. `correct` changes their number on a page above the one in front. */
  function enter(kind: number, number: number, more = {}) {
    // `more` is spread last so that a test can override the side, as the sales order does with
    // 'none', or add the link to a called-in line.
    const plate = (pieces: number) => line(plates, pieces, 5, { side: 'out', ...more })
    const saved = shop.save(kind, bill(customer, [plate(number)]))
    shop.command(saved.id, commandCodes.audit)
    // The bill is un-audited, saved and audited again under the same id, so it ends in the status
    // it began with. The change is announced while the page under test is still covered, and only
    // then does the phone go back to it.
    async function correct(to: number) {
      navigateTo(billKinds[kind].page, { id: saved.id })
      await settled()
      shop.command(saved.id, commandCodes.unaudit)
      // Only the number differs: the spread keeps the id of the line and its link to an order
      // line, so what was called in stays called in.
      shop.save(kind, { ...saved, lines: [{ ...saved.lines[0], number: to }] })
      shop.command(saved.id, commandCodes.audit)
      announceBillChange()
      navigateBack(1)
      await settled()
    }
    return { saved, correct }
  }
  shop.command(shop.save(receipt, bill(customer, [line(plates, 100, 2, { side: 'in' })])).id, commandCodes.audit)
  return { shop, customer, enter }
}

// The delivery is worth 8 × 5 = 40 and, once corrected, 9 × 5 = 45. The 12 and the tick exist only
// on the open page, so a reload that simply replaced the lines would lose them.
test('a settlement lists a bill that was corrected meanwhile with its new amount, and keeps what was entered', async () => {
  const { customer, enter } = await startBusiness()
  const { correct } = enter(delivery, 8)
  const { editor, partyChange } = await open<ReturnType<typeof useSettlementEditor>>(
    collection.kind.page,
    {},
    PartnerSettlement,
    { definition: collection },
  )
  Object.assign(editor.bill.value, { hmxCompanyId: customer, sysUserId: '' })
  partyChange()
  await settled()
  const { lines } = editor.bill.value
  expect(lines).toMatchObject([{ surplusPrice: 40 }])
  Object.assign(lines[0], { thisPrice: 12, check: true })
  await correct(9)
  expect(editor.bill.value.lines).toMatchObject([{ surplusPrice: 45, thisPrice: 12, check: true }])
})

// Both settlements are saved against the same delivery of 40 before either is audited. The second
// one's 5 is settled while the first is open, so the first must show 40 - 5 = 35 as open, before
// its own 12 is taken off.
test('an audited settlement shows and prints what was open at its audit, not when its page was opened', async () => {
  const { shop, customer, enter } = await startBusiness()
  enter(delivery, 8)
  type Page = ReturnType<typeof useSettlementEditor>
  const openPage = (params = {}) =>
    open<Page>(collection.kind.page, params, PartnerSettlement, { definition: collection })
  async function collect(price: number) {
    const { editor, partyChange } = await openPage()
    Object.assign(editor.bill.value, { hmxCompanyId: customer, sysUserId: '' })
    partyChange()
    await settled()
    Object.assign(editor.bill.value.lines[0], { thisPrice: price, check: true })
    editor.bill.value.accounts = [{ bankId: '1', bankName: '', price }]
    await editor.confirmSave()
    return editor.bill.value.id
  }
  const [first, second] = [await collect(12), await collect(5)]
  const { editor } = await openPage({ id: first })
  let printed: unknown
  // Captures the print data right after the command, from the bill and the stored state that the
  // editor holds at that moment.
  editor.join({ afterCommand: () => (printed = editor.definition.printData!(editor.bill.value, editor.stored).lines) })
  // Must come after the page has loaded and before its own audit, or the page would know the 5
  // from the start.
  shop.command(second, commandCodes.audit)
  await editor.onToExamine()
  expect(printed).toMatchObject([{ allPrice: 40, offPrice: 5, surplusPrice: 35, thisPrice: 12 }])
})

test('the bills that execute an order are listed with their new quantities', async () => {
  const { enter } = await startBusiness()
  const order = enter(salesOrder, 10, { side: 'none' }).saved
  // `callDocumentId` takes the id of the order's line, not of the order. With 6 of 10 delivered 4
  // stay open, and after the correction to 7 there are 3.
  const { correct } = enter(delivery, 6, { callDocumentId: order.lines[0].id, callDocumentType: String(salesOrder) })
  const page = 'pages/baobiao/ReportClassification/SalesOrderExecution/ViewSalesOrderExecution'
  const { orderList } = await open<{ orderList: Ref }>(page, { billId: order.id }, ExecutionView, {
    orderType: delivery,
  })
  expect(orderList.value).toMatchObject([{ number: 6, noNumber: 4 }])
  await correct(7)
  expect(orderList.value).toMatchObject([{ number: 7, noNumber: 3 }])
})

test('the lines of other outbound bills stay in place when one is corrected', async () => {
  const { enter } = await startBusiness()
  // Two bills are entered, but only the first, with 3 plates, is corrected later.
  const [{ correct }] = [3, 4].map((number) => enter(otherOut, number))
  const { lines, chosen } = await open<{ lines: Ref<{ outNumber: number }[]>; chosen: Ref<number> }>(
    'pages/baobiao/importAndExportStatisticsDetails',
    { isChuRu: 1, dataFrom: {} },
    OtherMoves,
  )
  chosen.value = 1
  // Sorted, because the test is about which quantities are listed and not about their order.
  const quantities = () => lines.value.map(({ outNumber }) => outNumber).sort()
  expect(quantities()).toEqual([3, 4])
  await correct(2)
  expect(quantities()).toEqual([2, 4])
  expect(chosen.value).toBe(1)
})

test('the lines of a delivery show the stock as its audit has left it', async () => {
  const { enter, shop } = await startBusiness()
  const { id } = enter(delivery, 8).saved
  // Un-auditing gives the 8 plates back, so the page opens with 100 in stock and its own audit has
  // to bring the figure down to 92.
  shop.command(id, commandCodes.unaudit)
  // A component placed inside the bill page, whose setup calls `useBill` to hand the page's editor
  // to the test.
  const Inside = { setup: () => ({ editor: useBill() }) }
  type Page = { editor: BillEditor<Trade> }
  const { editor } = await open<Page>(billKinds[delivery].page, { id }, TradeBill, { definition }, [Inside, {}])
  const stock = () => editor.bill.value.lines.map(({ useNumber }) => useNumber)
  expect(stock()).toEqual([100])
  await editor.onToExamine()
  expect(stock()).toEqual([92])
})
