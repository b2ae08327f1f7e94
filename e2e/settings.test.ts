/*
 * Drives the application as the owner and checks that settings made in one place take effect
 * elsewhere: rights of roles, system parameters, a reset with its restore, and goods that share a
 * name. The tests mix two ways in: `connect` changes or reads data directly at the server, while
 * `Phone` and `BillPage` go through the pages. Data that a page depends on is put in place before
 * that page is opened. Results are read back from the page, from `localStorage` or from the
 * server.
 */
import type { Route } from 'playwright-core'
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { Phone, test } from './harness'
import { samplePassword } from './server'

/**
 * `exact` applies to names given as a string. A regular expression ignores it, so `/^数量：/` also
 * matches a name that goes on with the current value.
 */
const button = ({ page }: Phone, name: string | RegExp) => page.getByRole('button', { name, exact: true })
const tick = ({ page }: Phone, name: string) => page.getByRole('checkbox', { name, exact: true })
/**
 * The inner function runs in the browser and cannot see variables of the test, so the key is
 * handed over as an argument. The result is null if nothing is stored under it.
 */
const stored = ({ page }: Phone, key: string) => page.evaluate((key) => localStorage.getItem(key), key)

test(
  'the owner creates a role with some rights, and a clerk with this role has exactly these',
  { timeout: 60_000 },
  async ({ phone, server, browser }) => {
    await phone.signIn()
    await phone.open('pages/power_sets/power_sets')
    await expect(tick(phone, '销售管理').isDisabled()).resolves.toBe(true)
    await button(phone, /^角色名称/).click()
    await button(phone, '新增').click()
    await phone.page.getByPlaceholder('请输入角色名称').fill('跟单员')
    await button(phone, '确认').click()
    await button(phone, '跟单员').click()
    await button(phone, '确定').click()

    await button(phone, '基本信息的明细').click()
    await button(phone, '往来单位的操作').click()
    await tick(phone, '新增').check()
    // Ticking 新增 must have ticked 查看 as well. That is why the clerk's rights further down contain
    // `view` beside `enter`.
    await expect(tick(phone, '查看').isChecked()).resolves.toBe(true)
    await button(phone, '返回').click()
    // The warning follows unsaved changes: it is there after the tick and gone once the rights are
    // saved.
    expect(await phone.warnsBeforeReload()).toBe(true)
    await button(phone, '保存').click()
    await phone.showsMessage('权限保存成功')
    expect(await phone.warnsBeforeReload()).toBe(false)

    const { call } = await connect(server)
    // The pages show roles by name, but a new user refers to his role by id, so the id is looked
    // up at the server.
    const roles = await call<{ id: string; roleName: string }[]>('GET', '/role/hmxAccountBookRole/list')
    const userRoleId = roles.find(({ roleName }) => roleName === '跟单员')!.id
    const newcomer = { realname: '小周', phone: '13700000000', password: samplePassword, userRoleId }
    await call('POST', '/dept/hmxAccountBookDept/addAccountBookUser', newcomer)
    // The clerk gets a phone of his own, so the owner stays signed in on the first one and can
    // open the log afterwards.
    const clerk = await Phone.start(browser, server.address)
    await clerk.signIn(newcomer.phone)
    // With so few rights, signing in must not run into requests or code that fail.
    expect(await clerk.takeErrors()).toEqual([])
    // The braces belong to the expected text. A further entry beside 往来单位 in this object, or a
    // third right, would make the check fail.
    expect(await stored(clerk, 'userPermissions')).toContain('{"往来单位":["view","enter"]}')

    await phone.open('pages/operation_log/operation_log')
    await button(phone, /修改权限设置：跟单员/).click()
    // Browser and server run on the same machine, so the log shows the loopback address for the
    // owner's change.
    await phone.page.getByText('127.0.0.1').waitFor()
  },
)

test('saved parameters apply on the phone, and decimal places cannot be reduced again', async ({ phone }) => {
  await phone.signIn()
  // Needed twice, because saving leads to the home page and the list of decimal places has to be
  // opened anew.
  const choosePlaces = async () => {
    await phone.open('pages/system_config/system_config')
    await phone.page.getByRole('tab', { name: '业务参数' }).click()
    await button(phone, /^数量：/).click()
  }
  await choosePlaces()
  // Opening the list alone is not a change yet.
  expect(await phone.warnsBeforeReload()).toBe(false)
  await phone.page.getByText('0.0000', { exact: true }).click()
  await phone.page.getByRole('switch', { name: '允许负库存' }).click()
  await phone.page.getByRole('switch', { name: '启用价格跟踪' }).click()
  expect(await phone.warnsBeforeReload()).toBe(true)
  await button(phone, '保存').click()
  await phone.shows('pages/home/home')
  // Reads the phone's own copy of the parameters. The pattern expects `allow_negative_inventory`
  // before `num` in the stored text.
  expect(await stored(phone, 'sysConfigList')).toMatch(/"allow_negative_inventory":true.*"num":"0.0000"/)

  await choosePlaces()
  // Four places were saved above, so the choice with two, 0.00, is a reduction and must be
  // disabled.
  await expect(phone.page.getByRole('dialog').getByText('0.00', { exact: true }).isDisabled()).resolves.toBe(true)

  await phone.open('pages/wanglai_company/wanglai_company_info_add')
  const terms = phone.page.locator('.row:visible > .title', { hasText: '预设' })
  // Price tracking was switched on above and discount tracking was not, so just the second row
  // carries the hint. The line break in it comes from `innerText`.
  await expect.poll(() => terms.allInnerTexts()).toEqual(['预设售价', '预设折扣\n启用折扣追踪后生效'])
})

