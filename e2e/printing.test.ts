/*
 * Prints sales deliveries over Bluetooth and through a cloud printer, and checks when printing is
 * offered and when it is refused. Bluetooth data ends in a `SimulatedPrinter`, whose pieces and
 * paper the test reads, while cloud jobs are observed as requests that the page sends.
 * `openDelivery` starts from a saved bill and `enterDelivery` from an unsaved one. Both sign in
 * and leave the delivery in view, which `fromMore` needs for its menu.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { EditedGoods } from '@rules/goods/types'
import { expect } from 'vitest'
import { line, receiptRequest } from '../server/testing'
import { BillPage } from './billPage'
import { connect } from './client'
import { test, type Phone } from './harness'
import { SimulatedPrinter } from './printer'

const delivery = 'pages/salesBills/salesDelivery/salesDelivery'
const preview = 'pages/salesBills/printPreview/index'
const connection = 'pages/printSet/bluetoothConnect'

async function fromMore(phone: Phone, entry: string) {
  await phone.press('更多')
  await phone.press(entry)
}

/** Opens the newest delivery, and returns its number and its total. */
async function openDelivery(phone: Phone) {
  await phone.signIn()
  await phone.open(delivery)
  await fromMore(phone, '上一单')
  // The page can be there before its bill is loaded. Reading the text without this wait could find
  // no number, and the destructuring below would throw.
  await phone.page
    .locator(`[data-page="${delivery}"]`)
    .getByText(/^XSCKD/)
    .waitFor()
  const [number] = /XSCKD\d+/.exec(await phone.page.locator(`[data-page="${delivery}"]`).innerText())!
  // Thousands separators stay in the returned total, as in '1,234.50'.
  const [due] = /[\d,]+\.\d\d/.exec(await phone.page.locator('footer:visible .amount').innerText())!
  return { number, due }
}

/** Enters a new delivery with one goods, which is not saved yet. */
async function enterDelivery(phone: Phone) {
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open(delivery)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  return bill
}

test(
  'a delivery is printed with its template, and the user is told if the connection breaks',
  { timeout: 40_000 },
  async ({ phone }) => {
    const { page } = phone
    // The printer has to exist before the page searches for a device, because it also answers the
    // browser's device prompt.
    const printer = await SimulatedPrinter.create(phone)
    const { number, due } = await openDelivery(phone)
    await fromMore(phone, '打印')
    await phone.press('蓝牙打印')
    await page.getByRole('button', { name: '80mm' }).click()
    await phone.press('开始搜索')
    await phone.showsMessage('打印机已连接')

    await phone.shows(preview)
    await page.getByText('未查询到模板，是否去设置？').waitFor()
    await phone.press('确定')
    await page.getByRole('button', { name: '商品明细' }).click()
    // Three columns are chosen already, so a fourth is refused. The next click takes 单价 away,
    // which leaves the three columns of the header line expected below.
    await page.getByRole('checkbox', { name: '税率%' }).click()
    await phone.showsMessage('最多可选择3个！')
    await page.getByRole('checkbox', { name: '单价', exact: true }).click()
    await page.getByLabel('底部欢迎语').fill('谢谢惠顾')
    await phone.press('保存')
    await page.getByLabel('小票').getByText('谢谢惠顾').waitFor()

    // Prints once and returns when the button is enabled again. The printer's pieces must be empty
    // before the call, or the first wait would pass on old data.
    async function print() {
      await phone.press('打印')
      await expect.poll(() => printer.pieces.length).toBeGreaterThan(0)
      await page.locator(`[data-page="${preview}"] footer button:enabled`).waitFor()
    }
    await print()
    // Each piece but the last has 20 bytes: 45 bytes would arrive as 20, 20 and 5. A paper that
    // fits into one piece would leave the set empty and fail.
    expect(new Set(printer.pieces.slice(0, -1).map(({ length }) => length))).toEqual(new Set([20]))
    const lines = [
      `单据编号：${number}`,
      '商品名称 @280 数量 @420 金额',
      `应收金额：${due.replaceAll(',', '')}`,
      '谢谢惠顾',
    ]
    expect(printer.takePaper()).toEqual(expect.arrayContaining(lines))

    // The printer keeps three pieces, refuses the fourth and then breaks the connection.
    printer.lostAfter = 3
    await print()
    await phone.showsMessage('打印未完成')
    // `splice` also empties the printer, as `print` needs it for the next attempt.
    expect(printer.pieces.splice(0)).toHaveLength(3)
    // The app must forget the device after the failure. That is why the next tap on 打印 leads to
    // the connection page instead of printing.
    await expect.poll(() => page.evaluate(() => localStorage.BLUETOOTH_DEVICE_ID)).toBeUndefined()

    printer.lostAfter = Infinity
    // This is a plain tap and not `print()`, since no data arrives before a device is chosen
    // again.
    await phone.press('打印')
    await phone.shows(connection)
    await page.getByRole('button', { name: SimulatedPrinter.title }).click()
    await phone.shows(preview)
    await print()
    expect(printer.takePaper()).toEqual(expect.arrayContaining(lines))
  },
)

