/*
 * Checks how records are edited, listed and saved: partners, goods, staff, warehouses and account
 * books. Many tests compare the data of a request instead of the screen, for which `bodySentBy`
 * ties a tap to the request it triggers. Where a test needs an answer that the server would not
 * give, it routes the request and replies or aborts itself. Other tests change the state of the
 * page directly, with touch events or a visibility event, to act as the phone would.
 */
import { expect } from 'vitest'
import { test, type Phone } from './harness'

const field = ({ page }: Phone, label: string) => page.getByRole('textbox', { name: label })

/** The data of the request with this name that a tap on the button triggers. */
async function bodySentBy(phone: Phone, action: string, tap: string) {
  // The wait is started but not awaited before the tap, so that a quick request is not missed. The
  // data is that of the request, whatever the server answers.
  const request = phone.page.waitForRequest(`**/${action}*`)
  await phone.button(tap).click()
  return (await request).postDataJSON()
}

test('the copy of a stopped partner is in use, and its fields are saved as typed', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  // The source is stopped and has its receivables switched off. The checks below rely on both: the
  // copy must get status '0', and the field 收款期限 must be missing at first.
  const source = {
    id: '1',
    companyName: '老店',
    status: '1',
    companyInvoiceStatus: 'true',
    companyRAndPStatus: 'false',
  }
  await page.route('**/hmxCompany/queryById*', (route) =>
    route.fulfill({ json: { success: true, code: 200, message: '', result: source } }),
  )
  await phone.open('pages/wanglai_company/wanglai_company_info_add', { isCopy: true, companyId: '1' })
  // Space, hyphen and letter must survive, as an account number is saved as typed.
  await field(phone, '银行账号').fill('6222 0001-X')
  await field(phone, '手机').focus()
  // As a copied number is pasted.
  await page.keyboard.insertText('+86 139 0000 0000')
  expect(await field(phone, '收款期限').count()).toBe(0)
  await page.getByRole('switch', { name: '应收应付' }).click()
  // The letters are dropped while typing, so '3a0b' becomes '30'.
  await field(phone, '收款期限').pressSequentially('3a0b')
  expect(await field(phone, '收款期限').inputValue()).toBe('30')
  await phone.button(/^单位性质/).click()
  await phone.button('供应商').click()

  // The empty id makes this a new record and not a change of the source. The phone number has lost
  // its country code and its spaces.
  expect(await bodySentBy(phone, 'appAdd', '保存')).toMatchObject({
    id: '',
    status: '0',
    hmxCompanyNatureId: '1',
    bankCard: '6222 0001-X',
    companyPhone: '13900000000',
    receivableTime: '30',
  })
  await phone.shows('pages/home/home')
})

test('an editor shows nothing for a category or department if the user chooses 全部', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/wanglai_company/wanglai_company_info_add')
  // After the choice, the category needs a tap on 确定, while the department is taken at once.
  for (const [label, taps] of [
    ['单位类别', ['厂家', '确定']],
    ['所属部门', ['财务部']],
  ] as const) {
    const row = phone.button(new RegExp(`^${label}`))
    // A real choice comes first, so that 全部 has something to clear.
    for (const choice of [taps[0], '全部']) {
      await row.click()
      for (const tap of [choice, ...taps.slice(1)]) await phone.press(tap)
      await expect.poll(() => row.innerText()).toContain(choice === '全部' ? '请选择' : choice)
    }
  }
})

test('a goods is saved and copied, and the copy is saved or discarded before a new goods is started', async ({
  phone,
}) => {
  const { page } = phone
  const name = field(phone, '商品名称')
  await phone.signIn()
  await phone.open('pages/goods_info/goods_add')
  await name.fill('铜锁')
  await field(phone, '基本单位').fill('把')
  // This button saves the goods and leaves a copy in the form, which the next steps edit.
  expect(await bodySentBy(phone, 'appAdd', '复制并新增')).toMatchObject({ goodsName: '铜锁' })
  await phone.showsMessage('保存成功')

  await name.fill('铁锁')
  await phone.button('新增').click()
  await phone.button('不保存').click()
  // Refusing to save must lead to an empty form, not back to the copy.
  await expect.poll(() => name.inputValue()).toBe('')

  await name.fill('挂锁')
  await field(phone, '基本单位').fill('把')
  await phone.button('新增').click()
  const request = page.waitForRequest('**/appAdd*')
  // The search is limited to the dialog, because the form has a button 保存 too.
  await page.getByRole('dialog').getByRole('button', { name: '保存', exact: true }).click()
  expect((await request).postDataJSON()).toMatchObject({ goodsName: '挂锁' })
  await phone.shows('pages/home/home')
})

