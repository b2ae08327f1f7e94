/*
 * Follows goods through counts, transfers, exchanges and outbound bills and compares the stock
 * before and after. `findPlainGoods` supplies suitable goods from the server, `openBill` opens a
 * bill by its type number, and `scan` plays the barcode scanner. The expected quantities are
 * computed from the stock found, not written down. Two tests hold back a reply on purpose, so that
 * a warehouse is chosen while a scan is still being answered.
 */
import type { Goods } from '@rules/goods/types'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { expect } from 'vitest'
import { BillPage, stockOf } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import type { Server } from './server'

/**
 * The kinds store their page with a leading slash, which `phone.open` does without.
 */
const openBill = (phone: Phone, type: number) => phone.open(billKinds[type].page.slice(1)).then(() => phone.settles())

/**
 * Goods without colours, sizes or serial numbers that have a second unit with its own barcode, and of which the main
 * warehouse has enough, none of them reserved.
 */
async function findPlainGoods(server: Server) {
  const { call } = await connect(server)
  // The quantities in the result refer to this warehouse. The large page size is meant to bring
  // the goods in one reply.
  const query = { pageSize: 1000, storehouseId: '1' }
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', query)
  return records.filter(
    ({ specialFunctionType, goodsManyNorms, number, useNumber }) =>
      !specialFunctionType && goodsManyNorms[1]?.barCode && Number(number) > 20 && number === useNumber,
  )
}

const long = { timeout: 60_000 }

/** Types a barcode like a scanner, with all keys at the same time. On a busy machine, single keys would be too slow. */
async function scan(phone: Phone, code = '') {
  await phone.page.evaluate(
    (keys) => {
      const pressed = keys.map((key) => new KeyboardEvent('keydown', { key, bubbles: true }))
      // The focused element is looked up anew for each key, so the keys follow if the focus moves.
      // As the events bubble, listeners further up the page receive them too.
      pressed.forEach((event) => document.activeElement!.dispatchEvent(event))
    },
    [...code, 'Enter'],
  )
  await phone.settles()
}

test('a stock count changes the stock to the counted quantities', long, async ({ phone, server }) => {
  const [short, plenty] = await findPlainGoods(server)
  const [piece, pack] = short.goodsManyNorms
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await openBill(phone, 9)

  // One pack and two pieces of the first goods, one piece of the second. The scans run one after
  // another, as each waits until the page has settled.
  for (const { barCode } of [pack, piece, piece, plenty.goodsManyNorms[0]]) await scan(phone, barCode)
  // Three more than in stock makes this goods a surplus, while the few scanned pieces of the other
  // one are a shortage.
  await bill.editLine(plenty.goodsName, { 盘点库存: String(Number(plenty.number) + 3) })
  await bill.choose('盘点控制', '显示盘盈')
  const shown = () => page.locator('article:visible h3').allInnerTexts()
  expect(await shown()).toEqual([expect.stringContaining(plenty.goodsName)])
  // The filter hides this goods, but a scan must bring it into view. It is also the third single
  // piece.
  await scan(phone, piece.barCode)
  expect(await shown()).toContainEqual(expect.stringContaining(short.goodsName))

  await bill.press('保存')
  await bill.press('预审核')
  for (const step of ['确定对盘点单预审核？', '盘点单预审核通过', '损溢单已生成'])
    await page.getByRole('dialog').filter({ hasText: step }).getByRole('button', { name: '确认' }).click()
  await bill.press('关闭')

  await bill.choose('更多', '查看报溢单')
  await phone.shows(billKinds[billTypes.overflow].page.slice(1))
  await page.locator('article:visible', { hasText: '× 3' }).waitFor()
  // The stock must now be what was counted. With a pack of 10, the first goods has 3 + 10 = 13,
  // however many there were before.
  const now = await connect(server).then(({ call }) =>
    call('GET', '/hmxStorehouseGoods/hmxStorehouseGoods/getByMap', { storehouseId: '1' }),
  )
  expect(now).toMatchObject({
    [short.id]: { opNumber: 3 + Number(pack.scale) },
    [plenty.id]: { opNumber: Number(plenty.number) + 3 },
  })
})

