/*
 * Browser tests that follow amounts of money from the field where they are typed to the place
 * where they are reported or stored. They enter bills through BillPage and check the result in a
 * report, on the page or by a direct call to the server. Where a test needs data of its own, it
 * creates them by such calls before the phone signs in.
 */
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'

const reports = 'pages/baobiao/ReportClassification'

/**
 * Dialogs can lie over one another, so the last visible one in the document is taken.
 */
const sheetOf = ({ page }: Phone) => page.getByRole('dialog').filter({ visible: true }).last()

test('an expense with a new name is posted and appears in the report', { timeout: 60_000 }, async ({ phone }) => {
  await phone.signIn()
  const bill = new BillPage(phone)
  await phone.open('pages/paymentBills/billGeneralSettlement')
  await bill.choose('付款账户', '门店现金')
  await bill.press('添加费用')
  await sheetOf(phone).getByLabel('费用名称').fill('修车费')
  // The expense is -100.3 and the discount below 0.1. The report is expected to show 100.3 - 0.1 =
  // 100.20, without a minus sign.
  await sheetOf(phone).getByLabel('金额').fill('-100.3')
  await bill.press('确定')
  await phone.page.getByText('共计：1种').waitFor()
  await bill.enter('优惠金额', '0.1')
  await bill.saveAndAudit()

  await phone.open(`${reports}/collectAndPayStatistics/collectAndPayStatistics`)
  expect(await phone.rows('修车费').locator('b').innerText()).toBe('￥100.20')
})

test('names that are corrected or deleted while an expense is added are not stored again', async ({
  phone,
  server,
}) => {
  const { call } = await connect(server)
  const path = '/costOrder/hmxGeneralCostName'
  // Both names begin with 洗车, which lets the last check pick them out from the other names on the
  // server.
  for (const costName of ['洗车废', '洗车多余']) await call('POST', `${path}/add`, { costName, costNameType: '1' })
  await phone.signIn()
  const bill = new BillPage(phone)
  // Found by its text, because the sheet of the expense is a dialog too and stays open behind it.
  const names = phone.page.getByRole('dialog').filter({ hasText: '编辑费用名称' })
  // The name is picked for the expense first and edited afterwards, so the change concerns a name
  // that the open sheet already uses.
  const pickAndEdit = async (name: string) => {
    await bill.press(name)
    await bill.press('编辑')
    await names.getByRole('button', { name }).click()
  }
  await phone.open('pages/paymentBills/billGeneralSettlement')
  await bill.press('添加费用')
  await pickAndEdit('洗车多余')
  await names.getByRole('button', { name: '删除' }).click()
  await phone.showsMessage('删除成功！')
  await names.getByRole('button', { name: '取消' }).click()
  await names.waitFor({ state: 'hidden' })
  // The picked name has just been deleted. If the sheet still held it, confirming would add the
  // expense and could store the name again.
  await bill.press('确定')
  await phone.showsMessage('请选择费用！')

  await pickAndEdit('洗车废')
  await names.getByLabel('名称').fill('洗车费')
  await bill.press('确定')
  await phone.showsMessage('修改成功！')
  await sheetOf(phone).getByLabel('金额').fill('200')
  await bill.press('确定')
  await phone.page.getByText('共计：1种').waitFor()

  const { records } = await call<{ records: { costName: string }[] }>('GET', `${path}/list`, { costNameType: '1' })
  // Only the corrected name may remain: neither its old spelling nor the deleted one has come
  // back.
  expect(records.map(({ costName }) => costName).filter((name) => name.startsWith('洗车'))).toEqual(['洗车费'])
})

