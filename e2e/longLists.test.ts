/*
 * Drives the long lists of the application and one long bill on a phone, and checks which rows
 * they render, which pages they request and where they stay scrolled. The tests of the delivery
 * list answer its requests from simulated bills, while the others store goods, companies and bills
 * on the server through its own calls. Since rows far from the screen are not rendered, the
 * helpers collect row numbers while they scroll instead of reading the list once. Tests that
 * compare requested pages first wait for the requests, by polling or with settles(), as a late one
 * would change the result.
 */
import { randomUUID } from 'node:crypto'
import { billKinds } from '@rules/bill/kinds'
import { billTypes, commandCodes } from '@rules/bill/numbers'
import type { Goods } from '@rules/goods/types'
import { expect } from 'vitest'
import { line, receiptRequest } from '../server/testing'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import type { Server } from './server'

/**
 * Counts from 1: numbers(3) is [1, 2, 3].
 */
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
const scroller = ({ page }: Phone) => page.locator('main:visible')

/** Scrolls to a fraction of the present length of the page: 0 is the top, 1 the end. */
const jump = (phone: Phone, share: number) =>
  scroller(phone).evaluate((main, share) => void (main.scrollTop = share * main.scrollHeight), share)

/** The numbers of the rows on the screen. Each row contains its own number, such as "#12". */
const visibleRows = (phone: Phone) =>
  phone
    .rows()
    .evaluateAll((all) =>
      all
        .filter((row) => row.getBoundingClientRect().bottom > 0 && row.getBoundingClientRect().top < innerHeight)
        .map((row) => Number(/#(\d+)/.exec(row.textContent)![1])),
    )

/** Scrolls down until the text is visible, and returns the numbers of all rows that were rendered on the way. */
async function scrollUntil(phone: Phone, text: string): Promise<number[]> {
  // A Set keeps the order of insertion, so the result has the rows in the order in which they
  // first appeared, each once. Tests can therefore compare it with numbers(n).
  const seen = new Set<number>()
  const scrollOn = async () => {
    // Looks for the text before reading the rows, so the round that finds it still records the
    // rows rendered by then. The jump afterwards happens in that round too.
    const found = await scroller(phone).getByText(text).isVisible()
    for (const row of await phone.rows().allTextContents()) seen.add(Number(/#(\d+)/.exec(row)![1]))
    await jump(phone, 1)
    return found
  }
  // Each jump goes to the end of what is loaded at that moment, so a list of several pages takes
  // several rounds.
  await expect.poll(scrollOn, { interval: 20, timeout: 30_000 }).toBe(true)
  return [...seen]
}

/** Looks through the whole list, which must show these rows in this order. */
async function expectOrder(phone: Phone, order: number[]) {
  const seen = new Set<number>()
  // For 35 rows this gives 12 steps, which are about three rows apart. As more than three rows
  // must be on the screen at each stop, neighbouring views overlap and no row is passed over.
  const steps = Math.ceil(order.length / 3)
  for (const step of [0, ...numbers(steps)]) {
    await jump(phone, step / steps)
    const areInOrder = async () => {
      const rows = await visibleRows(phone)
      // Compares the screen with the stretch of the order that begins at its first row. If the
      // order is 34, 1, 2, 3, 4 and the screen shows 1 to 4, start is 1 and the slice is 1 to 4.
      // An unknown first row gives -1, the comparison fails, and the poll tries again.
      const start = order.indexOf(rows[0])
      rows.forEach((row) => seen.add(row))
      return rows.length > 3 && rows.join() === order.slice(start, start + rows.length).join()
    }
    await expect.poll(areInOrder).toBe(true)
  }
  // Correct stretches alone would not prove that the whole list came by; the number of different
  // rows does.
  expect(seen.size).toBe(order.length)
}

async function pullDown({ page }: Phone) {
  // Sends the touches through the DevTools protocol of Chromium: one finger goes down at 300 and
  // moves to 520 in three steps, so the page sees a drag and not a tap.
  const tools = await page.context().newCDPSession(page)
  await tools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: 150, y: 300 }] })
  for (const y of [340, 420, 520])
    await tools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: 150, y }] })
  // An end of touch lists no points, which means that the finger has been lifted.
  await tools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

/** The search begins by itself after a pause in typing. */
const search = ({ page }: Phone) => page.getByPlaceholder('请输入单据编号').last().fill('号')

/**
 * Opens the list of deliveries, with `total` simulated bills in pages of `size`. Returns the numbers of the requested
 * pages, to which later requests are added. `added` are the numbers of bills that somebody else adds meanwhile.
 */