test('a delivery is sent to a cloud printer, and only once after a double tap', async ({ phone }) => {
  const { page } = phone
  const jobs: Record<string, unknown>[] = []
  // Collects the bodies of the print job and of the record that is kept of it. The listener is set
  // before the dialog opens, so that no request is missed.
  page.on('request', (request) => /PrintRecord\/add$|\/print$/.test(request.url()) && jobs.push(request.postDataJSON()))
  const { number } = await openDelivery(phone)
  await fromMore(phone, '打印')
  await phone.press('云打印')
  await phone.press('新增云打印机')
  // The same value goes into all three fields, so the device number in the job is 'A1' as well.
  for (const title of ['打印机名称', '制造编号', '校验码']) await page.getByLabel(title).fill('A1')
  await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  await phone.showsMessage('保存成功')

  await fromMore(phone, '打印')
  await phone.press('云打印')
  await page.getByRole('radio', { name: 'A1 本地服务器只保存打印任务' }).check()
  await phone.press('完成')
  await page.getByRole('button', { name: '确定' }).dblclick()
  await phone.showsMessage('打印任务已发送')
  // A second job from the double tap would have to show up by now, before the requests are
  // counted.
  await phone.settles()
  const job = { deviceIds: 'A1', printType: 1, htmlCode: expect.stringContaining(`单据编号：${number}`) }
  // `toMatchObject` also compares the length of arrays, so a repeated job or record would fail
  // here.
  expect(jobs).toMatchObject([job, { ...job, appFlag: 0 }])
})