test(
  'the page of an adjustment still shows the same one after un-audit, change and audit',
  { timeout: 60_000 },
  async ({ phone, server }) => {
    const { call } = await connect(server)
    const path = '/hmxShouldCollectionPayChange/hmxShouldCollectionPayChange'
    const query = { orderType: 22, orderFlag: 2 }
    // An existing adjustment supplies the id of a company for the new ones.
    const [oldest] = (await call<{ records: Record<string, string>[] }>('GET', `${path}/queryPageList`, query)).records
    const written = {
      orderType: 22,
      companyId: oldest.companyId,
      remark: '对账',
      infoList: [{ feeTypeName: '抹零', feeMoney: 3 }],
    }
    const { id, billNumber } = await call<Record<string, string>>('POST', `${path}/add`, written)
    // A second adjustment with the same content follows, so the one under test is not the newest.
    // A page that fetched the latest adjustment after a command, instead of its own by id, would
    // show the wrong one.
    await call('POST', `${path}/add`, written)
    await call('GET', `${path}/audit`, { id })

    await phone.signIn()
    const bill = new BillPage(phone)
    await phone.open('pages/yingShouKuanJianShao/yingShouKuanJianShao', { id })
    await phone.page.getByText(billNumber).waitFor()
    await bill.choose('更多', '反审')
    await bill.press('确定')
    await phone.page.getByText('待审核').waitFor()
    // The amount has one decimal more than money allows; the stored total is expected to be 12.34,
    // not 12.35.
    await bill.editLine('抹零', { 金额: '12.345' })
    await bill.press('审核')
    // An audit is refused while the change is unsaved, since it would otherwise apply to the old
    // amount.
    await phone.showsMessage('请先保存。')
    await bill.press('保存')
    await phone.showsMessage('单据保存成功！')
    await bill.press('审核')
    await bill.press('确定')
    await phone.page.getByText('已审核').waitFor()
    expect(await call('GET', `${path}/queryById`, { id })).toMatchObject({ billStatus: '5', totalMoney: 12.34 })
  },
)

test(
  'a delivery is invoiced in part, and can be invoiced in full again once the invoice is void',
  { timeout: 60_000 },
  async ({ phone, server }) => {
    const { page } = phone
    const { call } = await connect(server)
    const customer = '要票五金店'
    await call('POST', '/hmxCompany/hmxCompany/add', { companyName: customer, hmxCompanyNatureId: '2' })
    await phone.signIn()
    const bill = new BillPage(phone)
    await phone.open('pages/salesBills/salesDelivery/salesDelivery')
    await bill.choosePartner('客户', customer)
    await bill.addGoods('砂纸 80目')
    // The delivery is worth 2 × 113 = 226. The invoice below covers 113 of it, which leaves 113
    // open.
    await bill.editLine('砂纸', { 数量: '2', 单价: '113' })
    const delivery = await bill.saveAndAudit()

    await phone.open('pages/invoice/outputInvoice')
    await bill.choose('更多', '打印')
    await phone.showsMessage('当前状态不允许打印!')
    await bill.enter('发票号码', '90001')
    await bill.choosePartner('供应商', customer)
    await bill.press('添加')
    await page.getByRole('checkbox', { name: delivery }).click()
    await bill.press('展开查看商品')
    await page.getByRole('checkbox', { name: '砂纸' }).click()
    await bill.press('确定')
    await page.getByLabel(/^开票金额/).fill('113')
    await bill.press('自动分配')
    await bill.row('不含税金额').getByText('￥113.00').waitFor()
    await bill.press('保存')
    await phone.showsMessage('新增成功！')

    await phone.open(`${reports}/InvoiceDetailsQuery/InvoiceDetailsQuery`)
    await bill.choose('发票明细查询', '发票明细查询（按商品）')
    // The s flag lets the dots run across the line breaks of the row's text.
    expect(await phone.rows(delivery).innerText()).toMatch(/未开完.*可开发票金额\s*￥226.*未开金额\s*￥113/s)
    await phone.rows(delivery).click()
    await bill.press('查看发票')
    await bill.press('作废')
    await page.getByText('已作废').waitFor()
    const query = { orderType: 6, invoiceType: '', orderNumber: delivery }
    // The void invoice gives its 113 back, so the full 226 can be invoiced again. The array also
    // requires that exactly one order is found.
    expect(await call('GET', '/hmxSaleStorehouseOrder/hmxSaleStorehouseOrder/list', query)).toMatchObject([
      { invoicableOrderAmount: 226 },
    ])
  },
)