test(
  'a transfer keeps its number after un-audit and audit, and can be called into a delivery',
  long,
  async ({ phone, server }) => {
    const moved = (await findPlainGoods(server)).at(-1)!
    const bill = new BillPage(phone)
    await phone.signIn()
    const before = await stockOf(phone, moved.goodsName)

    await openBill(phone, 12)
    await bill.choose('调出仓库', '文三路主仓')
    // The same warehouse on both sides is chosen on purpose, to see it refused. The valid one
    // follows.
    await bill.choose('调入仓库', '文三路主仓')
    await phone.showsMessage('调出仓库与调入仓库不应为同一个仓库！')
    await bill.choose('调入仓库', '门店货架')
    await bill.addGoods(moved.goodsName)
    const number = await bill.saveAndAudit({ confirm: true })
    await bill.choose('更多', '反审')
    await bill.press('确定')
    // The un-audit has to be through before the line can be changed.
    await phone.page.locator('header:visible', { hasText: '基本信息' }).getByText('待审核').waitFor()
    await bill.editLine(moved.goodsName, { 数量: '4' })
    // Saving again must keep the number and not create a second transfer.
    expect(await bill.saveAndAudit({ confirm: true })).toBe(number)

    await openBill(phone, 6)
    await bill.choosePartner('客户', '滨江建筑劳务队')
    await bill.choose('调单', '调用调拨单')
    await phone.page.getByText(number).filter({ visible: true }).click()
    await phone.page.locator('article:visible', { hasText: moved.goodsName }).waitFor()
    await bill.saveAndAudit()
    // The same 4 pieces are transferred and then delivered. Together the two bills may lower this
    // figure by 4, not by 8.
    expect(await stockOf(phone, moved.goodsName)).toBe(before - 4)
  },
)

test(
  'goods can leave the stock under a new type of outbound bill, but no more than there are',
  long,
  async ({ phone, server }) => {
    const donated = (await findPlainGoods(server))[5]
    const bill = new BillPage(phone)
    await phone.signIn()
    const before = await stockOf(phone, donated.goodsName)

    await openBill(phone, 26)
    await bill.choosePartner('客户', '滨江建筑劳务队')
    await bill.row('出库类型').click()
    await phone.shows('pages/stockManage/otherInType')
    await bill.press('新增')
    await phone.page.getByPlaceholder('请输入出库类型').fill('捐赠')
    await phone.page.keyboard.press('Enter')
    // Entering the new type does not choose it yet; it has to be picked and confirmed.
    await phone.page.getByRole('button', { name: '捐赠' }).click()
    await phone.page.locator('footer:visible').getByRole('button', { name: '确定' }).click()

    await bill.addGoods(donated.goodsName)
    await bill.editLine(donated.goodsName, { 数量: '99999' })
    await phone.showsMessage('输入数量已超出库存数量')
    await bill.saveAndAudit({ confirm: true })
    // The typed 99999 were cut to what the main warehouse holds, which is `number`. With 50 there,
    // 50 leave the stock.
    expect(await stockOf(phone, donated.goodsName)).toBe(before - Number(donated.number))
  },
)

