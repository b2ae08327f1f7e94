/*
 * Drives the app in a browser to check what its report pages and home page show and what they ask
 * of the server: filters, periods, retries after a failure, details of a row and column layouts.
 * Where a tap should lead to a request, a listener or `waitForRequest` is set up before the tap,
 * and the test then reads the query or the posted body. Other tests compare visible text before
 * and after a change. Playwright's `count()` and `allInnerTexts()` do not wait, so such reads
 * follow a settled page or a text that was waited for.
 */
import { getTodayDate, getYear } from '@/common/utils/dateFormatter'
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { test, type Phone } from './harness'

/**
 * Keeps the part of each name before the first space and drops duplicates, so the size of the set
 * tells how many different titles are in the list, not how many rows.
 */
const titles = async ({ page }: Phone) =>
  new Set((await page.locator('.list-row .name:visible').allInnerTexts()).map((name) => name.trim().split(' ')[0]))

test('a partner chosen on another page filters the list, until the filter is cleared', async ({ phone }) => {
  await phone.signIn()
  const { page } = phone
  await phone.open('pages/baobiao/SummaryOfSalesOrders')
  await page.getByText('本月', { exact: true }).first().click()
  await page.getByText('当前账期', { exact: true }).click()
  await phone.settles()
  // The list must show more than one partner beforehand, or the single title expected below would
  // prove nothing about the filter.
  expect((await titles(phone)).size).toBeGreaterThan(1)

  const panel = page.locator('.panel:visible')
  await page.getByRole('button', { name: '更多筛选' }).click()
  await panel.getByLabel('查找客户').click()
  await page.getByPlaceholder('请输入单位名称').fill('老街')
  await page.keyboard.press('Enter')
  await page.getByText('老街水暖店', { exact: true }).last().click()
  await panel.getByRole('button', { name: '查询', exact: true }).click()
  await phone.settles()
  expect(await titles(phone)).toEqual(new Set(['老街水暖店']))

  await page.getByRole('button', { name: '更多筛选' }).click()
  await panel.getByRole('button', { name: /^客户/ }).click()
  // Choosing 请选择 in place of a partner empties the field, but the list changes only after 查询.
  await page.getByRole('button', { name: '请选择', exact: true }).click()
  await panel.getByRole('button', { name: '查询', exact: true }).click()
  await phone.settles()
  expect((await titles(phone)).size).toBeGreaterThan(1)
})

test('the filter panel keeps a chosen warehouse, also in another view, but only 查询 applies it', async ({ phone }) => {
  await phone.signIn()
  const { page } = phone
  await phone.settles()
  const paths: string[] = []
  // Listening starts once the home page has settled, so its requests are not counted below.
  page.on('request', (request) => paths.push(new URL(request.url()).pathname))
  // Taps the buttons in order and returns the query parameters of the first matching request. The
  // wait begins before the first tap, so a quick request cannot be missed.
  async function asks(...taps: (string | RegExp)[]) {
    const asking = page.waitForRequest(/saleStorehouseCount/)
    for (const name of taps) await phone.press(name)
    return Object.fromEntries(new URL((await asking).url()).searchParams)
  }
  await phone.open('pages/baobiao/ReportClassification/SalesStatistics/SalesStatistics', { id: 13 })
  await phone.settles()
  // The panel is left with 关闭, so the warehouse is chosen but not yet applied.
  for (const name of ['更多筛选', /^仓库/, '文三路主仓', '关闭']) await phone.press(name)
  // Changing the view sends a request of its own, which must still have an empty `storehouseId`.
  // The next call opens the panel again and presses 查询 without choosing anew, so an id there shows
  // that the panel kept the choice.
  expect(await asks(/按客户/, /按商品/)).toMatchObject({ countType: '2', storehouseId: '', goodsName: '请选择' })
  expect(await asks('更多筛选', '查询')).toMatchObject({ countType: '2', storehouseId: expect.stringMatching(/./) })
  // The panel was opened twice, yet its list of users may be fetched only once.
  expect(paths.filter((path) => path.endsWith('getAllDeptUsers'))).toHaveLength(1)
})

test('the stock is that of the warehouse above it, also if the panel was closed without 查询', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery')
  await phone.settles()
  // The wait starts after the first load has settled. Otherwise the request of that load, made
  // before a warehouse was chosen, could satisfy it.
  const asking = phone.page.waitForRequest(/storehouseGoods2\?/)
  for (const name of ['更多筛选', /^仓库/, '文三路主仓', '关闭']) await phone.press(name)
  await phone.page.locator('.above-list').getByRole('button', { name: '文三路主仓' }).waitFor()
  expect(new URL((await asking).url()).searchParams.get('storehouseId')).toMatch(/./)
})

