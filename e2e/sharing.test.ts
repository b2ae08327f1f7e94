/*
 * Shares a delivery in the ways the application offers and checks what comes out: the bytes of
 * downloaded files, the copied link, or the message shown where an outside service is needed. Most
 * tests begin with `openDelivery`, which signs in and opens an existing bill, and then use `share`
 * to choose a way. Where a file results, `downloaded` wraps the action that triggers it. The
 * settings for shared orders are saved and opened again to see whether they were kept.
 */
import { readFile } from 'node:fs/promises'
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { test, type Phone } from './harness'

const delivery = 'pages/salesBills/salesDelivery/salesDelivery'
const settings = 'pages/sharingSettings/sharingSettings'

/**
 * Goes from the new, empty bill to the one before it, so there is a saved delivery to share. Its
 * number is read from the page, because the files are named after it.
 */
async function openDelivery(phone: Phone) {
  const bill = new BillPage(phone)
  await phone.signIn()
  await phone.open(delivery)
  await bill.choose('更多', '上一单')
  const head = phone.page.locator(`[data-page="${delivery}"]`).getByText(/^XSCKD/)
  return { bill, number: /XSCKD\d+/.exec(await head.innerText())![0] }
}

async function share(bill: BillPage, way: string) {
  await bill.press('分享')
  await bill.press(way)
}

async function downloaded({ page }: Phone, action: () => Promise<void>) {
  // The wait begins before the action; a download that starts quickly would otherwise be missed.
  const [file] = await Promise.all([page.waitForEvent('download', { timeout: 20_000 }), action()])
  return { name: file.suggestedFilename(), content: await readFile(await file.path()) }
}

test('a delivery can be shared as spreadsheet, PDF, picture and link', { timeout: 60_000 }, async ({ phone }) => {
  const { page } = phone
  const { bill, number } = await openDelivery(phone)

  const workbook = await downloaded(phone, () => share(bill, '分享Excel'))
  // An xlsx file is a ZIP archive, and these begin with the letters PK.
  expect([workbook.name, workbook.content.toString('latin1', 0, 2)]).toEqual([`${number}.xlsx`, 'PK'])

  const pdf = await downloaded(phone, () => share(bill, '分享PDF'))
  expect(pdf.name).toBe(`${number}.pdf`)
  // Two hits in all, such as one page and one image. The `\b` keeps `/Type /Pages`, the list of
  // pages, from being counted.
  expect(pdf.content.toString('latin1').match(/\/Type \/Page\b|\/Subtype \/Image/g)).toHaveLength(2)

  // This way first shows the picture. The download starts with the second button, so that one
  // alone is wrapped.
  await share(bill, '分享图片')
  const picture = await downloaded(phone, () => bill.press('保存图片'))
  // In a PNG file, the four bytes from position 16 hold the width in pixels, highest byte first.
  expect([picture.name, picture.content.readUInt32BE(16)]).toEqual([`${number}.png`, 1012])
  await bill.press('返回')

  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await share(bill, '分享Html')
  await page.getByText('对方打开后看不到单据').waitFor()
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  const [, link] = /^青禾五金批发销售出库单(http\S+from=xsckd&aid=\d+&bid=\d+) 点击链接直接打开$/.exec(copied)!
  // Fetched by the test and not by the page, so the link is opened without the phone's session, as
  // a recipient would open it.
  expect(await (await fetch(link)).text()).toContain('本地服务器不在网页上显示单据')
  await bill.press('知道了')

  // Takes the rights away in the page's own storage, while the bill stays open.
  await page.evaluate(() => tabStorage!.set('menuPermissions', []))
  await bill.press('分享')
  await phone.showsMessage('未拥有成本价权限无法分享')
  // `isVisible` answers at once, so the check has to follow the message.
  expect(await page.getByText('分享Excel').isVisible()).toBe(false)
})

test(
  'functions that need a payment provider or a chat application tell the user so',
  { timeout: 40_000 },
  async ({ phone }) => {
    const { page } = phone
    const { bill } = await openDelivery(phone)
    const sees = (text: string) => page.getByText(text).waitFor()

    await bill.press('申请收款码')
    await expect.poll(() => page.getByLabel('手机号').inputValue()).toBe('13800000000')
    await bill.press('提交申请')
    await sees('不会转给客服')
    await bill.press('关闭')
    // The application is remembered: the second attempt shows its state instead of the form.
    await bill.press('申请收款码')
    await sees('已提交申请，请耐心等待')
    await bill.press('好的')

    await share(bill, '分享订单')
    await phone.shows(settings)
    await phone.settles()
    await bill.row('显示收款码').click()
    await bill.press('保存并预览效果')
    await sees('线上收款账户不存在')
    await bill.press('知道了')
    // Switches the payment code off again, as saving would otherwise stop at the missing account
    // once more.
    await bill.row('显示收款码').click()

    await bill.row('显示小程序商城二维码').click()
    await bill.press('设置')
    await bill.press('上传')
    // The wait for the file chooser has to begin before the press that opens it.
    const [chooser] = await Promise.all([page.waitForEvent('filechooser'), bill.press('上传')])
    await chooser.setFiles('public/icon-192.png')
    await bill.press('确定')
    await bill.press('确定')
    await bill.press('保存并预览效果')
    await page.getByRole('dialog', { name: '预览效果' }).getByRole('button', { name: '分享' }).click()
    await sees('当前环境不支持微信操作!')
    await bill.press('确定')

    await bill.press('返回')
    await share(bill, '分享订单')
    // The settings are opened anew, so the picture must come from what was saved.
    await page.getByAltText('小程序商城二维码').waitFor()
  },
)

test('without a speech service, the user is told so before speaking', async ({ phone }) => {
  const { page } = phone
  // With the microphone allowed, the missing speech service is the one reason left for a refusal.
  await page.context().grantPermissions(['microphone'])
  await phone.signIn()
  await phone.open('pages/AIInvoice/index')
  await phone.press('开始说话')
  await phone.showsMessage('服务器还没有设置语音识别')
  await page.getByText('点击开始说话').waitFor()
})

test('share settings whose reply is lost are read again before they can be saved', async ({ phone }) => {
  const { page } = phone
  const { bill } = await openDelivery(phone)
  const message = page.getByRole('switch', { name: '让客户留言' })
  const save = phone.button('保存并预览效果')
  await share(bill, '分享订单')
  await phone.shows(settings)
  // The button is enabled once the settings have been read. A click on the switch before that
  // could be overwritten by them.
  await save.and(page.locator(':enabled')).waitFor()
  await message.click()
  await save.click()
  await page.getByRole('dialog', { name: '预览效果' }).getByRole('button', { name: '分享' }).click()
  await bill.press('确定')
  await bill.press('返回')

  await page.route('**/getConfig*', (route) => route.abort())
  await share(bill, '分享订单')
  await phone.showsMessage('无法连接服务器')
  // While the stored settings are unknown, saving could replace them with defaults.
  expect(await save.isEnabled()).toBe(false)
  await page.unroute('**/getConfig*')
  // Nothing is pressed after the connection is back, so the page has to read the settings again by
  // itself.
  await save.and(page.locator(':enabled')).waitFor()
  expect(await message.getAttribute('aria-checked')).toBe('true')
  expect((await phone.takeErrors()).join()).toContain('getConfig')
})
