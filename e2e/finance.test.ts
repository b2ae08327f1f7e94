/*
 * Checks the reports on receivables, money accounts and reconciliation as a user works through
 * them. Most steps pair a tap with the request that it must trigger, through requestData, and then
 * look at the parameters or at the list that follows. The tests on reconciliation depend on the
 * filter for marked or unmarked bills: a change of the mark takes a bill out of the filtered list.
 */
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { test, type Phone } from './harness'

const reports = 'pages/baobiao/ReportClassification'

/** The data of the request with this name that an action of the user triggers. */
async function requestData({ page }: Phone, action: string, act: () => Promise<unknown>) {
  // Only the end of the path is compared, with its slash, so the query does not matter and a
  // longer name that ends alike does not match.
  const named = (url: string) => new URL(url).pathname.endsWith(`/${action}`)
  // Listens before it acts, or a quick request would be missed. It resolves when the request is
  // sent, not when it is answered, so callers that need the new list have to wait for it.
  const [request] = await Promise.all([page.waitForRequest((sent) => named(sent.url())), act()])
  // A request without a body yields its query, where all values are text, such as '1' for the
  // page. Values from a JSON body keep their types, such as true.
  return request.postDataJSON() ?? Object.fromEntries(new URL(request.url()).searchParams)
}

async function choose({ page }: Phone, shown: string | RegExp, option: string | RegExp) {
  await page.getByRole('button', { name: shown }).first().click()
  await page.getByRole('dialog').getByRole('button', { name: option }).click()
}

test('the summary of receivables keeps search and filter in its other view, and agrees with the full summary', async ({
  phone,
}) => {
  await phone.signIn()
  const { page } = phone
  await phone.open(`${reports}/AccountsReceivableSummary/AccountsReceivableSummary`, { id: 43 })
  await phone.settles()
  // Read before search and filter are set, because the button at the end has to show this very
  // total.
  const total = await page.locator('.yuan:visible').innerText()
  await page.getByRole('checkbox', { name: '不显示核销后余额为0的记录' }).click()
  await page.getByPlaceholder('请输入往来单位/编号').fill('总经办')
  // toEqual allows no further parameters. The search text and the cleared checkbox must both have
  // come along into the view by salesperson.
  expect(await requestData(phone, 'countCollectionVoByUser', () => choose(phone, /按往来单位/, /按业务员/))).toEqual({
    accountBookId: expect.any(String),
    showGtZero: 'false',
    companyId: '',
    fuzzyQueryParam: '总经办',
    pageNo: '1',
    pageSize: '10',
  })
  await phone.rows().first().waitFor()

  await page.getByRole('button', { name: '应收应付款汇总' }).click()
  await page.getByRole('button', { name: `${total} 应收款汇总` }).waitFor()
})

test('a movement of a money account opens its bill', async ({ phone }) => {
  await phone.signIn()
  const { page } = phone
  await phone.open(`${reports}/CashBankStatistics/CashBankStatistics`, { id: 42 })
  expect(await requestData(phone, 'countCashBankStatisticsDetail', () => phone.rows().first().click())).toMatchObject({
    bankId: expect.any(String),
    hideRedRush: true,
    hideUnVerify: false,
    orderType: '',
  })
  await choose(phone, '本月', '当前账期')
  await choose(phone, '全部', '销售出库单')
  await phone.settles()
  // Taken from the row before the tap; the bill that opens must show the same number.
  const [number] = /XSCKD\d+/.exec(await phone.rows().first().innerText())!
  await phone.rows().first().click()
  await page.getByRole('button', { name: '查看单据' }).click()
  await page.locator('[data-page="pages/salesBills/salesDelivery/salesDelivery"]').getByText(number).first().waitFor()
})

test('a line that is marked as reconciled shows the mark in both reports, where it can be removed', async ({
  phone,
}) => {
  await phone.signIn()
  const { page } = phone
  // A locator is looked up anew at each use, so it can be defined before the page with the
  // checkbox is open.
  const mark = page.locator('[role=checkbox]:visible').first()
  await phone.open(`${reports}/reconciliationDetails/list`, { id: 48 })
  await choose(phone, '本月', '当前账期')
  await phone.settles()
  await page.locator('.list-row:visible', { hasText: '商品名称' }).first().click()
  // The tap counts as done once the list asks for its lines again.
  await requestData(phone, 'queryDetailForPayAndCollection', () => page.locator('.row [role=checkbox]:visible').click())
  await page.getByRole('button', { name: '返回' }).click()
  await page.locator('.list-row:visible', { hasText: '已对账' }).first().waitFor()

  await phone.open(`${reports}/ReconciliationbyInvoice/ReconciliationbyInvoice`, { id: 47 })
  await choose(phone, '本月', '当前账期')
  await choose(phone, '过滤记录', '只显示已对账')
  await phone.settles()
  // The filter shows marked bills only, so removing one mark must shorten the list by exactly one.
  const marked = await page.locator('.list-row:visible').count()
  await requestData(phone, 'queryPayAndCollectionDetail', () => mark.click())
  await phone.settles()
  expect(await page.locator('.list-row:visible').count()).toBe(marked - 1)
})

// The number is the row of the second tap: 0 hits the same place twice, 1 hits the row below it.
test.for([
  ['a double tap', 0],
  ['who taps the second bill while the first one leaves the list', 1],
] as const)('%s marks no bill as reconciled that has come up under the finger', async ([, next], { phone }) => {
  await phone.signIn()
  const { page } = phone
  await phone.open(`${reports}/ReconciliationbyInvoice/ReconciliationbyInvoice`, { id: 47 })
  await choose(phone, '本月', '当前账期')
  await choose(phone, '过滤记录', '只显示未对账')
  await phone.settles()
  const marks: string[] = []
  // Collects the requests that change a mark. The listener stays on through both taps.
  page.on('request', (request) => request.url().includes('/reconciliation?') && marks.push(request.url()))
  const placeOf = async (row: number) => (await page.locator('[role=checkbox]:visible').nth(row).boundingBox())!
  // The taps of a test are slower than those of a finger. The choice of the filter is not the first one.
  await page.evaluate(() => (globalThis.delayPace = 10))
  await page.waitForTimeout(3500)
  // Both places are measured before the first tap, as a finger would aim. When the first bill
  // leaves, the rows below move up, so the second tap lands on a bill the user did not mean.
  const [{ x, y }, second] = [await placeOf(0), await placeOf(next)]
  // Waits until the list is read again, so that the second tap meets the changed list.
  await requestData(phone, 'queryPayAndCollectionDetail', () => page.mouse.click(x + 50, y + 20))
  await phone.settles()
  await page.mouse.click(second.x + 50, second.y + 20)
  await phone.settles()
  // The one request is that of the first tap; the second tap must have been ignored.
  expect(marks).toHaveLength(1)
})

test('the page of a reconciliation line closes after its bill has been un-audited', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  // The new bill is found in the report by this number.
  const number = await bill.saveAndAudit()

  const list = `${reports}/ReconciliationbyInvoice/ReconciliationbyInvoice`
  await phone.open(list)
  await choose(phone, '本月', '今日')
  await phone.rows(number).click()
  await phone.press('查看单据')
  await phone.settles()
  await phone.press('更多')
  await phone.press('反审')
  await phone.press('确定')
  await phone.page.locator('header:visible').getByText('待审核').waitFor()
  // A single step back from the bill must lead to the list: the page of the line in between no
  // longer has a bill to show.
  await phone.page.goBack()
  await phone.shows(list)
})
