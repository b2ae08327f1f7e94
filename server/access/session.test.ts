import { beforeEach, expect, test, vi } from 'vitest'
import type { Call, Route } from '../core/api'
import { openDatabase } from '../core/database'
import routes from './session.routes'
import { sessionUser } from './users'

const call = (path: string, data: Call['data']) =>
  ((routes as Record<string, Route>)[`POST ${path}`].answer as (call: Partial<Call>) => unknown)({ data })

const register = '/accountbookinfo/hmxAccountBook/register'
const reset = '/accountbookinfo/hmxAccountBook/changePwdByCode'
const phone = '13900000000'
const signIn = (password: string) => call('/sys/login', { username: phone, password }) as { token: string }

/** Reads the picture as a user would, and the code where the server prints it. */
function askForCode(smsMode: number): string {
  const print = vi.spyOn(console, 'log').mockReturnValue()
  const picture = (routes['GET /sys/randomImage/:key'].answer as (call: object) => unknown)({ data: { key: '1' } })
  const drawing = Buffer.from(String(picture).split(',')[1], 'base64').toString()
  const captcha = [...drawing.matchAll(/>(\w)</g)].map(([, letter]) => letter).join('')
  call('/sys/smsMessageNew', { mobile: phone, smsMode, captcha, checkKey: 1 })
  return String(print.mock.lastCall).slice(-6)
}

beforeEach(() => openDatabase())

test('a code proves the number once, and only for what it was asked for', () => {
  expect(() => call('/sys/smsMessageNew', { mobile: phone, smsMode: 1, captcha: 'no', checkKey: 1 })).toThrow('图形')
  const smsCode = askForCode(1)
  expect(() => call(reset, { phone, password: 'secret1', smsCode })).toThrow('短信验证码错误')
  expect(() => call(register, { phone: '13900000001', password: 'secret1', smsCode })).toThrow('短信验证码错误')
  call(register, { phone, password: 'secret1', smsCode })
  expect(() => call(register, { phone, password: 'secret2', smsCode })).toThrow('短信验证码错误')
  signIn('secret1')
})

test('a new password ends what was signed in with the old one', () => {
  call(register, { phone, password: 'secret1', smsCode: askForCode(1) })
  const { token } = signIn('secret1')
  expect(sessionUser(token)).toMatchObject({ phone })
  call(reset, { phone, password: 'secret2', smsCode: askForCode(2) })
  expect(sessionUser(token)).toBeUndefined()
  expect(() => signIn('secret1')).toThrow('密码输入错误')
  signIn('secret2')
})
