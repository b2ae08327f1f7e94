import { toWire } from '@/common/bill/wire'
import type { Goods } from '@/common/goods/types'
import { expect } from 'vitest'
import { bill, line } from '../../server/testing'
import { connect } from '../client'
import { test as base, type Phone } from '../harness'
import { compare, median } from './row'

/** An old phone: its processor is four times slower, and every delay has its full length. */
const slowness = 4
const test = base.extend('slowPhone', async ({ phone }) => {
  const tools = await phone.page.context().newCDPSession(phone.page)
  await tools.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  await phone.page.evaluate(() => void (delayPace = 1))
  return { phone, tools }
})

const salesDelivery = 'pages/salesBills/salesDelivery/salesDelivery'

test('script and style before the sign-in page can be used', async ({ phone, task }) => {
  await phone.page.getByRole('button', { name: '登录', exact: true }).waitFor()
  const bytes = await phone.page.evaluate(() =>
    (performance.getEntriesByType('resource') as PerformanceResourceTiming[])
      .filter(({ name }) => /\.(js|css)$/.test(name))
      .reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0),
  )
  compare(task, bytes / 1000, 100, 'kB')
})

/** From the next tap until the page is drawn. */
const drawn = ({ page }: Phone, path: string) =>
  page.evaluate(
    (path) =>
      new Promise<number>((resolve) => {
        addEventListener(
          'click',
          ({ timeStamp }) => {
            const look = () => {
              if (!document.querySelector(`[data-page="${path}"] main`)) return requestAnimationFrame(look)
              // The frame after this one shows it.
              requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)))
            }
            look()
          },
          { capture: true, once: true },
        )
      }),
    path,
  )

test('from a tap to an opened page whose code is loaded', async ({ slowPhone: { phone }, task }) => {
  await phone.signIn()
  const figure = await median(9, async () => {
    const time = drawn(phone, salesDelivery)
    await phone.page.getByRole('button', { name: '销售出库' }).click()
    const figure = await time
    await phone.shows(salesDelivery)
    await phone.settles()
    await phone.page.goBack()
    await phone.shows('pages/home/home')
    await phone.settles()
    return figure
  })
  compare(task, figure, 100, 'ms')
})
