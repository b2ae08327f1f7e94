/*
 * Drives bills through the phone pages: purchases, orders, deliveries, returns and exchanges are
 * filled in, saved and audited, and then compared with stock, debts and prices. Further tests hold
 * back or replace replies of the server, so that scans, typing, taps and the back key meet at
 * awkward moments, and check that no goods, figures or questions are lost. BillPage works the
 * forms, phone the pages around them, and connect asks the server directly for ids and prices.
 * Stock is compared with the amount read at the start of a test, and routes must be set before the
 * action that sends the request.
 */
import type { Locator, Page, Route } from 'playwright-core'
import { refusalCodes } from '@rules/bill/numbers'
import { expect } from 'vitest'
import { BillPage, stockOf } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'

/**
 * Listening starts before the reload, which the browser holds up until its question is answered.
 * Dismissing it keeps the page, so the caller can go on with the same bill. If no question comes,
 * the wait times out and the test fails.
 */
async function expectReloadWarning({ page }: Phone) {
  const asking = page.waitForEvent('dialog').then((dialog) => dialog.dismiss())
  await page.evaluate(() => location.reload())
  await asking
}

/** Opens a goods line with all its fields. */
async function unfold(line: Locator) {
  await line.click()
  await line.getByRole('button', { name: '展开' }).click()
}

