import { expect } from 'vitest'
import { test } from './harness'

test('errors fail', async ({ phone }) => {
  await phone.signIn()
  await phone.page.evaluate(() => console.error('oh'))
})
test('x', async ({ phone }) => {
  await phone.signIn()
  const t = performance.now()
  await phone.open('pages/wode/setting')
  await phone.settles()
  console.log(performance.now() - t)
})
