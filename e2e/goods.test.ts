/*
 * Works with goods on the phone: replenishment, new goods and their units, the picker with its
 * cart, opening balances, stock limits and layouts on small screens. The helpers at the top act on
 * visible elements only, and take the last match where several are shown. Goods, units or
 * warehouses that a test needs in bulk are created through connect before the phone signs in.
 * Several tests depend on timing or on screen height, so their steps cannot be reordered freely.
 */
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'

/**
 * The text must match as a whole, so a tap on 箱 does not hit a longer label that contains it.
 */
const tap = ({ page }: Phone, text: string) =>
  page.getByText(text, { exact: true }).filter({ visible: true }).last().click()
/**
 * Finds an input by the title of its row. The lookup is repeated at each use, so it follows a form
 * that is drawn again.
 */
const field = ({ page }: Phone, title: string) =>
  page.locator('.row:visible', { hasText: title }).last().locator('input')

/**
 * The search starts with Enter, not while typing. An empty text brings back the full list.
 */
async function search(phone: Phone, text: string) {
  await phone.page.getByRole('searchbox').filter({ visible: true }).fill(text)
  await phone.page.keyboard.press('Enter')
  await phone.settles()
}

test(
  'a goods below its new stock limit is suggested for replenishment and bought once',
  { timeout: 40_000 },
  async ({ phone }) => {
    const goods = '圆钉 75mm'
    await phone.signIn()
    await phone.open('pages/stockManage/stockBill/billStockSettings')
    await search(phone, goods)
    await phone.rows(goods).click()
    await field(phone, '库存上限').fill('9000')
    await field(phone, '库存下限').fill('8000')
    await phone.press('保存')
    // The new limit in the list shows that the save has gone through before the page is left.
    await phone.rows('8000').waitFor()

    await phone.open('pages/smartReplenish/smart')
    // The button also carries the chosen category, so only the beginning of its text is fixed.
    await phone.press(/^商品类别/)
    await phone.press('全部')
    await phone.press('补货分析')
    await phone.rows(goods).waitFor()
    await phone.press(/^商品类别/)
    await search(phone, '膨胀铆钉')
    await tap(phone, '膨胀铆钉')
    await phone.press('补货分析')
    await phone.rows(goods).click()
    await phone.press('编辑')
    // Quantity and price give the amount expected on the saved receipt: 40 × 3.3 = 132.00.
    await field(phone, '采购数量').fill('40')
    await field(phone, '最近采购价').fill('3.3')
    await phone.press('保存')

    await phone.press('管理')
    await phone.rows(goods).click()
    await phone.press('操作')
    await phone.press('生成采购入库单')
    await phone.shows('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
    await new BillPage(phone).choosePartner('供应商', '海宁紧固件厂')
    await phone.press('保存')
    await phone.showsMessage('新增成功！')
    expect(await phone.page.locator('[data-page]:visible').innerText()).toContain('132.00')

    await phone.page.goBack()
    await phone.shows('pages/smartReplenish/smart')
    // The goods has been bought and is no longer selected, so the same action now finds nothing to
    // order. This is the "once" of the title.
    await phone.press('操作')
    await phone.press('生成采购入库单')
    await phone.showsMessage('请选择要操作的商品!')
  },
)

test('all goods that are suggested for replenishment can be ordered at once, or those that were left out before', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  // Goods that are created without any stock, so replenishing to a stock above zero suggests 1.00
  // of each.
  const names = Array.from({ length: 25 }, (_, index) => `缺货商品${index + 1}`)
  for (const goodsName of names)
    await call('POST', '/hmxGoods/hmxGoods/appAdd', { goodsName, goodsManyNorms: [{ unit: '盒', scale: 1 }] })
  await phone.signIn()
  await phone.open('pages/smartReplenish/smart')
  await phone.press(/^商品类别/)
  await phone.press('全部')
  await phone.press(/^补货方式/)
  await phone.press('补货到库存不为零')
  await phone.press('补货分析')
  await phone.rows('缺货商品').first().waitFor()
  await phone.press('建议采购量')
  await phone.press('是')
  await phone.rows('采购数量').getByText('1.00').first().waitFor()
  // A supplier without suggestions, chosen by mistake.
  const bill = new BillPage(phone)
  await bill.choosePartner('所属供应商', '海宁紧固件厂')
  // First the old rows have to vanish. Otherwise the wait after clearing the supplier could be met
  // by rows that were there all along.
  await phone.rows('缺货商品').first().waitFor({ state: 'detached' })
  await bill.row('所属供应商').getByRole('button', { name: '清除' }).click()
  await phone.rows('缺货商品').first().waitFor()
  await phone.press('管理')
  // Nothing is selected yet, so inverting the selection selects all 25, whether or not their rows
  // are on the screen.
  await phone.press('反选')
  await phone.press('操作')
  await phone.press('生成采购订单')
  await phone.shows('pages/purchaseBills/purchaseOrder/purchaseOrder')
  await phone.page.getByText('共计：25种').filter({ visible: true }).waitFor()

  await phone.page.goBack()
  // The order is left without saving, so none of the goods counts as ordered.
  await phone.press('离开')
  await phone.shows('pages/smartReplenish/smart')
  // The selection has outlived the visit to the order. Inverting it leaves nothing selected, and
  // the tap on the first row then makes it one.
  await phone.press('反选')
  await phone.rows('缺货商品').first().click()
  await phone.press('操作')
  await phone.press('生成采购订单')
  await phone.shows('pages/purchaseBills/purchaseOrder/purchaseOrder')
  await phone.page.getByText('共计：1种').filter({ visible: true }).waitFor()
  // Only this order is saved, so only its goods may disappear from the suggestions.
  await bill.choosePartner('供应商', '海宁紧固件厂')
  await phone.press('保存')
  await phone.showsMessage('新增成功！')
  await phone.page.goBack()
  await phone.shows('pages/smartReplenish/smart')
  // The ordered goods is gone and nothing is selected, so inverting selects the rest: 25 − 1 = 24.
  await phone.press('反选')
  await phone.press('操作')
  await phone.press('生成采购订单')
  await phone.page.getByText('共计：24种').filter({ visible: true }).waitFor()

  // Also after the list was read again.
  await phone.page.goBack()
  await phone.press('离开')
  // Leaves the selection mode, so that the suggestions can be requested again and the selection
  // starts from nothing.
  await phone.press('完成')
  await phone.press('建议采购量')
  await phone.press('是')
  await phone.settles()
  await phone.press('管理')
  await phone.press('反选')
  await phone.press('操作')
  await phone.press('生成采购订单')
  await phone.page.getByText('共计：24种').filter({ visible: true }).waitFor()
})