test('a purchase increases the stock, and a sale reduces it and adds to the debt of the customer', async ({
  phone,
}) => {
  await phone.signIn()
  const goods = '圆钉 75mm'
  const before = await stockOf(phone, goods)
  const bill = new BillPage(phone)

  await phone.open('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
  await bill.choosePartner('供应商', '海宁紧固件厂')
  await bill.addGoods(goods)
  await bill.editLine(goods, { 数量: '10', 单价: '4.35' })
  await bill.saveAndAudit()

  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods(goods)
  await bill.editLine(goods, { 数量: '4', 单价: '9.9' })
  await bill.enter('本次收款', '30')
  // 4 × 9.90 = 39.60, and the 30 paid leave a debt of 9.60. It is polled because the row may be
  // computed a moment after the entry.
  await expect.poll(() => phone.page.locator('.row:visible', { hasText: '本次欠款' }).innerText()).toContain('9.60')
  await bill.saveAndAudit()
  // 10 pieces came in and 4 went out.
  expect(await stockOf(phone, goods)).toBe(before + 6)
})

test('a sale of more than the stock is refused, and can be corrected', async ({ phone }) => {
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  await bill.editLine('万向脚轮', { 数量: '99999' })
  await bill.press('保存')
  // The refusal has to be closed with 确定 before the line can be edited. The same bill is then
  // saved with a smaller quantity, so the refused attempt must have left it usable.
  await phone.page.getByText('无法进行保存!').waitFor()
  await bill.press('确定')
  await bill.editLine('万向脚轮', { 数量: '1' })
  await bill.press('保存')
  await phone.showsMessage('新增成功！')
})

const customer = '滨江建筑劳务队'
const delivery = 'pages/salesBills/salesDelivery/salesDelivery'

test('an order with a deposit is delivered in two parts, and is then completed automatically', async ({
  phone,
  server,
}) => {
  const { page } = phone
  await phone.signIn()
  const goods = '砂纸 80目'
  const before = await stockOf(phone, goods)
  const bill = new BillPage(phone)

  await phone.open('pages/salesBills/salesOrder/salesOrder')
  await bill.choosePartner('客户', customer)
  await bill.addGoods(goods)
  await bill.editLine(goods, { 数量: '5', 单价: '50' })
  await bill.enter('预收定金', '100')
  // 5 × 50 = 250, less the deposit of 100.
  expect(await bill.row('本次欠款').innerText()).toContain('150.00')
  const orderNumber = await bill.saveAndAudit()
  // The deposit must still stand in its field after the audit, now with two decimals.
  expect(await bill.row('预收定金').locator('input').inputValue()).toBe('100.00')

  await phone.open(delivery)
  await bill.callIn('销售订单', orderNumber)
  // The remark names the order, which shows that the delivery is linked to it and was not just
  // filled with the same goods.
  expect(await bill.row('备注').getByRole('textbox').inputValue()).toBe(`调销售订单${orderNumber};`)
  // Delivers 2 of the 5 ordered pieces, so that 3 pieces worth 150 remain for the second part.
  await bill.editLine(goods, { 数量: '2' })
  await bill.saveAndAudit()

  const { call } = await connect(server)
  // The saved order gives the test its number but not its id, which the addresses below need. The
  // first record of this query has to be the order made above.
  const newest = { orderFlag: 1, pageNo: 1, pageSize: 1 }
  const orders = await call<{ records: { saleOrderPage: { id: string } }[] }>(
    'GET',
    '/hmxSaleOrder/hmxSaleOrder/preOrNextOrder',
    newest,
  )
  const { id } = orders.records[0].saleOrderPage
  const generated = { triggerFrom: 'SalesOrders', billPage: 'SalesOrderExecutionDetails', billName: '销售订单' }
  // Here the order is handed over by parameters instead of being called in by its number. The
  // amount not yet delivered is 3 × 50 = 150.
  await phone.open(delivery, { ...generated, billId: id, billSaleOrderInfoId: id, notDeliverAmount: 150 })
  // The page must propose the remaining 3 pieces by itself. Waiting for them also keeps the rebate
  // from being entered into a bill that is still loading.
  await page.locator('article:visible', { hasText: '× 3.00' }).waitFor()
  // The rebate is a change that is not saved yet, which gives the reload something to warn about.
  await bill.enter('整单优惠', '1')
  await expectReloadWarning(phone)
  // This page already asks for confirmation, so the parameter must not add a second question. Nor can it take a new bill.
  await phone.switchOn('prompt_on_save', 'open_new_order_after_document_saved')
  await bill.press('确认生成')
  await bill.press('确认')
  await bill.row('单据编号').waitFor()
  await bill.press('取消')

  // The second delivery was saved but not audited. It is reached through 上一单 from an empty
  // delivery, and the order counts as completed only after this audit.
  await phone.open(delivery)
  await bill.choose('更多', '上一单')
  await bill.press('审核')
  await page.locator('header:visible', { hasText: '已审核' }).waitFor()

  await phone.open('pages/salesBills/salesOrder/salesOrder', { id })
  await page.locator('header:visible', { hasText: '已完成' }).waitFor()
  await bill.choose('更多', '执行情况')
  const executed = page.locator('.list-row:visible')
  // One row stands for each delivery: the first leaves 3 of the 5 pieces open, the second leaves
  // 0.
  await expect
    .poll(() => executed.allInnerTexts())
    .toEqual([
      expect.stringMatching(/执行数量\s*2\s*未执行数量\s*3/),
      expect.stringMatching(/执行数量\s*3\s*未执行数量\s*0/),
    ])
  expect(await stockOf(phone, goods)).toBe(before - 5)
})

test('a delivery is called into a return, and a part of the goods comes back', async ({ phone }) => {
  await phone.signIn()
  const goods = '尖嘴钳 200mm'
  const before = await stockOf(phone, goods)
  const bill = new BillPage(phone)
  await phone.open(delivery)
  await bill.choosePartner('客户', customer)
  await bill.addGoods(goods)
  await bill.editLine(goods, { 数量: '3', 单价: '33.3' })
  const delivered = await bill.saveAndAudit()
  // Once audited, the delivery can no longer take over another bill.
  expect(await phone.button('调单').isDisabled()).toBe(true)

  await phone.open('pages/salesBills/salesReturn/salesReturn')
  await bill.callIn('销售出库单', delivered)
  expect(await bill.row('客户').innerText()).toContain(customer)
  // Two of the three delivered pieces come back, which is worth 2 × 33.30 = 66.60. A refund of 70
  // is therefore refused, while exactly 66.60 is still allowed.
  await bill.editLine(goods, { 数量: '2' })
  await bill.enter('本次退款', '70')
  await bill.press('保存')
  await phone.showsMessage('本次退款金额不能大于应退金额')
  await bill.enter('本次退款', '66.6')
  await bill.saveAndAudit()
  // On the audited return the menu can still be opened, but the choice is answered by a message
  // and changes nothing.
  await bill.choose('调单', '调用销售出库单')
  await phone.showsMessage('当前状态不支持调单操作！')
  // 3 pieces went out and 2 came back.
  expect(await stockOf(phone, goods)).toBe(before - 1)
})

test('an exchange moves goods in both directions, and refunds the customer', async ({ phone }) => {
  await phone.signIn()
  const [back, taken] = ['麻花钻头 8mm', '圆钉 75mm']
  const before = [await stockOf(phone, back), await stockOf(phone, taken)]
  const bill = new BillPage(phone)
  await phone.open('pages/salesBills/salesExchange/salesExchange')
  await bill.choosePartner('客户', customer)
  // Pressed too early on purpose: goods can be picked only after the warehouses are chosen.
  await bill.press('选择商品')
  await phone.showsMessage('请先选择出库仓库！')
  await bill.choose('换入仓库', '文三路主仓')
  await bill.choose('换出仓库', '文三路主仓')
  await bill.addGoods(back)
  // The 1 marks the goods that go out. Those added without it come back, as the change of the
  // stock at the end shows.
  await bill.addGoods(taken, 1)
  await bill.editLine(back, { 数量: '1', 单价: '50' })
  await bill.editLine(taken, { 数量: '3', 单价: '20' })
  // A refund is entered as a negative receipt in the same field that takes payments.
  const refund = bill.row('本次收款').getByRole('textbox')
  await refund.fill('-30')
  await refund.press('Enter')
  // A second piece comes back, while the refund still has the focus.
  await scan(phone, '2000000000848')
  await bill.saveAndAudit()
  // The scan raised the returned goods to 2 × 50 = 100 against 3 × 20 = 60 for those taken, so -40
  // is due. The refund of 30 leaves -10. Had the code gone into the field in focus, these figures
  // would be different.
  expect(await bill.row('应收金额').innerText()).toContain('-40.00')
  expect(await bill.row('本次欠款').innerText()).toContain('-10.00')
  expect([await stockOf(phone, back), await stockOf(phone, taken)]).toEqual([before[0] + 2, before[1] - 3])
})

test('a purchase exchange asks about credit, only reports low prices, and accepts no goods after its audit', async ({
  phone,
}) => {
  const { page } = phone
  const [back, taken] = ['麻花钻头 8mm', '圆钉 75mm']
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open('pages/purchaseBills/purchaseExchange/purchaseExchange')
  await bill.choosePartner('供应商', '海宁紧固件厂')
  await bill.choose('换入仓库', '文三路主仓')
  await bill.choose('换出仓库', '文三路主仓')
  await bill.addGoods(back)
  await bill.addGoods(taken, 1)

  // Tries to enter 250 characters and returns how many the field has kept. The two sides of the
  // exchange differ: the goods that come back keep all of them, those that go out are cut at 200.
  async function lengthOfLongRemark(goods: string) {
    const card = page.locator('article:visible', { hasText: goods })
    await card.click()
    await phone.press('展开')
    const remark = card.locator('.row', { hasText: '备注' }).getByRole('textbox')
    await remark.fill('长'.repeat(250))
    const { length } = await remark.inputValue()
    await card.getByRole('button', { name: '确定' }).click()
    return length
  }
  expect([await lengthOfLongRemark(back), await lengthOfLongRemark(taken)]).toEqual([250, 200])

  async function saveRefused(code: number, message: string) {
    // The route answers a single request and is then gone, so the last save of the test reaches
    // the server.
    await page.route('**/add', (route) => route.fulfill({ json: { success: false, code, message } }), { times: 1 })
    await bill.press('保存')
  }
  // Too much credit is a question, and 取消 leaves the bill unsaved and open. A price below cost is
  // just reported, so the next save follows without any answer.
  await saveRefused(refusalCodes.overCredit, '超出信用额度')
  await page.getByRole('dialog').filter({ hasText: '超出信用额度' }).getByRole('button', { name: '取消' }).click()
  await saveRefused(refusalCodes.belowCost, '单价低于成本')
  await phone.showsMessage('单价低于成本')
  await bill.saveAndAudit()

  // Like a bill that is audited automatically while its goods picker is open.
  await phone.open('pages/goods_info/goods_select', { from: 'in' })
  await phone.press('加入')
  await phone.press('确定')
  await phone.showsMessage('审核已通过，不能再选择！')
  // The two lines from before are still the only ones, so the picked goods were not added.
  expect(await page.locator('article:visible').count()).toBe(2)
})

test('without tracked prices, a scan adds no line to a delivery, and one at the retail price to an order', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  type Listed = { records: { goodsManyNorms: { barCode: string; retailPrice: number }[] }[] }
  // Code and price are read from the server, so the expectation follows its data instead of
  // repeating a price here.
  const { records } = await call<Listed>('GET', '/hmxGoods/hmxGoods/listYouHua', { goodsNatureId: 1 })
  const [{ barCode, retailPrice }] = records[0].goodsManyNorms
  await phone.signIn()
  await phone.switchOn('enable_price_tracking')
  const refusal = { success: false, code: 500, message: '跟踪价格读取失败' }
  // Unlike the other refusals, this one has no limit, since both bills below ask for the price.
  await page.route('**/getAppPriorityConfValById*', (route) => route.fulfill({ json: refusal }))

  async function scannedInto(path: string) {
    await phone.open(path)
    await new BillPage(phone).choosePartner('客户', customer)
    await phone.shows(path)
    // Set up before the keys are sent, because the reply may come at once.
    const reply = page.waitForResponse('**/getAppPriorityConfValById*')
    // All keys at the same time, like a barcode scanner.
    await page.evaluate(
      (keys) =>
        keys.forEach((key) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))),
      [...barCode, 'Enter'],
    )
    await reply
    // The lines are read only after reply, message and settling. An earlier look would find an
    // empty list in any case, and the check for no lines would prove nothing.
    await phone.showsMessage(refusal.message)
    await phone.settles()
    return page.locator('article:visible').allInnerTexts()
  }
  expect(await scannedInto(delivery)).toEqual([])
  // The user must be told that the goods are missing, and has to close this message before going
  // on.
  await page.getByText('扫描的商品没有加入').waitFor()
  await phone.press('确定')
  expect(await scannedInto('pages/salesBills/salesOrder/salesOrder')).toEqual([
    expect.stringContaining(`￥${retailPrice.toFixed(2)} × 1`),
  ])
})