test('a list keeps its rows and selection when a page is refused, and a refresh clears the selection', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  // The handler reads this flag at each request, so changing it later lets the second page through
  // without a new route.
  let refusing = true
  await page.route('**/hmxExpress/list?*', (route) => {
    const pageNo = Number(new URL(route.request().url()).searchParams.get('pageNo'))
    const records = [{ id: String(pageNo), expressName: `物流${pageNo}`, expressStatus: '0' }]
    const success = pageNo === 1 || !refusing
    // The total of 2 with one record per page makes the list ask for a second page, which is
    // refused at first.
    return route.fulfill({ json: { success, message: '稍后再试', result: success ? { records, total: 2 } : null } })
  })
  await phone.open('pages/express/express')
  await page.getByText('点此重试').waitFor()
  await phone.button('管理').click()
  await phone.button('物流1').click()
  refusing = false
  await page.getByText('点此重试').click()
  await phone.button('物流2').waitFor()
  // The row was selected before the retry, and has to stay so when the second page is added.
  expect(await phone.button('物流1').getAttribute('aria-pressed')).toBe('true')

  const { x, y } = (await phone.button('物流1').boundingBox())!
  const tools = await page.context().newCDPSession(page)
  // A finger goes down on the first row and is pulled from 9 to 200 pixels below its top edge, in
  // steps, to refresh the list.
  await tools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x: x + 99, y: y + 9 }] })
  for (const pulled of [40, 120, 200])
    await tools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [{ x: x + 99, y: y + pulled }] })
  await tools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  await phone.settles()
  await phone.button('删除').click()
  // The deletion finds nothing selected, which shows that the refresh has cleared the selection.
  await phone.showsMessage('请至少选择一条数据！')
})

test('after a record was saved, its list keeps the old rows if it cannot be read again', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  for (const [list, request, editor, name] of [
    [
      'pages/wanglai_company/wanglai_company',
      'hmxCompany/list',
      'pages/wanglai_company/wanglai_company_info_add',
      '单位名称',
    ],
    ['pages/goods_info/goods_list_manage_view', 'listYouHua', 'pages/goods_info/goods_add', '商品名称'],
  ]) {
    await phone.open(list)
    await phone.settles()
    // Counting does not wait, so the list has to be settled before.
    const rows = await phone.rows().count()
    expect(rows).toBeGreaterThan(5)
    await phone.open(editor)
    await field(phone, name).fill('新来的')
    if (name === '商品名称') await field(phone, '基本单位').fill('把')
    // The list is blocked only now: its first rows are loaded already, and it is the reading after
    // the save that has to fail.
    await page.route(`**/${request}*`, (route) => route.abort())
    await phone.press('保存')
    await phone.shows(list)
    await phone.takeErrors()
    // A further page may have come before the save.
    expect(await phone.rows().count()).toBeGreaterThanOrEqual(rows)
    // The block must be lifted before the tap on the retry, which is to succeed and show the new
    // record.
    await page.unroute(`**/${request}*`)
    await page.getByText('点此重试').filter({ visible: true }).click()
    await phone.rows('新来的').waitFor()
  }
})

test('selected goods can be stopped together, and are then listed only on request', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/goods_info/goods_list_manage_view')
  await phone.press('管理')
  await phone.press('操作')
  await phone.press('批量停用')
  await phone.showsMessage('请选择要操作的商品!')
  for (const place of [0, 1]) await phone.rows().nth(place).click()
  await phone.press('编辑')
  // Two rows are selected, but only one record can be edited at a time.
  await phone.showsMessage('请选择一条数据！')
  await phone.press('操作')
  // One request carries the ids of both rows, joined by a comma.
  expect(await bodySentBy(phone, 'updateGoodsStatus', '批量停用')).toMatchObject({
    id: expect.stringMatching(/^\d+,\d+$/),
    disabledStatus: 2,
  })
  await phone.press('完成')
  await phone.settles()
  // A count of 0 would also hold for a list that is still loading, hence the wait before it.
  expect(await phone.rows('停用').count()).toBe(0)
  await phone.press('操作')
  await phone.press('显示停用商品')
  // `nth` counts from zero, so this waits for at least two stopped goods.
  await phone.rows('停用').nth(1).waitFor()
})

test('selected goods stay selected while the user looks at another application', async ({ phone }) => {
  await phone.signIn()
  const goods = 'pages/goods_info/goods_list_manage'
  // The goods are opened, left and opened again, so the selection is made on a page that was shown
  // before.
  for (const tab of [goods, 'pages/home/home', goods]) await phone.open(tab)
  await phone.settles()
  await phone.press('管理')
  for (const place of [0, 1]) await phone.rows().nth(place).click()
  // Gives the page the event that it gets when the user returns from another application.
  await phone.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await phone.settles()
  await phone.press('操作')
  expect(await bodySentBy(phone, 'updateGoodsStatus', '批量停用')).toMatchObject({
    id: expect.stringMatching(/^\d+,\d+$/),
  })
})

test('unsaved changes in a staff form do not appear in the details', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/staff/staff')
  await phone.button(/^陈立/).click()
  await phone.button('编辑').click()
  await phone.button('已离职').click()
  // Goes back without saving, so the choice 已离职 must be lost.
  await phone.page.goBack()
  await phone.shows('pages/staff/staff_infos')
  expect(await phone.page.locator('.row:visible', { hasText: '员工状态' }).innerText()).toContain('在职')
})