test('a saved goods and its copy are two goods', async ({ phone, server }) => {
  await phone.signIn()
  await phone.open('pages/goods_info/goods_add')
  const enter = (title: string, text: string) => field(phone, title).fill(text)
  await enter('商品名称', '搪瓷杯 红')
  await enter('基本单位', '只')
  // Saves the first goods and keeps the form filled for the next one. The unit is therefore not
  // entered again.
  await phone.press('复制并新增')
  await phone.showsMessage('成功')
  await phone.settles()
  await enter('商品名称', '搪瓷杯 蓝')
  await phone.press('保存')
  // The page closes after the save, so the list must not be read from the server before that.
  await phone.page.locator('[data-page="pages/goods_info/goods_add"]').waitFor({ state: 'detached' })
  const { call } = await connect(server)
  const all = { pageSize: 1000 }
  const { records } = await call<{ records: { goodsName: string }[] }>('GET', '/hmxGoods/hmxGoods/list', all)
  const names = records.map(({ goodsName }) => goodsName)
  // Sorted, so that the order of the reply does not matter. A copy that had overwritten the first
  // goods would leave one name, and one saved twice would give three.
  expect(names.filter((name) => name.startsWith('搪瓷杯')).sort()).toEqual(['搪瓷杯 红', '搪瓷杯 蓝'])
})

test('a goods whose name comes from the barcode library is found by its initials', async ({ phone }) => {
  await phone.signIn()
  // The name arrives with the barcode data and is never typed, so its initials cannot depend on
  // input in the field.
  await phone.open('pages/goods_info/goods_add', { barCodeData: { barcode: '6900000100014', name: '羊角锤' } })
  await field(phone, '基本单位').fill('把')
  await phone.press('保存')
  await phone.page.locator('[data-page="pages/goods_info/goods_add"]').waitFor({ state: 'detached' })
  await phone.open('pages/goods_info/goods_select')
  // The first letters of the name in pinyin: yang, jiao, chui.
  await search(phone, 'yjc')
  await phone.page.getByText('羊角锤', { exact: true }).filter({ visible: true }).waitFor()
})