test('orders prepared by the replenishment are saved one by one, and a reload warns while one is unsaved', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  const { records } = await call<{ records: { id: string }[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', {
    goodsNatureId: 1,
  })
  const suppliers = await call<{ id: string; companyName: string }[]>('GET', '/hmxCompany/hmxCompany/listNoPage')
  // Prepares one order for each of the first two suppliers, both with 3 pieces at 4.50, which
  // gives the 13.50 checked below. The titles become the names of the tabs.
  const params = suppliers.slice(0, 2).map(({ id, companyName }, place) => ({
    title: `单据${place + 1}`,
    companyId: id,
    companyName,
    list: [{ ...records[0], goodsId: records[0].id, purchaseNumber: 3, purchasePrice: 4.5 }],
  }))
  await phone.signIn()
  await phone.open('pages/purchaseBills/purchaseOrder/purchaseOrder', { from: 'smart', params })
  await phone.settles()
  const bill = new BillPage(phone)
  const orderNumber = await bill.saveAndAudit()
  expect(await bill.row('单据金额').innerText()).toContain('13.50')
  // The first order is saved and audited by now, but the second is not, so the warning must come
  // even while the first one is shown.
  await expectReloadWarning(phone)

  await page.getByRole('tab', { name: '单据2' }).click()
  await expectReloadWarning(phone)
  // Leaving the unsaved order brings a question. Its 确定 gives the order up, and the tab then reads
  // 已废弃 while the saved order keeps its number.
  await page.getByRole('tab', { name: '单据1' }).click()
  await bill.press('确定')
  await page.getByText(orderNumber).waitFor()
  expect(await page.getByRole('tab').allInnerTexts()).toEqual(['单据1', '已废弃'])
})

