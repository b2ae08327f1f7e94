/*
 * Browser tests of what happens when the server carries out a change but its reply does not reach
 * the phone. User actions are written as steps, which run hands to the page, while routes on the
 * page pass a request to the server and then drop the answer. The first tests each follow one case
 * by hand. saveTwice walks through the tables of pages instead: it saves on a page while replies
 * are lost, saves again over a good connection, and compares row counts that it reads from the
 * server's databases. Tests that drop replies ignore the browser's 'Failed to load' errors, which
 * the dropped requests cause.
 */
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import { enterBook, openDatabase, sharedSql, sql } from '../server/core/database'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import type { Server } from './server'

/** A button to press, a text for a field, or what else the user does. */
type Step = string | RegExp | [field: string, text: string] | ((phone: Phone) => Promise<unknown>)

/**
 * The last match is the one latest in the document. Without a choice Playwright would refuse to
 * click a text that is visible twice, for example in a field and in the list opened for it.
 */
const tap =
  (text: string) =>
  ({ page }: Phone) =>
    page.getByText(text, { exact: true }).filter({ visible: true }).last().click()
const enter = ({ page }: Phone) => page.keyboard.press('Enter')
/**
 * The :visible part skips rows that are in the document but hidden, which first() would otherwise
 * take.
 */
const firstRow = ({ page }: Phone) => page.locator('.list-row:visible').first().click()
const tick = ({ page }: Phone) => page.getByRole('checkbox').first().click()
const goods = (phone: Phone) => new BillPage(phone).addGoods('万向脚轮 3寸')
const materials = (phone: Phone) => new BillPage(phone).addGoods('万向脚轮 3寸', 1)
const firstGoods = ({ page }: Phone) => page.locator('.entry:visible .lucide-plus').first().click()
const partner = (title: string, name: string) => (phone: Phone) => new BillPage(phone).choosePartner(title, name)
const customer = partner('客户', '滨江建筑劳务队')

async function run(phone: Phone, step: Step): Promise<void> {
  // A field is found by a part of its name, since Playwright compares a string without exact as a
  // substring: '名称' also finds '类别名称'. Among several matches the last in the document is filled.
  if (Array.isArray(step)) await phone.page.getByRole('textbox', { name: step[0] }).last().fill(step[1])
  else await (typeof step === 'function' ? step(phone) : phone.press(step))
}
const all =
  (...steps: Step[]) =>
  async (phone: Phone) => {
    // The steps run in order with no settling between them. Joined like this they count as one
    // step, which matters in the tables below: saveTwice takes off only the last entry as the
    // save, so all('操作', '批量停用') repeats both presses.
    for (const step of steps) await run(phone, step)
  }

/** Lets the server do its work, and loses the reply. */
const loseReplies = ({ page }: Phone, path: string) =>
  page.route(path, async (route) => {
    // fetch sends the request and waits for the answer, so the server has finished its work when
    // the abort follows. With the abort alone the request would not reach the server, and nothing
    // would be stored.
    await route.fetch()
    await route.abort()
  })

test('a field that was set back to its earlier value is stored so, although two replies were lost', async ({
  phone,
  server,
}) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/salesBills/salesOrder/salesOrder')
  const bill = new BillPage(phone)
  await customer(phone)
  await goods(phone)
  // The recorded messages are emptied before each attempt, because the first two expect the same
  // text, 无法连接, and that of the first could be taken for that of the second.
  const save = async (remark: string, message: string) => {
    await page.evaluate(() => void (messages.length = 0))
    await bill.enter('备注', remark)
    await bill.press('保存')
    await phone.showsMessage(message)
    await phone.settles()
  }
  // The server receives 上午送, then 下午送, then 上午送 again. The third request has the remark of the
  // first, so if it were taken for a mere repetition of that one, 下午送 would stay stored.
  await loseReplies(phone, '**/hmxSaleOrder/add*')
  await save('上午送', '无法连接')
  await save('下午送', '无法连接')
  await page.unrouteAll()
  await save('上午送', '成功')
  const { call } = await connect(server)
  // With pageSize 1 the answer holds just the order listed first, whose remark must be the one
  // entered last.
  const orders = await call('GET', '/hmxSaleOrder/hmxSaleOrder/queryPageList', { pageSize: 1 })
  expect(orders).toMatchObject({ records: [{ remark: '上午送' }] })
  // The aborted requests themselves make the browser report that a resource failed to load. An
  // error of another kind still fails the test.
  expect((await phone.takeErrors()).filter((error) => !error.includes('Failed to load'))).toEqual([])
})

