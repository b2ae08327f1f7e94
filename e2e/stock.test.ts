import type { Goods } from '@rules/goods/types'
import { billKinds } from '@rules/bill/kinds'
import { expect } from 'vitest'
import { BillPage, stockOf } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import type { Server } from './server'

const open = (phone: Phone, type: number) => phone.open(billKinds[type].page.slice(1)).then(() => phone.settles())

/** Plain goods that come in cases with a barcode of their own, as they lie in the main warehouse. */
async function inMainWarehouse(server: Server) {
  const { call } = await connect(server)
  const asked = { pageSize: 1000, storehouseId: '1' }
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', asked)
  return records.filter(
    ({ specialFunctionType, goodsManyNorms, number, useNumber }) =>
      !specialFunctionType && goodsManyNorms[1]?.barCode && Number(number) > 20 && number === useNumber,
  )
}

const long = { timeout: 60_000 }

/** The keys bear one time, as a handset's do: typed one by one on a busy machine, they would pass for a hand's. */
async function scan(phone: Phone, code = '') {
  await phone.page.evaluate(
    (keys) => {
      const pressed = keys.map((key) => new KeyboardEvent('keydown', { key, bubbles: true }))
      pressed.forEach((event) => document.activeElement!.dispatchEvent(event))
    },
    [...code, 'Enter'],
  )
  await phone.settles()
}

test('a warehouse is counted, and then holds what was counted', long, async ({ phone, server }) => {
  const [short, plenty] = await inMainWarehouse(server)
  const [piece, pack] = short.goodsManyNorms
  const { page } = phone
  const bill = new BillPage(phone)
  await phone.signIn()
  await open(phone, 9)

  for (const { barCode } of [pack, piece, piece, plenty.goodsManyNorms[0]]) await scan(phone, barCode)
  await bill.writeLine(plenty.goodsName, { 盘点库存: String(Number(plenty.number) + 3) })
  await bill.choose('盘点控制', '显示盘盈')
  expect(await page.locator('article:visible h3').allInnerTexts()).toEqual([expect.stringContaining(plenty.goodsName)])

  await bill.press('保存')
  await bill.press('预审核')
  for (const step of ['确定对盘点单预审核？', '盘点单预审核通过', '损溢单已生成'])
    await page.getByRole('dialog').filter({ hasText: step }).getByRole('button', { name: '确认' }).click()
  await bill.press('关闭')

  await bill.choose('更多', '查看报溢单')
  await phone.shows(billKinds[11].page.slice(1))
  await page.locator('article:visible', { hasText: '× 3' }).waitFor()
  const now = await connect(server).then(({ call }) =>
    call('GET', '/hmxStorehouseGoods/hmxStorehouseGoods/getByMap', { storehouseId: '1' }),
  )
  expect(now).toMatchObject({
    [short.id]: { opNumber: 2 + Number(pack.scale) },
    [plenty.id]: { opNumber: Number(plenty.number) + 3 },
  })
})

test(
  'a transfer that is taken back stays the same bill, and a delivery calls it in',
  long,
  async ({ phone, server }) => {
    const moved = (await inMainWarehouse(server)).at(-1)!
    const bill = new BillPage(phone)
    await phone.signIn()
    const before = await stockOf(phone, moved.goodsName)

    await open(phone, 12)
    await bill.choose('调出仓库', '文三路主仓')
    await bill.choose('调入仓库', '文三路主仓')
    await phone.hears('调出仓库与调入仓库不应为同一个仓库！')
    await bill.choose('调入仓库', '门店货架')
    await bill.takeGoods(moved.goodsName)
    const number = await bill.saveAndAudit({ asked: true })
    await bill.choose('更多', '反审')
    await bill.press('确定')
    await phone.page.locator('header:visible', { hasText: '基本信息' }).getByText('待审核').waitFor()
    await bill.writeLine(moved.goodsName, { 数量: '4' })
    expect(await bill.saveAndAudit({ asked: true })).toBe(number)

    await open(phone, 6)
    await bill.choosePartner('客户', '滨江建筑劳务队')
    await bill.choose('调单', '调用调拨单')
    await phone.page.getByText(number).filter({ visible: true }).click()
    await phone.page.locator('article:visible', { hasText: moved.goodsName }).waitFor()
    await bill.saveAndAudit()
    expect(await stockOf(phone, moved.goodsName)).toBe(before - 4)
  },
)

test(
  'goods are given away under a type of the business’s own, no more than there is',
  long,
  async ({ phone, server }) => {
    const given = (await inMainWarehouse(server))[5]
    const bill = new BillPage(phone)
    await phone.signIn()
    const before = await stockOf(phone, given.goodsName)

    await open(phone, 26)
    await bill.choosePartner('客户', '滨江建筑劳务队')
    await bill.row('出库类型').click()
    await phone.shows('pages/stockManage/otherInType')
    await bill.press('新增')
    await phone.page.getByPlaceholder('请输入出库类型').fill('捐赠')
    await phone.page.keyboard.press('Enter')
    await phone.page.getByRole('button', { name: '捐赠' }).click()
    await phone.page.locator('footer:visible').getByRole('button', { name: '确定' }).click()

    await bill.takeGoods(given.goodsName)
    await bill.writeLine(given.goodsName, { 数量: '99999' })
    await phone.hears('输入数量已超出库存数量')
    await bill.saveAndAudit({ asked: true })
    expect(await stockOf(phone, given.goodsName)).toBe(before - Number(given.number))
  },
)

test('a stopped goods is scanned into an exchange as returned, but not as new', long, async ({ phone, server }) => {
  const { id, goodsName, barCode } = (await inMainWarehouse(server))[6]
  const { call } = await connect(server)
  await call('POST', '/hmxGoods/hmxGoods/updateGoodsStatus', { id, disabledStatus: '2' })
  const bill = new BillPage(phone)
  await phone.signIn()
  await open(phone, 8)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.choose('换入仓库', '文三路主仓')
  await bill.choose('换出仓库', '文三路主仓')

  await scan(phone, barCode)
  await phone.page.locator('article:visible', { hasText: goodsName }).waitFor()
  await bill.press('扫码枪录入换出明细')
  await scan(phone, barCode)
  await phone.hears(`商品“${goodsName}”已停用`)
  expect(await phone.page.locator('article:visible').count()).toBe(1)
})