test('the home page shows the figures of the period that it names, also after another one', async ({ phone }) => {
  await phone.signIn()
  const { page } = phone
  const periodsAsked: string[] = []
  page.on('request', (request) => {
    if (!request.url().includes('getOperationsStatementNew2')) return
    const { beginTime, endTime } = request.postDataJSON()
    periodsAsked.push(`${beginTime} ${endTime}`)
  })
  await phone.press('自定义')
  for (const name of ['开始时间', '确认', '结束时间', '确认']) await phone.press(name)
  // The request follows the last tap with a delay, hence the polling. Confirming both dates
  // unchanged gives today as begin and end.
  await expect.poll(() => periodsAsked.at(-1)).toBe(`${getTodayDate()} ${getTodayDate()}`)
  // After the year, 自定义 is pressed without choosing dates again. The last request must then go
  // back from the first and last day of the year to today for both ends.
  for (const [name, period] of [
    ['年', `${getYear('s')} ${getYear('e')}`],
    ['自定义', `${getTodayDate()} ${getTodayDate()}`],
  ]) {
    await phone.press(name)
    await expect.poll(() => periodsAsked.at(-1)).toBe(period)
  }
})

test('a list that could not be loaded shows no old rows, and can be loaded again', async ({ phone }) => {
  await phone.signIn()
  const { page } = phone
  await phone.open('pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery')
  await phone.settles()
  const rows = page.locator('.list-row:visible')
  expect(await rows.count()).toBeGreaterThan(1)

  // Only requests for this list fail. Filling in the name is enough to trigger one, and the rows
  // that were loaded before must disappear.
  await page.route('**/storehouseGoods2*', (route) => route.abort())
  await page.getByPlaceholder('请输入商品名称').fill('圆钉 75mm')
  await page.getByText('点此重试').waitFor()
  expect(await rows.count()).toBe(0)
  await phone.takeErrors()
  // The route has to go before the retry, which would be aborted as well.
  await page.unroute('**/storehouseGoods2*')
  await page.getByText('点此重试').click()
  await phone.settles()
  expect(await rows.allInnerTexts()).toEqual([expect.stringContaining('圆钉 75mm')])
})

// Each case holds the page, a description and the change to make to the bill. The first two fill
// the placeholders in the test's name.
test.for<[string, string, (bill: BillPage) => Promise<void>]>([
  ['SalesOrderDetailsQuery/SalesOrderDetailsQuery', 'an order with several rows', (bill) => bill.press('审核')],
  ['reconciliationDetails/list', 'a bill whose rows have no id', (bill) => bill.enter('附记', '已对账')],
])('the details of a row in %s stay with it after a change of %s', async ([report, , change], { phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(`pages/baobiao/ReportClassification/${report}`)
  await new BillPage(phone).choose('本月', '当前账期')
  await phone.settles()
  // A bill number is a run of capitals followed by at least eight digits. A row without one makes
  // the test fail here.
  const numbers = (await phone.rows().allInnerTexts()).map((row) => /[A-Z]+\d{8,}/.exec(row)![0])
  // Picks the first row with the same number as the row above it: for numbers A, B, B that is
  // index 2, the second row of bill B. A page that returned to the first row of the bill would
  // then show other goods. The sample data must have two such neighbours.
  await phone
    .rows()
    .nth(numbers.findIndex((number, place) => number === numbers[place - 1]))
    .click()
  // A locator is evaluated anew at each use, so the last line of the test reads the page as it is
  // after the return, not the element found here.
  const goods = page.locator('.row:visible', { hasText: '商品名称' }).first()
  const shown = await goods.innerText()
  await phone.press('查看单据')
  await phone.settles()
  await change(new BillPage(phone))
  await phone.settles()
  await page.goBack()
  await phone.settles()
  expect(await goods.innerText()).toBe(shown)
})

test('a column that is renamed on the first visit of a page does not create a second layout', async ({ phone }) => {
  await phone.signIn()
  const { page } = phone
  const saves: string[] = []
  // Records `add` or `edit` for a request that saves a layout, and nothing for other requests.
  page.on('request', (request) => saves.push(...(/FieldShowSetting\/(add|edit)/.exec(request.url())?.slice(1) ?? [])))
  await phone.open('pages/baobiao/ListDetails', { item: { orderNumber: 'XS1' } })
  await page.getByRole('button', { name: '列配置' }).click()
  await phone.shows('pages/baobiao/BaoBiaoLiePeiZhi')
  await page.getByRole('textbox').first().fill('开单日')
  await page.getByRole('button', { name: '保存' }).click()
  await phone.settles()
  await page.getByRole('button', { name: '返回' }).click()
  await page.getByText('开单日').waitFor()
  // The layout is added once and the new name edits it. A second `add` would mean a second layout
  // for the same page.
  expect(saves).toEqual(['add', 'edit'])
})

test('if the statement of the year is refused, the figures of the month are not shown in its place', async ({
  phone,
}) => {
  await phone.signIn()
  await phone.open('pages/baobiao/ReportClassification/StatementOfOperatingConditions/StatementOfOperatingConditions')
  const { page } = phone
  const profit = page.getByText('纯利').locator('..')
  // The figure of the month must be there first, since the test is about whether it remains after
  // the failure.
  await expect.poll(() => profit.innerText()).toMatch(/\d/)
  // The refusal is in the body only: `route.fulfill` answers with status 200 unless told
  // otherwise, so the app has to look at `success`.
  const refused = { success: false, code: 500, message: '请稍后再试', result: null }
  await page.route('**/operatingstatements/count', (route) => route.fulfill({ json: refused }))
  await page.getByRole('tab', { name: '年' }).click()
  await phone.showsMessage('请稍后再试')
  expect(await profit.innerText()).toContain('…')
})