test('a new formula for a line is computed with the quantity of the line', async ({ phone }) => {
  const { page } = phone
  const [goods, result] = ['圆钉 75mm', '明细扩展数值一']
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open('pages/purchaseBills/purchaseOrder/purchaseOrder')
  await bill.addGoods(goods)
  await bill.press('列配置')
  // The columns for the formula and its result are switched on first, as the line is expected to
  // offer them once it is unfolded.
  for (const name of ['自定义计算公式', result]) await page.getByRole('checkbox', { name }).check()
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await page.locator('article:visible').click()
  for (const name of ['展开', '设置']) await bill.press(name)

  await bill.row('计算公式名称').click()
  await page.getByPlaceholder('请输入', { exact: true }).last().fill('重量')
  // It would clear the name that has just been typed.
  expect(await phone.button('新增').isDisabled()).toBe(true)
  // The order of these names matters, as each tap needs the list or popup that the one before has
  // opened. Together they build 单价*3=明细扩展数值一.
  for (const name of ['确定', '重量', '确定', '设置', '选择', '单价', '确定', '*', '3', '=', '选择', result, '确定'])
    await bill.press(name)
  // Swaps the operand of the finished formula from price to quantity, so that a part can be
  // replaced without building the rest again.
  await page.locator('.formula').getByRole('button', { name: '单价' }).click()
  for (const name of ['数量', '保存']) await bill.press(name)
  await page.getByText(`数量*3=${result}`).waitFor()
  await bill.press('保存')

  // Raises the quantity from 1 to 2, so the result must follow to 2 × 3 = 6.
  await bill.press('增加')
  // Anchored at the start of the row, because the formula itself also contains the name of the
  // result.
  const shown = page.locator('article .row:visible', { hasText: new RegExp(`^${result}`) })
  // The white space before the 6 keeps a figure such as 16 from passing.
  await expect.poll(() => shown.innerText()).toMatch(/\s6$/)
})

test('the back key asks before a figure is lost in which the cursor still stands', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  const rebate = new BillPage(phone).row('整单优惠').getByRole('textbox')
  await rebate.click()
  // Neither Enter nor Tab follows, so the figure stands in the field but has not been handed over
  // when the back key comes.
  await rebate.pressSequentially('12.5')
  await page.goBack()
  await page.getByText('有内容还未保存').waitFor()
  await phone.press('继续编辑')
  // The figure survives the question, and is shown with two decimals as after a normal entry.
  expect(await rebate.inputValue()).toBe('12.50')
})

test('the back key asks before picked goods and their new serial numbers are lost', async ({ phone }) => {
  const { page } = phone
  // Choosing 继续编辑 must leave the page as it was, so a check of the content follows each call.
  const askedOnBack = async () => {
    await page.goBack()
    await page.getByText('有内容还未保存').waitFor()
    await phone.press('继续编辑')
  }
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select')
  await phone.press('加入')
  await askedOnBack()
  await page.getByRole('button', { name: /共 1 种/ }).waitFor()

  await phone.open('pages/serialNumber/serialManagement')
  await page.getByPlaceholder('请输入序列号').first().fill('SN1')
  await phone.press('确认新增')
  await askedOnBack()
  await page.getByText('SN1', { exact: true }).waitFor()
  // The last number is easily typed without being added.
  await page.getByPlaceholder('请输入序列号').first().fill('SN2')
  await page.getByRole('switch').click()
  await phone.press('确定')
  // 确定 must not leave the page while a typed number is missing from the list.
  await phone.showsMessage('还没有加入列表')
  expect(await page.getByPlaceholder('请输入序列号').first().inputValue()).toBe('SN2')
  await askedOnBack()
  // One that is scanned twice is in the list already.
  await page.getByPlaceholder('请输入序列号').first().fill('SN1')
  await phone.press('确定')
  await phone.shows('pages/goods_info/goods_select')
})

/** Scans into the field in focus. All keys come at the same time: single ones would be too slow on a busy machine. */
async function scan(phone: Phone, code: string) {
  await phone.page.evaluate((code) => {
    // Without a field in focus this is usually the body. It has no form, so then just the key
    // events count.
    const field = document.activeElement as HTMLInputElement
    // Returns false if a handler of the page has cancelled the key, as dispatchEvent does.
    const press = (key: string) =>
      field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    // Key events made by a script type nothing, so each character is also inserted as text. This
    // replaces a selection and fires the input event, as typing would.
    for (const key of code) {
      press(key)
      document.execCommand('insertText', false, key)
    }
    // A script's Enter does not submit a form either. The submission is made up for here, unless a
    // handler has taken the key for itself.
    if (press('Enter')) field.form?.requestSubmit()
  }, code)
  await phone.settles()
}

/** Holds back the requests to these addresses until the returned function is called. */
async function holdBack(page: Page, addresses: string, answer = (route: Route) => route.continue()) {
  // The promise runs its function at once, so release is already the real one when it is returned.
  // After the call, later requests to these addresses pass without delay.
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  // By default the request goes on to the server after the wait, but a test can pass an answer of
  // its own instead.
  await page.route(addresses, (route) => released.then(() => answer(route)))
  return release
}

/** Scans goods that arrive only when the returned function is called. */
async function scanAhead(phone: Phone, code: string): Promise<() => Promise<void>> {
  const { page } = phone
  const addresses = '**/queryByBarCode*'
  const release = await holdBack(page, addresses)
  const requested = page.waitForRequest(addresses)
  // Started but not awaited, so that the test can act while the goods are still on their way. The
  // returned function hands the promise on, and callers await it to know that the scan is
  // finished.
  const scanned = scan(phone, code)
  // Keys that are pressed before would belong to the code.
  await requested
  return () => {
    release()
    return scanned
  }
}

test('a scanner that types into a field replaces the code that was refused or searched before', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/serialNumber/serialManagement')
  await page.getByPlaceholder('请输入序列号').first().click()
  // The second SN1 is refused as a duplicate and may remain in the field. SN2 must replace it and
  // not be appended to it.
  for (const code of ['SN1', 'SN1', 'SN2']) await scan(phone, code)
  // The camera enters its codes in the same field.
  await phone.press('扫描序列号1')
  // This is the same duplicate again, now by way of the camera, before the next scan into the
  // field.
  await page.getByPlaceholder('输入条码').fill('SN1')
  await page.getByRole('dialog', { name: '扫码' }).getByRole('button', { name: '确定' }).click()
  await page.getByPlaceholder('请输入序列号').first().click()
  await scan(phone, 'SN3')
  // Five codes were entered, and the two repeated ones must leave no trace.
  expect(await page.locator('.serial:visible').allInnerTexts()).toEqual(['SN1', 'SN2', 'SN3'])

  await phone.open('pages/goods_info/goods_select')
  const search = page.getByPlaceholder('请输入商品名称').last()
  await search.click()
  for (const code of ['2000000002972', '2000000002965']) await scan(phone, code)
  // If the second code were appended, the field would hold both, 26 digits long.
  expect(await search.inputValue()).toBe('2000000002965')
})

