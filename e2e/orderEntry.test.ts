/*
 * Browser tests of order entry from text, pictures and speech, up to the lines that it adds to a
 * bill. Speech goes to a simulated service, which starts in this process while the file loads and
 * whose address is put into the environment before a test runs. Most tests take the same path:
 * openEntry shows the wanted tab, recognisedRows reads what was understood, 下一步 matches it with
 * goods, and 确认 carries it to the bill. The service keeps the recordings it accepts in a shared
 * array, which the last test examines.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { text } from 'node:stream/consumers'
import sharp from 'sharp'
import { afterAll, expect } from 'vitest'
import { connect } from './client'
import { test, type Phone } from './harness'

const credentials = { SPEECH_CLIENT_ID: 'id', SPEECH_CLIENT_SECRET: 'top-secret' }
const recordings: Buffer[] = []

/** A simulated speech service, which checks the credentials and stores the recordings that it receives. */
const provider = createServer(async (request, response) => {
  const answer = (reply: object) => response.end(JSON.stringify(reply))
  // The whole address is compared, credentials included. A token request with others falls through
  // to the check of recordings below, where its empty body gets an empty answer.
  if (request.url === '/oauth/2.0/token?grant_type=client_credentials&client_id=id&client_secret=top-secret')
    return answer({ access_token: 'ticket' })
  // The three fields that differ with each recording are taken out, and the rest must equal the
  // expected object. As both are compared as JSON text, the order of the fields counts too.
  const { speech, len, cuid, ...declared } = JSON.parse((await text(request)) || '{}')
  const expected = { format: 'wav', rate: 16000, channel: 1, token: 'ticket', dev_pid: 80001 }
  // len must be the number of bytes after decoding, not the length of the base64 text.
  const sound = Buffer.from(speech ?? '', 'base64')
  if (JSON.stringify(declared) !== JSON.stringify(expected) || sound.length !== len || !cuid) return answer({})
  // Only a request that passed the checks is recorded, so the array counts the recordings properly
  // sent.
  recordings.push(sound)
  answer({ result: ['给我来三把五米的卷尺，两盒生料袋。'] })
}).listen(0, '127.0.0.1')
// Port 0 lets the system choose a free port, which is known only once the server listens. The
// address below can therefore not be read earlier.
await once(provider, 'listening')
afterAll(() => void provider.close())

const address = `http://127.0.0.1:${(provider.address() as AddressInfo).port}`
Object.assign(process.env, credentials, { SPEECH_AUTH_URL: address, SPEECH_URL: address })

const receiptPage = 'pages/purchaseBills/purchaseWarehousing/purchaseWarehousing'

async function openEntry(phone: Phone, tab: string) {
  await phone.signIn()
  await phone.open(receiptPage)
  await phone.press('AI智能一键开单')
  await phone.page.getByRole('tab', { name: tab }).click()
}

/**
 * Gives one text for each visible card, with the values of its fields joined by a bar. Empty
 * fields are left out: 可乐, 3 and 箱 without a price become '可乐|3|箱'. The long timeout leaves time
 * for the reading of a picture.
 */
async function recognisedRows(phone: Phone): Promise<string[]> {
  await phone.page.getByText('下表为识别的信息').waitFor({ timeout: 40_000 })
  return phone.page
    .locator('section.card:visible')
    .evaluateAll((cards) =>
      cards.map((card) => [...card.querySelectorAll('input')].flatMap(({ value }) => value || []).join('|')),
    )
}

async function choosePicture(phone: Phone, buffer: Buffer) {
  // Waiting begins before the press and is not awaited yet, since the event could otherwise pass
  // unnoticed.
  const chooser = phone.page.waitForEvent('filechooser')
  await phone.press('从相册获取')
  await (await chooser).setFiles({ name: 'order.png', mimeType: 'image/png', buffer })
}

test('with price tracking, order entry needs a partner first, and exchanges do not offer it', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.switchOn('enable_price_tracking')
  for (const [path, partner] of [
    [receiptPage, '供应商'],
    ['pages/salesBills/salesDelivery/salesDelivery', '客户'],
  ]) {
    await phone.open(path)
    await phone.press('AI智能一键开单')
    await phone.showsMessage(`请先选择${partner}！`)
  }
  // The message alone is not enough: the page of order entry must not have opened either.
  expect(await page.locator('[data-page="pages/AIInvoice/index"]').count()).toBe(0)
  await phone.open('pages/salesBills/salesExchange/salesExchange')
  expect(await page.getByRole('button', { name: 'AI智能一键开单' }).count()).toBe(0)
})