test('with the right parameters, pickers show debts, usable stock and partners of the same name, and saving asks for confirmation', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  const codes = [
    'option_company_running_account',
    'show_available_num',
    'prompt_on_save',
    'allow_company_express_storehouse_name_repeat',
  ]
  // Must come before the partner is added, because the last code is what permits a second partner
  // of the same name. It also precedes the sign-in, as the phone keeps a copy of the parameters.
  await call('POST', '/sysConfig/systemConfig/edit', { sysConfigList: codes.map((code) => ({ code, value: '1' })) })
  const namesake = { companyName: '绍兴鑫达商贸', companyNumber: 'DW901', companyPhone: '13900000901' }
  await call('POST', '/hmxCompany/hmxCompany/add', { ...namesake, hmxCompanyNatureId: '2' })
  await phone.signIn()
  await phone.settles()
  const bill = new BillPage(phone)
  const row = (name: string) => phone.page.locator('.list-row:visible', { hasText: name })

  await phone.open('pages/salesBills/salesOrder/salesOrder')
  await bill.row('客户').click()
  await row('绍兴鑫达商贸').filter({ hasText: 'DW901' }).filter({ hasText: '13900000901' }).waitFor()
  // A click fails if several elements match. Of the partners with this name, exactly one may
  // therefore show 应收; the one just added has no debts.
  await row('绍兴鑫达商贸').getByText('应收').click()
  await bill.press('选择商品')
  await row('万向脚轮 3寸').getByText('可用').waitFor()
  await bill.press('返回')
  await bill.addGoods('圆钉 75mm')

  // A locator searches anew at each use, so this one serves for both times the question appears.
  const question = phone.page.getByRole('dialog').filter({ hasText: '确定要保存当前单据吗？' })
  await bill.press('保存')
  await question.getByRole('button', { name: '取消' }).click()
  // Without this wait, a save that wrongly went on after 取消 could report its success after the
  // check below and stay unnoticed.
  await phone.settles()
  expect(await phone.page.evaluate(() => messages)).not.toContain('新增成功！')
  await bill.press('保存')
  await question.getByRole('button', { name: '确定' }).click()
  await phone.showsMessage('新增成功！')
})

test('an account book can be restored after a reset, with all its figures, also if the reply is lost', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  // Partners and goods stand for the whole account book. They are read three times: before the
  // reset, after it and after the restore.
  const figures = () =>
    Promise.all(['/hmxCompany/hmxCompany/listNoPage', '/hmxGoods/hmxGoods/listYouHua'].map((path) => call('GET', path)))
  const before = await figures()

  await phone.signIn()
  await phone.open('pages/system_reset/system_reset')
  await button(phone, '重置').click()
  await phone.page.getByLabel('请输入您的登录密码：').fill(samplePassword)
  await button(phone, '确定').click()
  await phone.shows('pages/login/login')
  // The first list must be empty, and the second must report a total of 0.
  expect(await figures()).toMatchObject([[], { total: 0 }])

  await call('GET', '/openAccount/openAccount', { openAccountType: 2, enableDate: '2026-01-01' })
  await phone.signIn()
  await phone.open('pages/system_return/system_return')
  // `fetch` lets the request reach the server and waits for its answer, then `abort` drops that
  // answer. The server has restored the data, but the page sees a failed request.
  const loseReply = (route: Route) => route.fetch().then(() => route.abort())
  // With `times: 1`, a repeated request gets through undisturbed.
  await phone.page.route('**/systemRestored*', loseReply, { times: 1 })
  await button(phone, '恢复').click()
  await button(phone, '确认').click()
  await phone.showsMessage('恢复成功')
  await phone.shows('pages/login/login')
  expect(await figures()).toEqual(before)
  // Exactly one error is accepted, the one from the reply dropped above.
  expect(await phone.takeErrors()).toEqual([expect.stringContaining('Failed to load')])
})

test('goods that share their name are told apart when picked, on the bill, and if there are too few', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  const sysConfigList = [
    { code: 'allow_goods_name_repeat', value: '1' },
    { code: 'allow_negative_inventory', value: '0' },
  ]
  // Has to precede the loop, which adds two goods of the same name. Forbidding negative stock is
  // what brings up the message at the end, as the new goods have no stock.
  await call('POST', '/sysConfig/systemConfig/edit', { sysConfigList })
  for (const [goodsNumber, specs] of [
    ['00123', '16-25'],
    ['00124', '20-32'],
  ]) {
    const goodsManyNorms = [{ unit: '只', scale: 1, specs, retailPrice: 1 }]
    await call('POST', '/hmxGoods/hmxGoods/appAdd', { goodsName: '喉箍', goodsNumber, goodsManyNorms })
  }
  // The goods created second comes first. The sheet, the bill and the message must all keep this
  // order.
  const names = ['喉箍 20-32 00124', '喉箍 16-25 00123']

  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.settles()
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.press('选择商品')
  await page.getByPlaceholder('请输入商品名称').last().fill('喉箍')
  await page.keyboard.press('Enter')
  await phone.settles()
  // `all()` takes the entries present at this moment and does not wait for more, so the search has
  // to have settled before.
  for (const add of await page.locator('.entry:visible .lucide-plus').all()) await add.click()
  await page.getByText('共 2 种').click()
  expect(await page.locator('.sheet:visible strong').allInnerTexts()).toEqual(names)
  await bill.press('确定')
  await expect.poll(() => page.locator('article:visible h3').allInnerTexts()).toEqual(names)
  await phone.showsMessage(names.join('、'))
})
