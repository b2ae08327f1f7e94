/*
 * Breaks the connection between the browser and the server in chosen ways, and checks what the
 * user then sees and what the server has stored. Playwright routes do the breaking: an abort alone
 * keeps a request from the server, while a fetch followed by an abort lets the server act and
 * loses only its reply. The last test puts a proxy in between instead. The phone repeats
 * unanswered requests by itself, so routes that must outlast or spare its last try are limited
 * with `attempts`. The array `messages` lives in the page and collects across steps, which is why
 * some tests empty it first.
 */
import { once } from 'node:events'
import { createServer, request as forward } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { Phone, test } from './harness'

const delivery = 'pages/salesBills/salesDelivery/salesDelivery'
/**
 * Matches scripts only, so a route on it blocks the loading of code while requests for data still
 * get through.
 */
const code = '**/assets/*.js'
/** How often the phone sends a request that gets no reply. */
const attempts = 3

/** Fails if the console has other errors than failed requests, which the browser itself logs. */
const onlyFailedRequests = async (phone: Phone) =>
  expect((await phone.takeErrors()).filter((error) => !/Failed to (load|fetch)/.test(error))).toEqual([])

/** Enters and saves a delivery on the page in front. */
async function enterDelivery(phone: Phone): Promise<BillPage> {
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  await bill.press('保存')
  // Waiting for the success message means that routes which callers set afterwards cannot disturb
  // this first save.
  await phone.showsMessage('新增成功！')
  return bill
}

test('if code cannot be loaded, the user is told so, and the next tap tries again', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  // Set once the home page has settled, so that its own code is already there and just the code of
  // the next page is lost.
  await page.route(code, (route) => route.abort())
  await page.evaluate((path) => openPage!(path), delivery)
  await phone.showsMessage('请检查网络后重试')
  await page.unroute(code)
  await phone.press('重新加载')
  await phone.shows(delivery)

  const bill = await enterDelivery(phone)
  // The message awaited next has already appeared once in this test, so the old entries are
  // dropped. The array is emptied in place, since the page keeps using the same one.
  await page.evaluate(() => void (messages.length = 0))
  await page.route(code, (route) => route.abort())
  await bill.choose('更多', '打印')
  await phone.showsMessage('请检查网络后重试')
  await page.unroute(code)
  await bill.choose('更多', '打印')
  await phone.button('蓝牙打印').waitFor()
  await onlyFailedRequests(phone)
})

test('a new build is offered, with a warning before unsaved input is lost', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await phone.settles()
  // Together the two routes imitate a server with a newer build: the scripts that the running
  // application asks for are gone, and the document, fetched from the real server, names another
  // index script.
  await page.route(code, (route) => route.fulfill({ status: 404 }))
  await page.route(page.url(), async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, body: (await response.text()).replace(/index-[\w-]+\.js/, 'index-newer.js') })
  })
  await page.evaluate(() => openPage!('pages/operation_log/operation_log'))
  await phone.press('立即更新')
  await page.getByText('重新加载后将会丢失').waitFor()
  await phone.press('取消')
  // Leaves the page that failed to load. The delivery below must still be there, because the
  // update was cancelled.
  await bill.press('返回')
  await phone.shows(delivery)

  await page.evaluate(() => openPage!('pages/operation_log/operation_log'))
  await phone.press('立即更新')
  // Lifted between the offer and the confirmation. The reload that follows needs the real document
  // and scripts; with the routes in place it would ask for index-newer.js and get a 404.
  await page.unrouteAll()
  await phone.press('确定')
  await phone.shows('pages/home/home')
  await onlyFailedRequests(phone)
})

test('if code is missing again although the server replies, the application is loaded anew, with a warning before unsaved input is lost', async ({
  phone,
}) => {
  const { page } = phone
  const log = 'pages/operation_log/operation_log'
  await phone.signIn()
  await phone.open(delivery)
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await phone.settles()
  // Most browsers do not even ask for it a second time.
  await page.route(code, (route) => route.abort())
  await page.evaluate((path) => openPage!(path), log)
  await phone.showsMessage('请检查网络后重试')
  await phone.press('重新加载')
  await page.getByText('重新加载后将会丢失').waitFor()
  await phone.press('取消')
  await bill.press('返回')
  // The customer was never saved, so finding him here shows that cancelling kept the input.
  expect(await bill.row('客户').innerText()).toContain('滨江建筑劳务队')

  // This time the warning comes without a tap on the button for reloading, unlike at the first
  // failure above.
  await page.evaluate((path) => openPage!(path), log)
  await page.getByText('重新加载后将会丢失').waitFor()
  // The code must be reachable again before the confirmation, which loads the whole application
  // anew.
  await page.unroute(code)
  await phone.press('确定')
  await phone.shows('pages/home/home')
  await phone.open(log)
  await onlyFailedRequests(phone)
})

