/*
 * Measures in a real browser what a user of a phone has to wait for: the first load, opening a
 * page, one keystroke in a long bill, and scrolling a long list. The fixtures build on `phone` and
 * slow down either its processor or its connection. The stopwatches and `swipe` run inside the
 * page, so the time that the test needs to talk to the browser is not in their figures. A
 * stopwatch has to be started before the tap or key that it measures, and its promise is read
 * afterwards.
 */
import { expect } from 'vitest'
import { delays } from '@/platform/timing'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import type { Goods } from '@rules/goods/types'
import { line } from '../../server/testing'
import { BillPage } from '../billPage'
import { connect } from '../client'
import { test as base, type Phone } from '../harness'
import { recordResult, measureMedian, median } from './result'

/** An old phone: four times slower than this machine, and with the real delays of the application. */
const slowness = 4
const test = base.extend('slowPhone', async ({ phone }) => {
  const tools = await phone.page.context().newCDPSession(phone.page)
  await tools.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  await phone.page.evaluate(() => void (delayPace = 1))
  return phone
})

/**
 * Both the path that `open` gets and the value of `data-page` that the stopwatch looks for.
 */
const salesDelivery = 'pages/salesBills/salesDelivery/salesDelivery'

test('size of scripts and styles until the sign-in page is usable', async ({ phone, task }) => {
  await phone.page.getByRole('button', { name: '登录', exact: true }).waitFor()
  // `encodedBodySize` is the size before decompression, without headers. Only files that are
  // loaded when the button appears are in the sum; the HTML document itself is not a resource
  // entry.
  const bytes = await phone.page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => /\.(js|css)$/.test(name))
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0),
  )
  recordResult(task, bytes / 1000, 100, 'kB')
})

/** A measurement that has started in the browser. `evaluateHandle` would wait for a promise outside an object. */
interface Stopwatch {
  time: Promise<number>
}

/** Measures the time from the next tap until the page is painted. */
const timeToPage = (path: string): Stopwatch => ({
  time: new Promise((resolve) => {
    // Looks once per frame until the page is there. Playwright sends the enclosing function to the
    // browser as source, so it may use only its argument and what the page has as globals.
    function look(tapped: number) {
      const opened = document.querySelector(`[data-page="${path}"] main`)
      // The frame is painted with the page before this timeout runs.
      if (opened) setTimeout(() => resolve(performance.now() - tapped))
      else requestAnimationFrame(() => look(tapped))
    }
    // `timeStamp` has the same clock as `performance.now()` and also covers the time that the
    // click waited for a busy processor. A click at 5000 whose page is painted at 5082 gives 82
    // ms.
    const wait = ({ timeStamp }: Event) => requestAnimationFrame(() => look(timeStamp))
    // In the capture phase, the window gets the click before the button does, even if a handler
    // further down stops it. `once` keeps this stopwatch from reacting to later taps.
    addEventListener('click', wait, { capture: true, once: true })
  }),
})

test('from a tap until the page is open, if its code is already loaded', async ({ slowPhone, task }) => {
  const { page } = slowPhone
  await slowPhone.signIn()
  await slowPhone.settles()
  // The fifth of nine sorted times counts, so up to four slow outliers cannot raise the figure.
  // Every round has to end on the home page, where the next one taps again.
  const figure = await measureMedian(9, async () => {
    const { x, y } = (await page.getByRole('button', { name: '销售出库' }).boundingBox())!
    // Returns at once with a handle to the stopwatch, whose promise is still open. The click
    // listener is therefore in place before the tap.
    const watch = await page.evaluateHandle(timeToPage, salesDelivery)
    // `click` would first search for the button again, which takes long on the slow processor.
    await page.touchscreen.tap(x + 10, y + 10)
    const time = await watch.evaluate(({ time }) => time)
    await slowPhone.settles()
    await page.goBack()
    await slowPhone.shows('pages/home/home')
    // Taps are ignored shortly after a page was closed.
    await page.waitForTimeout(300)
    return time
  })
  recordResult(task, figure, 100, 'ms')
})

