/*
 * Tests sign-in, captchas, SMS codes and password changes, mostly through requests to the app
 * under a fake clock. `askForCode` draws a captcha, requests a code and reads it from the log, and
 * `register` or `reset` then redeems it. Limits are counted by phone number and by address, so
 * tests vary the shared variables `phone` and `address` to show which of the two a limit depends
 * on. The clock keeps running from one test to the next.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { createApp } from '../app'
import { createBusiness, phoneOf, signUp } from '../testing'
import { createBook } from './books'
import { drawCaptcha } from './captcha'
import { isPassword, sessionUser, users } from './users'

// Returns the digits instead of a picture of them.
vi.mock('./captchaPicture', () => ({ drawDigits: (digits: string) => digits }))

const account = '/accountbookinfo/hmxAccountBook'
/**
 * `ask` reads this on each call, so a test changes where its requests come from by assigning a new
 * value.
 */
let address = ''
const ask = (request: string, data?: object) => phoneOf(undefined, '', address).ask(request, data)
let shop: ReturnType<typeof createBusiness>
let phone = '13700000000'

// Once for all tests, since the time that has passed must not begin anew.
beforeAll(() => void vi.useFakeTimers({ toFake: ['Date', 'performance'] }))

beforeEach(() => {
  shop = createBusiness()
  address = ''
  // Codes and wrong passwords counted for one number must not affect the next test. The first test
  // uses 13700000001.
  phone = String(Number(phone) + 1)
})

const signIn = (password: string) => ask('POST /sys/login', { username: phone, password })
const register = (password: string, smsCode: string, number = phone) =>
  ask(`POST ${account}/register`, { phone: number, password, smsCode })
const reset = (password: string, smsCode: string) =>
  ask(`POST ${account}/changePwdByCode`, { phone, password, smsCode })
/**
 * The drawing is mocked, so the reply is the digits themselves. Key 1 in the path is the
 * `checkKey` that `sendCode` sends.
 */
const readPicture = () => ask('GET /sys/randomImage/1')
const sendCode = (smsMode: number, captcha: string, mobile = phone) =>
  ask('POST /sys/smsMessageNew', { mobile, smsMode, captcha, checkKey: 1 })

/** Requests an SMS code, and reads it from the output of the server. */
async function askForCode(smsMode: number): Promise<string> {
  const print = vi.spyOn(console, 'log').mockReturnValue()
  // Each code takes 61 seconds of fake time, so ten of them take about ten minutes and stay well
  // within one day.
  vi.advanceTimersByTime(61_000)
  await sendCode(smsMode, await readPicture())
  // `lastCall` is the list of arguments, which `String` joins. The code has to be the last six
  // characters of what is printed.
  return String(print.mock.lastCall).slice(-6)
}

test('an SMS code is valid once, and only for its number and purpose', async () => {
  const smsCode = await askForCode(1)
  // Neither the wrong purpose here nor the wrong number below uses the code up: the registration
  // after them still succeeds with it.
  await expect(reset('secret1', smsCode)).rejects.toThrow('短信验证码错误')
  await expect(register('secret1', smsCode, '13600000001')).rejects.toThrow('短信验证码错误')
  await register('secret1', smsCode)
  await expect(register('secret2', smsCode)).rejects.toThrow('短信验证码错误')
  await signIn('secret1')
})

test('a captcha becomes invalid after a wrong answer, and is valid for only one phone number', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const failedCaptcha = await readPicture()
  await expect(sendCode(1, 'no')).rejects.toThrow('图形验证码错误')
  // The digits are right this time, but the wrong answer before has already made the picture under
  // key 1 invalid.
  await expect(sendCode(1, failedCaptcha)).rejects.toThrow('图形验证码错误')
  const captcha = await readPicture()
  expect(await sendCode(1, captcha)).toEqual({ isSent: false })
  vi.advanceTimersByTime(61_000)
  // The same captcha is accepted again for the same number. Only the changed number below is
  // refused.
  await sendCode(1, captcha)
  await expect(sendCode(1, captcha, '13600000002')).rejects.toThrow('图形验证码错误')
})

test('a phone number gets at most ten SMS codes a day', async () => {
  // All ten requests come from one address. With several addresses a number can get up to twenty
  // codes, which another test checks.
  for (let count = 0; count < 10; count++) await askForCode(1)
  await expect(askForCode(1)).rejects.toThrow('次数已用完')
  vi.advanceTimersByTime(24 * 3600_000)
  await askForCode(1)
})

test('a new password ends all sessions', async () => {
  await register('secret1', await askForCode(1))
  const { token } = await signIn('secret1')
  expect(sessionUser(token)).toMatchObject({ phone })
  await reset('secret2', await askForCode(2))
  expect(sessionUser(token)).toBeUndefined()
  await expect(signIn('secret1')).rejects.toThrow('密码输入错误')
  await signIn('secret2')
})