test('after a switch of account books, no data of the previous one is shown or saved', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  await phone.button('全部').click()
  await phone.button('管理').click()
  await page.getByRole('button', { name: '销售订单' }).first().click()
  const before = await bodySentBy(phone, 'edit', '完成')
  // The entry was taken out in the first account book. The second book must still have it at the
  // end of the test.
  expect(before.fieldSetting).not.toContain('销售订单')

  // The button is back once the arrangement is saved, and only then can the page be left.
  await phone.button('管理').waitFor()
  await phone.button('账套管理').click()
  await phone.button(/^青禾五金城南店/).click()
  await phone.button('使用').click()
  await phone.button('确认').click()
  await phone.shows('pages/home/yingyong')
  await phone.settles()
  expect(await page.evaluate(() => localStorage.getItem('account_book_info'))).toContain('青禾五金城南店')
  await phone.button('管理').click()
  const after = await bodySentBy(phone, 'edit', '完成')
  // The two requests must name different books, or the second save would have gone to the previous
  // one.
  expect(after.api).not.toBe(before.api)
  expect(after.fieldSetting).toContain('销售订单')
})

test('a user can switch from an account book that is not opened yet to another one', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/account_manage/account_manage')
  await phone.button('新增').click()
  await field(phone, '公司名称').fill('新开的店')
  await phone.button('保存').click()

  // Chooses a book in the list and confirms its use. The list must have settled, as its rows may
  // still change after the page appears.
  async function use(book: RegExp) {
    await phone.shows('pages/account_manage/account_manage')
    await phone.settles()
    await phone.button(book).click()
    await phone.button('使用').click()
    await phone.button('确认').click()
  }
  await use(/^新开的店/)
  // The new book is not opened yet, so the way to another book leads through the page that is
  // shown for it.
  await phone.button('切换').click()
  await phone.button('切换账套').click()
  await use(/^青禾五金批发/)
  await phone.shows('pages/home/home')
})

test('the details of an account book lead neither to the staff nor to the log of another one', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/account_manage/account_manage')
  await phone.button(/^青禾五金城南店/).click()
  await phone.button('编辑').click()
  await phone.shows('pages/account_manage/account_manage_edit')
  await phone.button(/^用户数量/).click()
  await phone.showsMessage('请先切换到这个账套')

  await phone.button(/^操作日志/).click()
  await phone.shows('pages/operation_log/operation_log')
  await phone.button('所有用户').click()
  // The list of users has to be loaded before the next check, as an empty list would have no 陈立
  // either.
  await phone.button('林晓青').waitFor()
  expect(await phone.button('陈立').count()).toBe(0)
})

test('the question whether to delete an account book keeps its book while the phone is away', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/account_manage/account_manage')
  await phone.button(/^青禾五金城南店/).click()
  await phone.button('删除').click()
  // The list is read again, and marks the book in use.
  await phone.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await phone.settles()

  // The answer must apply to the book that was chosen before the list was read again, not to the
  // one in use.
  await phone.button('确认').click()
  await phone.showsMessage('删除成功')
  // Waits for the other book, so that the deleted one is not missing merely because the list is
  // empty.
  await phone.button(/^青禾五金批发/).waitFor()
  expect(await phone.button(/^青禾五金城南店/).count()).toBe(0)
})

test('a reload warns only while a record has unsaved input', async ({ phone }) => {
  const asks = phone.warnsBeforeReload
  await phone.signIn()
  await phone.open('pages/warehouse/warehouse_edit', { id: '1' })
  // The record must be loaded first, as the test is about input by the user and not about values
  // that arrive.
  await phone.settles()
  expect(await asks()).toBe(false)
  await field(phone, '备注').fill('二楼')
  expect(await asks()).toBe(true)
  await phone.button('保存').click()
  await phone.shows('pages/home/home')
  expect(await asks()).toBe(false)
})

test('Vant components have the colours of the theme', async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/staff/staff_info_add')
  // The computed style resolves variables to a plain colour, so the theme must have reached the
  // component.
  const drawn = await phone.page.getByRole('switch').evaluate((control) => getComputedStyle(control).backgroundColor)
  expect(drawn).toBe('rgb(0, 144, 255)')
})

test('a page that closes after saving takes no more input, which would be lost', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  for (const [path, params, label] of [
    ['pages/goods_info/goods_add', { goodsId: '1' }, '零售价'],
    ['pages/documentExtension/docExtAttr', {}, '自定义名称'],
  ] as const) {
    await phone.open(path, params)
    const box = field(phone, label).first()
    await box.fill('12')
    // The larger pace applies just around the save, and the end of the round sets 0.02 again.
    await page.evaluate(() => void (delayPace = 1))
    await phone.button('保存').click()
    await page.getByText(/成功/).waitFor()
    const { x, y, width, height } = (await box.boundingBox())!
    // A click at coordinates does not wait until the field can be used, as a click on the locator
    // would. It hits near the right end, behind the digits.
    await page.mouse.click(x + width - 5, y + height / 2)
    await page.keyboard.type('34')
    // Input that was still taken would make this 1234. The comparison as numbers also accepts a
    // form such as '12.00'.
    expect(Number(await box.inputValue()), path).toBe(12)
    await phone.shows('pages/home/home')
    await page.evaluate(() => void (delayPace = 0.02))
  }
})