async function openDeliveries(
  phone: Phone,
  server: Server,
  total: number,
  size: number,
  refusedOnce?: number,
  added: number[] = [],
) {
  const list = `${billKinds[billTypes.delivery].path}/queryPageList`
  const { call } = await connect(server)
  // A bill from the server serves as the pattern, so the simulated ones have its fields and differ
  // only in id and number.
  const [sample] = (await call<{ records: object[] }>('GET', list, { orderType: 6 })).records
  // The closing 号 makes a search for "#1号" match the first bill only, not "#10号" or "#100号".
  const billOf = (number: number) => ({ ...sample, id: String(number), billNumber: `#${number}号` })
  const requestedPages: number[] = []
  await phone.page.route(`**${list}?*orderType=6*`, (route) => {
    const pageNo = Number(new URL(route.request().url()).searchParams.get('pageNo'))
    // Has to be worked out before the page number is recorded below. Only the first request for
    // that page is refused; a repeated one finds its number in the array and succeeds.
    const refused = pageNo === refusedOnce && !requestedPages.includes(pageNo)
    requestedPages.push(pageNo)
    const bills = [...added, ...numbers(total)].map(billOf)
    // With 130 bills in pages of 45, page 3 holds the bills 91 to 130 and `pages` is 3.
    const records = bills.slice((pageNo - 1) * size, pageNo * size)
    const result = { records, pages: Math.ceil(bills.length / size), total: bills.length }
    // A refusal is an ordinary reply with success: false, not a failed request. Its message does
    // not match the server faults that the harness collects, so it does not make the test fail.
    return route.fulfill({ json: refused ? { success: false, message: '请稍后再试' } : { success: true, result } })
  })
  // The route is set up before the list opens, so that its very first request is already recorded
  // and answered above.
  await phone.signIn()
  await phone.open('pages/baobiao/AgencyDateils', { type: 1 })
  await phone.page.getByRole('tab', { name: '销售出库' }).click()
  await phone.rows('#1号').waitFor()
  return requestedPages
}

test('a list loads further pages until the screen is full', async ({ phone, server }) => {
  // With one bill to a page, the list has to ask five times, although the test never scrolls.
  const requestedPages = await openDeliveries(phone, server, 5, 1)
  await phone.page.getByText('没有更多了').waitFor()
  expect(requestedPages).toEqual(numbers(5))
})

test('a list of a single bill cannot be scrolled away', async ({ phone, server }) => {
  await openDeliveries(phone, server, 1, 10)
  await jump(phone, 1)
  // The browser limits scrollTop to the range that can be scrolled, so 0 after a jump to the end
  // means that the content fits.
  expect(await scroller(phone).evaluate((main) => main.scrollTop)).toBe(0)
})

test('after a refused page the list keeps its rows, and continues from there', async ({ phone, server }) => {
  const requestedPages = await openDeliveries(phone, server, 25, 10, 2)
  // Page 1 brought ten rows and page 2 was refused, so the message must appear while exactly these
  // ten are known.
  expect(await scrollUntil(phone, '请稍后再试')).toEqual(numbers(10))
  await scroller(phone)
    .getByRole('button', { name: /点此重试/ })
    .click()
  expect(await scrollUntil(phone, '没有更多了')).toEqual(numbers(25))
  // Page 2 appears twice, once refused and once retried. Page 1 is not read again.
  expect(requestedPages).toEqual([1, 2, 2, 3])
})

test('a long list renders only rows near the screen, keeps its scroll position, and can be refreshed', async ({
  phone,
  server,
}) => {
  const requestedPages = await openDeliveries(phone, server, 130, 45)
  expect(await scrollUntil(phone, '没有更多了')).toEqual(numbers(130))
  // All 130 rows were seen on the way, but fewer than 60 may be in the document at one time.
  await expect.poll(() => phone.rows().count()).toBeLessThan(60)

  await jump(phone, 0.5)
  // Half of 130 rows is 65, so the screen then starts at about row 66.
  await expect.poll(() => visibleRows(phone)).toEqual(expect.arrayContaining([66, 67, 68]))
  await phone.open('pages/message/message')
  await phone.page.goBack()
  await expect.poll(() => visibleRows(phone)).toEqual(expect.arrayContaining([66, 67, 68]))

  await jump(phone, 0)
  await phone.rows('#1号').waitFor()
  await pullDown(phone)
  // The first three requests come from scrolling to the end, the last one from the refresh. Going
  // to another page and back must not add any.
  await expect.poll(() => requestedPages).toEqual([1, 2, 3, 1])
  await phone.settles()
  expect(await scrollUntil(phone, '没有更多了')).toEqual(numbers(130))
})

