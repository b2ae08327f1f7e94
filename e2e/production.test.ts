/*
 * Takes goods through production and disassembly, and checks the effect on the stock. The first
 * test hands the number of each audited bill to the next one: order, plan, picking, return and
 * finished goods. `callIn` draws the earlier bill into the new one by that number, so the order of
 * the steps cannot change. Stocks are compared with those at the start, not with fixed amounts.
 */
import { expect } from 'vitest'
import { BillPage, stockOf } from './billPage'
import { test, type Phone } from './harness'

const folder = 'pages/productionManage'

/** Calls in the whole bill of this number. */
async function callIn(phone: Phone, kind: string, orderNumber: string) {
  // The editor of the new bill must be open already. The row is found by the number, so the bill
  // that is called in must have been saved.
  const bill = new BillPage(phone)
  await bill.choose('调单', `调用${kind}`)
  await phone.page.locator('article:visible', { hasText: orderNumber }).getByText('已选').click()
  await bill.press('选择')
}

test(
  'an order is planned, its materials are picked by a template, and the product is finished',
  { timeout: 60_000 },
  async ({ phone }) => {
    await phone.signIn()
    const [product, material] = ['成套配电箱 8回路', '空气开关 1P 16A']
    const before = [await stockOf(phone, product), await stockOf(phone, material)]
    const bill = new BillPage(phone)

    await phone.open('pages/salesBills/salesOrder/salesOrder')
    await bill.choosePartner('客户', '滨江建筑劳务队')
    await bill.addGoods(product)
    await bill.editLine(product, { 数量: '3' })
    const order = await bill.saveAndAudit()

    await phone.open(`${folder}/productionPlan/productionPlan`)
    await callIn(phone, '销售订单', order)
    await expect.poll(() => bill.row('客户').innerText()).toContain('滨江建筑劳务队')
    const plan = await bill.saveAndAudit()

    await phone.open(`${folder}/productionPicking/productionPicking`)
    await callIn(phone, '生产计划单', plan)
    // The product has a template, and confirming this question fills in its materials.
    await phone.page.getByText(`商品"${product}"存在生产模板`).waitFor()
    await bill.press('确定')
    const taken = () => phone.page.locator('article:visible', { hasText: material }).innerText()
    // Each product needs 4 of the material, so the 3 that were ordered need 12.
    await expect.poll(taken).toContain('12.00只')
    // The materials know their product also after the bill was saved.
    for (const [quantity, needed] of [
      ['2', '8.00只'],
      ['3', '12.00只'],
    ]) {
      await bill.press('保存')
      await phone.settles()
      await phone.page.locator('article:visible', { hasText: product }).click()
      await bill.press('展开')
      await phone.page.getByLabel('数量', { exact: true }).last().fill(quantity)
      // Leaving the field completes the input before the material is compared.
      await phone.page.keyboard.press('Tab')
      await expect.poll(taken).toContain(needed)
    }
    const picking = await bill.saveAndAudit()
    await phone.open(`${folder}/productionPicking/productionPicking`)
    await callIn(phone, '生产计划单', plan)
    // The plan was picked in full above, so calling it in again warns about a repetition.
    // Cancelling leaves the first picking as the only one.
    await phone.page.getByText(`${product}已在${picking}中，会重复。`).waitFor()
    await bill.press('取消')

    // Calls one material of the picking into a new return. It runs twice: the first return is
    // completed, the second just has to cause the warning.
    async function returnMaterial() {
      await phone.open(`${folder}/productionReturn/productionReturn`)
      await bill.choose('调单', '调用生产领料单')
      await phone.page.getByText(picking).filter({ visible: true }).click()
      await phone.page.getByRole('dialog').getByText(material).click()
      await bill.press('确定')
      await bill.press('选择')
    }
    await returnMaterial()
    await bill.press('编辑')
    // Of the 12 pieces that were picked, 4 go back.
    await bill.enter('数量', '4')
    await bill.press('保存')
    await phone.showsMessage('商品编辑成功')
    const returned = await bill.saveAndAudit()
    await returnMaterial()
    await phone.page.getByText(`${material}已在${returned}中，会重复。`).waitFor()
    await bill.press('取消')

    await phone.open(`${folder}/finishedProductWarehousing/finishedProductWarehousing`)
    await callIn(phone, '生产计划单', plan)
    // Just 2 of the 3 planned products are finished, so that the plan stays partly open.
    await bill.editLine(product, { 数量: '2' })
    await bill.saveAndAudit()

    // The product gains the 2 that were finished. The material loses 12 and gets 4 back, which
    // makes 8.
    expect([await stockOf(phone, product), await stockOf(phone, material)]).toEqual([before[0] + 2, before[1] - 8])
    await phone.open(`${folder}/productionPlan/productionPlan`)
    await bill.choose('更多', '上一单')
    // The plan counts products, not materials: 3 were picked for, 2 are finished, 1 is left.
    await phone.page.getByText('已领料 3.00 · 已完工 2.00 · 未完工 1.00').waitFor()
  },
)

test(
  'goods are disassembled by a template, and the bill is saved as a new template',
  { timeout: 60_000 },
  async ({ phone }) => {
    await phone.signIn()
    const bill = new BillPage(phone)
    // The pliers are one of the parts that the set is taken apart into.
    const before = await stockOf(phone, '钢丝钳 175mm')

    await phone.open('pages/stockManage/stockBill/billDisassemble')
    await bill.press('生产模板')
    await bill.press('选择家用工具套装模板')
    await bill.enter('拆装数量', '2')
    await bill.press('选择')
    await bill.choose('拆前仓库', '文三路主仓')
    await bill.choose('拆后仓库', '文三路主仓')
    await bill.press('保存')
    await phone.page.getByText('是否将本次操作保存为模板').waitFor()
    await bill.press('确定')
    await phone.showsMessage('保存模板成功')
    await bill.press('审核')
    await phone.page.locator('header:visible', { hasText: '基本信息' }).getByText('已审核').waitFor()
    // Two sets were taken apart, and each gives one pair of pliers.
    expect(await stockOf(phone, '钢丝钳 175mm')).toBe(before + 2)

    await phone.open(`${folder}/productionTemplate/productionTemplate`)
    await phone.page.getByText('家用工具套装 6件拆装模板').click()
    await bill.press('编辑')
    await phone.page.locator('article:visible', { hasText: '钢丝钳' }).click()
    await bill.press('展开')
    await bill.enter('数量', '2')
    await bill.enter('单价', '10')
    await bill.press('保存')
    await phone.shows(`${folder}/productionTemplate/productionTemplateDetail`)
    // Shows the price of 10 and the quantity of 2 that were entered above, so the detail page has
    // the saved values.
    await phone.page.getByText('￥10.00 * 2把').filter({ visible: true }).waitFor()
  },
)