test('the default unit of a goods remains so under another name', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/goods_info/goods_add')
  await field(phone, '基本单位').fill('只')
  await phone.page.getByRole('switch', { name: '多单位及价格' }).click()
  await phone.press('添加单位')
  await field(phone, '辅助单位').fill('箱')
  await phone.press(/^默认单位/)
  await tap(phone, '箱')
  // Renames the unit that was just made the default one. The button must follow from 箱 to 件.
  await field(phone, '辅助单位').fill('件')
  await phone.page.getByRole('button', { name: /默认单位\s*件/ }).waitFor()

  // A name that begins like that of the default unit does not make its unit the default one.
  await field(phone, '基本单位').fill('盆')
  await field(phone, '辅助单位').fill('盆')
  await field(phone, '辅助单位').fill('盆装')
  // The default was the auxiliary unit 件 and became 盆 with it, which by then is also the name of
  // the basic unit. When the auxiliary unit grows to 盆装, the default must stay at 盆. The pattern
  // ends there, so 盆装 would not pass.
  await phone.page.getByRole('button', { name: /默认单位\s*盆$/ }).waitFor()
})

test('while a search is typed above the keyboard, the goods have the room of the cart, and do not move when it ends', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select')
  // The low screen stands for the one above an open keyboard; the later height of 640 is that of a
  // closed one.
  await page.setViewportSize({ width: 360, height: 340 })
  const cart = page.locator('.frame > footer:visible')
  await cart.waitFor()
  await page.getByRole('searchbox').last().click()
  // The cart must give up its room during the search. The button is measured only after that, when
  // the goods have taken their place.
  await cart.waitFor({ state: 'detached' })
  const { x, y } = (await page.getByRole('button', { name: '加入' }).nth(1).boundingBox())!
  await page.touchscreen.tap(x + 20, y + 20)
  // The first tap ends the search, and closes the keyboard. The next ones are already on their way.
  await page.setViewportSize({ width: 360, height: 640 })
  await cart.getByText('共 1 种').waitFor()
  // The same point as before, on the taller screen. If the goods had moved when the search ended,
  // this tap would hit something else.
  await page.touchscreen.tap(x + 20, y + 20)
  await cart.getByText('共 1 种').waitFor()
  // The cart counts kinds of goods, so it says 1 after both taps. The second entry itself must
  // begin with the quantity 2.
  expect(await page.locator('.entry:visible').nth(1).innerText()).toMatch(/^2\n/)
})

test('the quantity in the cart can be overwritten, and a long one is not cut', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select')
  await phone.press('加入')
  await phone.press(/共 1 种/)
  const quantity = phone.page.getByRole('textbox', { name: '数量' })
  await quantity.click()
  // Removes the 1 that came with adding the goods. The field must stay empty: if a figure came
  // back by itself, typing 12 would not give 12, and the plus would not give 13.
  await quantity.press('Backspace')
  // The pause between the keys gives the page time to react to each digit, as with a person
  // typing.
  await quantity.pressSequentially('12', { delay: 60 })
  await phone.press('增加')
  expect(await quantity.inputValue()).toBe('13')
  await quantity.fill('1250000.25')
  await quantity.press('Enter')
  // The difference is zero when the whole figure fits into the field. It is polled because the
  // width may adapt a moment later.
  await expect.poll(() => quantity.evaluate((input) => input.scrollWidth - input.clientWidth)).toBe(0)
})

test('opening balances are saved as entered, even if a line was not confirmed', async ({ phone }) => {
  const { page } = phone
  const reply = (result: unknown) => ({ json: { success: true, code: 200, message: '保存成功', result } })
  // The save is answered by the test itself, so no balance reaches the server; what counts is the
  // data of the request.
  await page.route('**/enterOpeningBankBalance', (route) => route.fulfill(reply(null)))
  await phone.signIn()
  await phone.settles()
  await page.evaluate(() => tabStorage!.remove('openAccountType'))
  await phone.open('pages/opening/qichuzhanghuyue')

  // The index of each figure is also its row: 12.3 goes to the first account, 1500 to the second.
  for (const [place, balance] of ['12.3', '1500'].entries()) {
    await page.locator('article:visible').nth(place).getByText('期初余额：').click()
    await phone.press('展开')
    await field(phone, '期初余额').fill(balance)
  }
  // Searches while the form of the second account is still open. Its figure must be in the list
  // afterwards although no button has confirmed it.
  await search(phone, '')
  await page.getByText('期初余额：1500.00').waitFor()
  await phone.press('返回')
  // The warning shows that the page knows of the unsaved figures. Staying on it must keep them for
  // the save below.
  await page.getByText('有内容还未保存').waitFor()
  await phone.press('继续编辑')
  // Not awaited yet, as the request is only sent by the tap on the next line.
  const sent = page.waitForRequest('**/enterOpeningBankBalance')
  await phone.press('保存')
  // Amounts are sent as text with four decimals, in the order of the rows.
  expect((await sent).postDataJSON()).toMatchObject([{ initialBalance: '12.3000' }, { initialBalance: '1500.0000' }])
})

