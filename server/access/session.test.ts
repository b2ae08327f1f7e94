import { beforeEach, expect, test, vi } from 'vitest'
import { createApp } from '../app'
import { createBusiness, phoneOf, signUp } from '../testing'
import { createBook } from './books'
import { sessionUser, users } from './users'

// In place of the eyes of a user.
vi.mock('./captchaPicture', () => ({ drawDigits: (digits: string) => digits }))

const account = '/accountbookinfo/hmxAccountBook'
const { ask } = phoneOf()
let shop: ReturnType<typeof createBusiness>
let phone = '13700000000'

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['Date'] })
  shop = createBusiness()
  phone = String(Number(phone) + 1)
  return () => vi.useRealTimers()
})

const signIn = (password: string) => ask('POST /sys/login', { username: phone, password })
const register = (password: string, smsCode: string, number = phone) =>
  ask(`POST ${account}/register`, { phone: number, password, smsCode })
const reset = (password: string, smsCode: string) =>
  ask(`POST ${account}/changePwdByCode`, { phone, password, smsCode })
const readPicture = () => ask('GET /sys/randomImage/1')
const sendCode = (smsMode: number, captcha: string, mobile = phone) =>
  ask('POST /sys/smsMessageNew', { mobile, smsMode, captcha, checkKey: 1 })

/** Reads the code where the server prints it. */
async function askForCode(smsMode: number): Promise<string> {
  const print = vi.spyOn(console, 'log').mockReturnValue()
  vi.advanceTimersByTime(61_000)
  await sendCode(smsMode, await readPicture())
  return String(print.mock.lastCall).slice(-6)
}

test('a code proves the number once, and only for what it was asked for', async () => {
  const smsCode = await askForCode(1)
  await expect(reset('secret1', smsCode)).rejects.toThrow('短信验证码错误')
  await expect(register('secret1', smsCode, '13600000001')).rejects.toThrow('短信验证码错误')
  await register('secret1', smsCode)
  await expect(register('secret2', smsCode)).rejects.toThrow('短信验证码错误')
  await signIn('secret1')
})

test('a picture is guessed at once, and serves one number', async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  const missed = await readPicture()
  await expect(sendCode(1, 'no')).rejects.toThrow('图形验证码错误')
  await expect(sendCode(1, missed)).rejects.toThrow('图形验证码错误')
  const captcha = await readPicture()
  await sendCode(1, captcha)
  vi.advanceTimersByTime(61_000)
  await sendCode(1, captcha)
  await expect(sendCode(1, captcha, '13600000002')).rejects.toThrow('图形验证码错误')
})

test('a number gets ten codes a day', async () => {
  for (let count = 0; count < 10; count++) await askForCode(1)
  await expect(askForCode(1)).rejects.toThrow('次数已用完')
  vi.advanceTimersByTime(24 * 3600_000)
  await askForCode(1)
})

test('a new password ends what was signed in with the old one', async () => {
  await register('secret1', await askForCode(1))
  const { token } = await signIn('secret1')
  expect(sessionUser(token)).toMatchObject({ phone })
  await reset('secret2', await askForCode(2))
  expect(sessionUser(token)).toBeUndefined()
  await expect(signIn('secret1')).rejects.toThrow('密码输入错误')
  await signIn('secret2')
})

test('a password change that was begun before a reset does not undo it', async () => {
  await register('secret1', await askForCode(1))
  const { token } = await signIn('secret1')
  const smsCode = await askForCode(2)
  let finish = (): void => undefined
  const body = new ReadableStream({
    start(sending) {
      const content = new TextEncoder().encode(JSON.stringify({ oldPassword: 'secret1', password: 'stolen1' }))
      sending.enqueue(content.slice(0, -1))
      finish = () => {
        sending.enqueue(content.slice(-1))
        sending.close()
      }
    },
  })
  const sent = { method: 'POST', headers: { 'X-Access-Token': token }, body, duplex: 'half' }
  const change = createApp('').request(`/api${account}/changePwd`, sent)
  await reset('secret2', smsCode)
  finish()
  expect((await change).status).toBe(401)
  await signIn('secret2')
})

test('after ten wrong passwords, even at the same moment, the right one has to wait', async () => {
  await register('secret1', await askForCode(1))
  const guesses = Array.from({ length: 10 }, () => signIn('guess').catch(String))
  await expect(signIn('secret1')).rejects.toThrow('次数过多')
  await Promise.all(guesses)
  vi.advanceTimersByTime(15 * 60_000)
  await signIn('secret1')
})

test('an account that others have made opens only their book until a code has proved the number', async () => {
  const employer = signUp()
  const other = createBook('别家', employer)
  for (const { ask } of [shop, phoneOf(employer, other.id)])
    await ask('POST /dept/hmxAccountBookDept/addAccountBookUser', { realname: '新人', phone, password: 'known1' })
  const books = () => phoneOf(users.first({ phone })).ask(`GET ${account}/getAccountBookByUserId/0`)
  expect(await books()).toMatchObject([{ id: shop.id }])
  await expect(phoneOf(users.first({ phone }), other.id).ask('GET /hmxUnit/hmxUnit/list')).rejects.toThrow(
    '不在该账套中',
  )

  await register('secret1', await askForCode(1))
  await expect(signIn('known1')).rejects.toThrow('密码输入错误')
  expect(await books()).toHaveLength(2)
})