test('scans while the discount of the whole bill has the focus do not apply it to goods that came later', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  const discount = new BillPage(phone).row('整单折扣').getByRole('textbox')
  await discount.click()
  await scan(phone, '2000000002972')
  await discount.fill('90')
  await discount.press('Enter')
  // The discount field still has the focus, so both codes are sent to it. It must neither take
  // them as a new discount nor apply its 90 to their goods.
  for (const code of ['2000000002965', '2000000002958']) await scan(phone, code)
  const lines = await page.locator('article:visible').allInnerTexts()
  // Picks the price before the × of each line. The first is 173.00 × 0.9 = 155.70, while the two
  // later ones keep their full price.
  expect(lines.map((line) => /￥([\d.]+) ×/.exec(line)?.[1])).toEqual(['155.70', '117.00', '11.30'])
})

test('the discount of the whole bill applies to goods that were scanned before and arrive later, and each line shows it', async ({
  phone,
}) => {
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open(delivery)
  await scan(phone, '2000000002972')
  // This code is scanned before the discount is typed, but its goods arrive afterwards.
  const arrive = await scanAhead(phone, '2000000002965')
  await bill.row('整单折扣').getByRole('textbox').click()
  // With keys, since an Enter right after a scan would belong to it.
  await page.keyboard.type('90')
  await page.keyboard.press('Enter')
  await arrive()
  const lines = page.locator('article:visible')
  // What counts is the moment of the scan, not of the arrival: the second price is reduced as
  // well, 117.00 × 0.9 = 105.30.
  expect((await lines.allInnerTexts()).map((line) => /￥([\d.]+) ×/.exec(line)?.[1])).toEqual(['155.70', '105.30'])
  await unfold(lines.last())
  expect(await bill.row('折扣率%').getByRole('textbox').inputValue()).toBe('90')
})

test('an amount that is emptied and typed again keeps its money account', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open(delivery)
  await bill.choosePartner('客户', customer)
  // Switches on the logistics part of the bill, which holds the freight and its account for the
  // second round.
  await bill.row('物流信息').getByRole('switch').click()
  for (const [account, amount] of [
    ['收款账户', '本次收款'],
    ['运费账户', '物流运费'],
  ]) {
    await bill.row(account).locator('.title').click()
    await page.getByRole('textbox', { name: '扫码收款' }).fill('20')
    await bill.press('确定')
    // Emptying the amount must not drop the account, or the 20 typed next would belong to none.
    await bill.enter(amount, '')
    await bill.enter(amount, '20')
    expect(await bill.row(account).innerText()).toContain('扫码收款')
  }
})

test('a tap on + counts in addition to a scan whose goods arrive after it', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  await scan(phone, '2000000002972')
  const line = page.locator('article:visible')
  await unfold(line)
  const arrive = await scanAhead(phone, '2000000002972')
  await line.getByRole('button', { name: '增加' }).click()
  await arrive()
  // One from the first scan, one from the tap and one from the held scan make 3. A smaller number
  // would mean that the late arrival had overwritten the tap.
  expect(await line.innerText()).toMatch(/× ?3/)
})

// With '' the whole quantity is typed after the goods arrive. With '1' the arrival falls between
// the two digits.
test.for(['', '1'])(
  'a quantity that is typed while scanned goods arrive is neither cut nor added to their number, after "%s"',
  async (typedBefore, { phone }) => {
    const { page } = phone
    await phone.signIn()
    await phone.open(delivery)
    await scan(phone, '2000000002972')
    const line = page.locator('article:visible')
    await unfold(line)
    const arrive = await scanAhead(phone, '2000000002972')
    await line.getByRole('textbox', { name: '数量' }).click()
    await page.keyboard.type(typedBefore)
    await arrive()
    // Types what is left of 12: both digits in the first case, and just the 2 in the second.
    await page.keyboard.type('12'.slice(typedBefore.length))
    await page.keyboard.press('Tab')
    // The point after 12 makes sure that the number ends there, so neither 13 nor 122 passes.
    expect(await line.innerText()).toMatch(/× ?12\./)
  },
)

test('a bill is not saved with an emptied quantity or 0, and its goods keep their price', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  await new BillPage(phone).choosePartner('客户', '滨江建筑劳务队')
  await scan(phone, '2000000002972')
  const line = page.locator('article:visible')
  // Reads the amount anew at each call. With a quantity of 1 it equals the price, which is why it
  // serves as the reference below.
  const amount = async () => /金额：\s*(\S+)/.exec(await line.innerText())![1]
  const price = await amount()
  await unfold(line)
  const quantity = line.getByRole('textbox', { name: '数量' })
  for (const typed of ['', '0']) {
    // Clears the recorded messages, or the one from the first round would satisfy the second.
    await page.evaluate(() => (messages.length = 0))
    await quantity.fill(typed)
    await phone.press('保存')
    await phone.showsMessage('第1个商品数量不能为0')
    await quantity.fill('1')
    // Leaving the field hands the quantity over, so the amount is computed again. A price derived
    // from the former amount of 0 would be lost here.
    await page.keyboard.press('Tab')
    expect(await amount()).toBe(price)
  }
})