test('a new search starts at the top of the list, and loads only its first page', async ({ phone, server }) => {
  const requestedPages = await openDeliveries(phone, server, 130, 30)
  await scrollUntil(phone, '#100号')
  await phone.settles()
  // Emptied in place, because the route handler keeps adding to this same array.
  requestedPages.length = 0
  await search(phone)
  await expect.poll(() => visibleRows(phone)).toContain(1)
  await phone.settles()
  // Row 100 is on page 4 when each has 30 rows, so a list that stayed down there would need more
  // than the first page.
  expect(requestedPages).toEqual([1])
})

test('a list that is reloaded with the same rows keeps its scroll position', async ({ phone, server }) => {
  const requestedPages = await openDeliveries(phone, server, 130, 130)
  await scrollUntil(phone, '没有更多了')
  await jump(phone, 0.5)
  await expect.poll(() => visibleRows(phone)).toContain(67)
  // The simulated replies ignore the search text, so this reload brings the same 130 rows, all in
  // one page.
  await search(phone)
  await expect.poll(() => requestedPages).toEqual([1, 1])
  await phone.settles()
  expect(await visibleRows(phone)).toContain(67)
  expect(await scrollUntil(phone, '没有更多了')).toContain(130)
})

/** Audits a delivery on a page above the list, and returns to the list, which then reads its rows again. */
async function auditBill(phone: Phone, server: Server) {
  const { call } = await connect(server)
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', { goodsNatureId: 2 })
  const [{ id, goodsManyNorms }] = records
  // Stores a delivery on the server first, because the simulated bills exist only in the replies
  // of the route and could not be audited.
  const hmxSaleStorehouseOrderInfoList = [line(id, 1, 1, { unit: goodsManyNorms[0].unit, hmxStorehouseId: '1' })]
  const head = { orderType: '6', hmxCompanyId: '1', hmxOutStorehouseId: '1', isReplacementOrder: '1' }
  const { path, page } = billKinds[billTypes.delivery]
  const sent = { saleStorehouseOrderPage: { ...head, hmxSaleStorehouseOrderInfoList } }
  const saved = await call<{ saleStorehouseOrderPage: { id: string } }>('POST', `${path}/add`, sent)
  await phone.open(page.slice(1), { id: saved.saleStorehouseOrderPage.id })
  await phone.settles()
  await phone.press('审核')
  // Going back before the bill shows its new state could bring the list to the front while the
  // audit is still under way.
  await phone.page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()
  await phone.page.goBack()
}

test('a list that reads its rows again after a bill has changed can be scrolled on at once', async ({
  phone,
  server,
}) => {
  const requestedPages = await openDeliveries(phone, server, 70, 10)
  const seen = await scrollUntil(phone, '#20号')
  await phone.settles()
  const loaded = requestedPages.length
  // Playwright asks the newest matching route first. fallback() then hands the request to the
  // handler from openDeliveries, which records and answers it.
  await phone.page.route('**/queryPageList?*orderType=6*', async (route) => {
    const pageNo = Number(new URL(route.request().url()).searchParams.get('pageNo'))
    // Pages that were loaded before take 300 ms and later ones 600 ms, so the test scrolls on
    // while the list is still reading its rows again.
    await phone.page.waitForTimeout(pageNo > loaded ? 600 : 300)
    await route.fallback()
  })
  await auditBill(phone, server)
  seen.push(...(await scrollUntil(phone, '没有更多了')))
  expect(numbers(70).filter((number) => !seen.includes(number))).toEqual([])
  // If three pages were loaded before the audit, this expects 1, 2, 3 and then 1 to 7: every page
  // is read once more, none twice and none left out.
  expect(requestedPages).toEqual([...numbers(loaded), ...numbers(7)])
})

