import type { Phone } from './harness'

/** The actions of a user on the page of a bill. */
export class BillPage {
  constructor(private readonly phone: Phone) {}

  private get page() {
    return this.phone.page
  }
  row = (title: string) => this.page.locator('.row:visible', { hasText: title }).last()
  press = (name: string) => this.page.getByRole('button', { name, exact: true }).last().click()

  async enter(title: string, value: string) {
    await this.row(title).getByRole('textbox').fill(value)
    await this.page.keyboard.press('Tab')
  }

  async choosePartner(title: string, name: string) {
    // Other rows can name the partner in their hint.
    await this.page.locator('.row:visible > .title', { hasText: title }).last().click()
    await this.page.getByText(name, { exact: true }).filter({ visible: true }).last().click()
  }

  /** Chooses an option from the sheet that a row, or a menu such as "更多", opens. */
  async choose(title: string, option: string) {
    await this.page
      .getByRole('button', { name: new RegExp(`^${title}`) })
      .last()
      .click()
    await this.page.getByRole('dialog').getByRole('button', { name: option, exact: true }).click()
  }

  /** Saves and audits the bill, and returns its number. `confirm` is for kinds that ask the user before the audit. */
  async saveAndAudit({ confirm = false } = {}): Promise<string> {
    await this.press('保存')
    await this.press('审核')
    if (confirm)
      await this.page.getByRole('dialog').filter({ hasText: '确定要审核' }).getByRole('button').last().click()
    const head = this.page.locator('header:visible', { hasText: '基本信息' })
    await head.getByText('已审核').waitFor()
    return /[A-Z]+\d+/.exec(await head.innerText())![0]
  }

  async callIn(kind: string, orderNumber: string) {
    await this.choose('调单', `调用${kind}`)
    await this.page.getByText(orderNumber).filter({ visible: true }).click()
    await this.press('选择单据')
    await this.page.locator('article:visible').first().waitFor()
  }

  /** Adds the first goods that the search finds. On a bill with two lists, `list` is the index of the one to add to. */
  async addGoods(name: string, list = 0) {
    await this.page.getByRole('button', { name: '选择商品' }).nth(list).click()
    await this.phone.shows('pages/goods_info/goods_select')
    await this.page.getByPlaceholder('请输入商品名称').last().fill(name)
    await this.page.keyboard.press('Enter')
    await this.phone.settles()
    await this.page.locator('.entry:visible .lucide-plus').first().click()
    await this.press('确定')
  }

  async editLine(name: string, fields: Record<string, string>) {
    await this.page.getByText('基本信息').last().scrollIntoViewIfNeeded()
    await this.page.locator('article:visible', { hasText: name }).click()
    await this.press('展开')
    for (const [title, value] of Object.entries(fields)) await this.enter(title, value)
    await this.page.locator('article:visible').getByRole('button', { name: '确定' }).click()
  }
}

export async function stockOf(phone: Phone, name: string): Promise<number> {
  await phone.open('pages/baobiao/ReportClassification/WarehouseInventoryQuery/WarehouseInventoryQuery')
  await phone.page.getByPlaceholder('请输入商品名称').last().fill(name)
  await phone.page.keyboard.press('Enter')
  await phone.settles()
  return parseFloat(await phone.page.locator('.list-row:visible', { hasText: name }).locator('b').innerText())
}