test('goods that were scanned before another warehouse is chosen stay in theirs, also if they arrive later', async ({
  phone,
}) => {
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open(delivery)
  // Scanned while 文三路主仓 is still chosen, and held back until the warehouse has been changed.
  const arrive = await scanAhead(phone, '2000000002972')
  await bill.choose('出货仓库', '城北分仓')
  await arrive()
  // Makes sure that the change has taken effect. Otherwise the check of the line would pass even
  // if nothing had been switched.
  await expect.poll(() => bill.row('出货仓库').innerText()).toContain('城北分仓')
  expect(await page.locator('article:visible').innerText()).toContain('文三路主仓')
})

test('goods that are scanned while picked ones still wait for their prices are added after them', async ({ phone }) => {
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
  await bill.choosePartner('供应商', '海宁紧固件厂')
  // Holds the prices back, so that the picked goods are still waiting when the scan comes.
  const arrive = await holdBack(page, '**/getAppPriorityConfValById*')
  await bill.addGoods('圆钉 75mm')
  await phone.shows('pages/goods_info/goods_select')
  // Not awaited yet, because the scan may itself depend on the prices that are released in the
  // next step.
  const scanned = scan(phone, '2000000002972')
  arrive()
  await scanned
  // The name of the goods is the first line in the text of each article.
  const names = async () => (await page.locator('article:visible').allInnerTexts()).map((text) => text.split('\n')[0])
  await expect.poll(names).toEqual(['圆钉 75mm', '成套配电箱 8回路'])
})

test.for([
  ['the list of customers', ({ page }: Phone) => page.locator('.row > .title', { hasText: '客户' }).click()],
  ['the goods picker', (phone: Phone) => phone.press('选择商品')],
] as const)('goods that are scanned while %s covers the bill are named as missing', async ([, cover], { phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  await cover(phone)
  // Waits until no visible element fits, which means that the bill is covered. A scan before that
  // would still reach it.
  await page.locator(`[data-page="${delivery}"]:visible`).waitFor({ state: 'detached' })
  await phone.settles()
  await scan(phone, '2000000002972')
  // The bill does not take the goods, so the dialog has to name the code that must be scanned
  // again.
  await page.getByRole('dialog').getByText('请在单据上重新扫描').getByText('2000000002972').waitFor()
})

test('boxes that are typed while the stock of another warehouse arrives stay boxes', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  await scan(phone, '2100000002900')
  const line = page.locator('article:visible')
  await unfold(line)
  const quantity = line.getByRole('textbox', { name: '数量' })
  await quantity.fill('5')
  await quantity.press('Tab')
  const reply = { success: true, code: 200, result: { useNumber: 64 } }
  // Replaces the reply with a fixed stock and holds it back, so that the test decides when it
  // arrives.
  const arrive = await holdBack(page, '**/getNumberByGoodsIdAndStorehouseId*', (route) =>
    route.fulfill({ json: reply }),
  )
  await new BillPage(phone).choose('仓库', '城北分仓')
  await quantity.click()
  await page.keyboard.type('2')
  // The stock arrives while the 2 is typed but not handed over. The line must still read it as 2
  // boxes at 315.00 and not as single pieces.
  arrive()
  await phone.settles()
  await page.keyboard.press('Tab')
  expect(await line.innerText()).toContain('￥315.00 × 2.00箱')
})

test('colours and sizes that a saved delivery has reserved can be picked for it again', async ({ phone }) => {
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open(delivery)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  // The anchor keeps out sizes such as XXL, which also contain XL.
  const sizes = page.locator('label:visible', { hasText: /^XL/ })
  async function openColours() {
    await bill.press('选择商品')
    await phone.shows('pages/goods_info/goods_select')
    await page.getByPlaceholder('请输入商品名称').last().fill('丁腈浸胶手套')
    await page.keyboard.press('Enter')
    await phone.settles()
    await page.locator('.entry:visible .lucide-plus').first().click()
    // The first number in the label is the stock that the picker offers for this size.
    return (await sizes.innerText()).match(/\d+/)![0]
  }
  const stock = await openColours()
  await sizes.getByRole('textbox').fill('20')
  // The first 确定 closes the sheet of sizes, the second one below the picker. Waiting in between
  // keeps the second tap off the sheet.
  await bill.press('确定')
  await sizes.waitFor({ state: 'hidden' })
  await page.getByRole('button', { name: '确定', exact: true }).filter({ visible: true }).click()
  await bill.press('保存')
  await phone.showsMessage('新增成功')
  const line = page.locator('article:visible')
  await line.click()
  await line.getByRole('button', { name: '删除' }).first().click()
  // The saved bill has reserved 20 pieces. Opened from this bill, the picker must show the full
  // stock again, or the bill could not get back its own goods.
  expect(await openColours()).toBe(stock)
})

test('a quantity that is typed after a scan of other goods into its field replaces the former one', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  await scan(phone, '2000000002972')
  // The later scan adds a line for other goods, so the first one is named to stay with the line
  // that was unfolded.
  const line = page.locator('article:visible').first()
  await unfold(line)
  await line.getByRole('textbox', { name: '数量' }).click()
  // This code goes into the quantity field but belongs to other goods. The 12 typed next must
  // follow neither its digits nor the former quantity.
  await scan(phone, '2000000002958')
  await page.keyboard.type('12')
  await page.keyboard.press('Tab')
  expect(await line.innerText()).toMatch(/× ?12\./)
})

test('a scan into the sheet of the goods picker does not become a quantity', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select')
  await phone.page.locator('.entry:visible .goods').first().click()
  const sheet = new BillPage(phone)
  // The amount changes with the quantity, so it would give away a code that was taken for a
  // number.
  const before = await sheet.row('金额').innerText()
  await sheet.row('数量').getByRole('textbox').click()
  await scan(phone, '2000000002972')
  expect(await sheet.row('金额').innerText()).toBe(before)
})

