import { expect } from 'vitest'
import { owner, test } from './harness'
import { samplePassword } from './server'

test('a wrong password is refused with a reason, and the right one opens the home page', async ({ phone }) => {
  await phone.enter(owner, 'wrong-password')
  await phone.showsMessage('手机号或密码输入错误')
  await phone.enter(owner, samplePassword)
  await phone.shows('pages/home/home')
})

test("the browser's back button closes one page at a time and leaves the application usable", async ({ phone }) => {
  await phone.signIn()
  await phone.open('pages/wode/setting')
  await phone.open('pages/wode/pdaSetting')
  await phone.page.goBack()
  await phone.shows('pages/wode/setting')
  await phone.page.goBack()
  await phone.shows('pages/home/home')
  await phone.page.getByRole('button', { name: '我的', exact: true }).click()
  await phone.shows('pages/wode/wode')
})

test('when the session has ended, the sign-in page opens', async ({ phone }) => {
  await phone.signIn()
  await phone.page.evaluate(() =>
    fetch('/api/sys/logout', { headers: { 'X-Access-Token': JSON.parse(localStorage.userToken) } }),
  )
  await phone.page.reload()
  await phone.shows('pages/login/login')
  expect((await phone.takeErrors()).join()).toContain('401')
  await phone.signIn()
})

test('if the server cannot be reached, the user is told so, and can sign in once it is back', async ({
  phone,
  server,
}) => {
  await phone.settles()
  await server.stop()
  await phone.enter(owner, samplePassword)
  await phone.showsMessage('无法连接服务器，请检查网络')
  expect((await phone.takeErrors()).join()).toContain('ERR_CONNECTION_REFUSED')
  await server.start()
  await phone.enter(owner, samplePassword)
  await phone.shows('pages/home/home')
})