test('a bill opened without a connection gets its fields when the connection is back', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  const settings = /getByApiAndAccountBookId|hmxOrderExtendField\/list/
  await page.route(settings, (route) => route.abort())
  await phone.open(delivery)
  await phone.showsMessage('无法连接服务器')
  // The page is not opened again after this. The price field at the end can therefore only appear
  // if the page itself asks again for the settings that failed.
  await page.unroute(settings)
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  await page.locator('article:visible').click()
  await phone.press('展开')
  await page.locator('article:visible .row', { hasText: '单价' }).first().waitFor()
  await onlyFailedRequests(phone)
})

test('pages opened without a connection are complete once it is back', async ({ phone }) => {
  const { page } = phone
  // A locator is looked up each time it is used, so this one serves all the pages opened below.
  const [server, retry] = ['**/api/**', phone.button('没有加载出来，点此重试')]
  await phone.signIn()
  await phone.open('pages/baobiao/collectAndPayDateils')
  await phone.settles()
  await page.route(server, (route) => route.abort())
  await phone.rows().first().click()
  await phone.shows('pages/baobiao/DateilsCollectAndPay')
  await phone.settles()
  await page.unroute(server)
  await page.getByText('费用名称').waitFor()

  const stock = 'pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery'
  // Each entry holds a path, a text that appears only with data from the server or a complete
  // form, and, where the page needs them, its parameters. Without a third element `params` is
  // undefined.
  for (const [path, content, params] of [
    [stock, /成本价\s*￥\d/],
    ['pages/goods_info/goods_type', '手动工具'],
    ['pages/goods_info/goods_extend', '商品扩展属性一'],
    ['pages/purchaseBills/public/moreAccountPay', '门店现金'],
    ['pages/wode/personalData', '13800000000'],
    ['pages/materialCode/materialCodeAdd', '往来单位编码', { edit: true, materialCodeId: '1' }],
    ['pages/goods_info/goods_add', '默认单位', { goodsId: '1' }],
    ['pages/express/express_info_add', '联系人', { id: '1', edit: 'true' }],
  ] as const) {
    // Lets the requests of the page before finish, so that the route hits those of the page under
    // test.
    await phone.settles()
    await page.route(server, (route) => route.abort())
    await phone.open(path, params)
    await phone.settles()
    await page.unroute(server)
    // A page may offer a button for trying again or recover by itself, and both are accepted. The
    // check does not wait, which is why the page has to settle first.
    if (await retry.isVisible()) await retry.click()
    // Limited to the page under test, as the same text on another open page would otherwise
    // satisfy the check.
    await page.locator(`[data-page="${path}"]`).getByText(content).first().waitFor()
  }
  // Continues on the last page of the loop. Saving there must lead back to the page for goods,
  // which was opened just before it, so the form has to work after its recovery and not merely
  // look complete.
  await page.getByRole('textbox').last().fill('夜间不送货')
  await phone.press('保存')
  await phone.shows('pages/goods_info/goods_add')
  await onlyFailedRequests(phone)
})

test('the home page reloads its figures when the application returns to the foreground', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  // Registered before the event, because the request could be sent before a later call begins to
  // listen.
  const request = page.waitForRequest('**/getOperationsStatementNew2')
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await request
})

test('figures that could not be loaded are shown neither as zero nor as those of another period', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  await page.route('**/getOperationsStatementNew2', (route) => route.abort())
  await phone.press('日')
  await phone.showsMessage('无法连接服务器')
  const income = page.locator('dl > div', { hasText: '今日收入' })
  expect(await income.locator('dd').innerText()).toBe('…')
  await page.unrouteAll()
  // Nothing is pressed after the route is gone, so the amount has to arrive through a repeated
  // request of the page itself.
  await income.getByText('￥').waitFor()
  await onlyFailedRequests(phone)
})

