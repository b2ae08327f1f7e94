/*
 * Plays out what happens to one tab when a second tab of the same browser signs out, switches
 * account book, signs in as somebody else or saves other settings. The first tab is driven through
 * `phone` and the second is a plain Playwright page, so helpers that need only a page work in
 * both. Both tabs belong to one browser context and therefore share cookies and local storage.
 * Each test signs in before it opens the second tab, then acts in one tab and checks what the
 * other has kept or taken over.
 */
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Page } from 'playwright-core'
import { expect } from 'vitest'
import { BillPage } from './billPage'
import { connect } from './client'
import { owner, Phone, test } from './harness'
import { samplePassword } from './server'

const account = '/accountbookinfo/hmxAccountBook'
const delivery = 'pages/salesBills/salesDelivery/salesDelivery'

/** Opens a second tab of the same browser, which starts with the session of the first. */
async function openSecondTab({ page }: Phone): Promise<Page> {
  const other = await page.context().newPage()
  await other.goto(page.url())
  // The new tab is expected on the home page even if the first one shows a delivery, so callers
  // must have signed in before.
  await other.locator('[data-page="pages/home/home"]').waitFor()
  return other
}

async function signOut(tab: Page) {
  await tab.evaluate(() => openPage!('pages/wode/setting'))
  await tab.getByRole('button', { name: '退出当前账号' }).click()
  await tab.getByRole('dialog').getByRole('button', { name: '确定' }).click()
  // Waiting for the login button ensures that the session has ended before the first tab goes on.
  await tab.getByRole('button', { name: '登录', exact: true }).waitFor()
}

/** Fills in a delivery without saving it, and opens a second tab of the same browser. */
async function typeDelivery(phone: Phone) {
  await phone.signIn()
  await phone.settles()
  await phone.open(delivery)
  const bill = new BillPage(phone)
  await bill.choosePartner('客户', '滨江建筑劳务队')
  await bill.addGoods('万向脚轮 3寸')
  const other = await openSecondTab(phone)
  return { bill, other }
}

test('an unsaved bill is kept when the user signs out in another tab', async ({ phone }) => {
  const { bill, other } = await typeDelivery(phone)
  await signOut(other)

  // The first tab has not been touched since the sign-out, so it meets the ended session only when
  // it saves.
  await bill.press('保存')
  await phone.showsMessage('登录已过期')
  expect((await phone.takeErrors()).join()).toContain('401')
  await phone.enter(owner, samplePassword)
  await phone.shows(delivery)
  // Nothing is typed again after signing in, so this succeeds only if customer and goods are still
  // in the bill.
  await bill.saveAndAudit()
})

test('goods that were scanned when the session had ended are named after signing in', async ({ phone }) => {
  const { page } = phone
  const { other } = await typeDelivery(phone)
  await signOut(other)
  const barCode = '6901234567890'
  // Imitates a scanner: 13 digits and Enter arrive as key events on the body, without any input
  // field in focus.
  await page.evaluate(
    (keys) => keys.forEach((key) => document.body.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))),
    [...barCode, 'Enter'],
  )
  await phone.showsMessage('登录已过期')
  expect((await phone.takeErrors()).join()).toContain('401')
  await phone.enter(owner, samplePassword)
  await phone.shows(delivery)
  await page.getByRole('dialog').filter({ hasText: '扫描的商品没有加入' }).getByText(barCode).waitFor()
})

test('a bill stays in its account book when another tab switches to a different one', async ({ phone, server }) => {
  const [ownBook, otherBook] = ['青禾五金批发', '青禾五金城南店']
  const { bill, other } = await typeDelivery(phone)
  // The button with the name of the current book opens the dialog in which the other one is
  // chosen.
  await other.getByRole('button', { name: ownBook }).click()
  await other.getByRole('dialog').getByText(otherBook).click()
  await other.locator('.book', { hasText: otherBook }).waitFor()

  const number = await bill.saveAndAudit()
  const { call } = await connect(server)
  const books = await call<{ id: string; companyName: string }[]>('GET', `${account}/getAccountBookByUserId/1`)
  // Asks both books for the number of the saved delivery. It must be found once in the book where
  // it was typed and not at all in the other.
  const found = books.map(async ({ id, companyName }) => {
    const request = { accountBookId: id, orderType: 6, orderNumber: number }
    return [
      companyName,
      (await call<{ total: number }>('GET', `${billKinds[billTypes.delivery].path}/queryPageList`, request)).total,
    ]
  })
  expect(Object.fromEntries(await Promise.all(found))).toEqual({ [ownBook]: 1, [otherBook]: 0 })

  await bill.press('返回')
  await phone.settles()
  await phone.button(ownBook).waitFor()
  await other.reload()
  await other.locator('.book', { hasText: otherBook }).waitFor()

  // The reloaded tab stays in its book, too, and what belongs to the device is known in both.
  const width = (page: Page) => page.evaluate(() => tabStorage!.get('paperWidth'))
  // The first tab must see the new width without a reload; polling allows for the delay between
  // the tabs.
  await other.evaluate(() => tabStorage!.set('paperWidth', '80'))
  await expect.poll(() => width(phone.page)).toBe('80')
  await phone.page.reload()
  await phone.button(ownBook).waitFor()
  expect(await width(phone.page)).toBe('80')
  await phone.settles()
  await phone.button(ownBook).waitFor()
})