/** A signed-in phone with a slow connection and an empty cache, which is just starting the application. */
const onSlowLine = base.extend('slowLine', async ({ phone }) => {
  const { page } = phone
  await phone.signIn()
  await phone.settles()
  // The sign-in above still runs at full speed. The cache is cleared after it, because the files
  // that it loaded would otherwise not be fetched again.
  const tools = await page.context().newCDPSession(page)
  await tools.send('Network.enable')
  await tools.send('Network.clearBrowserCache')
  // The protocol expects bytes per second: 1.6 Mbit/s are 200,000 bytes per second, so a file of
  // 100 kB takes half a second on top of the latency of 150 ms.
  const throughput = 1_600_000 / 8
  const line = { latency: 150, downloadThroughput: throughput, uploadThroughput: throughput, offline: false }
  await tools.send('Network.emulateNetworkConditions', line)
  await page.evaluate(() => void (delayPace = 1))

  const files = new Set<string>()
  // Has to be registered before the reload, or the first files would be missing. Requests to the
  // API are left out, and a file that is requested twice counts once.
  page.on('request', (request) => request.url().includes('/api/') || files.add(request.url()))
  // `commit` returns as soon as the new document begins to arrive, so the wait for a text starts
  // while the page is still loading.
  await page.reload({ waitUntil: 'commit' })
  /** Waits until the page contains the text, and returns the milliseconds since the start of the application. */
  const timeOfText = (path: string, text: string) =>
    page
      .waitForFunction(
        ([path, text]) =>
          document.querySelector(`[data-page="${path}"]`)?.textContent.includes(text) && performance.now(),
        [path, text] as const,
      )
      .then((time) => time.jsonValue() as Promise<number>)
  return { phone, files, timeOfText }
})

onSlowLine('slow connection, empty cache: the home page of a signed-in user', async ({ slowLine, task }) => {
  // The time is taken when the text appears, but the files are counted after the page has settled.
  // The note thus includes files that load later than the text.
  const time = await slowLine.timeOfText('pages/home/home', '销售出库')
  await slowLine.phone.settles()
  recordResult(task, time, 2500, 'ms', `${slowLine.files.size} files (limit 25)`)
})

onSlowLine('slow connection: the first delivery, three seconds later', async ({ slowLine, task }) => {
  const { phone, files, timeOfText } = slowLine
  await timeOfText('pages/home/home', '销售出库')
  await phone.page.waitForTimeout(3000)
  // Files that were loaded during the three seconds do not count, only those that the tap causes.
  files.clear()
  const button = await phone.page.getByRole('button', { name: '销售出库' }).boundingBox()
  // Both times count from the start of the same document: a tap at 6200 and the text at 6900 give
  // 700 ms. The subtraction holds only as long as the tap does not load a new document.
  const tapped = await phone.page.evaluate(() => performance.now())
  await phone.page.touchscreen.tap(button!.x + 10, button!.y + 10)
  const time = (await timeOfText(salesDelivery, '选择商品')) - tapped
  await phone.settles()
  recordResult(task, time, 1000, 'ms', `${files.size} files (limit 15)`)
})

/** Measures the time from the next input until the document is updated, without painting. */
const timeToUpdate = (): Stopwatch => ({
  time: new Promise((resolve) => {
    let typed = 0
    // The later event wins. If `input` at 1000 changes nothing and `change` at 1100 leads to an
    // update at 1104, the result is 4 ms. Listeners of earlier stopwatches stay, but each sets
    // only its own `typed`.
    for (const name of ['input', 'change']) addEventListener(name, () => (typed = performance.now()), { capture: true })
    // The callback runs after the handlers that changed the document and before the next frame is
    // painted. The page has to be at rest when the stopwatch starts, since the first change ends
    // the measurement, whatever caused it.
    const observer = new MutationObserver(() => {
      observer.disconnect()
      resolve(performance.now() - typed)
    })
    // Attributes are not observed, so a new class or a new field value alone does not end the
    // measurement.
    observer.observe(document.body, { childList: true, characterData: true, subtree: true })
  }),
})