test('a colour and a group of colours that are set back to their names keep them, although a reply was lost', async ({
  phone,
}) => {
  const { page } = phone
  // Renames to 翠绿 while the reply is lost, then enters the old name again and saves. The server
  // holds 翠绿 by then although the page was not told, so a page that compared the field with the
  // name it last knew would see no change and send nothing. Returns the old name, for the caller
  // to look for.
  const setBack = async (field: Locator, path: string, save: string) => {
    const name = await field.inputValue()
    await loseReplies(phone, path)
    await field.fill('翠绿')
    await phone.press(save)
    // The route may go only after a message has appeared. Removed earlier, it could let the reply
    // to the first save through, and the case would not be tested.
    await page.waitForFunction(() => messages.length)
    await page.unrouteAll()
    await field.fill(name)
    await phone.press(save)
    await phone.settles()
    await page.evaluate(() => void (messages.length = 0))
    return name
  }
  await phone.signIn()
  await phone.open('pages/goods_info/goods_color_choose', { type: 1 })
  await phone.press('编辑')
  const colour = await setBack(page.locator('main:visible input'), '**/attribute/edit', '完成')
  await page.getByRole('button', { name: colour, exact: true }).waitFor()
  await phone.press('编辑')
  await phone.press('编辑分组')
  const group = await setBack(page.getByRole('dialog').getByRole('textbox').first(), '**/attributeGroup/edit', '保存')
  await phone.press('完成')
  await page.getByText(group, { exact: true }).waitFor()
  await phone.settles()
  // This count includes hidden elements, so the lost name must not remain anywhere in the
  // document.
  expect(await page.getByText('翠绿').count()).toBe(0)
  expect((await phone.takeErrors()).filter((error) => !error.includes('Failed to load'))).toEqual([])
})

test('a list shows what a batch command has done, although its reply was lost', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  // One pattern covers the status commands of both pages in the loop, and the route stays until
  // the end. The list therefore has to show the change without ever getting the reply to the
  // command.
  await loseReplies(phone, '**/update*Status*')
  for (const path of ['pages/wanglai_company/wanglai_company', 'pages/goods_info/goods_list_manage_view']) {
    await phone.open(path)
    await phone.settles()
    await phone.press('管理')
    // The text of the first row is kept from before the command, so that the poll below can tell
    // when the list shows a new state.
    const first = await phone.rows().first().innerText()
    await firstRow(phone)
    await phone.press('操作')
    await phone.press('批量停用')
    await expect.poll(() => phone.rows().first().innerText()).not.toBe(first)
    // After the command no visible row may still be selected, or the next command would apply to
    // it as well.
    expect(await page.locator('.list-row:visible[aria-pressed=true]').count()).toBe(0)
  }
  expect((await phone.takeErrors()).filter((error) => !error.includes('Failed to load'))).toEqual([])
})

test('a new production template is in the list, although the reply to its saving was lost', async ({ phone }) => {
  await phone.signIn()
  await loseReplies(phone, '**/hmxProductionTemplate/add')
  await phone.open('pages/productionManage/productionTemplate/productionTemplate')
  const contents = [
    ['模板名称', '缆绳套装'],
    /^商品名称/,
    firstRow,
    /选择子件商品/,
    firstGoods,
    '确定',
  ] satisfies Step[]
  // Unlike the steps joined by all, these are each followed by settling, since several of them
  // open a list or dialog in which the next one works.
  for (const step of ['新增', ...contents, '保存'] satisfies Step[]) {
    await run(phone, step)
    await phone.settles()
  }
  // The user is told that the connection failed, yet the template is stored. Going back must
  // therefore show a list that contains it.
  await phone.showsMessage('无法连接')
  await phone.page.goBack()
  await phone.rows('缆绳套装').waitFor()
  expect((await phone.takeErrors()).filter((error) => !error.includes('Failed to load'))).toEqual([])
})

test('what is confirmed again with the Enter key before the reply has come is stored once', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/staff/position_select')
  // The request is held back for half a second, so that both presses of Enter fall before the
  // reply. Without the delay the reply might come first, and the presses would no longer test a
  // repeated confirmation.
  await page.route('**/hmxAccountBookPost/addPost', async (route) => {
    await page.waitForTimeout(500)
    await route.continue()
  })
  await run(phone, all('管理', '新增', ['名称', '押车员'], '确认', enter, enter))
  await phone.showsMessage('保存成功')
  await phone.settles()
  expect(await page.getByText('押车员', { exact: true }).count()).toBe(1)
})

type Row = [path: string, params: Record<string, unknown>, ...steps: Step[]]