test('the back key asks before input is lost that a page or popup has not handed over yet', async ({ phone }) => {
  const { page } = phone
  const picks = async (goods: string) => {
    await phone.open('pages/salesBills/salesDelivery/salesDelivery')
    await phone.settles()
    await phone.press('选择商品')
    await phone.shows('pages/goods_info/goods_select')
    await page.getByPlaceholder('请输入商品名称').last().fill(goods)
    await page.keyboard.press('Enter')
    await phone.settles()
    await phone.press('加入')
  }
  const type = (text: string) => page.locator('.figure:visible:enabled').last().fill(text)
  // A small goods line for the pages that get their lines by parameter and would have nothing to
  // fill in without one.
  const line = { goodsId: '1', goodsName: '螺丝', unit: '只', number: 1, salePrice: 1, goodsManyNorms: [] }
  // Each case has a way to open its page and the smallest input that is worth a question. For
  // serial numbers, a tap on one row is enough.
  const cases: [string, open: () => Promise<void>, enter: () => Promise<void>][] = [
    ['colours and sizes', () => picks('丁腈浸胶手套'), () => page.locator('.sizes input:visible').first().fill('1')],
    ['serial numbers', () => picks('角磨机'), () => phone.rows().first().click()],
    ['accounts', () => phone.open('pages/purchaseBills/public/moreAccountPay'), () => type('50')],
    ['costs', () => phone.open('pages/common/CostPriceInput', { list: [line] }), () => type('2')],
    [
      'materials',
      () => phone.open('pages/productionManage/goodsEdit/goodsEdit', { goodsData: [line] }),
      () => type('3'),
    ],
  ]
  const question = page.getByText('有内容还未保存')
  await phone.signIn()
  for (const [name, open, enter] of cases) {
    await open()
    await phone.settles()
    await page.goBack()
    await phone.settles()
    // isVisible looks once and does not wait, so the page has to settle first. This round makes
    // sure that an untouched page lets the user go without a question.
    expect(await question.isVisible(), `${name}, untouched`).toBe(false)

    // Opened a second time, because the back key has just left the page.
    await open()
    await phone.settles()
    await enter()
    await page.goBack()
    await question.waitFor()
    // Gives the input up, so that the next case starts without an open question.
    await phone.press('离开')
    await question.waitFor({ state: 'hidden' })
  }
})

test('a tap on the next colour right after typing a quantity chooses that colour', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select')
  await page.getByPlaceholder('请输入商品名称').last().fill('丁腈浸胶手套')
  await page.keyboard.press('Enter')
  await phone.settles()
  await phone.press('加入')
  const quantity = page.locator('.sizes input').first()
  await quantity.tap()
  // Nothing confirms the number, so the tap on the other colour is also what ends the typing. That
  // one tap must do both: keep 1200 for grey and choose orange.
  await page.keyboard.type('1200')
  await page.getByRole('button', { name: '橙色' }).tap()
  await page.getByRole('button', { name: '灰色 · 1200' }).waitFor()
  expect(await page.getByRole('button', { name: '橙色' }).getAttribute('aria-pressed')).toBe('true')
  // The field now belongs to orange, for which nothing has been entered.
  expect(await quantity.inputValue()).toBe('')
})

test('the back key does not hide the message that a quantity was reduced to the stock', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select', { accessType: 'out' })
  await page.getByPlaceholder('请输入商品名称').last().fill('丁腈浸胶手套')
  await page.keyboard.press('Enter')
  await phone.settles()
  await phone.press('加入')
  // Far more than the stock, and not confirmed, so the reduction happens while the page is already
  // being left.
  await page.locator('.sizes input').first().fill('99999')
  await page.goBack()
  await page.getByText('库存数量不足').waitFor()
})

test('the second tap of a double tap chooses nothing on the page or sheet that the first one has opened', async ({
  phone,
}) => {
  const { page } = phone
  // Here the sheet covers the row that opens it.
  await page.setViewportSize({ width: 360, height: 430 })
  await phone.signIn()
  await phone.open(delivery)
  await phone.settles()
  const bill = new BillPage(phone)
  // Else the tap that signed in could count as the first one, since the delays become long.
  await page.getByText('基本信息').click()
  // The taps of a test are slower than those of a finger.
  await page.evaluate(() => (globalThis.delayPace = 10))
  const tapTwice = async (title: string, opened: Locator) => {
    // The place is measured once and used for both taps. The second one thus hits whatever has
    // appeared there, as a finger would.
    const { x, y } = (await bill.row(title).boundingBox())!
    await page.mouse.click(x + 180, y + 20)
    await opened.waitFor()
    await page.waitForTimeout(500)
    await page.mouse.click(x + 180, y + 20)
    await page.waitForTimeout(500)
  }
  const sheet = page.getByRole('dialog', { name: '经手人' })
  await tapTwice('经手人', sheet)
  // A second tap that counted would have chosen a person and closed the sheet.
  expect(await sheet.isVisible()).toBe(true)
  await page.goBack()
  await sheet.waitFor({ state: 'hidden' })

  await tapTwice('客户', phone.rows().first())
  // Still on the list of customers: the second tap has not picked the row that came under it.
  await phone.shows('pages/wanglai_company/wanglai_company')
})

test('somebody who taps the back arrow again and again leaves one page after the other', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  for (const path of ['pages/staff/staff', 'pages/warehouse/warehouse', 'pages/express/express']) await phone.open(path)
  await page.evaluate(() => (globalThis.delayPace = 1))
  // The arrow is measured once and tapped at the same place on all pages.
  const { x, y } = (await page.getByRole('button', { name: '返回' }).last().boundingBox())!
  const home = page.locator('[data-page="pages/home/home"]')
  // Ends as soon as the home page shows. The limit of 20 makes the test fail rather than run
  // forever if the taps are ignored.
  for (let taps = 0; taps < 20 && !(await home.isVisible()); taps++) {
    await page.mouse.click(x + 20, y + 20)
    await page.waitForTimeout(150)
  }
  expect(await home.isVisible()).toBe(true)
})