test('totals whose reply was lost are read again, so that those from before do not stay below newer rows', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  const path = '/hmxAccountMoneyChange/hmxAccountMoneyChange'
  await phone.signIn()
  await phone.open('pages/baobiao/ReportClassification/CashBankStatistics/CashBankStatistics')
  // Takes the first amount after the currency sign, with its minus: "￥-12.50" gives -12.5. A text
  // without an amount gives NaN, which fails the comparisons below, so that polling goes on until
  // the figures are there.
  const amountIn = async (text: string) => Number(/￥(-?[\d.]+)/.exec(text)?.[1])
  const total = async () => amountIn(await page.locator('.sums:visible').innerText())
  const cash = async () => amountIn(await page.locator('.list-row:visible, article:visible').first().innerText())
  // The total must have loaded before it is kept as the starting value.
  await expect.poll(total).toBeGreaterThan(0)
  const [cashBefore, totalBefore] = [await cash(), await total()]

  const infoList = [{ changeTypeName: '货款', changeMoney: 500 }]
  const { id } = await call<{ id: string }>('POST', `${path}/add`, {
    billType: '19',
    accountId: '1',
    remark: '货款',
    infoList,
  })
  await call('GET', `${path}/audit`, { id })
  // Loses one reading of the total, while the rows come through at once. Choosing the same month
  // again starts both readings. From 1200 in the total, say, 1700 is expected, and it gets more
  // time because only the repeated request can bring it.
  await page.route('**/countCashBankStatisticsTotal', (route) => route.abort(), { times: 1 })
  await new BillPage(phone).choose('本月', '本月')
  await expect.poll(cash).toBeCloseTo(cashBefore + 500)
  await expect.poll(total, { timeout: 8000 }).toBeCloseTo(totalBefore + 500)
  await onlyFailedRequests(phone)
})

test('the open bills of one handler do not stay in a settlement when those of another cannot be read', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open('pages/paymentBills/billCollectionSettlement')
  await bill.choosePartner('客户', '滨江建筑劳务队')
  const open = page.locator('article:visible', { hasText: '剩余金额' })
  await open.first().waitFor()

  // All tries of one reading fail, so the phone gives up and shows the note. The route is then
  // used up, and the refresh below gets through without removing it.
  await page.route('**/querySettlementOrderInfo*', (route) => route.abort(), { times: attempts })
  await bill.choose('经手人', '陈立')
  const note = page.getByText('未结清的单据没有加载出来')
  await note.waitFor()
  // The bills listed for the earlier choice must be gone, or the user could settle them under the
  // wrong handler.
  expect(await open.count()).toBe(0)
  await bill.press('刷新明细')
  await note.waitFor({ state: 'detached' })
  await onlyFailedRequests(phone)
})

test('an order for which the user has stopped waiting does not join the one that he calls in instead', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  const bill = new BillPage(phone)
  const [customer, goods] = ['滨江建筑劳务队', '砂纸 80目']
  const orders: string[] = []
  for (let count = 0; count < 2; count++) {
    await phone.open('pages/salesBills/salesOrder/salesOrder')
    await bill.choosePartner('客户', customer)
    await bill.addGoods(goods)
    orders.push(await bill.saveAndAudit())
  }

  await phone.open(delivery)
  await bill.choosePartner('客户', customer)
  // The promise runs its function at once, so `release` is set before the route can need it.
  // Calling it later lets the held request continue.
  let release!: () => void
  const released = new Promise<void>((resolve) => (release = resolve))
  const read = '**/hmxSaleOrder/getOrderById*'
  // Holds the reading of the first order only. The second order is read through the same address
  // and must not wait.
  await page.route(read, (route) => released.then(() => route.continue()), { times: 1 })
  const asked = page.waitForRequest(read)
  await bill.choose('调单', '调用销售订单')
  await page.getByText(orders[0]).filter({ visible: true }).click()
  await bill.press('选择单据')
  // Going back earlier could leave before the request was sent, and then no late reply would exist
  // to test.
  await asked
  await page.goBack()
  await bill.callIn('销售订单', orders[1])

  // The second order has already filled the bill, as `callIn` waits for a line. The next matching
  // response is therefore the held one of the first order.
  const late = page.waitForResponse(read)
  release()
  await late
  await phone.settles()
  // Both orders contain the same goods. A late reply that was still applied would show as a second
  // line or as the first order's number in the remark.
  expect(await page.locator('article:visible').count()).toBe(1)
  expect(await bill.row('备注').getByRole('textbox').inputValue()).toBe(`调销售订单${orders[1]};`)
})