const choose = (title: string, option: string) => (phone: Phone) => new BillPage(phone).choose(title, option)
const edit = (fields: Record<string, string>) => (phone: Phone) => new BillPage(phone).editLine('万向脚轮 3寸', fields)
/**
 * Labels are looked up inside the dialog only, since the page below it may have fields with the
 * same labels.
 */
const sheet =
  (fields: Record<string, string>) =>
  async ({ page }: Phone) => {
    for (const [label, text] of Object.entries(fields)) await page.getByRole('dialog').getByLabel(label).fill(text)
  }
const amount = ({ page }: Phone) => page.getByRole('dialog').getByPlaceholder('请输入金额').fill('10')
const account = all('添加帐户', choose('帐户名称', '门店现金'), amount, '确定')
const item = (label: string) => all(sheet({ [label]: '杂项', 金额: '10' }), '确定')
const layout = [{ props: 'a', morenName: '甲', zidingyiName: '甲', zidingyiState: true }]
const columns = { item: { api: '试用', fieldSetting: layout, preArr: layout } }

/** Pages of bills, prices, colours and columns, with what the user does there. The last step saves. */
const billPages: Row[] = [
  [
    'pages/paymentBills/billGeneralSettlement',
    {},
    choose('付款账户', '门店现金'),
    '添加费用',
    item('费用名称'),
    '保存',
  ],
  ['pages/paymentBills/billCollectionSettlement', {}, customer, account, '自动分配', '保存'],
  [
    'pages/paymentBills/billTransferSettlement',
    {},
    choose('转出账户', '门店现金'),
    '添加',
    choose('账户名称', '货款专户'),
    sheet({ 转入金额: '10' }),
    '确定',
    '保存',
  ],
  [
    'pages/ziJinZengJia/ziJinZengJia',
    {},
    choose('资金账户', '门店现金'),
    '添加内容',
    item('收入名称'),
    ['调整原因', '对账'],
    '保存',
  ],
  [
    'pages/invoice/outputInvoice',
    {},
    ['发票号码', '90001'],
    partner('供应商', '滨江建筑劳务队'),
    choose('开票方式', '按单据'),
    all('添加', choose('本月', '当前账期'), tick, '确定'),
    ({ page }) => page.getByLabel(/^开票金额/).fill('100'),
    '自动分配',
    '保存',
  ],
  ['pages/stockManage/stockBill/billCostAdjustment', {}, goods, edit({ 调后单价: '9' }), '保存'],
  [
    'pages/stockManage/stockBill/billTransferOrder',
    {},
    choose('调出仓库', '文三路主仓'),
    choose('调入仓库', '门店货架'),
    goods,
    '保存',
  ],
  [
    'pages/stockManage/stockBill/billDisassemble',
    {},
    all('生产模板', '选择家用工具套装模板', '选择'),
    choose('拆前仓库', '文三路主仓'),
    choose('拆后仓库', '文三路主仓'),
    '保存',
  ],
  ['pages/productionManage/productionPicking/productionPicking', {}, goods, materials, '保存'],
  ['pages/productionManage/finishedProductWarehousing/finishedProductWarehousing', {}, goods, '保存'],
  ['pages/goods_info/goods_color_choose', { type: 1 }, '编辑', '新增', ({ page }) => page.keyboard.type('湖蓝'), enter],
  ['pages/goods_info/goods_adjust', { list: [{ id: '1', goodsName: '甲', retailPrice: 30 }] }, ['值', '1'], '保存'],
  ['pages/baobiao/BaoBiaoLiePeiZhi', columns, '保存', ['甲的自定义名称', '乙'], '保存'],
]

