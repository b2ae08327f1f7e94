/*
 * Checks what the app offers to an employee with few rights. Each test first sets the rights of
 * the salespeople's role on the server, then signs in as one of them and looks at menus, buttons,
 * fields and notes. Several tests also collect the server's refusals from before the sign-in and
 * expect none at the end, so that the app has to hide, disable or explain an action instead of
 * letting the server reject it. The order matters: rights and listener come first, then the
 * sign-in, then the pages.
 */
import { openingStates } from '@rules/openingStates'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { treeOf } from '../server/access/permissionTree'
import { BillPage } from './billPage'
import { connect } from './client'
import { test } from './harness'
import type { Server } from './server'

/**
 * `write` has neither `print` nor `pre-verify`; tests that need these name them explicitly.
 */
const [view, write] = [['view'], ['view', 'enter', 'edit', 'verify']]

/** Restricts the salespeople of the sample business to these rights, and to one warehouse. */
async function restrictSalespeople(server: Server, rights: Parameters<typeof treeOf>[0], storehouse = '2') {
  const { call } = await connect(server)
  const path = '/role/hmxAccountBookRole'
  const roles = await call<{ id: string; roleName: string }[]>('GET', `${path}/list`)
  await call('POST', `${path}/updatePerms`, {
    ...treeOf(rights),
    roleId: roles.find(({ roleName }) => roleName === '业务员')!.id,
    roleStorehouses: [{ hmxStorehouseId: storehouse }],
  })
  // The limit to one warehouse takes two calls: the list stored with the role above, and this
  // setting for the system.
  const sysConfigList = [{ code: 'enable_storehouse_permission_area', value: '1' }]
  await call('POST', '/sysConfig/systemConfig/edit', { sysConfigList })
}

/** Collects what the server refuses from now on. */
function refusalsOf(page: Page): string[] {
  const refusals: string[] = []
  page.on('response', async (response) => {
    const { success, message } = await response.json().catch(() => ({}))
    if (success === false) refusals.push(`${response.url()} ${message}`)
  })
  return refusals
}

test('an employee whose role has no rights yet learns who can give them', async ({ phone, server }) => {
  // No rights at all, unlike the other tests, which grant at least one.
  await restrictSalespeople(server, {})
  await phone.signIn('13800000001')
  await phone.page.getByText('您的角色还没有权限，请联系管理员开通').waitFor()
  await phone.page.getByText('报表', { exact: true }).click()
  await phone.page.getByText('您的角色还没有报表权限，请联系管理员开通').waitFor()
})

test('a clerk sells goods and finds the bill again, and is offered nothing that the server would refuse', async ({
  phone,
  server,
}) => {
  await restrictSalespeople(server, {
    今日要办: view,
    快捷设置: view,
    单据查询: view,
    销售订单: view,
    销售出库: write,
    收款结算单: write,
  })
  const { page } = phone
  const refusals = refusalsOf(page)
  const texts = (selector: string) => page.locator(`${selector}:visible`).allInnerTexts()
  const bill = new BillPage(phone)
  await phone.signIn('13800000001')
  await phone.settles()

  await phone.press('开单')
  await expect.poll(() => texts('.overlay button')).toEqual(['销售订单', '销售出库'])
  await page.locator('.overlay').getByText('销售出库').click()
  await phone.press('调单')
  // The role has no right to purchases or transfers, so bills of these kinds cannot be used as a
  // source. The buttons stay visible but disabled.
  await expect.poll(() => texts('[role=dialog] button:disabled')).toEqual(['调用采购入库单', '调用调拨单'])
  await page.goBack()
  await bill.choosePartner('客户', '老街水暖店')
  await bill.addGoods('六角螺母 M6')
  // The number identifies this bill in the list and in the operation log below.
  const number = await bill.saveAndAudit()

  await phone.open('pages/baobiao/DocumentQuery')
  expect(await texts('main button')).toEqual(['销售单据'])
  await phone.press('销售单据')
  await expect.poll(() => texts('[role=tab]')).toEqual(['销售订单', '销售出库'])
  // The first tab is 销售订单, which the role may only view, so there is no button for a new one.
  expect(await phone.button('新增').count()).toBe(0)
  await page.getByRole('tab', { name: '销售出库' }).click()
  await phone.rows(number).waitFor()
  // `count()` does not wait, so the row awaited above makes sure that the tab for deliveries is in
  // front. Here 新增 is offered because `write` includes `enter`, while 分享 is not.
  expect(await Promise.all(['新增', '分享'].map((name) => phone.button(name).count()))).toEqual([1, 0])

  // The role may only view orders and has no right to templates. Both forms still open, but must
  // say that their content cannot be saved.
  for (const form of [
    'salesBills/salesOrder/salesOrder',
    'productionManage/productionTemplate/productionTemplateAdd',
  ]) {
    await phone.open(`pages/${form}`)
    await page.locator(`[data-page="pages/${form}"]`).getByText('没有新增权限，这里填写的内容不能保存').waitFor()
  }
  await phone.open('pages/operation_log/operation_log')
  await phone.rows(`审核销售出库：${number}`).waitFor()
  // Covers all replies since before the sign-in, including those to requests that pages make by
  // themselves.
  expect(refusals).toEqual([])
})

