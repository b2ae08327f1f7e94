import { randomInt } from 'node:crypto'
import { Refusal } from '../core/api'
import { drawDigits } from './captchaPicture'

/** A few digits in a picture, tied to the key with which the page asked for it. */

interface Captcha {
  digits: string
  expires: number
  /** What it was first answered for. */
  purpose?: string
}

const drawn = new Map<string, Captcha>()
const mostKept = 1000
const lifetime = 10 * 60_000

export function drawCaptcha(key: string): Promise<string> {
  const digits = String(randomInt(10_000)).padStart(4, '0')
  drawn.set(key, { digits, expires: Date.now() + lifetime })
  if (drawn.size > mostKept) drawn.delete(drawn.keys().next().value!)
  return drawDigits(digits)
}

/** A picture is guessed at once only, and serves one purpose: a page sends it again when a code has not arrived. */
export function useCaptcha(key: string, answer: string, purpose: string): void {
  const captcha = drawn.get(key)
  if (captcha?.digits !== answer || captcha.expires < Date.now() || (captcha.purpose ??= purpose) !== purpose) {
    drawn.delete(key)
    throw new Refusal('图形验证码错误')
  }
}