test('a password change that started before a reset does not undo the reset', async () => {
  await register('secret1', await askForCode(1))
  const { token } = await signIn('secret1')
  const smsCode = await askForCode(2)
  let sendRest = (): void => undefined
  const body = new ReadableStream({
    start(controller) {
      const content = new TextEncoder().encode(JSON.stringify({ oldPassword: 'secret1', password: 'stolen1' }))
      // The closing brace is held back. The request is under way, but its JSON is incomplete until
      // `sendRest` delivers the last byte.
      controller.enqueue(content.slice(0, -1))
      sendRest = () => {
        controller.enqueue(content.slice(-1))
        controller.close()
      }
    },
  })
  // `fetch` demands `duplex: 'half'` for a request whose body is a stream.
  const sent = { method: 'POST', headers: { 'X-Access-Token': token }, body, duplex: 'half' }
  // Not awaited, because the request has to wait for the rest of its body while the reset below
  // runs.
  const change = createApp('').request(`/api${account}/changePwd`, sent)
  await reset('secret2', smsCode)
  sendRest()
  // The token was valid when the request began, but the reset has ended its session in the
  // meantime.
  expect((await change).status).toBe(401)
  await signIn('secret2')
})

test('after ten wrong passwords, even simultaneous ones, the correct one is refused for 15 minutes', async () => {
  await register('secret1', await askForCode(1))
  // The guesses are still running when the correct password is tried. It is refused only if
  // attempts count from their start, not from the end of their comparison.
  const guesses = Array.from({ length: 10 }, () => signIn('guess').catch(String))
  await expect(signIn('secret1')).rejects.toThrow('次数过多')
  await Promise.all(guesses)
  vi.advanceTimersByTime(15 * 60_000)
  await signIn('secret1')
})

test('wrong passwords are counted for each IPv6 connection, whichever of its addresses they come from', async () => {
  await register('secret1', await askForCode(1))
  for (let count = 0; count < 10; count++) {
    address = `2001:db8:1:2::${count}`
    await expect(signIn('guess')).rejects.toThrow('密码输入错误')
  }
  // This address shares its first four groups with the ten before and so counts as the same
  // connection. The next one differs in the fourth group and has its own count.
  address = '2001:db8:1:2:3:4:5:6'
  await expect(signIn('secret1')).rejects.toThrow('次数过多')
  address = '2001:db8:1:3::1'
  await signIn('secret1')
})

test('a new password can be used at once where the old one was refused', async () => {
  await register('secret1', await askForCode(1))
  address = '10.0.0.1'
  for (let count = 0; count < 11; count++) await signIn('guess').catch(String)
  await expect(signIn('secret1')).rejects.toThrow('次数过多')
  address = '10.0.0.2'
  await reset('secret2', await askForCode(2))
  // Only the 61 seconds of `askForCode` have passed, far less than 15 minutes. It is the new
  // password that lifts the refusal, not the clock.
  address = '10.0.0.1'
  await signIn('secret2')
})

test('somebody elsewhere neither uses up the SMS codes of a phone number nor makes a fresh one void', async () => {
  await register('secret1', await askForCode(1))
  address = '10.0.0.1'
  for (let count = 0; count < 10; count++) await askForCode(2)
  await expect(askForCode(2)).rejects.toThrow('次数已用完')

  // The limit of ten applies to a number together with an address, so another address still gets a
  // code. It is the twelfth for this number, below the twenty of a day.
  address = '10.0.0.2'
  const smsCode = await askForCode(2)
  for (let count = 0; count < 5; count++) {
    address = `10.0.1.${count}`
    await expect(reset('stolen1', 'guess')).rejects.toThrow('短信验证码错误')
  }
  // All others together have five attempts, however many they are.
  address = '10.0.1.5'
  // Five addresses have made one wrong attempt each, so even the correct code is refused here. The
  // address that requested it has attempts of its own and can still use it.
  await expect(reset('stolen1', smsCode)).rejects.toThrow('短信验证码错误')
  address = '10.0.0.2'
  await reset('secret2', smsCode)
})

test('a phone number gets at most twenty SMS codes a day, however many addresses ask for them', async () => {
  // Each address asks once, far below its own ten, so the next refusal comes from the limit for
  // the number.
  for (let count = 0; count < 20; count++) {
    address = `10.0.0.${count}`
    await askForCode(1)
  }
  address = '10.0.0.20'
  await expect(askForCode(1)).rejects.toThrow('次数已用完')
})

