/*
 * Measures how long a user waits on a slowed phone when a count bill has a line for each goods
 * that passes the filter below. The bill is first created by direct requests, outside the measured
 * time, and is then opened, changed and saved in the browser. The three durations are added up to
 * one result, and its note lists them separately.
 */
import { expect } from 'vitest'
import { nature } from '@rules/goods/choices'
import type { Goods } from '@rules/goods/types'
import { billKinds } from '@rules/bill/kinds'
import { billTypes } from '@rules/bill/numbers'
import { daysAgo } from '../../server/core/time'
import { BillPage } from '../billPage'
import { test } from './largeBusiness'
import { recordResult, timeOf } from './result'

const { path, page: pagePath } = billKinds[billTypes.count]
/** An old phone. */
const slowness = 6

test('a count of all goods of a shop, on an old phone', { timeout: 300_000 }, async ({ owner, phone, task }) => {
  const { call } = owner
  const goods: (Goods & { id: string })[] = []
  // Reads on as long as the pages so far were full. With 450 goods the length is 200, 400 and then
  // 450 instead of 600, which ends the loop; with exactly 400, a third, empty page ends it.
  for (let pageNo = 1; goods.length === (pageNo - 1) * 200; pageNo++)
    goods.push(
      ...(await call<{ records: typeof goods }>('GET', '/hmxGoods/hmxGoods/listYouHua', { pageNo, pageSize: 200 }))
        .records,
    )
  const counted = goods.filter((one) => !one.specialFunctionType && one.goodsNatureId === nature.goods)
  const lines = counted.map(({ id, goodsManyNorms: [{ id: unitId }] }) => ({ goodsId: id, number: 1, unitId }))
  const sent = { hmxStorehouseId: '1', isReplacementOrder: 1, hmxCheckOrderInfoList: lines }
  const { id } = await call<{ id: string }>('POST', `${path}/add`, { ...sent, checkTime: daysAgo(0) })

  const { page } = phone
  page.context().setDefaultTimeout(120_000)
  // The harness reads each reply a second time, which the slow processor would take long for.
  page.removeAllListeners('response')
  await phone.signIn()
  await phone.settles()
  const tools = await page.context().newCDPSession(page)
  // Set after signing in, which is not measured and would only take longer.
  await tools.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  const opening = await timeOf(async () => {
    await phone.open(pagePath.slice(1), { billId: id })
    await page.locator('article:visible').nth(1).waitFor()
  })
  await phone.settles()
  const changing = await timeOf(async () => {
    await page.locator('article:visible').nth(1).click()
    await page.locator('input[aria-label=数量]:visible').first().fill('7')
  })
  // The waiting starts before the button is pressed, as a reply that came earlier would be missed.
  const reply = page.waitForResponse(/hmxCheckOrder.edit/)
  const saving = await timeOf(async () => {
    await new BillPage(phone).press('保存')
    await (await reply).finished()
    await phone.settles()
  })
  expect(await (await reply).json()).toMatchObject({ success: true })
  const times = Object.entries({ opening, changing, saving }).map(
    ([name, time]) => `${name} ${(time / 1000).toFixed(1)}`,
  )
  recordResult(task, (opening + changing + saving) / 1000, 20, 's', `${lines.length} lines: ${times.join(', ')}`)
})
