/*
 * Checks, in a browser page, the help assistant, the advert with the shop's poster and visitor
 * statistics, and the export of a list to a spreadsheet. Each test signs in by itself through the
 * `phone` fixture. Files come out of the page through `downloadOf`, and `unzip` looks into the
 * exported workbook, so that the test can compare its raw XML.
 */
import { readFile } from 'node:fs/promises'
import { inflateRawSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { expect } from 'vitest'
import { connect } from './client'
import { test } from './harness'

/**
 * The wait for the download starts before the click, as an event that fires during the click would
 * otherwise be missed.
 */
async function downloadOf(page: Page, button: string | RegExp) {
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    page.getByRole('button', { name: button }).click(),
  ])
  return { name: download.suggestedFilename(), content: await readFile(await download.path()) }
}

/** A file of a zip archive, found by its name in the directory at the archive's end. */
function unzip(archive: Buffer, name: string): string {
  // A directory entry has 46 fixed bytes before its name. The last occurrence of the name is taken
  // because the name also stands in front of the data. For a name that is not in the archive, the
  // offsets become negative and the read throws.
  const entry = archive.lastIndexOf(name) - 46
  const header = archive.readUInt32LE(entry + 42)
  // The local header has 30 fixed bytes, then the name and an extra field. Their lengths come from
  // this header, as its extra field can differ from the one in the directory.
  const start = header + 30 + archive.readUInt16LE(header + 26) + archive.readUInt16LE(header + 28)
  // The compressed size is read from the directory, because a local header may leave it at zero.
  // The entry must be deflated.
  return inflateRawSync(archive.subarray(start, start + archive.readUInt32LE(entry + 20))).toString()
}

test('the assistant answers from the help, and continues the conversation after the page was closed', async ({
  phone,
}) => {
  const { page } = phone
  async function ask(question: string) {
    await phone.open('pages/wode/littleHelper')
    await page.getByLabel('问题').fill(question)
    const [reply] = await Promise.all([page.waitForResponse(/ai\/chat/), page.keyboard.press('Enter')])
    const { result } = await reply.json()
    await page.getByText(result.answer).waitFor()
    await page.getByRole('button', { name: '返回' }).click()
    // `sent` is the conversation that the request named, or null if it named none.
    return { ...result, sent: new URL(reply.url()).searchParams.get('conversationId') }
  }
  await phone.signIn()
  const first = await ask('单据开错了怎么办')
  expect(first).toMatchObject({ answer: expect.stringContaining('红冲'), sent: null })
  expect(await ask('天气')).toMatchObject({ answer: expect.stringContaining('没有找到'), sent: first.conversationId })
})

test('the advert is shown once, and the shop has a poster and statistics of its visitors', async ({ phone }) => {
  const { page } = phone
  await page.evaluate(() => {
    tabStorage!.set('AD_INTERVAL_3', 0)
    delayPace = 1
  })
  // The advert closes by itself, on a busy machine perhaps before the home page is complete.
  await Promise.all([phone.signIn(), page.locator('.advert img').click()])
  await downloadOf(page, '保存到手机')
  await phone.showsMessage('保存成功')
  await page.getByRole('button', { name: '关闭' }).click()
  await page.reload()
  await phone.settles()
  // A page load starts a new list of resources, so this one holds just what was fetched since the
  // reload.
  expect(
    await page.evaluate(() =>
      performance
        .getEntriesByType('resource')
        .map(({ name }) => name)
        .join(),
    ),
  ).not.toContain('advert.png')

  await page.locator('.shop img').waitFor()
  await page.getByRole('button', { name: '推广分享' }).click()
  const poster = await downloadOf(page, '保存图片发给好友')
  expect(poster.name).toMatch(/^\d{1,4}a\.jpg$/)
  expect(await sharp(poster.content).metadata()).toMatchObject({ format: 'jpeg', width: 750 })
  await page.getByRole('button', { name: '返回' }).click()

  // `parseInt` stops at the first character that is no digit, so the count has to stand before the
  // label.
  const today = parseInt(await page.getByRole('button', { name: '今日访问' }).innerText())
  await page.getByRole('button', { name: '今日访问' }).click()
  await page.getByRole('button', { name: '本月' }).click()
  // Without `exact`, the name would also match the button 今日访问.
  await page.getByRole('button', { name: '今日', exact: true }).click()
  // The `$` keeps a count of 1 from matching a text that ends in 12.
  await page.getByText(new RegExp(`访问人数 ${today}$`)).waitFor()
  await expect.poll(() => page.locator('.list-row:visible').count()).toBe(today)
})

test('an export keeps every text as it is, and stays in the list of files until it is deleted', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const { call } = await connect(server)
  // A spreadsheet could take the first name for a formula, and the second for a number that loses
  // its zeros.
  for (const bankName of ['=1+1', '007']) await call('POST', '/hmxBank/hmxBank/add', { bankName, bankType: '1' })
  await phone.signIn()
  await phone.open('pages/opening/qichuzhanghuyue')
  const { name, content } = await downloadOf(page, '导出')
  expect(name).toMatch(/^\d{14}_期初账户余额\.xlsx$/)
  for (const text of ['期初余额', '=1+1', '007']) expect(unzip(content, 'xl/sharedStrings.xml')).toContain(`>${text}<`)
  const cells = unzip(content, 'xl/worksheets/sheet1.xml')
  expect(cells).not.toContain('<f>')
  // A balance has to stay a number: the pattern allows a style on the cell but no `t` attribute,
  // which would mark it as text.
  expect(cells).toMatch(/<c r="B2"( s="\d+")?><v>[\d.]+<\/v>/)

  await phone.open('pages/kefu/kefu')
  expect((await downloadOf(page, name)).content).toEqual(content)
  await page.getByRole('button', { name: '删除' }).click()
  await page.getByText(name).waitFor({ state: 'detached' })
})
