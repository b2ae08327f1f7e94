/*
 * Stops the first record of three lists while the reply is dropped, and checks that its switch
 * reads off and that its row in the list has changed after going back.
 */
import { expect } from 'vitest'
import { test } from './harness'

test('the details of a record and the list below show that it was stopped, although the reply was lost', async ({
  phone,
}) => {
  const { page } = phone
  await phone.signIn()
  await page.route('**/update*Status*', async (route) => {
    // The server handles the request before the page sees it fail, so the record really is
    // stopped.
    await route.fetch()
    await route.abort()
  })
  for (const path of [
    'pages/wanglai_company/wanglai_company',
    'pages/goods_info/goods_list_manage_view',
    'pages/productionManage/productionTemplate/productionTemplate',
  ]) {
    await phone.open(path)
    await phone.settles()
    const first = await phone.rows().first().innerText()
    await phone.rows().first().click()
    const control = page.getByRole('switch').filter({ visible: true }).first()
    await control.click()
    await expect.poll(() => control.getAttribute('aria-checked')).toBe('false')
    await phone.settles()
    await page.goBack()
    await phone.shows(path)
    await expect.poll(() => phone.rows().first().innerText()).not.toBe(first)
  }
  // The dropped replies are themselves reported as failed loads, so these are left out.
  expect((await phone.takeErrors()).filter((error) => !error.includes('Failed to load'))).toEqual([])
})