test('a figure that is typed while the opening balances are read again is taken as a whole', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  await page.evaluate(() => tabStorage!.remove('openAccountType'))
  await phone.open('pages/opening/qichuzhanghuyue')
  const row = page.locator('article:visible').first()
  await row.getByText('期初余额：').click()
  await phone.press('展开')

  const list = '**/hmxBank/hmxBank/list?*'
  let release!: () => void
  // A gate for the list request: the route waits for it, so the test decides when the answer may
  // arrive.
  const typed = new Promise<void>((resolve) => (release = resolve))
  await page.route(list, async (route) => {
    await typed
    await route.continue()
  })
  const read = page.waitForResponse(list)
  // Starts the second reading, which now hangs at the gate while the first digits are typed.
  await page.getByRole('searchbox').filter({ visible: true }).press('Enter')
  await field(phone, '期初余额').click()
  await page.keyboard.type('15')
  // The answer comes in between 15 and 00. If it replaced the text in the field or took away the
  // focus, the later digits would not complete the figure to 1500.
  release()
  await read
  await phone.settles()
  await page.keyboard.type('00')
  // Leaving the field completes the entry, and the row then shows it with two decimals.
  await page.keyboard.press('Tab')
  await row.getByText('期初余额：1500.00').waitFor()
})

test('new stock limits leave those of goods that were chosen in an earlier search', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/stockManage/stockBill/billStockSettings')
  // The first two goods of the list. The second one gets its limit first, hence the names.
  const [later, earlier] = await phone.rows().locator('.name').allInnerTexts()
  await phone.press('库存上下限设置')
  async function setLimit(goods: string, limit: string) {
    await phone.rows(goods).first().click()
    await phone.press('批量设置')
    await field(phone, '库存上限').fill(limit)
    await phone.press('保存')
    // Returns once a row shows the new limit, so the next search does not overtake the save.
    await phone.rows(limit).first().waitFor()
  }
  await search(phone, earlier)
  await setLimit(earlier, '7001')
  await search(phone, '')
  await setLimit(later, '7002')
  // If the earlier goods were still selected after the new search, the second save would give 7002
  // to both, and no row would be left with 7001.
  expect(await phone.rows('7002').locator('.name').allInnerTexts()).toEqual([later])
  expect(await phone.rows('7001').locator('.name').allInnerTexts()).toEqual([earlier])
})