test('a list that cannot read its rows again keeps its place and the chosen bills, and can try again', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const requestedPages = await openDeliveries(phone, server, 60, 10)
  // The first tap on 全选 leaves no bill chosen, as the test of that button below shows. Bill 25 is
  // then the only choice, hence "分享 1".
  await phone.press('全选')
  await scrollUntil(phone, '#25号')
  await page.locator('.entry:visible', { hasText: '#25号' }).getByRole('checkbox').click()
  await phone.settles()
  const place = await phone.rows('#25号').boundingBox()
  // Takes precedence over the handler from openDeliveries and makes each request fail as if there
  // were no connection.
  await page.route('**/queryPageList?*orderType=6*', (route) => route.abort())
  await auditBill(phone, server)
  await phone.showsMessage('无法连接服务器')
  await phone.settles()
  expect(await phone.rows('#25号').boundingBox()).toEqual(place)
  expect(await phone.button(/^分享/).innerText()).toBe('分享 1')

  // The browser logs the aborted requests as errors. Left uncollected, they would fail the test
  // when the phone is closed.
  await phone.takeErrors()
  // Removes only the handler with this very pattern. The one from openDeliveries has a different
  // pattern and answers again from here on.
  await page.unroute('**/queryPageList?*orderType=6*')
  requestedPages.length = 0
  await jump(phone, 1)
  await scroller(phone)
    .getByRole('button', { name: /点此重试/ })
    .click()
  await scrollUntil(phone, '没有更多了')
  // The list could not read its rows again, so the retry starts over with page 1 and goes through
  // all six pages of ten bills.
  expect(requestedPages).toEqual(numbers(6))
  expect(await phone.button(/^分享/).innerText()).toBe('分享 1')
})

test('a line far down in a long bill can be changed and removed, and others can be added', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', { goodsNatureId: 2 })
  const [{ id, goodsManyNorms }] = records
  // Each line has its own quantity, from 1 to 100, by which the test finds it. At a price of 1 the
  // total is 1 + 2 + … + 100 = 5050.
  const lines = numbers(100).map((number) =>
    line(id, number, 1, { unit: goodsManyNorms[0].unit, hmxStorehouseId: '1' }),
  )
  const head = { orderType: '6', hmxCompanyId: '1', hmxOutStorehouseId: '1', isReplacementOrder: '1' }
  const sent = { saleStorehouseOrderPage: { ...head, hmxSaleStorehouseOrderInfoList: lines } }
  const saved = await call<{ saleStorehouseOrderPage: { id: string } }>(
    'POST',
    `${billKinds[billTypes.delivery].path}/add`,
    sent,
  )
  await phone.signIn()
  await phone.open(billKinds[billTypes.delivery].page.slice(1), { id: saved.saleStorehouseOrderPage.id })
  // The sign before the quantity keeps "× 80.00" from matching the line with 180.
  const card = (quantity: number) => page.locator('article:visible', { hasText: `× ${quantity}.00` })
  const totalIs = (amount: string) => page.locator('.frame > footer:visible').getByText(amount).waitFor()
  await totalIs('5050.00')

  await jump(phone, 0.7)
  await card(80).click()
  await phone.press('展开')
  await page.locator('input[aria-label=数量]:visible').fill('180')
  // Unfinished input is kept while the user looks at the top of the bill.
  await jump(phone, 0)
  await card(1).waitFor()
  // The key goes to the focused element. The total changes only if the input has kept its focus
  // and its text while its line was far off the screen: 5050 - 80 + 180 = 5150.
  await page.keyboard.press('Enter')
  await totalIs('5150.00')

  // An expanded line stays expanded, and the page does not jump to it when it is rendered again.
  await page.evaluate(() => (document.activeElement as HTMLElement).blur())
  await jump(phone, 0.7)
  // A trial click scrolls to the line and waits until it could be clicked, but does not click, so
  // the line stays expanded.
  await card(180).click({ trial: true })
  await jump(phone, 0)
  // The line must really leave the document here; otherwise the next steps would not show that it
  // is still expanded when rendered anew.
  await card(180).waitFor({ state: 'detached' })
  await jump(phone, 0.55)
  await card(180).getByRole('button', { name: '收起' }).waitFor()
  // The line is rendered again but still lies below the screen. Had the page jumped to it, its top
  // would be within the screen.
  expect(await card(180).evaluate((line) => line.getBoundingClientRect().top > innerHeight)).toBe(true)

  await card(180).getByRole('button', { name: '删除' }).click()
  // 5150 less the removed 180.
  await totalIs('4970.00')
  await card(81).click({ trial: true })
  for (const name of ['麻花钻头 3mm', '麻花钻头 4mm']) await new BillPage(phone).addGoods(name)
  await jump(phone, 1)
  await page.locator('article:visible', { hasText: '麻花钻头 4mm' }).waitFor()
  await card(100).waitFor()

  // A line that is tapped below an expanded one, which closes then, stays under the finger.
  await jump(phone, 0.85)
  await card(90).click()
  await phone.press('展开')
  // Scrolls before the position is measured, since the click could otherwise scroll the line into
  // view itself and falsify the comparison.
  await card(91).scrollIntoViewIfNeeded()
  const place = async () => Math.round((await card(91).boundingBox())!.y)
  const before = await place()
  await card(91).click()
  await phone.button('展开').waitFor()
  expect(Math.abs((await place()) - before)).toBeLessThan(3)
})

