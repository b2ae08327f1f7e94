/*
 * Collects money from customers and compares what the bills, the pages and the cash account say
 * about it. The first test follows one delivery on credit until nothing is owed, and its steps
 * build on each other: each collection needs the balance that the one before has left. The second
 * test checks that the date on the page is the date of the booked settlement. `BillPage` operates
 * the pages, and the server is asked directly for the cash balance.
 */
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { test } from './harness'

const collection = 'pages/paymentBills/billCollectionSettlement'

test('a sale on credit is collected in two parts', { timeout: 60_000 }, async ({ phone, server }) => {
  const { page } = phone
  const { call } = await connect(server)
  const customer = '赊账五金店'
  // A new customer has no other open bills, so the amounts below and the empty list at the end
  // concern this delivery alone.
  await call('POST', '/hmxCompany/hmxCompany/add', { companyName: customer, hmxCompanyNatureId: '2' })
  async function cash() {
    const report = '/financialstatements/cashBankStatistics/countCashBankStatistics'
    const { records } = await call<{ records: { id_dictText: string; balance: number }[] }>('POST', report)
    return records.find(({ id_dictText }) => id_dictText === '门店现金')!.balance
  }
  const before = await cash()
  await phone.signIn()
  const bill = new BillPage(phone)

  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await bill.choosePartner('客户', customer)
  await bill.addGoods('砂纸 80目')
  // 2 × 50.25 makes 100.50. With 0 paid at once, all of it remains to be collected.
  await bill.editLine('砂纸', { 数量: '2', 单价: '50.25' })
  await bill.enter('本次收款', '0')
  const delivery = await bill.saveAndAudit()
  const open = page.locator('article:visible', { hasText: delivery })

  async function collect(amount: string) {
    await bill.choosePartner('客户', customer)
    await bill.press('添加帐户')
    await bill.choose('帐户名称', '门店现金')
    await page.getByRole('dialog').getByPlaceholder('请输入金额').fill(amount)
    // The difference is the width by which the rows could be moved sideways, and must be 0.
    const slides = await page
      .getByRole('dialog')
      .locator('.content')
      .evaluate((rows) => rows.scrollWidth - rows.clientWidth)
    expect(slides).toBe(0)
    await bill.press('确定')
  }

  await phone.open(collection)
  await collect('60')
  // The 60 are in the cash account but not yet assigned to a bill, so saving is refused.
  await bill.press('保存')
  await phone.showsMessage('请先选择核销应收明细')
  await bill.enter('本次收款', '60')
  // Only a typed amount is asked about before it is overwritten.
  await bill.press('自动分配')
  // Declining keeps the typed 60.
  await bill.press('取消')
  await bill.press('查看应收款')
  await phone.shows('pages/salesBills/salesDelivery/salesDelivery')
  await page.locator('header:visible', { hasText: delivery }).waitFor()
  // The settlement is not saved yet. Its entries must survive the look at the delivery, because
  // they are saved next.
  await page.goBack()
  await phone.shows(collection)
  await bill.saveAndAudit()

  await bill.press('新增')
  await collect('40')
  // Of 100.50, the first 60 are settled, which leaves 40.50.
  await expect.poll(() => open.innerText()).toMatch(/已结销\s*￥60.00\s*剩余金额\s*￥40.50/)
  // 40 in cash and a discount of 0.50 cover the remaining 40.50. No amount was typed into the bill
  // this time, so the allocation goes ahead without a question.
  await bill.enter('整单优惠', '0.5')
  await bill.press('自动分配')
  await phone.showsMessage('系统已自动分配应收款！')
  await bill.saveAndAudit()
  await page.goBack()
  await bill.row('本次欠款').getByText('￥0.00').waitFor()

  await phone.open(collection)
  await bill.choosePartner('客户', customer)
  await phone.settles()
  // `count()` does not wait, hence the `settles` before it.
  expect(await open.count()).toBe(0)
  // 60 + 40 came in as cash; the discount brings none. `toBeCloseTo` tolerates rounding in the
  // sums.
  expect(await cash()).toBeCloseTo(before + 100)
})

test('a settlement is booked on the day that its page shows, also if 补单 was switched on and off', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open(collection)
  const date = () => bill.row('收款日期').innerText()
  const today = await date()

  await bill.press('补单')
  await page.getByRole('button', { name: /^收款日期/ }).click()
  // A day in another year differs from today whatever day and month the picker offers.
  const lastYear = String(new Date().getFullYear() - 1)
  await page.locator('.van-popup:visible').getByText(lastYear, { exact: true }).click()
  await bill.press('确认')
  await expect.poll(date).not.toBe(today)
  await bill.press('补单')
  // Taken after 补单 is switched off again. The test doesn't demand a certain day, just that the
  // audited settlement still shows this one.
  const shown = await date()

  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.choose('收款类型', '客户预付款')
  await bill.press('添加帐户')
  await bill.choose('帐户名称', '门店现金')
  await page.getByRole('dialog').getByPlaceholder('请输入金额').fill('100')
  await bill.press('确定')
  await bill.saveAndAudit()
  expect(await date()).toBe(shown)
})
