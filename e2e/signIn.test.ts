/*
 * Checks the way into the application and back to it: signing in, a wrong password, an ended
 * session, an unreachable server and the SMS code for new users. Failures are brought about from
 * outside the page, by stopping the server, ending the session or answering a request in its
 * place. After a failure, most tests go on to sign in, to show that the page is still usable.
 */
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
  // Ends the session behind the application's back, so it still holds the token. The reload then
  // makes it use that token and get the 401 expected below.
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
  // Requests still under way when the server stops would fail as well and disturb what follows.
  await phone.settles()
  await server.stop()
  await phone.enter(owner, samplePassword)
  await phone.showsMessage('无法连接服务器，请检查网络')
  expect((await phone.takeErrors()).join()).toContain('ERR_CONNECTION_REFUSED')
  // `start` reuses the port of the first start, so the open page finds the server at the same
  // address.
  await server.start()
  await phone.enter(owner, samplePassword)
  await phone.shows('pages/home/home')
})

test('a new user is told who has his SMS code, or that it was sent', async ({ phone }) => {
  const { page } = phone
  let result: object | null = { isSent: false }
  // The handler reads `result` at the time of each request, so assigning null further down changes
  // the next reply.
  await page.route('**/smsMessageNew', (route) => route.fulfill({ json: { success: true, code: 200, result } }))
  const askForCode = async () => {
    await phone.press('注册')
    await phone.shows('pages/login/register')
    await page.getByPlaceholder('请输入您的手机号码').last().fill('+86 139 0000 0000')
    await page.getByPlaceholder('请输入图形验证码').fill('1234')
    const request = page.waitForRequest('**/smsMessageNew')
    await phone.press('获取验证码')
    // The number was typed with country code and spaces, and has to be sent as the plain 11
    // digits.
    expect((await request).postDataJSON()).toMatchObject({ mobile: '13900000000' })
  }
  await askForCode()
  await page.getByPlaceholder('请向管理服务器的人索取').waitFor()
  await page.goBack()
  result = null
  await page.evaluate(() => (globalThis.delayPace = 10))
  await askForCode()
  await page.getByText('发送成功').waitFor()
})