test(
  'a stopped goods can be scanned into an exchange as returned, but not as delivered',
  long,
  async ({ phone, server }) => {
    const { id, goodsName, barCode } = (await findPlainGoods(server))[6]
    const { call } = await connect(server)
    // Stopped before the phone signs in, so no page has loaded the goods as active.
    await call('POST', '/hmxGoods/hmxGoods/updateGoodsStatus', { id, disabledStatus: '2' })
    const bill = new BillPage(phone)
    await phone.signIn()
    await openBill(phone, 8)
    await bill.choosePartner('客户', '滨江建筑劳务队')
    await bill.choose('换入仓库', '文三路主仓')
    await bill.choose('换出仓库', '文三路主仓')

    await scan(phone, barCode)
    await phone.page.locator('article:visible', { hasText: goodsName }).waitFor()
    // Until here, scans go to the returned goods. This button directs the next one to the
    // delivered goods.
    await bill.press('扫码枪录入换出明细')
    await scan(phone, barCode)
    await phone.page.getByRole('dialog').getByText(`商品“${goodsName}”已停用`).waitFor()
    // Still just the returned line; the refused scan has added none.
    expect(await phone.page.locator('article:visible').count()).toBe(1)
  },
)

test(
  'goods whose scan is still on its way when another warehouse is chosen are not counted there',
  long,
  async ({ phone, server }) => {
    const { barCode } = (await findPlainGoods(server))[0]
    const { page } = phone
    const bill = new BillPage(phone)
    await phone.signIn()
    await openBill(phone, billTypes.count)
    let proceed = () => {}
    // Works as a gate: the intercepted request waits for this promise, and calling `proceed` opens
    // it. The function is assigned at once, while the promise is being created.
    const warehouseChosen = new Promise<void>((resolve) => (proceed = resolve))
    await page.route('**/queryByBarCode*', async (route) => {
      await warehouseChosen
      await route.continue()
    })
    // Not awaited here, because `scan` ends when the page has settled, and the request is held
    // back until `proceed` is called.
    const scanned = scan(phone, barCode)
    // Makes sure that the scan is under way before the warehouse changes; otherwise the test would
    // not meet the case it is for.
    await page.waitForRequest('**/queryByBarCode*')
    await bill.choose('盘点仓库', '城北分仓')
    proceed()
    await scanned
    await bill.press('确定')
    await expect.poll(() => bill.row('盘点仓库').innerText()).toContain('城北分仓')
    // The goods was scanned for the former warehouse, so the count for the new one must stay
    // empty.
    expect(await page.locator('article:visible').count()).toBe(0)
  },
)

test(
  'the stock of scanned goods does not appear under a warehouse that was chosen since',
  long,
  async ({ phone, server }) => {
    const { barCode } = (await findPlainGoods(server))[0]
    const { page } = phone
    await phone.signIn()
    await phone.open('pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery')
    await phone.settles()
    // Delays just the requests for a single goods. The list of the newly chosen warehouse is not
    // held up and can arrive first.
    await page.route('**/storehouseGoods2?*goodsId=*', async (route) => {
      await page.waitForTimeout(2000)
      await route.continue()
    })
    await phone.press('扫码')
    await page.getByPlaceholder('输入条码').fill(barCode!)
    await phone.press('确定')
    await page.waitForRequest('**/storehouseGoods2?*goodsId=*')
    await phone.press('全部仓库')
    await page.getByRole('dialog').getByText('城北分仓').click()
    await phone.settles()
    // More than one barcode line shows that the list of the warehouse is still there. The late
    // reply for the scanned goods would have left a single one.
    expect(await page.locator('main:visible').getByText(/^条码/).count()).toBeGreaterThan(1)
  },
)

test('above the keyboard of a small phone, the quantity of a size is in sight', long, async ({ phone }) => {
  await phone.signIn()
  await openBill(phone, billTypes.count)
  await phone.press('选择商品')
  await phone.page.getByPlaceholder('请输入商品名称').last().fill('涤棉工作服')
  await phone.page.keyboard.press('Enter')
  await phone.settles()
  // This goods comes in sizes, so the plus opens a dialog with one field for each size instead of
  // adding a piece.
  await phone.page.locator('.entry:visible .lucide-plus').first().click()
  const size = phone.page.getByRole('dialog').getByRole('textbox', { name: '175' })
  expect(await phone.isAboveKeyboard(size, 225)).toBe(true)
})
