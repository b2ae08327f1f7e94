/*
 * Follows bills through the phone's pages: from an order to its receipt, from a transfer to a
 * delivery, and from a list to the bill and back. Where a test needs a bill of its own, it first
 * creates it through the server's interface with connect, and then looks it up on the phone by
 * number or id. Other tests pick a bill that is already in the book by its status. Figures and
 * positions that depend on existing data are read before an action and compared afterwards, so the
 * order of these steps matters.
 */
import { GetDateStr } from '@/common/utils/dateFormatter'
import { billTypes } from '@rules/bill/numbers'
import type { Goods } from '@rules/goods/types'
import { expect } from 'vitest'
import { line } from '../server/testing'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import type { Server } from './server'

/** The number of bills of a group on a tab of the to-do list. */
async function waitingCount(phone: Phone, tab: string, group: string): Promise<number> {
  // Leaves the phone on this tab. Callers rely on that when they tap a row right after a count.
  await phone.page.getByRole('tab', { name: tab }).click()
  await phone.settles()
  return Number(await phone.rows().filter({ hasText: group }).locator('b').innerText())
}

type Call = Awaited<ReturnType<typeof connect>>['call']

/** A bill line over 36 yuan. */
async function lineOfNails(call: Call) {
  // The large page size is there so that the nails are found in a single request.
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', { pageSize: 1000 })
  const { id, goodsManyNorms } = records.find(({ goodsName }) => goodsName.startsWith('圆钉'))!
  // Quantity and price multiply to the 36 yuan that the receipt has to show later: 12 × 3 = 36.
  return line(id, 12, 3, { unit_id: goodsManyNorms[0].id })
}

/** Creates and audits a purchase order over 36 yuan, and returns its number. */
async function orderGoods(server: Server): Promise<string> {
  const { call } = await connect(server)
  const path = '/hmxPurchaseOrder/hmxPurchaseOrder'
  const hmxPurchaseOrderInfoList = [await lineOfNails(call)]
  const order = { hmxCompanyId: '1', hmxStorehouseId: '1', hmxPurchaseOrderInfoList }
  const saved = await call<Record<string, Record<string, string>>>('POST', `${path}/add`, { purchaseOrderPage: order })
  // The audit needs the id that the server gave the order, so it can only follow the reply to the
  // save.
  await call('GET', `${path}/changeStatus`, { id: saved.purchaseOrderPage.id, code: 5 })
  return saved.purchaseOrderPage.orderNumber
}

test('an open order can be turned into a receipt once, which is on the to-do list until it is audited', async ({
  phone,
  server,
}) => {
  const order = await orderGoods(server)
  await phone.signIn()
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.open('pages/baobiao/Agency')
  // The starting counts, taken after the order exists and before it is received. The two calls run
  // one after the other, as both switch the tab of the same page.
  const [toAudit, toReceive] = [
    await waitingCount(phone, '待审核单据', '采购单据'),
    await waitingCount(phone, '待发货单据', '采购单据'),
  ]

  await phone.open('pages/baobiao/ReportClassification/PurchaseOrderExecution/PurchaseOrderExecution')
  await bill.choose('执行状态', '未完成')
  await phone.settles()
  await phone.rows().filter({ hasText: order }).click()
  // The buttons appear in turn, so their order is fixed.
  for (const button of ['生成采购单', '确认生成', '确认']) await bill.press(button)
  await page.getByText('系统已成功生成以下1个采购入库单').waitFor()
  expect(await bill.row('金额').innerText()).toContain('￥36.00')
  // The number of the new receipt is needed to find it in the to-do list. If the row held none,
  // exec would give null and the test would stop here.
  const [receipt] = /CGRKD\d+/.exec(await bill.row('单据编号').innerText())!
  await page.goBack()
  // Back on the page of the order, the disabled button shows that a second receipt cannot be made
  // from it.
  expect(await page.getByRole('button', { name: '确认生成' }).isDisabled()).toBe(true)

  await phone.open('pages/baobiao/Agency')
  // The receipt is not audited yet, so it adds one: a count of 4 before would now be 5.
  expect(await waitingCount(phone, '待审核单据', '采购单据')).toBe(toAudit + 1)
  await phone.rows().filter({ hasText: '采购单据' }).click()
  await page.getByRole('tab', { name: '采购入库' }).click()
  await phone.rows().filter({ hasText: receipt }).click()
  await bill.press('查看单据')
  await phone.settles()
  await bill.press('审核')
  await page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()

  await phone.open('pages/baobiao/Agency')
  expect(await waitingCount(phone, '待审核单据', '采购单据')).toBe(toAudit)
  // Once the receipt is audited, the order counts as delivered and leaves this tab, while the
  // count of bills to audit is back at its start.
  expect(await waitingCount(phone, '待发货单据', '采购单据')).toBe(toReceive - 1)
})