test('a reloaded tab keeps its user after another one has signed in elsewhere', async ({ phone }) => {
  await phone.signIn()
  await phone.settles()
  const other = await openSecondTab(phone)
  // Set before the other user signs in, so that the last check shows that the width outlasts both
  // that and the reload.
  await other.evaluate(() => tabStorage!.set('paperWidth', '80'))
  await phone.open('pages/login/login')
  await phone.enter('13800000001', samplePassword)
  await phone.shows('pages/home/home')

  const user = (page: Page) => page.evaluate(() => tabStorage!.get('username'))
  // A reload discards what the tabs hold in memory, so each has to find its own user again.
  for (const page of [other, phone.page]) {
    await page.reload()
    await page.locator('[data-page="pages/home/home"]').waitFor()
  }
  expect([await user(other), await user(phone.page)]).toEqual([owner, '13800000001'])
  expect(await other.evaluate(() => tabStorage!.get('paperWidth'))).toBe('80')
})

test('the columns of a bill can still be changed after somebody else has changed them', async ({ phone }) => {
  await phone.signIn()
  await phone.settles()
  const other = await openSecondTab(phone)
  const column = (page: Page, name: string) => page.getByRole('dialog').getByRole('checkbox', { name, exact: true })
  async function hide(page: Page, name: string) {
    await column(page, name).uncheck()
    await page.getByRole('dialog').getByRole('button', { name: '保存' }).click()
  }
  // Both dialogs are open before either is saved, so the first tab still works with the columns
  // from before the change.
  for (const page of [phone.page, other]) {
    await page.evaluate((path) => openPage!(path), delivery)
    await page.getByRole('button', { name: '列配置' }).click()
    await column(page, '备注').waitFor()
  }
  await hide(other, '备注')
  await column(other, '备注').waitFor({ state: 'hidden' })

  await hide(phone.page, '规格')
  await phone.showsMessage('已被他人修改')
  // After the refusal the dialog takes over the column hidden in the other tab. Saving again
  // before that could be refused once more.
  await expect.poll(() => column(phone.page, '备注').isChecked()).toBe(false)
  // `uncheck` does nothing to a box that is already clear, so this works whether or not the
  // refusal has reset the choice.
  await hide(phone.page, '规格')
  await phone.showsMessage('操作成功')
})

async function exportIn(page: Page): Promise<string> {
  await page.evaluate(() => openPage!('pages/opening/qichuzhanghuyue'))
  // The wait for the download starts together with the click, as an event fired before the wait
  // would be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), page.getByRole('button', { name: '导出' }).click()])
  await page.waitForFunction(() => messages.includes('导出成功'))
  return file.suggestedFilename()
}

test('an exported file is kept when another user exports in another tab', async ({ phone }) => {
  await phone.signIn()
  await phone.settles()
  const other = await openSecondTab(phone)
  // The file name is kept because the button that offers this export again is found by it.
  const name = await exportIn(other)
  await phone.open('pages/login/login')
  await phone.enter('13800000001', samplePassword)
  await phone.shows('pages/home/home')
  await exportIn(phone.page)

  await other.evaluate(() => openPage!('pages/kefu/kefu'))
  await Promise.all([other.waitForEvent('download'), other.getByRole('button', { name }).click()])
})

test('the paper width that is chosen in one tab stays, though another tab shows the former one', async ({ phone }) => {
  await phone.signIn()
  await phone.settles()
  const settings = 'pages/printSet/bluetoothConnect'
  await phone.open(settings)
  // Opened while the first tab already shows the settings, which therefore still display the
  // former width when the second tab changes it.
  const other = await openSecondTab(phone)
  await other.evaluate((path) => openPage!(path), settings)
  await other.getByText('80mm').click()
  await other.close()
  await phone.settles()
  // Read directly from local storage, where the value is JSON, hence the quotes within the string.
  expect(await phone.page.evaluate(() => localStorage.paperWidth)).toBe('"80"')
})