test('only a web server on this machine is believed whose request it passes on', async () => {
  for (let count = 0; count < 100; count++) await drawCaptcha(String(count), '10.0.2.1')
  const drawThrough = async (remoteAddress: string, forwarded: string) => {
    const connection = { incoming: { socket: { remoteAddress } } }
    const request = { headers: { 'X-Forwarded-For': forwarded } }
    return (await createApp('').request('/api/sys/randomImage/1', request, connection)).text()
  }
  // Behind a local connection the last entry of the header counts. Here that is the address which
  // has used up its 100 pictures, and in the next line it is the other one.
  expect(await drawThrough('::ffff:127.0.0.1', '10.0.2.2, 10.0.2.1')).toMatch('次数过多')
  expect(await drawThrough('::1', '10.0.2.1, 10.0.2.2')).toMatch('操作成功')
  // This connection is not local, so its header is ignored and its own used-up address counts.
  expect(await drawThrough('10.0.2.1', '10.0.2.2')).toMatch('次数过多')
})

test('neither wrong passwords nor pictures without number from one address keep anybody else from signing in', async () => {
  await register('secret1', await askForCode(1))
  const user = users.first({ phone })!
  const picture = await readPicture()
  for (let count = 0; count < 11; count++) await isPassword(user, 'guess', '10.0.0.1').catch(String)
  await expect(isPassword(user, 'secret1', '10.0.0.1')).rejects.toThrow('次数过多')
  expect(await isPassword(user, 'secret1', '10.0.0.2')).toBe(true)

  const draw = () => drawCaptcha(String(Math.random()), '10.0.0.1')
  for (let count = 0; count < 100; count++) await draw()
  // The refusal is thrown at once and not as a rejected promise, so the function itself is passed
  // to `expect`.
  expect(draw).toThrow('次数过多')
  vi.spyOn(console, 'log').mockReturnValue()
  vi.advanceTimersByTime(61_000)
  // The picture drawn before the hundred others must still be valid. Mode 2 is needed since the
  // number is registered by now.
  await sendCode(2, picture)
})

test('an unknown phone number is refused in the same words as a known one, also after many attempts', async () => {
  const refusals = async () => {
    const messages = []
    // Eleven attempts go one beyond the limit of ten, so the refusal for too many attempts is
    // compared as well.
    for (let count = 0; count < 11; count++) messages.push(await signIn('guess').catch(String))
    return messages
  }
  const unknown = await refusals()
  phone = String(Number(phone) + 1)
  await register('secret1', await askForCode(1))
  expect(unknown).toEqual(await refusals())
})

test('somebody who tries many phone numbers does not delay the sign-in of others', async () => {
  await register('secret1', await askForCode(1))
  let guessed = 0
  const guess = (_: unknown, index: number) =>
    isPassword({ phone: `guess ${index}`, password: '' }, 'guess', '10.0.0.1')
  const guesses = Array.from({ length: 20 }, guess).map((one) => one.then(() => guessed++))
  expect(await isPassword(users.first({ phone })!, 'secret1', '10.0.0.2')).toBe(true)
  // With a single queue for everybody, all twenty guesses would have finished first.
  expect(guessed).toBeLessThan(3)
  await Promise.all(guesses)
})

test('a clock that ran ahead for a while locks neither sign-in nor SMS codes', async () => {
  const right = Date.now()
  vi.setSystemTime(right + 365 * 24 * 3600_000)
  await register('secret1', await askForCode(1))
  for (let count = 0; count < 11; count++) await signIn('guess').catch(String)
  // With the code for the registration this makes ten, the limit for one address.
  for (let count = 0; count < 9; count++) await askForCode(2)
  // Everything counted so far now lies about a year in the future, so a plain wait for its age to
  // pass a day would take that year.
  vi.setSystemTime(right)
  vi.advanceTimersByTime(24 * 3600_000)
  await askForCode(2)
  await signIn('secret1')
})

test('an account created by an employer opens only his account book until the user confirms the number by SMS code', async () => {
  const employer = signUp()
  const other = createBook('别家', employer)
  for (const { ask } of [shop, phoneOf(employer, other.id)]) {
    const [{ id: userRoleId }] = await ask('GET /role/hmxAccountBookRole/list')
    const newcomer = { realname: '新人', phone, password: 'known1', userRoleId }
    await ask('POST /dept/hmxAccountBookDept/addAccountBookUser', newcomer)
  }
  const books = () => phoneOf(users.first({ phone })).ask(`GET ${account}/getAccountBookByUserId/0`)
  // Both books have added the number, but until it is confirmed only the one that created the
  // account is open to it.
  expect(await books()).toMatchObject([{ id: shop.id }])
  await expect(phoneOf(users.first({ phone }), other.id).ask('GET /hmxUnit/hmxUnit/list')).rejects.toThrow(
    '不在该账套中',
  )

  await register('secret1', await askForCode(1))
  // Registration has replaced the password that the employer chose, and the membership in the
  // second book now counts too.
  await expect(signIn('known1')).rejects.toThrow('密码输入错误')
  expect(await books()).toHaveLength(2)
})