test('if two replies are lost, a bill and a partner are saved once, without a question or an error', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  // Reads the number of records from the reply to a list, so that one more than before proves a
  // single save.
  const count = async (path: string) => (await call<{ total: number }>('GET', path)).total
  const lists = ['/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/queryPageList', '/hmxCompany/hmxCompany/list']
  const before = await Promise.all(lists.map(count))
  await phone.signIn()
  for (const add of ['**/hmxSaleStorehouseOrder/add*', '**/hmxCompany/appAdd'])
    await page.route(
      add,
      async (route) => {
        // The server carries out the request here, and the abort then loses the reply. With three
        // attempts this happens twice; the third gets its reply, which must be a success although
        // the record already exists.
        await route.fetch()
        await route.abort()
      },
      { times: attempts - 1 },
    )
  await phone.open(delivery)
  await enterDelivery(phone)
  await phone.open('pages/wanglai_company/wanglai_company_info_add')
  await page.getByRole('textbox', { name: '单位名称' }).fill('新客户')
  await phone.press('保存')
  await phone.shows(delivery)
  // Anything other than a success message counts as a failure, including a question about a
  // duplicate.
  expect((await page.evaluate(() => messages)).filter((message) => !message.includes('成功'))).toEqual([])
  expect(await Promise.all(lists.map(count))).toEqual(before.map((total) => total + 1))
  await onlyFailedRequests(phone)
})

test('after the reply to an audit was lost, the bill is shown as audited, at the latest when the user tries again', async ({
  phone,
}) => {
  const { page } = phone
  const isAudited = () => page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()
  await phone.signIn()
  // With the first bill only the reply is lost, with the second one the whole connection.
  for (const lost of ['**/hmxSaleStorehouseOrder/changeStatus*', '**/api/**']) {
    await phone.open(delivery)
    const bill = await enterDelivery(phone)
    await page.route(lost, async (route) => {
      // The audit reaches the server in both rounds. In the second, all other requests are dropped
      // unsent, so the page cannot find out the new state by reading the bill.
      if (route.request().url().includes('changeStatus')) await route.fetch()
      await route.abort()
    })
    await bill.press('审核')
    await phone.showsMessage('无法连接服务器')
    await phone.settles()
    await page.unroute(lost)
    await page.evaluate(() => void (messages.length = 0))
    // True for the second pattern only. In the first round the page has to show the audit without
    // another tap; in the second the user presses again, and the server has already audited the
    // bill.
    if (lost.includes('api')) await bill.press('审核')
    await isAudited()
    expect((await page.evaluate(() => messages)).filter((message) => !message.includes('成功'))).toEqual([])
    await bill.press('返回')
  }
  await onlyFailedRequests(phone)
})

test('a saved bill is not reported as a lost connection if the next readings of the page fail', async ({ phone }) => {
  const { page } = phone
  const bill = new BillPage(phone)
  // Maps the path of each page to the least input with which its bill can be saved.
  const enter = {
    [delivery]: async () => {
      await bill.choosePartner('客户', '滨江建筑劳务队')
      await bill.addGoods('万向脚轮 3寸')
    },
    'pages/stockManage/stockBill/billDisassemble': async () => {
      await bill.press('生产模板')
      await bill.press('选择家用工具套装模板')
      await bill.press('选择')
      await bill.choose('拆前仓库', '文三路主仓')
      await bill.choose('拆后仓库', '文三路主仓')
    },
    'pages/stockManage/stockBill/billInventoryOrder': async () => {
      await bill.choose('盘点仓库', '城北分仓')
      await bill.addGoods('万向脚轮 3寸')
    },
  }
  const readings = /api.*(hmxOrderExtendField|queryTemplateByName|getByMap)/
  await phone.signIn()
  // Who reads of a lost connection on the empty page would enter the bill again.
  await phone.switchOn('open_new_order_after_document_saved')
  for (const [path, enterBill] of Object.entries(enter)) {
    await phone.open(path)
    await enterBill()
    await phone.settles()
    await page.evaluate(() => void (messages.length = 0))
    // Awaited after the save to make sure that a reading really failed. Otherwise the test would
    // pass even if the page read nothing.
    const failed = page.waitForEvent('requestfailed')
    await page.route(readings, (route) => route.abort())
    await bill.press('保存')
    await failed
    await phone.showsMessage('成功！')
    await phone.settles()
    // Exactly one message is allowed, so an error next to the success would fail here.
    expect(await page.evaluate(() => messages)).toEqual([expect.stringContaining('成功！')])
    await page.unroute(readings)
  }
  await onlyFailedRequests(phone)
})