/** The median time of one keystroke in the visible quantity field. */
function timeQuantity(page: Phone['page']): Promise<number> {
  const quantity = page.locator('input[aria-label=数量]:visible')
  let digit = 0
  return measureMedian(9, async () => {
    // The selected number is replaced by the next key. Without this, the digits would add up to a
    // longer and longer number.
    await quantity.selectText()
    const watch = await page.evaluateHandle(timeToUpdate)
    // Types 2 to 9 and then 2 again. No digit equals the one before it, nor the quantity 1 that
    // the lines start with: an unchanged number might not update the document, and the stopwatch
    // would wait forever.
    await page.keyboard.press(String(2 + (digit++ % 8)))
    // Keys without a pause would count as those of a barcode scanner.
    await page.waitForTimeout(2 * delays.scannerKey)
    // Lets the browser send `change` too, for a field that takes over its number only then.
    await page.keyboard.press('Enter')
    return watch.evaluate(({ time }) => time)
  })
}

test('one keystroke in a line of a bill with 500 lines', async ({ slowPhone, server, task }) => {
  const { page } = slowPhone
  const { call } = await connect(server)
  const { records } = await call<{ records: Goods[] }>('GET', '/hmxGoods/hmxGoods/listYouHua', { goodsNatureId: 2 })
  const [{ id, goodsManyNorms }] = records
  const service = line(id, 1, 1, { unit: goodsManyNorms[0].unit, hmxStorehouseId: '1' })
  await slowPhone.signIn()

  // Saves the bill through the API and opens it by its id, because entering 500 lines by hand
  // would take far too long. The line is unfolded before `timeQuantity` looks for a visible
  // quantity field.
  async function timeWith(lines: number): Promise<number> {
    const head = { orderType: '6', hmxCompanyId: '1', hmxOutStorehouseId: '1', isReplacementOrder: '1' }
    const sent = { saleStorehouseOrderPage: { ...head, hmxSaleStorehouseOrderInfoList: Array(lines).fill(service) } }
    const saved = await call<{ saleStorehouseOrderPage: { id: string } }>(
      'POST',
      `${billKinds[billTypes.delivery].path}/add`,
      sent,
    )
    await slowPhone.open(salesDelivery, { id: saved.saleStorehouseOrderPage.id })
    await slowPhone.settles()
    await page.locator('article:visible').first().click()
    await page.getByRole('button', { name: '展开' }).click()
    return timeQuantity(page)
  }

  // The figure for one line runs first and goes into the note. Its distance to the figure for 500
  // lines shows what the length of the bill costs.
  const note = `with one line ${(await timeWith(1)).toFixed(1)} ms`
  recordResult(task, await timeWith(500), 16, 'ms', note)
})

test('one keystroke in a count of 2,000 goods', async ({ slowPhone, task }) => {
  const { page } = slowPhone
  // `Array.from` passes the index as the second argument, so the ids run from 0 to 1999.
  const countedLine = (_: unknown, id: number) => ({
    id,
    goodsId: id,
    goodsName: `商品${id}`,
    number: 1,
    unit: '个',
    costPrice: 1,
  })
  const result = {
    id: '1',
    billOrderStatus: 0,
    hmxStorehouseId: '1',
    orderInfoList: Array.from({ length: 2000 }, countedLine),
  }
  // Only the request for this bill gets the made-up answer. The route has to exist before the page
  // is opened.
  await page.route(`**${billKinds[billTypes.count].path}/queryById*`, (route) =>
    route.fulfill({ json: { code: 200, result } }),
  )
  await slowPhone.signIn()
  await slowPhone.open(billKinds[billTypes.count].page.slice(1), { id: result.id })
  await page.locator('article:visible').nth(1).click()
  await slowPhone.settles()
  recordResult(task, await timeQuantity(page), 16, 'ms')
})

/**
 * Scrolls for two seconds, like a fast swipe. Returns the highest number of rows in the document, the number of dropped
 * frames, and the scrolled distance.
 */