test('all bills of a list can be selected at once, also those on pages that are not loaded yet', async ({
  phone,
  server,
}) => {
  const requestedPages = await openDeliveries(phone, server, 250, 100)
  // The first tap clears the selection, the second selects all 250 bills.
  for (const tap of [1, 2]) {
    await phone.press('全选')
    await phone.settles()
    expect(await phone.button(/^分享/).innerText()).toBe(tap === 1 ? '分享' : '分享 250')
  }
  // Three pages hold 250 bills. The first was loaded already, so selecting all of them requests
  // only the other two.
  expect(requestedPages.slice(-2)).toEqual([2, 3])
  await phone.press('全选')
  expect(await phone.button(/^分享/).innerText()).toBe('分享')
})

test.for(['adds', 'removes'])(
  'a list shows each row once, also if somebody else %s some while the user scrolls',
  async (change, { phone, server }) => {
    const { call } = await connect(server)
    // Asks the server for everything in one reply of up to 200, which gives the names and the
    // order that the screen must match in the end.
    const listed = async () => {
      const query = { queryParam: change, pageSize: 200 }
      return (await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', query)).records
    }
    const add = async (count: number) => {
      const goods = { goodsNatureId: '1', goodsManyNorms: [{ unit: '个', scale: 1 }] }
      for (const number of numbers(count))
        await call('POST', '/hmxGoods/hmxGoods/appAdd', { ...goods, goodsName: `${change} ${number} ${randomUUID()}` })
    }
    await add(12)
    await phone.signIn()
    await phone.open('pages/goods_info/goods_list_manage_view')
    await phone.page.getByPlaceholder('请输入商品名称').last().fill(change)
    await phone.page.keyboard.press('Enter')
    await phone.rows(change).nth(9).waitFor()
    await phone.settles()
    // Some of the twelve rows must still be absent; otherwise the change below would come too late
    // to disturb the loading.
    expect(await phone.rows().count()).toBeLessThan(12)

    // The removed goods are the first three, which the list already shows, so the goods behind
    // them move up. Rows at the border of two pages could thus be skipped, just as added goods
    // could make them appear twice.
    if (change === 'adds') await add(3)
    else for (const { id } of (await listed()).slice(0, 3)) await call('POST', '/hmxGoods/hmxGoods/delete', { id })
    const end = phone.page.getByText('没有更多了')
    // Scrolls again in every attempt, since the end moves down as rows are added.
    await expect.poll(async () => (await jump(phone, 1), await end.isVisible())).toBe(true)
    const names = await phone.rows().locator('.name').allInnerTexts()
    // Reads the names from the document at once, which works because the list has at most 15 rows
    // here.
    expect(names).toEqual((await listed()).map(({ goodsName }) => goodsName))
  },
)

test('a report sorted by amounts shows each row once, also if bills of others change the order meanwhile', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', { goodsNatureId: 2 })
  const [{ id: goodsId, goodsManyNorms }] = records
  const { path } = billKinds[billTypes.receipt]
  const receive = async (hmxCompanyId: string, price: number) => {
    // One unit at the given price, so the price is also the amount by which the supplier's total
    // grows.
    const sent = receiptRequest(hmxCompanyId, [line(goodsId, 1, price, { unit: goodsManyNorms[0].unit })])
    const { buyOrderPage } = await call<{ buyOrderPage: { id: string } }>('POST', `${path}/add`, sent)
    await call('GET', `${path}/changeStatus`, { id: buyOrderPage.id, code: commandCodes.audit })
  }
  const suppliers: string[] = []
  for (const number of numbers(35)) {
    suppliers.push(await call('POST', '/hmxCompany/hmxCompany/add', { companyName: `文具厂 #${number}号` }))
    // Supplier 1 gets 999 and supplier 35 gets 965, so sorting by falling amounts gives the order
    // 1 to 35.
    await receive(suppliers[number - 1], 1000 - number)
  }
  await phone.signIn()
  for (const [index, page] of [
    'AccountsPayableSummary/AccountsPayableSummary',
    'PurchaseStatistics/PurchaseStatistics',
  ].entries()) {
    await phone.open(`pages/baobiao/ReportClassification/${page}`, { id: index ? 23 : 45 })
    await phone.page
      .getByPlaceholder(/往来单位/)
      .last()
      .fill('文具厂')
    await phone.press('搜索')
    await phone.rows('文具厂').nth(9).waitFor()
    await phone.settles()
    expect(await phone.rows().count()).toBeLessThan(30)
    // Index 33 is supplier 34 and index 34 is supplier 35. Both start near the end of the list and
    // move to its top while only part of it is loaded.
    await receive(suppliers[33 + index], 5000)
    await scrollUntil(phone, '没有更多了')
    // In the first report only 34 has moved: 34, 1 to 33, 35. In the second, 34 has 966 + 5000 and
    // 35 has 965 + 5000, so the order is 34, 35, 1 to 33.
    const largest = [34, 35].slice(0, index + 1)
    await expectOrder(phone, [...largest, ...numbers(35).filter((number) => !largest.includes(number))])
  }
})