test('a pasted order is corrected, matched and completed by hand, and becomes lines of the bill', async ({ phone }) => {
  const { page } = phone
  await openEntry(phone, '文本')
  await phone.press('开始识别')
  await phone.showsMessage('没有识别到商品和数量')
  await page.getByLabel('订货聊天内容').fill('可乐3箱\n羊角锤0.5kg 2箱 单价300\n洋钉5盒\n瓜子4袋')
  await phone.press('开始识别')
  expect(await recognisedRows(phone)).toEqual(['可乐|3|箱', '羊角锤 0.5kg|2|箱|300', '洋钉|5|盒', '瓜子|4|袋'])

  await page.getByRole('button', { name: '删除' }).first().click()
  await page.getByLabel('名称').nth(1).fill('汽水')
  await page.getByLabel('数量').first().fill('3')
  await phone.press('下一步')
  // Three kinds are left after the deletion, but only the 3 hammers match goods. The 5 汽水 and 4 瓜子
  // do not count among the pieces.
  await page.getByText('3种3件').waitFor()

  await phone.press('更改')
  await page.getByRole('button', { name: /羊角锤 0.75kg/ }).click()
  await phone.press('确定')
  await page.getByText('订单:羊角锤 0.5kg').waitFor()
  await page.getByText('汽水数量:5 盒匹配失败').waitFor()
  await page.getByRole('button', { name: '手动选择' }).first().click()
  const search = page.getByPlaceholder('请输入商品名称').last()
  // The search starts with the name from the order, which the user then replaces with that of the
  // goods.
  await expect.poll(() => search.inputValue()).toBe('汽水')
  await search.fill('圆钉 75mm')
  await page.keyboard.press('Enter')
  await phone.settles()
  await page.getByRole('button', { name: '加入' }).first().click()
  await phone.press('确定')
  await page.getByText('订单:汽水 5盒').waitFor()
  // Choosing goods for the 汽水 by hand adds its 5 to the 3 hammers, which makes 8. The 瓜子 still
  // match nothing, so the bill below gets two lines.
  await page.getByText('3种8件').waitFor()
  await phone.press('确认')

  await phone.shows(receiptPage)
  const lines = await page.locator('article:visible').allInnerTexts()
  // The chosen hammer keeps quantity and price of the order: 3 × 300 = 900.
  expect(lines).toEqual([
    expect.stringMatching(/羊角锤 0.75kg.*900\.00/s),
    expect.stringMatching(/圆钉 75mm.*× 5\.00盒/s),
  ])
  expect(lines[0]).toContain('箱')
  // Once the lines are on the bill, no draft of the order may stay in the browser's storage, or a
  // later entry could find it.
  expect(await page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('AIInvoice')))).toEqual([])
})

test.for([225, 310])(
  'above the keyboard, on a screen of %i pixels, the order does not cover the field that corrects it',
  async (height, { phone }) => {
    const { page } = phone
    await openEntry(phone, '文本')
    await page
      .getByLabel('订货聊天内容')
      .fill('圆钉 75mm 2盒\n羊角锤 0.5kg 3把\n钢卷尺 5m 4把\n砂纸 80目 5张\n洋钉 6盒')
    await phone.press('开始识别')
    await recognisedRows(phone)
    expect(await phone.isAboveKeyboard(page.getByLabel('名称').nth(2), height)).toBe(true)
  },
)

test('below a long order, the page shows how many goods match nothing and will be left out', async ({ phone }) => {
  const { page } = phone
  await openEntry(phone, '文本')
  const order = [
    '圆钉 75mm 2盒',
    '羊角锤 0.5kg 3把',
    '钢卷尺 5m 4把',
    '砂纸 80目 5张',
    '万向脚轮 3寸 6只',
    '羽毛球拍 7副',
  ]
  await page.getByLabel('订货聊天内容').fill(order.join('\n'))
  await phone.press('开始识别')
  await recognisedRows(phone)
  await phone.press('下一步')
  // The kinds include the one without a match, but the pieces do not: 2 + 3 + 4 + 5 + 6 = 20,
  // without the 7 rackets. The bill then gets five lines.
  await page.getByText('6种20件1种匹配失败').waitFor()
  await phone.press('确认')
  await phone.shows(receiptPage)
  await expect.poll(() => page.locator('article:visible').count()).toBe(5)
})