test('the second tap of a double tap deletes no goods that the first one has chosen, or brought to its place', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  await phone.press('选择商品')
  await phone.shows('pages/goods_info/goods_select')
  for (const index of [0, 1, 2, 3]) await page.getByRole('button', { name: '加入', exact: true }).nth(index).click()
  await page.getByRole('button', { name: '共 4 种' }).click()
  const remove = page.getByRole('button', { name: '删除', exact: true })
  await expect.poll(() => remove.count()).toBe(4)
  await phone.settles()

  // The taps of a test are slower than those of a finger.
  await page.evaluate(() => (globalThis.delayPace = 10))
  // Presses where the mouse already stands, without aiming again, so the second tap meets what has
  // moved there. The pauses are 400 ms after the first tap and 800 ms after the second.
  const tapTwice = async () => {
    for (const tap of [1, 2]) {
      await page.mouse.down()
      await page.mouse.up()
      await page.waitForTimeout(tap * 400)
    }
  }
  // This waits until the popup has come to rest.
  await remove.nth(1).hover()
  await tapTwice()
  // The first tap removed one of the 4 goods, and the next one moved up under the mouse. It must
  // survive the second tap.
  expect(await remove.count()).toBe(3)

  // Short delays again, so that the way back to the bill is not slowed down by the pace of the
  // double tap.
  await page.evaluate(() => (globalThis.delayPace = 0.02))
  await page.goBack()
  await phone.press('确定')
  const lines = page.locator('article:visible')
  // Selecting the first line shows its 删除 button, whose place is needed for the calculation below.
  await lines.first().click()
  const [first, second, place] = await Promise.all(
    [lines.nth(0), lines.nth(1), remove].map(async (one) => (await one.boundingBox())!),
  )
  await page.evaluate(() => (globalThis.delayPace = 10))
  // Points to where the second line would have its 删除 button. With the button at 100 and the lines
  // at 90 and 170, this is 100 + 10 + 80 = 190. The first tap selects that line, and the second
  // falls on the button.
  await page.mouse.move(place.x + 10, place.y + 10 + second.y - first.y)
  await tapTwice()
  expect(await lines.count()).toBe(3)
})

test('a double tap removes no line that it only selects, and answers no question that comes after the first', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open(delivery)
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('圆钉 75mm')
  await phone.settles()
  const tapTwice = async (x: number, y: number, opened: Locator) => {
    // The taps of a test are slower than those of a finger.
    await page.evaluate(() => (globalThis.delayPace = 10))
    await page.mouse.click(x, y)
    // The second tap comes only when the first has had its effect, so it is sure to meet the new
    // button or question.
    await opened.waitFor()
    await page.mouse.click(x, y)
    await page.evaluate(() => (globalThis.delayPace = 0.02))
  }

  const line = page.locator('article:visible')
  await line.scrollIntoViewIfNeeded()
  const { x, y, width } = (await line.boundingBox())!
  const remove = line.getByRole('button', { name: '删除' })
  // This spot is where 删除 appears once the line is selected.
  await tapTwice(x + width - 92, y + 22, remove)
  expect(await line.count()).toBe(1)

  const refuse = (code: number) =>
    page.route('**/add', (route) => route.fulfill({ json: { success: false, code, message: '' } }), { times: 1 })
  // Of several routes that fit, Playwright asks the latest first. The first save is therefore
  // refused for its price, and the repeated one for its stock.
  await refuse(refusalCodes.shortStock)
  await refuse(refusalCodes.belowCost)
  // With negative stock allowed, the short stock becomes a question that can be confirmed, which a
  // double tap could answer by mistake.
  await page.evaluate(() => tabStorage!.set('sysConfigList', { allow_negative_inventory: true }))
  await bill.press('保存')
  const question = (text: string) => page.getByRole('dialog').filter({ hasText: text })
  const yes = (await question('低于成本').getByRole('button', { name: '确定' }).boundingBox())!
  // Both taps fall on the place of 确定. The second must not confirm the question about stock that
  // has come up there.
  await tapTwice(yes.x + 30, yes.y + 20, question('库存不足'))
  expect(await question('库存不足').isVisible()).toBe(true)
})

test('a question about many goods can be answered on a small phone', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.switchOn('allow_negative_inventory')
  await phone.open(delivery)
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('圆钉 75mm')
  await phone.settles()
  // Twenty long names make a text that would push the buttons off a small screen if the dialog
  // grew with it.
  const message = Array.from({ length: 20 }, (_, index) => `304不锈钢外六角螺栓M8×${index}`).join('、')
  const refusal = { json: { success: false, code: refusalCodes.shortStock, message } }
  // Refuses the first save alone, so that the one repeated after 确定 reaches the server.
  await page.route('**/add', (route) => route.fulfill(refusal), { times: 1 })
  await page.setViewportSize({ width: 320, height: 480 })
  await bill.press('保存')
  const dialog = page.getByRole('dialog').filter({ hasText: '库存不足' })
  const confirm = dialog.getByRole('button', { name: '确定' })
  // A click would scroll even what no finger can.
  const { y, height } = (await confirm.boundingBox())!
  // The lower edge of the button must lie within the screen height of 480.
  expect(y + height).toBeLessThanOrEqual(480)
  await confirm.click()
  // The bill now waits for its audit, which shows that the confirmed save went through.
  await page.getByText('待审核').waitFor()
})