test('an opened line shows all of its colours, and its paper breaks no size', async ({ server, phone }) => {
  const { page } = phone
  const { call } = await connect(server)
  const { path, page: editor } = billKinds[billTypes.receipt]
  const query = { pageSize: 1000 }
  const { records } = await call<{ records: EditedGoods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', query)
  // The goods must have both colours and sizes, as the two lists of ids are split below.
  const { id, goodsName, goodsManyNorms, ...goods } = records.find((one) => one.goodsName.includes('工作服'))!
  const [colors, sizes] = [goods.specialFunctionColorId, goods.specialFunctionSizeId].map((ids) => ids!.split(','))
  // One entry for each pair of colour and size: 2 colours and 3 sizes give 6 entries of 100, and
  // the line gets their sum of 600.
  const attributeOrderInfoRequest = colors.flatMap((colorId) =>
    sizes.map((sizeId) => ({ goodsId: id, colorId, sizeId, number: 100 })),
  )
  const count = attributeOrderInfoRequest.length
  const sent = line(id, 100 * count, 1, { unit: goodsManyNorms[0].unit, attributeOrderInfoRequest })
  const { buyOrderPage } = await call<{ buyOrderPage: { id: string } }>(
    'POST',
    `${path}/add`,
    receiptRequest('1', [sent]),
  )
  await call('POST', '/hmxCloudPrint/hmxCloudPrint/add', { name: '办公室', deviceId: 'A2', checkCode: '1' })

  await phone.signIn()
  // The table writes page paths with a leading slash, `phone.open` takes them without it.
  await phone.open(editor.slice(1), { id: buyOrderPage.id })
  await page.locator('article:visible', { hasText: goodsName }).click()
  await phone.press('展开')
  expect(await page.locator('article:visible').getByText(/×100/).count()).toBe(count)

  await fromMore(phone, '打印')
  await phone.press('云打印')
  await page.getByRole('radio', { name: '办公室' }).check()
  await phone.press('完成')
  const [job] = await Promise.all([page.waitForResponse(/\/print$/), phone.press('确定')])
  // The document of the job is laid out in a page of its own, so that real line breaks can be
  // measured.
  const paper = await page.context().newPage()
  await paper.setContent(job.request().postDataJSON().htmlCode)
  const lines = await paper.getByText(/×100/).evaluateAll((parts) =>
    parts.map((part) => {
      const text = document.createRange()
      text.selectNodeContents(part)
      // A range has one rectangle for each line its text runs over, so a text that is broken once
      // gives 2.
      return text.getClientRects().length
    }),
  )
  // Compares two things at once: each combination is on the paper, and each stands on a single
  // line.
  expect(lines).toEqual(Array(count).fill(1))
})

test('papers of a bill page that stays open name customers that were added after its first paper', async ({
  server,
  phone,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  const papers: string[] = []
  page.on('request', (request) => request.url().endsWith('/print') && papers.push(request.postDataJSON().htmlCode))
  const bill = await enterDelivery(phone)
  for (const customer of ['滨江建筑劳务队', '新开的店']) {
    // The first round prints the bill that `enterDelivery` prepared. In the second, the customer
    // is added behind the back of the open page, which starts a new bill without a reload.
    if (papers.length) {
      await call('POST', '/hmxCompany/hmxCompany/add', { companyName: customer, companyPhone: '13900000001' })
      await phone.press('新增')
      await bill.choosePartner('客户', customer)
      await bill.addGoods('万向脚轮 3寸')
    }
    await phone.press('保存')
    await page.locator('header:visible').getByText('待审核').waitFor()
    await fromMore(phone, '打印')
    for (const name of ['云打印', '完成', '确定']) await phone.press(name)
    // In the second round the last paper is at first still the old one. It names the other
    // customer, so the poll goes on until the new paper is sent.
    await expect.poll(() => papers.at(-1)).toContain(`客户名称：${customer}`)
  }
  expect(papers[1]).toContain('13900000001')
})

test('with the right parameters, printing is offered after a delivery is saved and after it is audited', async ({
  phone,
}) => {
  const { page } = phone
  await enterDelivery(phone)
  await phone.switchOn('print_after_save_sale', 'print_after_verify')
  const choice = page.getByRole('button', { name: '蓝牙打印' })
  for (const command of ['保存', '审核']) {
    await phone.press(command)
    await choice.waitFor()
    await phone.press('取消')
    // The choice must be gone before the next command, or the next wait would find the old one.
    await choice.waitFor({ state: 'hidden' })
  }
})

test('a bill that was changed since its save is neither printed, shared nor checked before it is saved again', async ({
  phone,
}) => {
  const { page } = phone
  const bill = await enterDelivery(phone)
  await phone.press('保存')
  await phone.showsMessage('新增成功！')
  await bill.enter('整单优惠', '1')
  // The uses are functions, so each starts in its own turn and not while the list is built.
  for (const use of [() => fromMore(phone, '打印'), () => fromMore(phone, '单据核对'), () => phone.press('分享')]) {
    await use()
    await phone.showsMessage('请先保存！')
  }
  await phone.press('保存')
  await phone.showsMessage('修改成功！')
  await fromMore(phone, '打印')
  await page.getByRole('button', { name: '蓝牙打印' }).waitFor()
})