test('the user is told which goods of an order were reduced to the stock', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  await phone.press('AI智能一键开单')
  await page.getByRole('tab', { name: '文本' }).click()
  await page.getByLabel('订货聊天内容').fill('羊角锤 0.5kg 90000把\n圆钉 75mm 1盒\n钢卷尺 5m 90000把')
  await phone.press('开始识别')
  await recognisedRows(phone)
  await phone.press('下一步')
  // The quantities are still those of the order here, 90000 + 1 + 90000. They are reduced only
  // when the lines reach the bill, and the message names just the two goods concerned.
  await page.getByText('3种180001件').waitFor()
  await phone.press('确认')
  await phone.showsMessage('已重置为最大库存数量：羊角锤 0.5kg、钢卷尺 5m')
  await expect.poll(() => page.locator('article:visible').count()).toBe(3)
})

// Each row gives the buttons to tap, by their index before the first deletion, and the pause after
// each tap in milliseconds. In all three cases only the first tap may delete something.
test.for([
  ['a double tap on 删除', [0, 0], 0],
  ['who taps 删除 of two goods in quick succession', [0, 1], 0],
  ['who goes on and taps that of a third one', [0, 1, 2], 1800],
] as const)('%s removes no goods of an order that has come up under the finger', async ([, taps, wait], { phone }) => {
  const { page } = phone
  await openEntry(phone, '文本')
  await page.getByLabel('订货聊天内容').fill('圆钉 75mm 2盒\n羊角锤 0.5kg 3把\n钢卷尺 5m 4把\n铜挂锁 50mm 1把')
  await phone.press('开始识别')
  await recognisedRows(phone)
  await phone.press('下一步')
  await page.getByText('4种10件').waitFor()
  await phone.settles()
  const remove = page.getByRole('button', { name: '删除' }).filter({ visible: true })
  // The places are measured before the first tap. A deletion moves the later goods up, so a tap at
  // an old place can meet the button of other goods, as happens under a finger.
  const places = await Promise.all(taps.map(async (index) => (await remove.nth(index).boundingBox())!))
  // The taps of a test are slower than those of a finger.
  await page.evaluate(() => (globalThis.delayPace = 10))
  for (const { x, y } of places) {
    await page.mouse.click(x + 10, y + 10)
    await page.waitForTimeout(wait)
  }
  // Only the first goods, 2 pieces, are gone: 10 - 2 = 8, with three buttons left.
  await page.getByText('3种8件').waitFor()
  expect(await remove.count()).toBe(3)
})

test.for(['pasted', 'inserted by the keyboard'])(
  'an order that is too long and %s keeps its end, and is refused',
  async (way, { phone }) => {
    const { page } = phone
    await openEntry(phone, '文本')
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
    const box = page.getByLabel('订货聊天内容')
    // One line has 11 characters with its line break, so 250 of them make 2750, well over the
    // limit of 2000.
    const order = '圆钉 75mm 2盒\n'.repeat(250)
    await page.evaluate((copied) => navigator.clipboard.writeText(copied), order)
    await box.focus()
    // Keyboards with a clipboard of their own insert the text without a paste event.
    if (way === 'pasted') await box.press('Control+V')
    else await page.keyboard.insertText(order)
    await phone.press('开始识别')
    await phone.showsMessage('不能超过2000个字')
    // The box must hold the whole text. If it were cut at the limit, the user would lose the end
    // of the order without noticing.
    expect(await box.inputValue()).toBe(order)
  },
)