async function swipe(pixels: number) {
  // Pages underneath may still be in the document with a `main` of their own, so the last one is
  // taken.
  const list = [...document.querySelectorAll('main')].at(-1)!
  const nextFrame = () => new Promise<number>(requestAnimationFrame)
  const [frames, frameTime] = [120, 1000 / 60]
  const start = list.scrollTop
  let [rows, dropped] = [0, 0]
  for (let frame = 0, before = await nextFrame(); frame < frames; frame++) {
    list.scrollTop += pixels
    const now = await nextFrame()
    // A gap of 50 ms is three frames of 16.7 ms, so two were dropped. `Math.max` keeps a shorter
    // gap, which rounds to zero frames, from counting as minus one.
    dropped += Math.max(0, Math.round((now - before) / frameTime) - 1)
    before = now
    rows = Math.max(rows, list.getElementsByClassName('list-row').length)
  }
  // The distance is read from the list, which stops at its ends, and not computed from the speed.
  // It is negative for a swipe up.
  return { frames, rows, dropped, distance: list.scrollTop - start }
}

const longList = test.extend('swipes', async ({ slowPhone, server }) => {
  const { page } = slowPhone
  const { call } = await connect(server)
  const list = `${billKinds[billTypes.delivery].path}/queryPageList`
  // Real bills serve as the pattern, so the rows have the fields that the list expects. They
  // repeat, but each copy gets its own id.
  const { records: sample } = await call<{ records: object[] }>('GET', list, { orderType: 6 })
  // Our own server returns such a list in pages, but other servers may return all of it.
  const records = Array.from({ length: 10_000 }, (_, id) => ({ ...sample[id % sample.length], id: String(id) }))
  await page.route(`**${list}?*`, (route) => route.fulfill({ json: { success: true, result: { records, pages: 1 } } }))
  await slowPhone.signIn()
  await slowPhone.open('pages/baobiao/AgencyDateils', { type: 1 })
  await page.getByRole('tab', { name: '销售出库' }).click()
  await page.locator('.list-row').first().waitFor({ timeout: 30_000 })

  await slowPhone.settles()
  // Each speed is in pixels per frame, and a negative one scrolls up. A swipe up has to follow one
  // down: at the top the list could not move, and the check of the distance would fail.
  return async (speeds: number[]) => {
    const swipes = []
    for (const pixels of speeds) {
      // At 60 pixels, 120 frames scroll 7200. The check also works upwards, since both signs
      // cancel out: -7200 / (-60 * 120) = 1.
      swipes.push(await page.evaluate(swipe, pixels))
      // A list that cannot follow the swipe would not drop frames either.
      expect(swipes.at(-1)!.distance / (pixels * swipes[0].frames)).toBeGreaterThan(0.95)
    }
    return swipes
  }
})

longList('rows in the document of a list with 10,000 bills', async ({ swipes, task }) => {
  recordResult(task, Math.max(...(await swipes([60, 60, -60])).map(({ rows }) => rows)), 200, 'rows')
})

longList('frames dropped in a fast swipe through the same list', async ({ swipes, task }) => {
  const dropped = (await swipes([60, 60, 60, 60, 60, -60, -60])).map(({ dropped }) => dropped)
  recordResult(
    task,
    median(dropped),
    0,
    'frames',
    `five swipes down and two up, of 120 frames each: ${dropped.join(' ')}`,
  )
})

test('one amount typed among 2,000 open bills', async ({ slowPhone, task }) => {
  const { page } = slowPhone
  const result = Array.from({ length: 2000 }, (_, id) => ({ settlementOrderNumber: `XSCKD${id}`, surplusPrice: 99.5 }))
  await page.route('**/querySettlementOrderInfo*', (route) => route.fulfill({ json: { code: 200, result } }))
  await slowPhone.signIn()
  await slowPhone.open(billKinds[billTypes.collection].page.slice(1))
  await new BillPage(slowPhone).choosePartner('客户', '滨江建筑劳务队')
  const amount = page.locator('article:visible input').first()
  let digit = 0
  const figure = await measureMedian(9, async () => {
    await amount.selectText()
    const watch = await page.evaluateHandle(timeToUpdate)
    // Types 1 to 9, one digit for each of the nine rounds. A tenth round would ask for a key named
    // 10, which does not exist. No Enter follows, so `input` alone has to update the document.
    await page.keyboard.press(String(1 + digit++))
    await page.waitForTimeout(2 * delays.scannerKey)
    return watch.evaluate(({ time }) => time)
  })
  recordResult(task, figure, 16, 'ms', `${await page.locator('article').count()} of them in the document`)
})