test('a command changes only chosen rows that the list still shows', async ({ phone, server }) => {
  const { call } = await connect(server)
  const goodsPath = '/hmxGoods/hmxGoods'
  const ids: string[] = []
  for (const number of numbers(32)) {
    const goodsManyNorms = [{ unit: '个', scale: 1 }]
    const goods = { goodsName: `藤椅 #${number}号`, goodsNatureId: '1', goodsManyNorms }
    // Puts the newest first, so ids[0] belongs to number 32 and ids[1] to number 31.
    ids.unshift(await call('POST', `${goodsPath}/appAdd`, goods))
  }
  await phone.signIn()
  await phone.open('pages/goods_info/goods_list_manage_view')
  await phone.page.getByPlaceholder('请输入商品名称').last().fill('藤椅')
  await phone.page.keyboard.press('Enter')
  await phone.rows('藤椅').nth(9).waitFor()
  await phone.press('管理')
  for (const name of ['32号', '31号']) await phone.rows(`藤椅 #${name}`).click()

  // Somebody else stops one of them, so that the list reads its rows again when it is scrolled on.
  await call('POST', `${goodsPath}/updateGoodsStatus`, { id: ids[0], disabledStatus: 2 })
  await scrollUntil(phone, '没有更多了')
  await jump(phone, 0)
  // The deletion must wait until this chosen row has left the list, as that is the case under
  // test.
  await phone.rows('藤椅 #32号').waitFor({ state: 'detached' })
  await phone.press('删除')
  await phone.press('确定')
  await phone.rows('藤椅 #31号').waitFor({ state: 'detached' })
  const stored = await call<{ records: Goods[] }>('GET', `${goodsPath}/listYouHua`, {
    queryParam: '藤椅',
    status: 2,
    pageSize: 50,
  })
  // Number 32 was chosen but no longer listed, so it must survive. Only ids[1] is gone, which
  // leaves 31 of the 32 goods.
  expect(stored.records.map(({ id }) => id)).toEqual([ids[0], ...ids.slice(2)])
})

test('全选 says that it has selected only the loaded records', async ({ phone, server }) => {
  const { call } = await connect(server)
  await phone.signIn()
  // Goods and companies get the same names, so the loop below can use one search text for both
  // lists.
  for (const number of numbers(50)) {
    const name = `竹器 #${number}号`
    const units = { goodsNatureId: '1', goodsManyNorms: [{ unit: '个', scale: 1 }] }
    await call('POST', '/hmxGoods/hmxGoods/appAdd', { ...units, goodsName: name })
    await call('POST', '/hmxCompany/hmxCompany/add', { companyName: name })
  }
  for (const page of ['pages/goods_info/goods_list_manage_view', 'pages/wanglai_company/wanglai_company']) {
    await phone.open(page)
    await phone.page.locator('input:visible').last().fill('竹器')
    await phone.page.keyboard.press('Enter')
    await phone.rows('竹器').nth(9).waitFor()
    await phone.press('管理')
    await phone.press('全选')
    // The message gives the number of selected records. It must appear exactly once on each page.
    await expect
      .poll(() => phone.page.evaluate(() => messages.filter((one) => /已选中前\d+条/.test(one)).length))
      .toBe(1)
    // Clears the record in the browser, so that the second page is not credited with the message
    // of the first.
    await phone.page.evaluate(() => void messages.splice(0))
  }
})
