import { expect } from 'vitest'
import { test, type Phone } from './harness'

/** What a user of a bill does with it. */
class BillPage {
  constructor(private readonly phone: Phone) {}

  private get page() {
    return this.phone.page
  }
  private row = (title: string) => this.page.locator('.row:visible', { hasText: title }).last()
  press = (name: string) => this.page.getByRole('button', { name, exact: true }).last().click()

  async enter(title: string, value: string) {
    await this.row(title).locator('input').fill(value)
    await this.page.keyboard.press('Tab')
  }

  async choosePartner(title: string, name: string) {
    await this.row(title).click()
    await this.page.getByText(name, { exact: true }).last().click()
  }

  async takeGoods(name: string) {
    await this.press('选择商品')
    await this.phone.shows('pages/goods_info/goods_select')
    await this.page.getByPlaceholder('请输入商品名称').last().fill(name)
    await this.page.keyboard.press('Enter')
    await this.phone.settles()
    await this.page.locator('.entry:visible .lucide-plus').first().click()
    await this.press('确定')
  }

  async writeLine(name: string, fields: Record<string, string>) {
    await this.page.getByText('基本信息').last().scrollIntoViewIfNeeded()
    await this.page.locator('article:visible', { hasText: name }).click()
    await this.press('展开')
    for (const [title, value] of Object.entries(fields)) await this.enter(title, value)
    await this.page.locator('article:visible').getByRole('button', { name: '确定' }).click()
  }
}

async function stockOf(phone: Phone, name: string): Promise<number> {
  await phone.open('pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery')
  await phone.page.getByPlaceholder('请输入商品名称').last().fill(name)
  await phone.page.keyboard.press('Enter')
  await phone.settles()
  return parseFloat(await phone.page.locator('.list-row:visible', { hasText: name }).locator('b').innerText())
}

test('what is bought lies in the warehouse, and what is sold is gone from it and owed', async ({ phone }) => {
  await phone.signIn()
  const goods = '圆钉 75mm'
  const before = await stockOf(phone, goods)
  const bill = new BillPage(phone)

  await phone.open('pages/purchaseBills/purchaseWarehousing/purchaseWarehousing')
  await bill.choosePartner('供应商', '海宁紧固件厂')
  await bill.takeGoods(goods)
  await bill.writeLine(goods, { 数量: '10', 单价: '4.35' })
  await bill.press('保存')
  await phone.hears('新增成功！')
  await bill.press('审核')
  await phone.page.getByText('单据审核成功').waitFor()

  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.takeGoods(goods)
  await bill.writeLine(goods, { 数量: '4', 单价: '9.9' })
  await bill.enter('本次收款', '30')
  await expect.poll(() => phone.page.locator('.row:visible', { hasText: '累计欠款' }).innerText()).toContain('9.60')
  await bill.press('保存')
  await phone.hears('新增成功！')
  await bill.press('审核')
  await phone.page.getByText('单据审核成功').last().waitFor()
  expect(await stockOf(phone, goods)).toBe(before + 6)
})

test('a sale that the stock does not allow is refused and can be changed', async ({ phone }) => {
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.takeGoods('万向脚轮 3寸')
  await bill.writeLine('万向脚轮', { 数量: '99999' })
  await bill.press('保存')
  await phone.page.getByText('无法进行保存!').waitFor()
  await bill.press('确定')
  await bill.writeLine('万向脚轮', { 数量: '1' })
  await bill.press('保存')
  await phone.hears('新增成功！')
})
