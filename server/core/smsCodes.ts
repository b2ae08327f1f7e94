import { randomInt } from 'node:crypto'
import { Refusal } from './api'
import { rateLimit } from './limits'
import { dayLength, elapsed } from './time'

/** SMS verification codes. There is no SMS service: the server prints the codes to its console. */

interface SentCode {
  code: string
  expires: number
  /** Where it was asked for. Wrong attempts from elsewhere are counted apart, so that they do not make it void there. */
  address: string
  tries: { here: number; elsewhere: number }
}

const sent = new Map<string, SentCode>()
const lifetime = 5 * 60_000
const mostTries = 5
const minimumInterval = 60_000
/** For each phone number at each IP address, so that nobody uses up the codes of somebody else. */
const dailyLimit = rateLimit(10, dayLength)
/** For each phone number, so that no number of addresses can go on until a guess is right. */
const dailyLimitInAll = rateLimit(20, dayLength)

export function sendCode(purpose: string, phone: string, address = ''): void {
  const last = sent.get(`${purpose}:${phone}`)
  if (last && last.expires - lifetime + minimumInterval > elapsed()) throw new Refusal('请稍后再获取验证码')
  if (!dailyLimit.take(`${phone} ${address}`) || !dailyLimitInAll.take(phone))
    throw new Refusal('今天获取验证码的次数已用完，请明天再试')
  const code = String(randomInt(1_000_000)).padStart(6, '0')
  sent.set(`${purpose}:${phone}`, { code, expires: elapsed() + lifetime, address, tries: { here: 0, elsewhere: 0 } })
  console.log(`SMS code for ${phone}: ${code}`)
}

/** Checks an SMS code. It is valid once, for a short time, and only until too many wrong attempts. */
export function redeemCode(purpose: string, phone: string, code: string, address = ''): void {
  const key = `${purpose}:${phone}`
  const sentCode = sent.get(key)
  const place = sentCode?.address === address ? 'here' : 'elsewhere'
  const valid = sentCode && sentCode.expires > elapsed() && sentCode.tries[place]++ < mostTries
  if (!valid || sentCode.code !== code) throw new Refusal('短信验证码错误或已失效')
  sent.delete(key)
}