/** The pages of records and settings, and of orders and deliveries. */
const recordPages: Row[] = [
  ['pages/goods_info/goods_add', {}, ['商品名称', '新商品'], ['基本单位', '个'], '保存'],
  ['pages/goods_info/goods_add', { goodsId: '1' }, ['备注', '新备注'], '保存'],
  ['pages/goods_info/color_size_select', { type: 1 }, '新增', ['信息', '新品牌'], '确认'],
  ['pages/goods_info/goods_type', {}, '管理', '新增', ['类别名称', '新类别'], '确认'],
  ['pages/wanglai_company/wanglai_company_info_add', {}, ['单位名称', '新客户'], '保存'],
  ['pages/wanglai_company/wanglai_company_type', {}, '新增', ['类别名称', '新类别'], '确认'],
  ['pages/wanglai_company/wanglai_company', {}, all('操作', /^显示停用/), '管理', firstRow, all('操作', '批量停用')],
  ['pages/warehouse/warehouse_add', {}, ['仓库名称', '新仓库'], '保存'],
  ['pages/warehouse/warehouse_edit', { id: '1' }, ['备注', '二楼'], '保存'],
  ['pages/warehouse/warehouse_type', {}, '新增', ['类别名称', '新类别'], '确认'],
  ['pages/warehouse/warehouse', {}, '管理', all(/^默认仓库/, tap('门店货架'))],
  ['pages/express/express_info_add', {}, ['公司名称', '新物流'], '保存'],
  ['pages/zhanghuxinxi/account_add', {}, ['账户名称', '新账户'], /^账户类别/, tap('现金'), '保存'],
  ['pages/zhanghuxinxi/account_type', {}, '管理', '新增', ['类别名称', '新类别'], '确认'],
  [
    'pages/materialCode/materialCodeAdd',
    {},
    ['外部商品名称', '甲'],
    /^往来单位名称/,
    firstRow,
    /^商品名称/,
    firstRow,
    '保存',
  ],
  ['pages/staff/position_select', {}, '管理', '新增', ['名称', '新岗位'], '确认'],
  ['pages/staff/department_select', {}, '管理', '新增', ['名称', '新部门'], '确认'],
  ['pages/staff/rule_select', {}, '管理', '新增', ['名称', '新角色'], '确认'],
  [
    'pages/staff/staff_info_add',
    {},
    ['姓名', '小周'],
    ['手机', '13700000001'],
    ['密码', 'sample123'],
    /^角色/,
    tap('业务员'),
    '保存',
  ],
  ['pages/power_sets/select_role', {}, '新增', ['名称', '别的角色'], '确认'],
  ['pages/power_sets/power_sets', {}, /^角色名称/, tap('业务员'), '确定', tick, '保存'],
  ['pages/stockManage/otherInType', {}, '新增', ['出库类型', '赠品'], '确定'],
  ['pages/stockManage/stockBill/billStockSettings', {}, all(firstRow, ['库存上限', '900'], '保存')],
  ['pages/documentExtension/docExtAttr', { orderType: 2 }, ['自定义名称', '车牌'], '保存'],
  [
    'pages/productionManage/productionTemplate/productionTemplateAdd',
    {},
    ['模板名称', '新模板'],
    /^商品名称/,
    firstRow,
    /选择子件商品/,
    firstGoods,
    '确定',
    '保存',
  ],
  ['pages/productionManage/productionTemplate/productionTemplateType', {}, '新增', ['类别名称', '新类别'], '确认'],
  ['pages/system_config/system_config', {}, ({ page }) => page.getByRole('switch').first().click(), '保存'],
  ['pages/pricePriority/pricePriority', {}, '保存'],
  ['pages/account_manage/account_manage_add', {}, ['公司名称', '新账套'], '保存'],
  ['pages/account_manage/account_manage_edit', { aid: '1' }, ['公司名称', '青禾'], '保存'],
  ['pages/wode/personalDataEdit', {}, ['姓名', '林晓'], '完成'],
  ['pages/salesBills/salesOrder/salesOrder', {}, customer, goods, '保存'],
  ['pages/salesBills/salesDelivery/salesDelivery', {}, customer, goods, '保存'],
  ['pages/purchaseBills/purchaseOrder/purchaseOrder', {}, partner('供应商', '海宁紧固件厂'), goods, '保存'],
  ['pages/stockManage/stockBill/billFrmLossOrder', {}, goods, '保存'],
  ['pages/stockManage/stockBill/billOverflowOrder', {}, goods, '保存'],
  ['pages/stockManage/stockBill/billOverflowOrder', {}, goods, '保存', ['备注', '盘盈'], '保存'],
  ['pages/stockManage/stockBill/billInventoryOrder', {}, goods, '保存'],
  ['pages/productionManage/productionPlan/productionPlan', {}, customer, goods, '保存'],
  // The last one, since it ends the session.
  [
    'pages/wode/changePwd',
    {},
    ['请输入旧密码', 'sample123'],
    ['设置新密码', 'other456'],
    ['再次输入新密码', 'other456'],
    '确定',
  ],
]

/**
 * The names come from the database itself, so a new table is counted without a change here.
 */
const tablesIn = (statement: typeof sql) =>
  (statement("SELECT name FROM sqlite_master WHERE type = 'table'").all() as { name: string }[]).map(({ name }) => name)
/**
 * The brackets make the query a scalar subquery, so that its single value can be read under the
 * fixed name number.
 */