test(
  'the selected part of a picture is read, and the server answers other requests meanwhile',
  { timeout: 90_000 },
  async ({ phone, server }) => {
    const { page } = phone
    await openEntry(phone, '图片')
    // A white picture has no text to find, so the user must get a message instead of an empty
    // table.
    const blank = sharp({ create: { width: 400, height: 300, channels: 3, background: 'white' } })
    await choosePicture(phone, await blank.png().toBuffer())
    await phone.press('跳过裁剪')
    await page.getByText('AI图片识别中').waitFor({ state: 'detached', timeout: 40_000 })
    await phone.showsMessage('图片中没有找到文字')

    await choosePicture(phone, await sharp('public/static/images/order-bill.png').toBuffer())
    const frame = (await page.locator('.cut').boundingBox())!
    // The lower edge of the frame is dragged up to 65% of its height, so what lies below is not
    // sent to be read.
    await page.mouse.move(frame.x + frame.width / 2, frame.y + frame.height)
    await page.mouse.down()
    await page.mouse.move(frame.x + frame.width / 2, frame.y + frame.height * 0.65)
    await page.mouse.up()

    const { call } = await connect(server)
    // The wait is set up before the press, so that the request cannot slip by.
    const request = page.waitForRequest(/qwenvlAnalysis/)
    await phone.press('确认裁剪')
    let read = false
    // Not awaited on purpose: the flag turns true when the reply arrives, while the loop below
    // keeps calling the server.
    void (await request).response().then(() => (read = true))
    let answeredMeanwhile = 0
    // Each call waits for its answer before the next is made. If reading the picture blocked the
    // server, a call would hang until the end, and the count would stay far below 10.
    for (; !read; answeredMeanwhile++) await call('GET', '/hmxUnit/hmxUnit/list')
    expect(answeredMeanwhile).toBeGreaterThan(10)
    expect(await recognisedRows(phone)).toEqual([
      '羊角锤 0.5kg|12|把|22',
      '钢卷尺 5m|3|盒|105',
      'PPR弯头 25|200|只|1.8',
    ])
    expect(await page.getByLabel('原文').innerText()).toContain('羊角锤')
  },
)

test('a recording is sent to the speech service once, and the phone never receives the credentials', async ({
  phone,
  server,
}) => {
  const { page } = phone
  const seen: string[] = []
  // Collects addresses and bodies of all responses to the phone. Some bodies cannot be read, such
  // as those of redirects, and count as empty.
  page.on('response', async (response) => seen.push(response.url(), await response.text().catch(() => '')))
  await openEntry(phone, '语音')
  await phone.press('开始说话')
  await phone.showsMessage('未开启麦克风权限！')

  await page.context().grantPermissions(['microphone'])
  // With the real delays, a tap that follows at once would count as the second one of a double tap.
  await page.waitForTimeout(300)
  await page.evaluate(() => void (delayPace = 1))
  await phone.press('开始说话')
  await page.getByText('录音中，59秒后自动停止').waitFor()
  // This recording is paused, continued and then cancelled. It must not reach the service, which
  // the check for further recordings confirms.
  await phone.press('暂停')
  await phone.press('继续')
  await phone.press('取消')

  // A recording that the user does not stop ends by itself.
  await page.evaluate(() => void (delayPace = 0.04))
  // Nobody presses a button to stop. At a pace of 0.04 the 59 seconds shrink to about 2.4.
  await phone.press('开始说话')
  expect(await recognisedRows(phone)).toEqual(['五米的卷尺|3|把', '生料袋|2|盒'])
  // The user can compare the rows with what was understood.
  expect(await page.getByLabel('原文').innerText()).toBe('给我来三把五米的卷尺，两盒生料袋。')
  await phone.press('下一步')
  await page.getByText('钢卷尺 5m').waitFor()
  await page.getByText('生料带 20m').waitFor()

  const [wav, ...further] = recordings
  // Fields of the WAV header: the format mark at byte 8, the number of channels at 22, the sample
  // rate at 24 and the size of the data at 40. That size must be the length of the file less the
  // 44 bytes of the header.
  const header = [wav.toString('latin1', 8, 12), wav.readUInt16LE(22), wav.readUInt32LE(24), wav.readUInt32LE(40)]
  expect(header).toEqual(['WAVE', 1, 16000, wav.length - 44])
  // One recording in all: the cancelled one was not sent, and the finished one was not sent twice.
  expect(further).toEqual([])
  expect(seen.join()).not.toContain(credentials.SPEECH_CLIENT_SECRET)

  // fill overwrites the samples in place and spares the header, so this is still a valid file, but
  // silent. It also changes the stored recording, which is why the checks of its header come
  // first.
  const silence = { format: 'wav', speech: wav.fill(0, 44).toString('base64') }
  await expect((await connect(server)).call('POST', '/pro_api', silence)).rejects.toThrow('没有听到声音')
})