test('goods in a hundred colours leave room for their quantities', async ({ phone, server }) => {
  const { page } = phone
  const { call } = await connect(server)
  const goodsName = '按批次管理的苹果'
  const add = (attributeType: string, attributeValue: string) =>
    call('POST', '/hmxGoods/attribute/add', { attributeType, attributeValue })
  // The batches are created in parallel, but Promise.all returns the ids in the order of the
  // index.
  const batches = await Promise.all(Array.from({ length: 100 }, (_, index) => add('1', `第${index + 1}批`)))
  await call('POST', '/hmxGoods/hmxGoods/appAdd', {
    goodsName,
    goodsNatureId: '1',
    specialFunctionType: '1',
    specialFunctionColorId: batches.join(),
    specialFunctionSizeId: await add('2', '筐'),
    goodsManyNorms: [{ unit: '斤', scale: 1, retailPrice: 3 }],
  })
  await phone.signIn()
  await phone.open('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
  await phone.press('选择商品')
  await phone.shows('pages/goods_info/goods_select')
  await search(phone, goodsName)
  await page.locator('.entry:visible .lucide-plus').click()
  const quantity = page.getByPlaceholder('请输入数量')
  // The last of the hundred batches, for which the list has to scroll. The field for the quantity
  // must still be within reach afterwards.
  await phone.press('第100批')
  await quantity.click()
  await page.keyboard.type('7')
  await page.keyboard.press('Enter')
  await page.getByText('共选择 7 斤').waitFor()
})

test('long names and lists leave room for the quantities on a small phone', async ({ phone, server }) => {
  const { page } = phone
  const { call } = await connect(server)
  // Four and five characters repeated ten times give names of 40 and 50 characters, without a
  // space.
  const [goodsName, storehouseName] = ['印花棉布', '纱线面料仓'].map((name) => name.repeat(10))
  const add = (attributeType: string, attributeValue: string) =>
    call('POST', '/hmxGoods/attribute/add', { attributeType, attributeValue })
  const colors = await Promise.all(Array.from({ length: 20 }, (_, index) => add('1', `色号${index + 1}`)))
  await call('POST', '/hmxGoods/hmxGoods/appAdd', {
    goodsName,
    goodsNatureId: '1',
    specialFunctionType: '1',
    specialFunctionColorId: colors.join(),
    specialFunctionSizeId: await add('2', '幅宽150'),
    goodsManyNorms: [{ unit: '米', scale: 1, retailPrice: 3 }],
  })
  // The index at the end keeps the long names apart.
  for (let index = 0; index < 20; index++)
    await call('POST', '/hmxStorehouse/hmxStorehouse/add', { storehouseName: `${storehouseName}${index}` })
  /** Waits until the middle of the element is visible: neither outside the screen nor behind another element. */
  const isSeen = (selector: string) =>
    page.waitForFunction((selector) => {
      const element = [...document.querySelectorAll(selector)].at(-1)!
      const { left, top, width, height } = element.getBoundingClientRect()
      // Outside the screen elementFromPoint gives null, and contains(null) is false, so the wait
      // goes on. A child of the element counts as the element itself.
      return element.contains(document.elementFromPoint(left + width / 2, top + height / 2))
    }, selector)

  await phone.signIn()
  await page.setViewportSize({ width: 360, height: 420 })
  await phone.open('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
  await page.getByRole('button', { name: /^入货仓库/ }).click()
  const warehouses = page.getByRole('dialog', { name: '入货仓库' })
  // Scrolls to the end of the options, where a list that is too tall for the dialog would hide its
  // last entry.
  await warehouses.locator('.options').evaluate((options) => (options.scrollTop = options.scrollHeight))
  await isSeen('[aria-label=入货仓库] .options button')
  await warehouses.getByRole('button').last().click()

  await page.setViewportSize({ width: 360, height: 560 })
  await phone.press('选择商品')
  await phone.shows('pages/goods_info/goods_select')
  await search(phone, goodsName)
  await page.locator('.entry:visible .lucide-plus').click()
  await page.getByPlaceholder('请输入数量').click()
  await page.keyboard.type('7')
  await page.keyboard.press('Enter')
  await page.getByText('共选择 7 米').waitFor()
  await phone.press('关闭')

  await search(phone, '圆钉 75mm')
  await tap(phone, '圆钉 75mm')
  await page.getByPlaceholder('请输入单价').click()
  // The screen shrinks after the field has the focus, as it does when a keyboard opens. The field
  // must then be moved into view.
  await page.setViewportSize({ width: 360, height: 300 })
  await page.keyboard.type('4')
  // The price field still has the focus, so the selector finds it without a name.
  await isSeen('input:focus')
})

test('goods that are picked by the box beside a stock in bottles show the unit of their quantity', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  const units = [
    { unit: '瓶', scale: 1, retailPrice: 3 },
    { unit: '箱', scale: 24, retailPrice: 60 },
  ]
  // The box of 24 bottles is the default unit, while the stock is counted in the basic unit, the
  // bottle.
  await call('POST', '/hmxGoods/hmxGoods/appAdd', { goodsName: '玻璃水', goodsManyNorms: units, defaultUnit: '箱' })
  await phone.signIn()
  await phone.open('pages/goods_info/goods_select', { bid: 'sales' })
  await search(phone, '玻璃水')
  const entry = phone.page.locator('.entry:visible')
  await entry.getByText('0 瓶').waitFor()
  await phone.press('加入')
  // The quantity must carry its own unit. A bare 1 beside the stock of "0 瓶" would read as one
  // bottle, though it means a box.
  await entry.getByText('1箱', { exact: true }).waitFor()
})