test('an audited transfer can be called into a delivery, and for others the user is told why not', async ({
  phone,
}) => {
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choose('调单', '调用调拨单')
  // Tapping a transfer that is not audited must give the message and stay on the list, which the
  // next steps go on using.
  await phone.rows().filter({ hasText: '待审核' }).first().click()
  await phone.showsMessage("状态为'已审核'的单据才可以选择！")

  await bill.choose('本月', '当前账期')
  await phone.settles()
  const audited = phone.rows().filter({ hasText: '已审核' }).first()
  // The number is read before the tap, since the list gives way to the delivery.
  const [transfer] = /DBD\d+/.exec(await audited.innerText())!
  await audited.click()
  // Waits for the first goods line, as the remark is only worth reading once the transfer has been
  // taken over.
  await phone.page.locator('article:visible').first().waitFor()
  expect(await bill.row('备注').getByRole('textbox').inputValue()).toBe(`调调拨单${transfer};`)
})

test('a list shows the new status of a bill opened from it, and drops the bill if it no longer matches', async ({
  phone,
}) => {
  await phone.signIn()
  const { page } = phone
  const bill = new BillPage(phone)
  const deliveries = () => page.getByRole('tab', { name: '销售出库' }).click()

  // Goes back by one step only. In the first part of the test that ends on the details page, and a
  // further step is needed to reach the list.
  async function audit(number: string) {
    await phone.rows(number).click()
    await bill.press('查看单据')
    await phone.settles()
    await bill.press('审核')
    await page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()
    await page.goBack()
  }
  // Counts only the rows that still wait for an audit, from zero. The result is the number of the
  // bill, which finds the same row again after its status has changed.
  const numberIn = async (place: number) => /XSCKD\d+/.exec(await phone.rows('待审核').nth(place).innerText())![0]

  await phone.open('pages/baobiao/AgencyDateils', { type: 1, title: '销售单据' })
  await deliveries()
  await bill.choose('本月', '当前账期')
  await phone.settles()
  const number = await numberIn(3)
  await phone.rows(number).scrollIntoViewIfNeeded()
  await phone.settles()
  // Measured after scrolling has come to rest. An equal box at the end means that the list has
  // neither scrolled nor moved the row during the visit to the bill.
  const place = await phone.rows(number).boundingBox()
  await audit(number)
  await page.locator('[data-page$=SalesDeliveryOrderDetails]').getByText('已审核').waitFor()
  await page.goBack()
  await phone.rows(number).getByText('已审核').waitFor()
  expect(await phone.rows(number).boundingBox()).toEqual(place)

  // No order waits, so the list opens on the tab with the deliveries.
  const waiting = { zhuangtai: '待审核', waitingTypes: [billTypes.delivery] }
  await phone.open('pages/baobiao/AgencyDateilsToDo', { type: 11, title: '今日要办', ...waiting })
  await bill.choose('本月', '当前账期')
  await phone.settles()
  const [first, second] = [await numberIn(0), await numberIn(1)]
  await audit(first)
  // Waits for a neighbour that has to stay. Without it, the count of zero below would also hold
  // for a list that is still empty while it loads.
  await phone.rows(second).waitFor()
  expect(await phone.rows(first).count()).toBe(0)
})

test('the page of a back-dated bill shows the day of the bill, not that of its entry', async ({ phone, server }) => {
  const { call } = await connect(server)
  const backDated = { isReplacementOrder: '0', bankId: '1', hmxStorehouseId: '1' }
  const yesterday = GetDateStr(1)
  const cost = await call<{ id: string }>('POST', '/costOrder/hmxGeneralCostName/add', {
    costName: '停车费',
    costNameType: '1',
  })
  // The expense refers to a cost name by id, so that name is created first. The day of the bill is
  // sent as payTime here, and as inStorehouseDate for the return of material.
  const expense = await call<{ costOrderPage: { id: string } }>('POST', '/costOrder/hmxGeneralCostOrder/add', {
    ...backDated,
    payTime: yesterday,
    orderType: '27',
    hmxGeneralCostOrderInfoList: [{ costNameId: cost.id, price: 5 }],
  })
  const materialReturn = await call<{ id: string }>('POST', '/hmxReturnedMaterialOrder/hmxReturnedMaterialOrder/add', {
    ...backDated,
    inStorehouseDate: yesterday,
    returnedMaterialOrderInfoList: [await lineOfNails(call)],
  })
  await phone.signIn()
  for (const [name, id] of [
    ['DateilsCollectAndPay', expense.costOrderPage.id],
    ['ProductionReturnOrderDetails', materialReturn.id],
  ]) {
    await phone.open(`pages/baobiao/${name}`, { id })
    await phone.settles()
    // The date must stand at the very end of the row. The name of the page is passed as the
    // message, so a failure tells which of the two it was.
    expect(await new BillPage(phone).row('单据日期').innerText(), name).toMatch(new RegExp(`${yesterday}$`))
  }
})
