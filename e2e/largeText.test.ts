/*
 * Enlarges the text to 180% on a screen 320 pixels wide, then checks on the sign-in page and three
 * others that chosen controls still lie within that width.
 */
import { expect } from 'vitest'
import { test } from './harness'

test('where browsers enlarge only the text, its buttons stay on a small screen', async ({ phone }) => {
  const { page } = phone
  await page.setViewportSize({ width: 320, height: 568 })
  await page.addStyleTag({ content: 'html, html * { text-size-adjust: 180% !important }' })
  const rightEdge = async (name: string) => {
    const { x, width } = (await phone.button(name).boundingBox())!
    return x + width
  }
  expect((await page.getByRole('checkbox').boundingBox())!.x).toBeGreaterThanOrEqual(0)
  expect(await rightEdge('《隐私政策》')).toBeLessThanOrEqual(320)
  await phone.signIn()
  await phone.open('pages/salesBills/salesDelivery/salesDelivery')
  // A label that wraps makes its button taller, which the right edge would not reveal.
  expect((await phone.button('补单').boundingBox())!.height).toBeLessThan(50)
  expect(await rightEdge('扫码')).toBeLessThanOrEqual(320)
  await phone.open('pages/baobiao/AgencyDateils', { type: 1 })
  await page.getByRole('tab', { name: '销售出库' }).click()
  expect(await rightEdge('分享')).toBeLessThanOrEqual(320)
  await phone.open('pages/smartReplenish/smart')
  // The button may end exactly at 320, the width of the screen.
  expect(await rightEdge('补货分析')).toBeLessThanOrEqual(320)
})