/**
 * Saves an order above the list of sales bills and leaves it, although the reply was lost. `afterStored` runs once the server
 * has the order. Returns the newest row of the list, and its text before the order.
 */
async function leaveOrderWithoutReply(phone: Phone, afterStored: () => unknown = () => undefined) {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/baobiao/documentInquiry/salesDocuments')
  const newest = phone.rows().first()
  const before = await newest.innerText()
  await phone.open('pages/salesBills/salesOrder/salesOrder')
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  await page.route('**/hmxSaleOrder/add*', async (route) => {
    await route.fetch()
    // Awaited before the abort, so that whatever it blocks is blocked before the phone learns of
    // the failure and tries again. Playwright asks the newest route first, so a route set here for
    // all requests also catches the later tries of this one.
    await afterStored()
    await route.abort()
  })
  await bill.press('保存')
  await phone.showsMessage('无法连接服务器')
  await bill.press('返回')
  // The page still holds the order as unsaved and asks before it is left; the last button
  // confirms.
  await page.getByRole('dialog').getByRole('button').last().click()
  return { newest, before }
}

test('a new bill whose reply was lost is in the list below when the user leaves it', async ({ phone }) => {
  const { newest, before } = await leaveOrderWithoutReply(phone)
  // Only the adding is blocked, so the list can be read again, and its first row changes to the
  // new order.
  await expect.poll(() => newest.innerText()).not.toBe(before)
  await onlyFailedRequests(phone)
})

test('a list that could not be read again after a bill was saved says so above its rows', async ({ phone }) => {
  const { page } = phone
  // The order is stored, and nothing gets through from then on.
  const { newest, before } = await leaveOrderWithoutReply(phone, () =>
    page.route('**/api/**', (route) => route.abort()),
  )
  const note = phone.button('列表没有更新，点此刷新')
  await note.waitFor()
  // The old rows stay usable, and the note has to stand above them, hence the comparison of the
  // vertical positions.
  expect(await newest.innerText()).toBe(before)
  expect((await note.boundingBox())!.y).toBeLessThan((await newest.boundingBox())!.y)

  await page.unrouteAll()
  await note.click()
  await expect.poll(() => newest.innerText()).not.toBe(before)
  expect(await note.isVisible()).toBe(false)
  await onlyFailedRequests(phone)
})

test('who takes back a correction whose reply was lost is asked before he leaves the bill', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  const bill = await enterDelivery(phone)
  // The server stores the correction, but the phone does not learn of it.
  await page.route('**/hmxSaleStorehouseOrder/edit*', async (route) => {
    await route.fetch()
    await route.abort()
  })
  await bill.choosePartner('客户', '明珠家装工作室')
  await bill.press('保存')
  await phone.showsMessage('无法连接服务器')
  await page.unrouteAll()
  // The page now shows the customer of the first save again, while the server has the other one.
  // Comparing with the last confirmed state would find no change, yet leaving now would keep the
  // wrong customer.
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await page.goBack()
  const question = page.getByRole('dialog').filter({ hasText: '有内容还未保存' })
  await question.getByRole('button', { name: '继续编辑' }).click()
  // Auditing must be refused too, as it would audit the customer stored on the server and not the
  // one on the screen.
  await bill.press('审核')
  await phone.showsMessage('请先保存')
  await bill.press('保存')
  await phone.showsMessage('修改成功！')
  await page.goBack()
  await phone.shows('pages/home/home')
  // After a confirmed save the question must not come up again.
  expect(await question.count()).toBe(0)
  await onlyFailedRequests(phone)
})