const numberFrom = (statement: typeof sql, query: string) =>
  Number((statement(`SELECT (${query}) AS number`).get() as { number: number }).number)

/** How many changes the server has carried out. */
const changes = () => [sql, sharedSql].map((one) => numberFrom(one, 'SELECT count(*) FROM reply')).join()

/** The number of rows in each table of the server, except those that log each request. */
const rows = () =>
  [sql, sharedSql].flatMap((one) =>
    tablesIn(one)
      .filter((name) => !['operation', 'bill_step', 'reply'].includes(name))
      .map((name) => [name, numberFrom(one, `SELECT count(*) FROM "${name}"`)]),
  )

/** Saves on each page while no reply arrives, and again. Expects that this is stored once, and succeeds. */
async function saveTwice(phone: Phone, server: Server, pages: Row[]) {
  const { page } = phone
  const { accountBookId } = await connect(server)
  // The test process opens the server's own data folder, so that sql and sharedSql read the rows
  // that the server stores. This comes before the route below is set, whose handler counts changes
  // on each request.
  openDatabase(server.dataFolder)
  enterBook(accountBookId)
  await phone.signIn()
  await phone.settles()

  /** The ids of the changes whose replies are lost; undefined while the connection is good. */
  let lost: Set<string> | undefined
  // The end of a queue of requests. They are answered one at a time, because a count that rises
  // between two readings can be put down to one request only if no other runs meanwhile.
  let last: Promise<unknown> = Promise.resolve()
  await page.route('**/api/**', (route) => {
    const answer = async () => {
      // The count has to be read before the request is sent on. It is a text such as '12,3', one
      // number for each database, so a change in either makes it differ.
      const [before, id] = [changes(), route.request().headers()['x-request-id']]
      const response = await route.fetch()
      // A reply is lost if its request changed something or has an id already lost. Say a save
      // raises the count from '12,3' to '13,3': its id is noted and the reply dropped. If the
      // phone repeats it with the same id and the count stays '13,3', the noted id still gets the
      // reply dropped. A mere query changes nothing and passes.
      if (!lost || (changes() === before && !lost.has(id))) return route.fulfill({ response })
      lost.add(id)
      return route.abort()
    }
    // answer is given for success and for failure, so that one failed request does not stop those
    // queued behind it.
    return (last = last.then(answer, answer))
  })

  // Faults are collected rather than thrown, so one run names all pages that fail, not just the
  // first.
  const faults: unknown[] = []
  for (const [path, params, ...steps] of pages) {
    // The rest pattern has made a new array for this row, so pop leaves the table itself
    // unchanged.
    const save = steps.pop()!
    await phone.open(path, params)
    await phone.settles()
    for (const step of steps) {
      await run(phone, step)
      await phone.settles()
    }
    // ids keeps the same set as lost, so its size can still be checked after lost is set back to
    // undefined.
    const ids = (lost = new Set())
    await page.evaluate(() => void (messages.length = 0))
    await run(phone, save)
    // The phone tells the user only after its last attempt.
    await page.waitForFunction(() => messages.length)
    await phone.settles()
    // The connection is good again only from here, after the phone has given up and settled.
    lost = undefined
    // Counted between the two saves: what the first one stored is the measure for the second.
    const stored = rows()
    await page.evaluate(() => void (messages.length = 0))
    await run(phone, save)
    await phone.settles()
    // Messages were emptied before the second save, so this holds only what that save told the
    // user.
    const shown = (await page.evaluate(() => messages)).join()
    const isClosed = !(await page.locator(`[data-page="${path}"]:visible`).count())
    const isStoredOnce = JSON.stringify(rows()) === JSON.stringify(stored)
    // A page passes if at least one reply was lost, since otherwise nothing was tested, if no
    // table gained or lost rows, and if the second save succeeded. Success is a message such as
    // 保存成功, or 已存在 when the record is found to be there. Without a message, the page must have
    // closed itself.
    if (!ids.size || !isStoredOnce || !(shown ? /成功|已设置|已存在/.test(shown) : isClosed))
      faults.push({ path, lost: ids.size, isStoredOnce, shown })
  }
  const errors = await phone.takeErrors()
  expect(faults).toEqual([])
  expect(errors.filter((error) => !error.includes('Failed to load'))).toEqual([])
}

// The records come last, since the last of them ends the session and changes the password.
test.for([
  ['bills and columns', billPages],
  ['records and orders', recordPages],
] as const)(
  'what was saved without a reply is stored once, and a second attempt succeeds: %s',
  { timeout: 240_000 },
  ([, table], { phone, server }) => saveTwice(phone, server, table),
)