test('who may only view opening data is told so before he types figures that the server would refuse', async ({
  phone,
  server,
}) => {
  await restrictSalespeople(server, { 期初库存: view, 期初应收应付: view, 期初账户余额: view })
  await phone.signIn('13800000001')
  await phone.settles()
  // The function runs in the browser and cannot see the imports of the test, so the state is
  // passed as an argument. It is set before the pages are opened, which then find the opening data
  // still being entered.
  await phone.page.evaluate((state) => tabStorage!.set('openAccountType', state), openingStates.entering)
  // The second value is the right named in the note: 新增 for the stock, 修改 for the other two pages.
  for (const [page, right] of [
    ['qichukucun', '新增'],
    ['qichuyingshouyingfu', '修改'],
    ['qichuzhanghuyue', '修改'],
  ]) {
    await phone.open(`pages/opening/${page}`)
    const note = `没有${right}权限，这里填写的内容不能保存`
    await phone.page.locator(`[data-page="pages/opening/${page}"]`).getByText(note).waitFor()
  }
})

test('who may not audit deliveries is told above a saved one that he cannot save changes', async ({
  phone,
  server,
}) => {
  await restrictSalespeople(server, { 销售出库: ['view', 'enter', 'edit'] })
  const bill = new BillPage(phone)
  await phone.signIn('13800000001')
  await phone.settles()
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', '老街水暖店')
  await bill.addGoods('六角螺母 M6')
  const note = phone.page.getByText('没有审核权限，修改的内容不能保存')
  // A new delivery can still be saved without `verify`, so the note may appear only after the
  // first save.
  expect(await note.count()).toBe(0)
  await bill.press('保存')
  await note.waitFor()
  expect(await phone.button('保存').isDisabled()).toBe(true)
})

test('a user who may not see costs gets no fields for the amounts of a purchase, or for missing costs', async ({
  phone,
  server,
}) => {
  await restrictSalespeople(server, { 采购入库: write, 采购订单: write })
  const bill = new BillPage(phone)
  await phone.signIn('13800000001')
  await phone.settles()
  await phone.open('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
  await bill.row('本次付款').waitFor()
  // The discount keeps its input, while the reduction and the payment, which are amounts, have
  // none. `Promise.all` keeps the order of the titles, hence 1, 0, 0. The row awaited above
  // ensures that the form is there before anything is counted.
  const fields = ['整单折扣', '整单优惠', '本次付款'].map((title) => bill.row(title).locator('input').count())
  expect(await Promise.all(fields)).toEqual([1, 0, 0])

  await phone.open('pages/purchaseBills/purchaseOrder/purchaseOrder')
  await bill.press('选择商品')
  await phone.page.locator('.entry:visible .goods').first().click()
  expect(await bill.row('单价').innerText()).toContain('******')

  // Opens the page directly with one product lacking a cost. Instead of a field, the user must
  // find a note that somebody who may see costs has to enter it.
  await phone.open('pages/common/CostPriceInput', { list: [{ goodsId: '1', goodsName: '螺丝', unit: '只' }] })
  const costs = phone.page.locator('[data-page="pages/common/CostPriceInput"]')
  await costs.getByText('请由可查看成本价的人员录入').waitFor()
  expect(await costs.getByRole('textbox').count()).toBe(0)
})

test('the lists of finance and of plans open with bills that the user may view', async ({ phone, server }) => {
  await restrictSalespeople(server, { 单据查询: view, 一般费用单: view, 生产计划: view })
  const refusals = refusalsOf(phone.page)
  // A function, so that `expect.poll` reads the tabs anew at each try.
  const tabs = () => phone.page.locator('[role=tab]:visible').allInnerTexts()
  await phone.signIn('13800000001')
  await phone.settles()
  await phone.open('pages/baobiao/DocumentQuery')
  await phone.press('财务单据')
  await expect.poll(tabs).toEqual(['一般费用'])
  await phone.settles()
  await phone.page.goBack()
  await phone.button('财务单据').waitFor()
  await phone.open('pages/baobiao/baobiao')
  await phone.press('生产计划单查询')
  await expect.poll(tabs).toEqual(['生产计划'])
  expect(refusals).toEqual([])
})

test('rows of reports lead only to invoices, bills and statements that the user may view', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const reports = 'pages/baobiao/ReportClassification'
  const menus = ['发票明细查询（按单据）', '物流应收应付汇总表', '收支统计表']
  // Gives the right to view these three reports, but none to the invoices, statements and expense
  // bills behind their rows.
  await restrictSalespeople(server, Object.fromEntries(menus.map((menu) => [menu, view])))
  const refusals = refusalsOf(page)
  await phone.signIn('13800000001')
  await phone.settles()
  // Extends the period to 当前账期 where the page has such a button, so that a row is likely to exist
  // even early in a month. Then it opens the first row.
  const openRow = async (path: string) => {
    await phone.open(`${reports}/${path}`)
    const dates = page.getByRole('button', { name: '本月' }).last()
    if (await dates.isVisible()) {
      await dates.click()
      await page.getByRole('dialog').getByRole('button', { name: '当前账期' }).click()
    }
    await phone.rows().first().click()
  }
  await openRow('InvoiceDetailsQuery/InvoiceDetailsQuery')
  // The first two reports show details with a disabled button. The third has no such step: tapping
  // its row gives a message instead.
  await expect.poll(() => phone.button('查看发票').isDisabled()).toBe(true)
  await openRow('logisticsCollectAndPay/list')
  await expect.poll(() => phone.button('物流对账').isDisabled()).toBe(true)
  await openRow('collectAndPayStatistics/payDetailed')
  await phone.showsMessage('没有查看一般费用单的权限')
  expect(refusals).toEqual([])
})