test('the first name that is typed is saved with its initials, however late these come', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/warehouse/warehouse_add')
  await phone.settles()
  // Delays scripts asked for from now on by half a second, so that the save is pressed before the
  // code behind the initials has arrived. The request must wait for it: 城西仓 has to be sent with
  // "cxc".
  await page.route(code, async (route) => {
    await page.waitForTimeout(500)
    await route.continue()
  })
  await page.getByRole('textbox', { name: '仓库名称' }).fill('城西仓')
  const request = page.waitForRequest('**/hmxStorehouse/add')
  await phone.press('保存')
  expect((await request).postDataJSON()).toMatchObject({ storehousePinyinCode: 'cxc' })
  await phone.shows('pages/home/home')
})

test('a colour that could not be sent keeps its row when the user ends the editing, and can be sent again', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/goods_info/goods_color_choose', { type: 1 })
  await phone.press('编辑')
  await phone.press('新增')
  await page.keyboard.type('湖蓝')
  // Uses up all tries of the first sending. The second tap on the same button then gets through.
  await page.route('**/attribute/add', (route) => route.abort(), { times: attempts })
  await phone.press('完成')
  await phone.showsMessage('请求出错')
  await phone.press('完成')
  await phone.press('编辑')
  await page.getByText('湖蓝', { exact: true }).waitFor()
  await onlyFailedRequests(phone)
})

test('a bill that does not load can be left, and a postscript that was not stored does not stay on the page', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  const bill = await enterDelivery(phone)
  await bill.press('审核')
  await page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()
  const postscript = page.getByRole('textbox', { name: '附记' })
  await page.route('**/api/**', (route) => route.abort())
  await postscript.fill('已送到工地')
  // Leaving the field is what sends the postscript; there is no button to press.
  await postscript.blur()
  await page.getByText('附记没有保存').waitFor()
  await phone.press('取消')
  await expect.poll(() => postscript.inputValue()).toBe('')
  await page.unroute('**/api/**')
  await bill.press('返回')

  // A handler that does nothing leaves the request open, with neither a reply nor an error, so the
  // page stays in its loading state. It is then left in two ways, by its own button and by the
  // browser's back.
  await page.route('**/getBuyOrderById*', () => undefined)
  await phone.open(delivery, { id: '1' })
  await page.getByRole('status').waitFor()
  await bill.press('返回')
  await phone.shows('pages/home/home')
  await page.getByRole('status').waitFor({ state: 'detached' })
  await phone.open(delivery, { id: '1' })
  await page.getByRole('status').waitFor()
  await page.goBack()
  await phone.shows('pages/home/home')
  // Some requests are still held by the handler above, and errors from them no longer matter.
  await page.unrouteAll({ behavior: 'ignoreErrors' })
  await onlyFailedRequests(phone)
})

test('if the connection breaks before the reply, the browser repeats the request, and it is carried out once', async ({
  browser,
  server,
  onTestFinished,
}) => {
  const audit = 'hmxSaleStorehouseOrder/changeStatus'
  let audits = 0
  // Passes each request on with its method, headers and body. An aborted route would fail inside
  // the browser at once, so a real connection has to break for the browser to repeat a request.
  const proxy = createServer((request, response) => {
    const { method, headers, url = '' } = request
    const forwarded = forward(new URL(url, server.address), { method, headers }, (reply) => {
      // Counts replies to the audit only, as the right side is skipped for other addresses. The
      // first arrives after the server has acted, and the socket is cut before anything is
      // written; the second passes.
      if (url.includes(audit) && ++audits === 1) return request.socket.destroy()
      response.writeHead(reply.statusCode!, reply.headers)
      reply.pipe(response)
    })
    request.pipe(forwarded)
  }).listen(0)
  // The port is chosen by the system and is known only once the proxy listens.
  await once(proxy, 'listening')
  // Closing stops new connections, and those that the browser still holds are cut as well.
  onTestFinished(() => void proxy.close().closeAllConnections())

  const phone = await Phone.start(browser, `http://localhost:${(proxy.address() as AddressInfo).port}`)
  onTestFinished(() => phone.page.context().close())
  await phone.signIn()
  await phone.open(delivery)
  const bill = await enterDelivery(phone)
  await bill.press('审核')
  await phone.page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()
  // Two replies mean one repetition. No message other than success may show, so the server must
  // have accepted the second audit as the same request.
  expect(audits).toBe(2)
  expect((await phone.page.evaluate(() => messages)).filter((message) => !message.includes('成功'))).toEqual([])
})