test('a stock count does not lead to the loss bill if the user may not view it', async ({ phone, server }) => {
  // Warehouse 1 replaces the default 2, as the counts opened here and in the next test must lie in
  // a warehouse of the role.
  await restrictSalespeople(server, { 盘点单: view }, '1')
  const refusals = refusalsOf(phone.page)
  const { call } = await connect(server)
  const { path, page } = billKinds[billTypes.count]
  // The id comes from the separate client, and the last record of the list is taken. The list
  // therefore needs at least one count.
  const { records } = await call<{ records: { id: string }[] }>('GET', `${path}/list`, { pageSize: 100 })
  await phone.signIn('13800000001')
  await phone.settles()
  // The page path in `billKinds` starts with a slash, whereas `phone.open` is given paths without
  // one.
  await phone.open(page.slice(1), { billId: records.at(-1)!.id })
  await phone.settles()
  await new BillPage(phone).choose('更多', '查看报损单')
  await phone.showsMessage('没有查看报损单的权限')
  expect(refusals).toEqual([])
})

test('who counts the stock for others is not asked to generate the corrections', async ({ phone, server }) => {
  // `pre-verify` without `verify`: this user can confirm his count but not audit it.
  await restrictSalespeople(server, { 盘点单: ['view', 'enter', 'edit', 'pre-verify'] }, '1')
  const refusals = refusalsOf(phone.page)
  const bill = new BillPage(phone)
  await phone.signIn('13800000001')
  await phone.settles()
  await phone.open(billKinds[billTypes.count].page.slice(1))
  await phone.settles()
  await bill.addGoods('万向脚轮 3寸')
  await bill.press('保存')
  await bill.press('预审核')
  await phone.page.getByRole('dialog').getByRole('button', { name: '确认' }).click()
  await phone.showsMessage('盘点单预审核通过')
  // The message shows that the step is complete, so a further question would be open by now. Only
  // visible dialogs count.
  expect(await phone.page.getByRole('dialog').filter({ visible: true }).count()).toBe(0)
  expect(refusals).toEqual([])
})

test('who may not change a setting is told so before he does', async ({ phone, server }) => {
  await restrictSalespeople(server, { 系统配置: view, 权限设置: view, 价格优先级设置: view, 打印设置: view })
  await phone.signIn('13800000001')
  await phone.settles()
  // The last page gives another reason, because there the holder of the account book decides and
  // not a right of the role.
  for (const [page, reason] of [
    ['system_config/system_config', '没有修改权限'],
    ['power_sets/power_sets', '没有修改权限'],
    ['pricePriority/pricePriority', '没有修改权限'],
    ['printSet/printSet', '没有修改权限'],
    ['account_manage/account_manage_edit', '只有账套持有人能修改'],
  ]) {
    await phone.open(`pages/${page}`, { aid: '1' })
    // The search is limited to the page just opened, since the same note on an earlier page could
    // otherwise match.
    await phone.page.locator(`[data-page="pages/${page}"]`).getByText(`${reason}，这里填写的内容不能保存`).waitFor()
  }
})

test('a clerk may add the missing template of a receipt, but is told that he cannot change it afterwards', async ({
  phone,
  server,
}) => {
  await restrictSalespeople(server, { 销售出库: [...write, 'print'] })
  await phone.signIn('13800000001')
  const { page } = phone
  const note = page.getByText('没有修改权限，这里填写的内容不能保存')
  // Waits for a button of the loaded page, because `isVisible()` answers at once and would report
  // no note on a page that is still loading.
  const template = async () => {
    await phone.open('pages/printSet/printSet', { name: '销售出库单' })
    await page.getByRole('button', { name: '商品明细' }).waitFor()
  }
  await template()
  expect(await note.isVisible()).toBe(false)
  await phone.press('保存')
  await phone.showsMessage('添加成功')
  // The same page is opened again, now that the template exists. Saving would therefore be a
  // change, for which the role has no right.
  await template()
  await note.waitFor()
})
